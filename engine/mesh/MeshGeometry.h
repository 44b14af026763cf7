#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/math/AABB.h"
#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Vector2.h"
#include "base/math/Vector4.h"

namespace vexil {

/// A range of a mesh's indices that is drawn with one material.
struct SubMesh {
    uint32_t firstByte = 0;  ///< In the index buffer.
    uint32_t indexCount = 0;
    uint32_t isTriStrip = 0;     ///< Any value but 0 means a strip.
    uint32_t triangleCount = 0;  ///< Without the degenerate triangles of a strip.
    uint32_t firstVertex = 0;    ///< The smallest index.
    uint32_t vertexCount = 0;    ///< From the smallest index to the largest.
    AABB localAABB;

    static constexpr bool kIsPlainData = true;
    static const char* GetTypeString() { return "SubMesh"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// How strongly up to four bones move one vertex, the strongest first.
struct BoneInfluence {
    std::array<float, 4> weight{};
    std::array<int32_t, 4> boneIndex{};

    bool operator==(const BoneInfluence&) const = default;

    static constexpr bool kIsPlainData = true;
    static const char* GetTypeString() { return "BoneInfluence"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// The indices of all sub-meshes, back to back, in 16 or 32 bits each.
struct IndexBuffer {
    std::vector<uint8_t> bytes;
    int32_t use16BitIndices = 1;

    uint32_t GetIndexSize() const { return use16BitIndices ? sizeof(uint16_t) : sizeof(uint32_t); }
    size_t GetCount() const { return bytes.size() / GetIndexSize(); }
    uint32_t Get(size_t position) const;
    void Set(size_t position, uint32_t index);
    /// Whether all indices are below `vertexCount`.
    bool FitsVertexCount(size_t vertexCount) const;
};

/// The arrays that make up a mesh. Each per-vertex array is empty or as long as `vertices`.
struct MeshGeometry {
    std::vector<Vector3f> vertices;
    std::vector<Vector3f> normals;
    std::vector<ColorRGBA32> colors;
    std::vector<Vector2f> uv;
    std::vector<Vector2f> uv1;
    std::vector<Vector4f> tangents;
    std::vector<BoneInfluence> skin;

    IndexBuffer indices;
    std::vector<SubMesh> subMeshes = std::vector<SubMesh>(1);

    std::vector<uint32_t> collisionTriangles;  ///< Three indices each, of all sub-meshes.
    int32_t collisionVertexCount = 0;          ///< The largest of those indices plus one.

    /// The index at `position` within a sub-mesh.
    uint32_t GetIndex(const SubMesh& subMesh, size_t position) const {
        return indices.Get(subMesh.firstByte / indices.GetIndexSize() + position);
    }
    /// Appends three indices for each triangle. Those of a strip all get one winding; its degenerate ones are left out.
    void AppendTriangles(const SubMesh& subMesh, std::vector<uint32_t>& triangles) const;
    /// Works out the triangle count and the vertex range from the indices.
    void MeasureSubMesh(SubMesh& subMesh) const;
    /// Zero for a sub-mesh without indices.
    AABB ComputeBounds(const SubMesh& subMesh) const;

    /// Gives every per-vertex array that is in use the new length.
    void ResizeVertices(size_t count);
    /// Leaves one empty sub-mesh, and keeps the memory for the next contents.
    void Clear();
    /// Whether every length, range and index is in order, so that nothing reads out of bounds.
    bool IsConsistent() const;
};

}  // namespace vexil
