/*
 * Turns a cooked chunk into a triangle mesh and hands its data out again as a penetration map, a
 * cooking description or raw array views. Loading follows the order of the stream: loadBody reads
 * the leading fields, loadGeometry fills the vertices and triangles, loadTriangleTables sizes its
 * tables by the triangle count, and the collision model, measures and edge flags come last. All of
 * them share one ChunkReader, so moving a read shifts every read after it. A penetration map can
 * be loaded only once there are triangles.
 */
#include "physics/mesh/triangle/TriangleMesh.h"

#include <cstring>

#include "physics/geo/BlockArray.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {

bool TriangleMesh::load(PhStream& stream) {
    // Reading goes into a temporary, so a failure halfway leaves this mesh untouched. The move on
    // success also replaces the penetration map and the pages, which loadBody never fills.
    TriangleMesh loaded;
    const auto loadBody = [&](ChunkReader& reader) { return loaded.loadBody(reader); };
    if (!loadOuterChunk(stream, {kChunkId, kChunkVersion, "triangle"}, loadBody)) return false;
    *this = std::move(loaded);
    return true;
}

bool TriangleMesh::loadBody(ChunkReader& reader) {
    const auto flags = PhFlags<SerialFlag>::fromBits(reader.Read<uint32_t>());
    convexEdgeThreshold = reader.Read<float>();
    const PhHeightFieldAxis axis{reader.Read<uint32_t>()};
    const auto extent = reader.ReadFloats<float>();
    // setHeightField uses the axis as an index into the bounds, so any number beyond kZ other than
    // kNone must stop here.
    if (axis > PhHeightFieldAxis::kZ && axis != PhHeightFieldAxis::kNone) return false;
    if (!loadGeometry(reader, flags) || !loadTriangleTables(reader, flags)) return false;

    model = CollisionModel::load(reader, {triangles, vertices});
    if (!model || !measures.load(reader)) return false;
    // Has to follow measures.load, because the extent is compared with the bounds read there.
    setHeightField(axis, extent);

    const auto edgeFlagCount = reader.Read<uint32_t>();
    if (edgeFlagCount != 0 && edgeFlagCount != triangles.size()) return false;
    edgeFlags.resize(edgeFlagCount);
    reader.ReadArray<uint8_t>(edgeFlags);
    return true;
}

bool TriangleMesh::loadGeometry(ChunkReader& reader, PhFlags<SerialFlag> flags) {
    const auto vertexCount = reader.Read<uint32_t>();
    const auto triangleCount = reader.Read<uint32_t>();
    // A lower bound on the stored size, at one byte per vertex index, checked before the resizes
    // so that a corrupt count cannot cause a huge allocation. The sum is 64-bit because 32-bit
    // counts times an element size can overflow 32 bits.
    const uint64_t leastBytes = uint64_t{vertexCount} * sizeof(PhVec3) + uint64_t{triangleCount} * 3;
    if (triangleCount == 0 || std::max(vertexCount, triangleCount) > kMaxCount || !reader.MayHold(leastBytes))
        return false;

    vertices.resize(vertexCount);
    reader.ReadFloatArray<PhVec3>(vertices);
    triangles.resize(triangleCount);
    const uint32_t largestIndex = flags.has(SerialFlag::k8BitIndices)    ? UINT8_MAX
                                  : flags.has(SerialFlag::k16BitIndices) ? UINT16_MAX
                                                                         : UINT32_MAX;
    reader.ReadIndices(largestIndex, flatIndices(std::span(triangles)));
    return areTrianglesSound(triangles, vertexCount);
}

bool TriangleMesh::loadTriangleTables(ChunkReader& reader, PhFlags<SerialFlag> flags) {
    const auto tableIf = [&](bool present, auto& table) {
        table.resize(present ? triangles.size() : 0);
        return std::span(table);
    };
    reader.ReadArray(tableIf(flags.has(SerialFlag::kMaterials), materials));
    if (flags.has(SerialFlag::kFaceRemap)) reader.ReadIndicesCompact(tableIf(true, faceRemap));

    convexPartCount = reader.Read<uint32_t>();
    flatPartCount = reader.Read<uint32_t>();
    // With at most 65536 parts the largest part index is 65535, which still fits the 16-bit width
    // that getFlatPartWidth picks above 255 parts.
    if (std::max(convexPartCount, flatPartCount) > kMaxPartCount) return false;
    reader.ReadArray(tableIf(convexPartCount != 0, convexParts));
    reader.ReadIndices(getFlatPartWidth(), tableIf(flatPartCount != 0, flatParts));
    return allBelow(convexParts, convexPartCount) && allBelow(flatParts, flatPartCount);
}

void TriangleMesh::setHeightField(PhHeightFieldAxis axis, float extent) {
    if (axis == PhHeightFieldAxis::kNone) return;
    const auto index = static_cast<int>(axis);
    // With bounds from 0 to 10 on the axis, an extent of 5 is refused, -100 gives solidAbove false
    // and 50 gives true. The comparisons are strict, so 0 and 10 themselves are accepted, as false
    // and true.
    if (extent > measures.bounds.min[index] && extent < measures.bounds.max[index]) {
        PhFoundationReport(PhErrorCode::kWarning,
                           "heightFieldVerticalExtent is not outside of the vertex coordinate range of the mesh along "
                           "the heightFieldVerticalAxis!  HeightField mode ignored!");
        return;
    }
    heightFieldMode = {index, extent > measures.bounds.min[index]};
    heightFieldVerticalExtent = extent;
}

PhHeightFieldAxis TriangleMesh::getHeightFieldVerticalAxis() const {
    return heightFieldMode ? static_cast<PhHeightFieldAxis>(heightFieldMode->axis) : PhHeightFieldAxis::kNone;
}

bool TriangleMesh::loadPMap(const PhPMap& pmap) {
    if (pmap.dataSize == 0 || pmap.data == nullptr) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "TriangleMesh::loadPMap: invalid pmap data!");
        return false;
    }
    if (triangles.empty()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "PenetrationMap::Create: no triangle mesh");
        return false;
    }
    // The checks above return before this assignment and so keep an earlier map, while a failed
    // Create overwrites it with null.
    penetrationMap = PenetrationMap::Create(*this, {static_cast<const std::byte*>(pmap.data), pmap.dataSize});
    if (!penetrationMap)
        PhFoundationReport(PhErrorCode::kInvalidParameter, "TriangleMesh::loadPMap: pmap creation failed!");
    return penetrationMap != nullptr;
}

uint32_t TriangleMesh::getPMapSize() const {
    // Serialises the whole map just to measure it, so a caller does well to keep the result.
    return penetrationMap ? static_cast<uint32_t>(penetrationMap->save().GetBytes().size()) : 0;
}

uint32_t TriangleMesh::getPMapDensity() const {
    return penetrationMap ? penetrationMap->getDensity() : 0;
}

bool TriangleMesh::getPMapData(const PhPMap& pmap) const {
    if (!penetrationMap || pmap.data == nullptr) return false;
    const GeoBlockArray saved = penetrationMap->save();
    if (saved.GetBytes().size() != pmap.dataSize) return false;
    std::memcpy(pmap.data, saved.GetBytes().data(), pmap.dataSize);
    return true;
}

TriangleMeshCookDesc TriangleMesh::saveToDesc() const {
    TriangleMeshCookDesc desc{PhSimpleTriangleMesh::of(vertices, triangles)};
    desc.materialIndices = hasMaterials() ? materials.data() : nullptr;
    desc.heightFieldVerticalAxis = getHeightFieldVerticalAxis();
    desc.heightFieldVerticalExtent = heightFieldVerticalExtent;
    return desc;
}

PhInternalArrayView TriangleMesh::getInternalArray(uint32_t submesh, PhInternalArray array) const {
    if (submesh != 0) return {};
    switch (array) {
        case PhInternalArray::kTriangles: return PhInternalArrayView::of(getTriangles(), PhInternalFormat::kInt);
        case PhInternalArray::kVertices: return PhInternalArrayView::of(getVertices(), PhInternalFormat::kFloat);
        case PhInternalArray::kNormals: return PhInternalArrayView::of(getVertexNormals(), PhInternalFormat::kFloat);
        case PhInternalArray::kTriangleRemap:
            // The count is that of the triangles even when there is no remap table; only the null
            // pointer shows that it is absent.
            return {getTriangleCount(), PhInternalFormat::kInt, faceRemap.empty() ? nullptr : faceRemap.data(),
                    sizeof(uint32_t)};
        default: return {};
    }
}

}  // namespace ph
