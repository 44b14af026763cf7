#pragma once

#include <cmath>

#include "physics/collision/ccd/CCDLine.h"
#include "physics/collision/ccd/SourceCCDSkeleton.h"

namespace ph {

/// Where a search found two skeletons to come within its epsilon of each other.
struct CCDImpact {
    float fraction;  ///< Of the motion, from 0 to below 1.
    PhVec3 normal;   ///< From the fixed skeleton toward the moving one.
};

/// A skeleton, or a piece of a mesh, copied into the frame of one test. It keeps its memory from one test to the next.
class CCDPosedSkeleton {
public:
    struct Edge {
        std::array<uint32_t, 2> vertices;
        CCDLine line;
        CCDLine offsetLine;  ///< Pushed out along the normal by the epsilon.
        PhVec3 normal;
    };

    using Triangle = CCDSkeletonTriangle;

    /// Empties it for a test that is to keep this distance.
    void reset(float testEpsilon);

    /// Adds all of a skeleton.
    void appendPosed(const SourceCCDSkeleton& source, const PhMat34& pose);
    /// Adds what can lead when the skeleton moves along `motion`: all vertices, but only the triangles that do not face
    /// backward, and their edges.
    void appendSwept(const SourceCCDSkeleton& source, const PhMat34& pose, const PhVec3& motion);

    // An element must be added after those that it names. The first two return its index.
    uint32_t addVertex(const PhVec3& position);
    uint32_t addEdge(uint32_t from, uint32_t to, const PhVec3& normal);
    void addTriangle(const std::array<CCDEdgeRef, 3>& refs);

    float getEpsilon() const { return epsilon; }
    std::span<const PhVec3> getVertices() const { return vertices; }
    std::span<const Edge> getEdges() const { return edges; }
    std::span<const Triangle> getTriangles() const { return triangles; }
    PhSegment getEnds(const Edge& edge) const { return {vertices[edge.vertices[0]], vertices[edge.vertices[1]]}; }
    PhTriangle getCorners(const Triangle& triangle) const;

    /// Whether a line enters the triangle from the front. The triangles beside an edge read the same sign in opposite
    /// ways, so a line that meets the edge enters exactly one of them.
    bool lineCrossesTriangle(const CCDLine& line, const Triangle& triangle) const {
        for (const CCDEdgeRef ref : triangle.edges) {
            if (std::signbit(line.side(edges[ref.edge()].line)) == ref.isReversed()) return false;
        }
        return true;
    }

private:
    template <typename T>
    using Array = PhArray<T, PhMemoryTag{266}>;

    /// Returns the index of the first.
    uint32_t appendVertices(const SourceCCDSkeleton& source, const PhMat34& pose);
    uint32_t appendEdge(const CCDSkeletonEdge& edge, uint32_t firstVertex, const PhMat34& pose);

    float epsilon = 0;
    Array<PhVec3> vertices;
    Array<Edge> edges;
    Array<Triangle> triangles;
    Array<std::optional<uint32_t>> edgeMap;  ///< From the source's edges to these, during `appendSwept`.
};

}  // namespace ph
