#pragma once

#include "physics/cooking/IndexedMesh.h"

namespace ph {

/// Grows a hull from a tetrahedron, always by the point that lies farthest outside it.
class IncrementalHull {
public:
    /// The hull's triangles over all the points. It stops at `vertexLimit` vertices, unless that is 0. Points in a
    /// plane or on a line are first spread to both sides of it. Nothing when rounding has tangled the surface.
    static std::optional<IndexedMesh> compute(GeoScratch<PhVec3> points, uint32_t vertexLimit);

private:
    static constexpr uint32_t kNone = UINT32_MAX;

    struct Face {
        TriangleIndices vertices;
        TriangleIndices neighbours;  ///< Neighbour k lies across the edge opposite vertex k.
        PhVec3 normal{};
        bool alive = true;
        uint32_t apex = kNone;  ///< The point farthest in front, if that is far enough to count.
        float rise = 0;         ///< How far.

        bool has(uint32_t vertex) const { return std::ranges::count(vertices, vertex) != 0; }
    };

    /// Four points far apart, and how far the third lies from the line and the fourth from the plane of those before.
    struct Simplex {
        std::array<uint32_t, 4> corners;
        float width;
        float height;
    };

    explicit IncrementalHull(std::span<const PhVec3> cloud);

    uint32_t findExtreme(const PhVec3& direction);
    Simplex findSimplex();
    void spread(GeoScratch<PhVec3>& cloud, const Simplex& flat) const;

    bool grow(const Simplex& simplex, uint32_t vertexLimit);
    void addVertex(uint32_t vertex);
    void findApexes(size_t firstFace);
    bool isInFront(const PhVec3& point, const Face& face) const;
    bool isMisshapen(const Face& face) const;

    void addFace(const TriangleIndices& vertices, const TriangleIndices& neighbours);
    void extrude(uint32_t face, uint32_t vertex);
    void removeBackToBack(uint32_t first, uint32_t second);
    uint32_t& neighbourAcross(uint32_t face, uint32_t a, uint32_t b);

    GeoScratch<PhVec3> points;  ///< Around the origin, where floats are finest.
    GeoScratch<float> heights;  ///< Of the points, in the direction that was searched last.
    GeoScratch<bool> isVertex;
    GeoScratch<Face> faces;
    PhVec3 inside;
    float epsilon;   ///< A point that lies less far outside is left out.
    float flatness;  ///< A cloud that is thinner has no volume.
    bool tangled = false;
};

}  // namespace ph
