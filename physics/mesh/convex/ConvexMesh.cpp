/*
 * Loads a cooked convex hull with its neighbour table, collision model, measures and, for larger
 * hulls, a support map, and then answers queries from them. Loading fills a fresh mesh that
 * replaces the current one only after the whole body is accepted. Projection takes start vertices
 * from the support map and climbs from them through the neighbour table; without a map it visits
 * each vertex.
 */
#include "physics/mesh/convex/ConvexMesh.h"

#include "physics/mesh/stream/CookedChunk.h"

namespace ph {

bool ConvexMesh::load(PhStream& stream) {
    ConvexMesh loaded;
    const auto loadBody = [&](ChunkReader& reader) { return loaded.loadBody(reader); };
    if (!loadOuterChunk(stream, {kChunkId, kChunkVersion, "convex"}, loadBody)) return false;
    *this = std::move(loaded);
    return true;
}

bool ConvexMesh::loadBody(ChunkReader& reader) {
    reader.Read<uint32_t>();  // Reserved flags.
    // Both readers draw on the same stream, so the reads must keep the order of the data: hull,
    // valencies, model, measures, support map.
    ChunkReader inner(reader.GetStream());
    if (!inner.ReadInnerHeader(kCollisionHullChunkId) || !hull.load(inner)) return false;

    const auto vertexCount = static_cast<uint32_t>(hull.vertices.size());
    std::optional<Valencies> storedValencies = Valencies::load(inner, vertexCount);
    if (!storedValencies) return false;
    valencies = std::move(*storedValencies);

    model = CollisionModel::load(reader, {hull.edit().triangles, hull.vertices});
    if (!model || !measures.load(reader)) return false;
    // A hull of 32 vertices ends here without a map, while one of 33 must have one in the stream
    // or the load fails.
    if (vertexCount <= kMaxSmallCount) return true;

    supportMap = SupportVertexMap::load(inner, vertexCount);
    return supportMap.has_value();
}

const EdgeList* ConvexMesh::getEdgeList() const {
    return edgeList.get([this] { return EdgeList::Build(getTriangles(), getVertices()); });
}

Projection ConvexMesh::projectHull(const PhVec3& localAxis, VertexStamps& stamps) const {
    if (!supportMap) return hull.projectVertices(localAxis);

    // The direction only steers the climb. The result is measured along `localAxis` both times, so
    // the low end needs no change of sign.
    const auto climb = [&](uint32_t start, const PhVec3& direction) {
        return dot(hull.vertices[LowHillClimbSupportVertex(start, direction, hull.vertices, valencies, stamps)],
                   localAxis);
    };
    const SupportVertexMap::Sample start = supportMap->lookUp(localAxis);
    const float high = climb(start.highest, localAxis);
    const float low = climb(start.lowest, -localAxis);
    return {std::min(low, high), std::max(low, high)};
}

// Turns the axis into the hull's frame instead of turning the vertices into the world. The
// translation then only shifts the interval: a local shadow of -1 to 2 with `pose.t` reaching 5
// along the axis becomes 4 to 7.
Projection ConvexMesh::projectHull(const PhVec3& axis, const PhMat34& pose, VertexStamps& stamps) const {
    const Projection local = projectHull(pose.inverseRotate(axis), stamps);
    const float offset = dot(pose.t, axis);
    return {local.min + offset, local.max + offset};
}

ConvexMeshCookDesc ConvexMesh::saveToDesc() const {
    return {.numVertices = static_cast<uint32_t>(getVertices().size()),
            .numTriangles = static_cast<uint32_t>(getTriangles().size()),
            .points = getVertices().data(),
            .triangles = getTriangles().data()};
}

PhInternalArrayView ConvexMesh::getInternalArray(uint32_t submesh, PhInternalArray array) const {
    if (submesh != 0) return {};
    switch (array) {
        case PhInternalArray::kTriangles: return PhInternalArrayView::of(getTriangles(), PhInternalFormat::kInt);
        case PhInternalArray::kVertices:
        case PhInternalArray::kHullVertices: return PhInternalArrayView::of(getVertices(), PhInternalFormat::kFloat);
        case PhInternalArray::kNormals:
            return PhInternalArrayView::of(hull.getVertexNormals(), PhInternalFormat::kFloat);
        case PhInternalArray::kHullPolygons:
            return {static_cast<uint32_t>(hull.polygons.size()), PhInternalFormat::kByte, hull.getVertexRefs().data()};
        default: return {};
    }
}

}  // namespace ph
