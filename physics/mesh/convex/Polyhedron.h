#pragma once

#include <span>

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// The shadow of a shape on an axis.
struct Projection {
    float min;
    float max;

    constexpr bool isEmpty() const { return !(min <= max); }
};

struct HullPolygon {
    std::span<const uint8_t> vertexRefs{};  ///< Counter-clockwise seen from outside.
    std::span<const uint16_t> edgeRefs{};   ///< Edge k runs from vertex k to the next.
    PhPlane plane{};                        ///< Outward, with no vertex of the hull in front of it.
    Projection projection{};                ///< Of the whole hull on the normal.
    uint16_t flags = 0;
};

struct HullEdge {
    std::array<uint8_t, 2> vertices{};  ///< The smaller index first.
    std::array<uint8_t, 2> polygons{};
    PhVec3 normal{};  ///< Halfway between those of its polygons.
};

struct ClosestFeature {
    uint32_t polygon;
    bool isEdge;  ///< An edge of `polygon` faces the direction better than any polygon does.
};

/// A view of a convex solid's vertices, polygons and edges. Points and directions are in the solid's own frame.
struct Polyhedron {
    std::span<const PhVec3> vertices{};
    std::span<const HullPolygon> polygons{};
    std::span<const HullEdge> edges{};
    PhVec3 center{};  ///< A point well inside.

    /// The first of the polygons that face `direction` best.
    uint32_t findSupportPolygon(const PhVec3& direction) const;

    /// The same with the edges competing. An edge must do strictly better, and gives the better of its two polygons,
    /// the second on a tie.
    ClosestFeature findClosestEdgeOrFace(const PhVec3& direction) const;

    /// Visits every vertex.
    Projection projectVertices(const PhVec3& axis) const;

    /// Half the distance between the closest two parallel planes that hold the solid, one of them on a polygon.
    float getHalfThickness() const;

    /// The surface counts as inside.
    bool contains(const PhVec3& point) const;
};

}  // namespace ph
