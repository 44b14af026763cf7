#pragma once

#include <span>

#include "physics/collision/heightfield/HeightFieldWalk.h"

namespace ph {

class ContactWriter;

/// A corner of a solid that lies in a height field.
struct SunkenCorner {
    uint32_t triangle;  ///< The solid one that it lies under.
    float offset;       ///< Its height above the surface.
};

/// The part of a height field that lies under a polyhedron or a segment, and the three ways in which the two can meet:
/// the solid's corner in the field, edge across edge, and the field's vertex in the solid. All is in the field's frame.
class HeightFieldFootprint {
public:
    /// Nothing when the corners are all clear of the field.
    static std::optional<HeightFieldFootprint> under(std::span<const PhVec3> corners, const LowHeightField& field);

    std::optional<SunkenCorner> findSunkenCorner(const PhVec3& corner) const;

    /// Visits the active edges that an edge of the solid passes on their solid side, until `visit` returns false.
    /// Returns whether it got to the end.
    bool visitSunkenCrossings(const PhSegment& edge, FunctionRef<bool(const EdgeCrossing&)> visit) const;

    /// Adds a contact, on the field's edge, for each that is not too deep. `radius` is how far the solid reaches around
    /// its own edge.
    void addSunkenCrossings(const PhSegment& edge, float radius,
                            FunctionRef<bool(uint32_t edge, float depth)> isTooDeep, ContactWriter& contacts) const;

    /// Calls `test(vertex, position)` for the vertices inside the solid's bounds until it returns true.
    template <typename Test>
    bool anyVertex(const Test& test) const {
        return range.anyVertex([&](uint32_t row, uint32_t column) {
            const uint32_t vertex = field.vertexAt(row, column);
            const PhVec3 position = field.getVertex(vertex);
            return bounds.contains(position) && test(vertex, position);
        });
    }

    /// Calls `visit(vertex, position)` for the vertices that stand over or under the bounds.
    template <typename Visit>
    void forEachVertexInPlan(const Visit& visit) const {
        range.forEachVertex([&](uint32_t row, uint32_t column) {
            const uint32_t vertex = field.vertexAt(row, column);
            const PhVec3 position = field.getVertex(vertex);
            if (bounds.contains({position.x, bounds.min.y, position.z})) visit(vertex, position);
        });
    }

private:
    HeightFieldFootprint(const LowHeightField& surface, const PhBounds3& solidBounds);

    /// Whether a height lies on the free side of the whole footprint.
    bool isClear(float y) const { return field.isFreeSide(y - summit); }

    const LowHeightField& field;
    PhBounds3 bounds;
    GridRange range;
    float summit;  ///< How far the surface reaches to the free side within `range`.
};

}  // namespace ph
