#pragma once

#include "engine/mesh/MeshGeometry.h"
#include "engine/transfer/PackedBitVector.h"

namespace vexil {

/// How a mesh is stored. The three compressed levels all quantise alike.
enum class MeshCompression : uint8_t { kOff = 0, kLow = 1, kMedium = 2, kHigh = 3 };

/// The quantised form of a mesh's indices and of its per-vertex arrays other than colours. It exists only while a mesh
/// is written or read.
struct CompressedMesh {
    PackedFloatVector m_Vertices;
    PackedFloatVector m_UV;         ///< The first set, then the second if there is one.
    PackedFloatVector m_BindPoses;  ///< Read when present, but never written.
    PackedFloatVector m_Normals;    ///< x and y; z follows from them and its sign.
    PackedFloatVector m_Tangents;
    PackedIntVector m_Weights;  ///< In 31sts; a vertex has up to three, and a fourth is what they leave.
    PackedIntVector m_NormalSigns;
    PackedIntVector m_TangentSigns;  ///< Of z and of w.
    PackedIntVector m_BoneIndices;
    PackedIntVector m_Triangles;

    void Compress(const MeshGeometry& geometry, MeshCompression level);
    /// Replaces the arrays that it holds. False, with `geometry` partly filled, if its counts do not agree.
    bool Decompress(MeshGeometry& geometry, std::vector<Matrix4x4f>& bindPoses) const;

    static const char* GetTypeString() { return "CompressedMesh"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

private:
    bool HasConsistentCounts() const;
};

}  // namespace vexil
