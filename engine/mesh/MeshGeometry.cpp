/*
 * Walks, measures, resizes and checks the raw arrays of a mesh. Lists and strips both pass through
 * `ForEachTriangle`, so the triangles that are appended and the triangles that are counted agree.
 * Indices are read without bounds checks, so geometry from a file has to pass `IsConsistent`
 * before the other methods walk it. The measured values in a sub-mesh are not kept up to date by
 * themselves: after its indices change, it must be measured again.
 */
#include "engine/mesh/MeshGeometry.h"

#include <algorithm>
#include <cstring>

#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Calls `visit(a, b, c)` for each triangle of the sub-mesh.
template <class Visitor>
void ForEachTriangle(const MeshGeometry& geometry, const SubMesh& subMesh, Visitor visit) {
    const size_t step = subMesh.isTriStrip ? 1 : 3;
    // Adding 2 on the left avoids the wrap-around that `indexCount - 2` would give for fewer than
    // two indices. Leftover indices of a list are ignored.
    for (size_t i = 0; i + 2 < subMesh.indexCount; i += step) {
        const uint32_t a = geometry.GetIndex(subMesh, i);
        const uint32_t b = geometry.GetIndex(subMesh, i + 1);
        const uint32_t c = geometry.GetIndex(subMesh, i + 2);
        if (!subMesh.isTriStrip) {
            visit(a, b, c);
        } else if (a != b && b != c && a != c) {
            // Every second triangle of a strip is wound the other way, so its first two corners
            // are swapped. The strip 0, 1, 2, 3 gives (0, 1, 2) and (2, 1, 3).
            i % 2 == 0 ? visit(a, b, c) : visit(b, a, c);
        }
    }
}

template <class T>
void ResizeIfUsed(std::vector<T>& channel, size_t count, T filler) {
    if (!channel.empty()) channel.resize(count, filler);
}

template <class T>
void ResizeRepeatingLast(std::vector<T>& channel, size_t count) {
    // The filler is passed by value, so the last element survives the reallocation that growing
    // may cause.
    if (!channel.empty()) ResizeIfUsed(channel, count, channel.back());
}

bool HasConsistentChannels(const MeshGeometry& geometry) {
    const auto fit = [&](const auto&... channels) {
        return ((channels.empty() || channels.size() == geometry.vertices.size()) && ...);
    };
    return fit(geometry.normals, geometry.colors, geometry.uv, geometry.uv1, geometry.tangents, geometry.skin);
}

// Sub-meshes must follow each other without gaps or overlap. With 16-bit indices, a first one of 6
// indices ends at byte 12, so the second has to start there. The sum has 64 bits so that a huge
// `indexCount` cannot wrap around and pass.
bool HasConsistentSubMeshes(const MeshGeometry& geometry) {
    uint64_t end = 0;
    for (const SubMesh& subMesh : geometry.subMeshes) {
        if (subMesh.firstByte != end) return false;
        end += uint64_t{subMesh.indexCount} * geometry.indices.GetIndexSize();
        if (end > geometry.indices.bytes.size()) return false;
    }
    return geometry.indices.bytes.size() % geometry.indices.GetIndexSize() == 0;
}

bool HasConsistentCollisionTriangles(const MeshGeometry& geometry) {
    // A negative count turns into at least 2^31 here, which fails against any smaller vertex
    // count.
    const auto count = static_cast<uint32_t>(geometry.collisionVertexCount);
    return count <= geometry.vertices.size() &&
           std::ranges::all_of(geometry.collisionTriangles, [&](uint32_t index) { return index < count; });
}

}  // namespace

template <class TransferFunction>
void SubMesh::Transfer(TransferFunction& transfer) {
    transfer.Transfer(firstByte, "firstByte");
    transfer.Transfer(indexCount, "indexCount");
    transfer.Transfer(isTriStrip, "isTriStrip");
    transfer.Transfer(triangleCount, "triangleCount");
    transfer.Transfer(firstVertex, "firstVertex");
    transfer.Transfer(vertexCount, "vertexCount");
    transfer.Transfer(localAABB, "localAABB");
}
VEXIL_INSTANTIATE_TRANSFER(SubMesh);

template <class TransferFunction>
void BoneInfluence::Transfer(TransferFunction& transfer) {
    // Each element is stored as a field of its own, all weights before all bone indices, as in the
    // struct.
    constexpr std::array kWeightNames = {"weight[0]", "weight[1]", "weight[2]", "weight[3]"};
    constexpr std::array kIndexNames = {"boneIndex[0]", "boneIndex[1]", "boneIndex[2]", "boneIndex[3]"};
    for (size_t i = 0; i < weight.size(); ++i) transfer.Transfer(weight[i], kWeightNames[i]);
    for (size_t i = 0; i < boneIndex.size(); ++i) transfer.Transfer(boneIndex[i], kIndexNames[i]);
}
VEXIL_INSTANTIATE_TRANSFER(BoneInfluence);

uint32_t IndexBuffer::Get(size_t position) const {
    // `position` counts indices, not bytes. The low byte comes first: 0x34, 0x12 reads as 0x1234.
    if (use16BitIndices) return bytes[2 * position] | bytes[2 * position + 1] << 8;
    uint32_t index;
    std::memcpy(&index, &bytes[position * sizeof index], sizeof index);
    return index;
}

void IndexBuffer::Set(size_t position, uint32_t index) {
    if (use16BitIndices) {
        // Only the low 16 bits are kept, so 65537 would be stored as 1. The caller must choose the
        // index width to suit the vertex count.
        const auto shortIndex = static_cast<uint16_t>(index);
        std::memcpy(&bytes[position * sizeof shortIndex], &shortIndex, sizeof shortIndex);
    } else {
        std::memcpy(&bytes[position * sizeof index], &index, sizeof index);
    }
}

bool IndexBuffer::FitsVertexCount(size_t vertexCount) const {
    for (size_t i = 0, count = GetCount(); i < count; ++i) {
        if (Get(i) >= vertexCount) return false;
    }
    return true;
}

void MeshGeometry::AppendTriangles(const SubMesh& subMesh, std::vector<uint32_t>& triangles) const {
    ForEachTriangle(*this, subMesh, [&](uint32_t a, uint32_t b, uint32_t c) {
        for (const uint32_t index : {a, b, c}) triangles.push_back(index);
    });
}

void MeshGeometry::MeasureSubMesh(SubMesh& subMesh) const {
    subMesh.triangleCount = 0;
    ForEachTriangle(*this, subMesh, [&](uint32_t, uint32_t, uint32_t) { ++subMesh.triangleCount; });

    // Starting at the maximum lets the first index replace it; without indices, both ends stay 0.
    // Indices 3, 5, 4 give `firstVertex` 3 and `end` 6, so `vertexCount` is 3, including any
    // vertex in between that is not used.
    uint32_t smallest = subMesh.indexCount == 0 ? 0 : UINT32_MAX;
    uint32_t end = 0;
    for (size_t i = 0; i < subMesh.indexCount; ++i) {
        const uint32_t index = GetIndex(subMesh, i);
        smallest = std::min(smallest, index);
        end = std::max(end, index + 1);
    }
    subMesh.firstVertex = smallest;
    subMesh.vertexCount = end - smallest;
}

AABB MeshGeometry::ComputeBounds(const SubMesh& subMesh) const {
    // Without a point the box would stay empty, with no valid centre or size to convert.
    if (subMesh.indexCount == 0) return {};
    MinMaxBox box;
    for (size_t i = 0; i < subMesh.indexCount; ++i) box.Encapsulate(vertices[GetIndex(subMesh, i)]);
    return AABB::FromMinMaxBox(box);
}

// New vertices get white, or repeat the last normal, tangent and influence. An array that is empty
// counts as unused and stays empty. Indices are not touched, so after shrinking, some may lie past
// the end.
void MeshGeometry::ResizeVertices(size_t count) {
    vertices.resize(count);
    ResizeIfUsed(uv, count, {});
    ResizeIfUsed(uv1, count, {});
    ResizeIfUsed(colors, count, ColorRGBA32::kWhite);
    ResizeRepeatingLast(normals, count);
    ResizeRepeatingLast(tangents, count);
    ResizeRepeatingLast(skin, count);
}

void MeshGeometry::Clear() {
    // This also marks the optional channels as unused: a later `ResizeVertices` does not bring
    // them back.
    ResizeVertices(0);
    indices.bytes.clear();
    indices.use16BitIndices = 1;
    subMeshes.assign(1, {});
    collisionTriangles.clear();
    collisionVertexCount = 0;
}

bool MeshGeometry::IsConsistent() const {
    return HasConsistentChannels(*this) && HasConsistentSubMeshes(*this) && indices.FitsVertexCount(vertices.size()) &&
           HasConsistentCollisionTriangles(*this);
}

}  // namespace vexil
