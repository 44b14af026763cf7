#pragma once

#include "physics/geo/GeoContainer.h"
#include "physics/mesh/convex/Polyhedron.h"

namespace ph {

class ChunkReader;
class ChunkWriter;

/// Indices of a hull's vertices and polygons are stored in bytes.
inline constexpr uint32_t kMaxHullVertices = 255;
inline constexpr uint32_t kMaxHullPolygons = 255;

/// A cooked polyhedron. It owns its arrays, which lie together in one block.
class ConvexHull : public Polyhedron {
public:
    struct Counts {
        uint32_t vertices = 0;
        uint32_t triangles = 0;
        uint32_t edges = 0;
        uint32_t polygons = 0;
        uint32_t corners = 0;  ///< Of all polygons together.
    };

    /// The hull's arrays, for the code that fills them.
    struct Arrays {
        std::span<HullPolygon> polygons;
        std::span<PhVec3> vertices;
        std::span<TriangleIndices> triangles;
        std::span<PhVec3> vertexNormals;
        std::span<HullEdge> edges;
        std::span<uint16_t> edgeRefs;
        std::span<uint8_t> vertexRefs;
    };

    ConvexHull() = default;
    ConvexHull(ConvexHull&&) = default;
    ConvexHull& operator=(ConvexHull&&) = default;

    /// The polygons, cut into fans.
    std::span<const TriangleIndices> getTriangles() const { return arrays.triangles; }
    std::span<const PhVec3> getVertexNormals() const { return arrays.vertexNormals; }

    /// The vertex references of all polygons, one polygon after the other.
    std::span<const uint8_t> getVertexRefs() const { return arrays.vertexRefs; }

    /// Replaces the arrays by zeroed ones.
    const Arrays& allocate(const Counts& counts);
    const Arrays& edit() { return arrays; }

    /// False on a count, index or offset that does not fit the rest.
    bool load(ChunkReader& reader);
    void save(ChunkWriter& writer, bool fullPrecisionNormals) const;

private:
    Arrays arrays;
    GeoContainer<std::byte> block;
};

}  // namespace ph
