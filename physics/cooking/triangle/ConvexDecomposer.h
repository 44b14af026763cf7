#pragma once

#include "physics/mesh/topology/EdgeList.h"

namespace ph {

/// A division of a mesh's triangles into parts.
struct MeshPartition {
    uint32_t partCount = 0;
    GeoScratch<uint32_t> partOfTriangle{};
};

/// Divides a surface into convex parts and those into flat parts, so that contact generation can treat what a shape
/// touches as a few convex pieces with a few faces each.
class ConvexDecomposer {
public:
    struct Result {
        MeshPartition convex;
        MeshPartition flat;  ///< Numbered from 0 in each convex part. Its count is the most that one of them has.
    };

    /// `planes` and `edges` are those of the triangles.
    static Result compute(std::span<const TriangleIndices> triangles, std::span<const PhVec3> vertices,
                          std::span<const PhPlane> planes, const EdgeList& edges);

private:
    /// An edge that is open, or has more than two triangles, counts as concave.
    enum class EdgeShape : uint8_t { kFlat, kConvex, kConcave };

    ConvexDecomposer(std::span<const TriangleIndices> meshTriangles, std::span<const PhVec3> vertices,
                     std::span<const PhPlane> planes, const EdgeList& meshEdges);

    /// Grows a part from each seed that has none yet, breadth first across the edges up to `sharpest`.
    template <typename Part>
    MeshPartition fill(std::span<const uint32_t> seeds, EdgeShape sharpest, Part& part) const;

    /// The triangles that hang together across such edges.
    MeshPartition findRegions(EdgeShape sharpest) const;
    GeoScratch<uint32_t> orderSeeds(const MeshPartition& flatRegions) const;

    std::span<const TriangleIndices> triangles;
    const EdgeList& edges;
    GeoScratch<EdgeShape> edgeShapes;
};

}  // namespace ph
