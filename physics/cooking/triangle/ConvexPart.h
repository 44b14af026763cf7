#pragma once

#include "physics/foundation/math/Float4.h"
#include "physics/spatial/AABBTree.h"

namespace ph {

/// A convex piece of a mesh that grows a triangle at a time: none of its vertices lies more than a tiny share of the
/// mesh's size in front of the plane of one of its triangles.
///
/// A small part compares a newcomer with every member. That would take quadratic time for a floor or a dome of many
/// thousand triangles, so a large part asks a tree over the mesh, which rules out whole patches at once.
class ConvexPart {
public:
    /// `surfaces` names the surface of each triangle. The caller lets no part reach from one to another.
    ConvexPart(std::span<const TriangleIndices> meshTriangles, std::span<const PhVec3> meshVertices,
               std::span<const PhPlane> trianglePlanes, GeoScratch<uint32_t> surfaces);

    /// Forgets the members so far.
    void start(uint32_t seed);

    /// Adds a triangle that shares an edge with a member, if the part stays convex. `apex` is its third vertex.
    bool tryAdd(uint32_t triangle, uint32_t apex);

private:
    /// Bounds the vertices and the normals of a node's triangles in a frame that lies along them: thin on a floor, and
    /// narrow on the long slivers of a pipe.
    struct Patch {
        PhVec3 center;
        std::array<Float4, 3> toFrame;  ///< What the world's axes are in the frame.
        Float4 extents;
        Float4 meanNormal;
        Float4 normalSpread;
        float centerHeight = -kMaxFloat;  ///< The most that the centre lies in front of a triangle.
        uint32_t part = 0;                ///< The latest part with a member among the triangles.

        Float4 toLocal(const PhVec3& v) const { return toFrame[0] * v.x + toFrame[1] * v.y + toFrame[2] * v.z; }
        float mostInFrontOf(const PhPlane& plane) const;
        float mostBehind(const PhVec3& point) const;
    };

    /// Such a vertex is behind the planes of all members, and need not be compared with them again.
    bool hasVertex(uint32_t vertex) const { return partOfVertex[vertex] == part; }
    void addVertex(uint32_t vertex);

    bool liesInFront(uint32_t vertex, uint32_t triangle) const;
    bool conflictsWithMembers(uint32_t triangle, uint32_t apex) const;
    bool conflictsInTree(uint32_t node, uint32_t triangle, uint32_t apex) const;
    void buildTree();
    PhMat33 frameAlong(std::span<const uint32_t> covered) const;
    Patch boundPatch(std::span<const uint32_t> covered) const;
    void enterInTree(uint32_t triangle);

    std::span<const TriangleIndices> triangles;
    std::span<const PhVec3> vertices;
    std::span<const PhPlane> planes;
    GeoScratch<uint32_t> surfaceOfTriangle;
    float tolerance;

    uint32_t part = 0;  ///< Counts from 1.
    GeoScratch<uint32_t> members;
    GeoScratch<uint32_t> memberVertices;
    GeoScratch<uint32_t> partOfVertex;  ///< The latest that it is in.

    // Empty until a part grows large.
    Spatial::AABBTree tree;
    GeoScratch<Patch> patches;
    GeoScratch<uint32_t> leafOfTriangle;
    GeoScratch<uint32_t> partOfTriangle;
};

}  // namespace ph
