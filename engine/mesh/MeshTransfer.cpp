// The stored form of a mesh.

#include "base/Log.h"
#include "engine/mesh/Mesh.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr int kMeshVersion = 5;

}  // namespace

template <class TransferFunction>
void Mesh::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(kMeshVersion);
    transfer.Transfer(m_Geometry.indices.use16BitIndices, "m_Use16BitIndices", kMetaHidden);
    transfer.Transfer(m_Geometry.subMeshes, "m_SubMeshes", kMetaHidden);
    transfer.Transfer(m_MeshCompression, "m_MeshCompression");
    transfer.Align();

    // A compressed mesh still has the fields of the plain arrays, but empty.
    const bool isCompressed = m_MeshCompression != MeshCompression::kOff;
    MeshGeometry unused;
    MeshGeometry& plain = isCompressed ? unused : m_Geometry;
    transfer.Transfer(plain.indices.bytes, "m_IndexBuffer", kMetaHidden);
    transfer.Transfer(plain.vertices, "m_Vertices", kMetaHidden);
    transfer.Transfer(plain.skin, "m_Skin", kMetaHidden);
    transfer.Transfer(m_BindPose, "m_BindPose", kMetaHidden);
    transfer.Transfer(plain.uv, "m_UV", kMetaHidden);
    transfer.Transfer(plain.uv1, "m_UV1", kMetaHidden);
    transfer.Transfer(plain.tangents, "m_Tangents", kMetaHidden);
    transfer.Transfer(plain.normals, "m_Normals", kMetaHidden);
    transfer.Align();

    CompressedMesh compressed;
    if (TransferFunction::kIsWriting && isCompressed) compressed.Compress(m_Geometry, m_MeshCompression);
    transfer.Transfer(compressed, "m_CompressedMesh", kMetaHidden);

    transfer.Transfer(m_LocalAABB, "m_LocalAABB", kMetaHidden);
    transfer.Transfer(m_Geometry.colors, "m_Colors", kMetaHidden);
    transfer.Transfer(m_Geometry.collisionTriangles, "m_CollisionTriangles", kMetaHidden);
    transfer.Transfer(m_Geometry.collisionVertexCount, "m_CollisionVertexCount", kMetaHidden);
    transfer.Transfer(m_MeshUsageFlags, "m_MeshUsageFlags", kMetaHidden);

    if constexpr (TransferFunction::kIsReading) FinishReading(compressed);
}
VEXIL_DEFINE_TRANSFER(Mesh)

/// Drawing, skinning and cooking index without checks, so what a file claims is checked here, once.
void Mesh::FinishReading(const CompressedMesh& compressed) {
    const bool isUnpacked = m_MeshCompression == MeshCompression::kOff || compressed.Decompress(m_Geometry, m_BindPose);
    if (!isUnpacked || !m_Geometry.IsConsistent()) {
        LogError("The data of mesh '" + m_Name + "' is corrupted. The mesh is left empty.", GetInstanceID());
        m_Geometry = {};
    }
    // A range wider than its indices would outgrow the vertices once a script has set fewer.
    for (SubMesh& subMesh : m_Geometry.subMeshes) m_Geometry.MeasureSubMesh(subMesh);
    // Only a mesh that is read over has users; one on the loading thread has none yet.
    SetChannelsDirty(true, true);
}

}  // namespace vexil
