/*
 * Copies skeletons and loose triangles into the frame of one impact test, as flat arrays that name
 * each other by index. A test starts with `reset`, because each edge works the epsilon into its
 * pushed-out line at the moment it is added. Vertices go in first, then edges, then triangles,
 * either one by one or through `appendPosed` and `appendSwept`, which renumber the source's
 * indices to follow what is already stored.
 */
#include "physics/collision/ccd/CCDPosedSkeleton.h"

namespace ph {

void CCDPosedSkeleton::reset(float testEpsilon) {
    epsilon = testEpsilon;
    vertices.clear();
    edges.clear();
    triangles.clear();
}

uint32_t CCDPosedSkeleton::addVertex(const PhVec3& position) {
    vertices.push_back(position);
    return static_cast<uint32_t>(vertices.size() - 1);
}

// The line is built from stored positions, so both vertices must be in already. The normal must
// have unit length for the offset to equal the epsilon.
uint32_t CCDPosedSkeleton::addEdge(uint32_t from, uint32_t to, const PhVec3& normal) {
    const CCDLine line = CCDLine::fromPoints({vertices[from], vertices[to]});
    edges.push_back({{from, to}, line, line.shifted(normal * epsilon), normal});
    return static_cast<uint32_t>(edges.size() - 1);
}

void CCDPosedSkeleton::addTriangle(const std::array<CCDEdgeRef, 3>& refs) {
    Triangle& triangle = triangles.emplace_back();
    triangle.edges = refs;
    const PhTriangle corners = getCorners(triangle);
    triangle.plane = PhPlane::through(corners.verts[0], corners.unitNormal());
}

PhTriangle CCDPosedSkeleton::getCorners(const Triangle& triangle) const {
    // A reversed ref starts at its edge's second vertex. With edges 0-1, 1-2 and 0-2, of which the
    // last is reversed, the corners come out as 0, 1, 2.
    const auto start = [this](CCDEdgeRef ref) { return vertices[edges[ref.edge()].vertices[ref.isReversed()]]; };
    return {{start(triangle.edges[0]), start(triangle.edges[1]), start(triangle.edges[2])}};
}

uint32_t CCDPosedSkeleton::appendVertices(const SourceCCDSkeleton& source, const PhMat34& pose) {
    const auto first = static_cast<uint32_t>(vertices.size());
    for (const PhVec3& vertex : source.getVertices()) addVertex(pose.transform(vertex));
    return first;
}

uint32_t CCDPosedSkeleton::appendEdge(const CCDSkeletonEdge& edge, uint32_t firstVertex, const PhMat34& pose) {
    return addEdge(firstVertex + edge.vertex(false), firstVertex + edge.vertex(true), pose.rotate(edge.normal));
}

void CCDPosedSkeleton::appendPosed(const SourceCCDSkeleton& source, const PhMat34& pose) {
    const uint32_t firstVertex = appendVertices(source, pose);
    const auto firstEdge = static_cast<uint32_t>(edges.size());
    for (const CCDSkeletonEdge& edge : source.getEdges()) appendEdge(edge, firstVertex, pose);
    for (auto [plane, refs] : source.getTriangles()) {
        // The source's edges were all added just now, in order: if 12 were stored before, its edge
        // 3 is now 15. `refs` is a copy, so the source keeps its own numbers.
        for (CCDEdgeRef& ref : refs) ref = {firstEdge + ref.edge(), ref.isReversed()};
        triangles.push_back({plane.transformed(pose), refs});
    }
}

void CCDPosedSkeleton::appendSwept(const SourceCCDSkeleton& source, const PhMat34& pose, const PhVec3& motion) {
    const uint32_t firstVertex = appendVertices(source, pose);
    const PhVec3 localMotion = pose.inverseRotate(motion);
    edgeMap.assign(source.getEdges().size(), std::nullopt);
    for (auto [plane, refs] : source.getTriangles()) {
        // A triangle that is edge-on to the motion gives 0 and stays, as do all of them when the
        // motion is zero.
        if (dot(plane.normal, localMotion) < 0) continue;
        for (CCDEdgeRef& ref : refs) {
            std::optional<uint32_t>& added = edgeMap[ref.edge()];
            // Triangles share edges, so the first one kept adds the edge and a later one finds its
            // index here.
            if (!added) added = appendEdge(source.getEdges()[ref.edge()], firstVertex, pose);
            ref = {*added, ref.isReversed()};
        }
        triangles.push_back({plane.transformed(pose), refs});
    }
}

}  // namespace ph
