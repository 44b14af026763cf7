#pragma once

#include "physics/mesh/topology/EdgeList.h"

namespace ph {

/// The neighbours of every triangle of a manifold mesh.
class Adjacencies {
public:
    static constexpr uint32_t kNoFace = 0x1fffffff;

    struct Link {
        uint32_t face : 29 = kNoFace;
        uint32_t active : 1 = 1;  ///< See `EdgeList`. A boundary edge always is.
        uint32_t slot : 2 = 3;    ///< Which of the neighbour's links points back.

        bool hasNeighbour() const { return face != kNoFace; }
    };

    /// In the order of `edgeSlot`: the edges between the corners 0 and 1, 0 and 2, 1 and 2.
    using FaceLinks = std::array<Link, 3>;

    /// Without vertices no inner edge is active. Nothing, with a report, when an edge has more than two triangles.
    static std::optional<Adjacencies> CreateDatabase(std::span<const TriangleIndices> triangles,
                                                     std::span<const PhVec3> vertices = {},
                                                     float activeAngle = kActiveEdgeAngle);

    const FaceLinks& getFaceLinks(uint32_t face) const { return faceLinks[face]; }

private:
    void UpdateLink(std::span<const TriangleIndices> triangles, uint32_t a, uint32_t b, const EdgeList::Edge& edge);

    GeoContainer<FaceLinks> faceLinks;
};

}  // namespace ph
