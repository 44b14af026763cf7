/*
 * Finds where a solid's corners and edges have sunk into a height field. `under` rejects solids
 * that are clear of the field and is the way to get a footprint; the queries then compare heights
 * with its `summit` before they look at single triangles or edges. `addSunkenCrossings` builds on
 * `visitSunkenCrossings` and turns each crossing into a contact.
 */
#include "physics/collision/heightfield/HeightFieldFootprint.h"

#include "physics/collision/ContactWriter.h"
#include "physics/foundation/math/BoundingVolumes.h"

namespace ph {

HeightFieldFootprint::HeightFieldFootprint(const LowHeightField& surface, const PhBounds3& solidBounds)
    : field(surface), bounds(solidBounds), range(field.getRangeUnder(bounds)) {
    const HeightRange heights = field.measureHeights(range);
    // Measured heights are in sample units, hence the scale: samples from 2 to 6 at a scale of 0.5
    // give a summit of 3 if the field is not flipped.
    summit = field.getScale().y * (field.isFlipped() ? heights.min : heights.max);
}

std::optional<HeightFieldFootprint> HeightFieldFootprint::under(std::span<const PhVec3> corners,
                                                                const LowHeightField& field) {
    const PhBounds3 bounds = PhPointsAABB(corners);
    if (field.isBeyondSolid(bounds)) return std::nullopt;
    const HeightFieldFootprint footprint(field, bounds);
    // The free side can be above or below, so both ends of the solid's height are tested. If both
    // are clear, so is everything between them.
    if (footprint.isClear(bounds.min.y) && footprint.isClear(bounds.max.y)) return std::nullopt;
    return footprint;
}

std::optional<SunkenCorner> HeightFieldFootprint::findSunkenCorner(const PhVec3& corner) const {
    const std::optional<float> offset = isClear(corner.y) ? std::nullopt : field.findSolidOffset(corner);
    if (!offset) return std::nullopt;
    const std::optional<uint32_t> triangle = field.getSolidTriangleAt(corner);
    if (!triangle) return std::nullopt;
    return SunkenCorner{*triangle, *offset};
}

bool HeightFieldFootprint::visitSunkenCrossings(const PhSegment& edge,
                                                FunctionRef<bool(const EdgeCrossing&)> visit) const {
    // An edge is straight, so with both ends clear no point of it can reach the surface.
    if (isClear(edge.p0.y) && isClear(edge.p1.y)) return true;
    return LowWalkHeightFieldSegment(field, edge, [&](const EdgeCrossing& crossing) {
        // True makes the walk go on, so crossings on the free side and inactive edges are passed
        // over without ending it.
        return !field.isSolidSide(crossing.offset) || !field.isEdgeActive(crossing.edge) || visit(crossing);
    });
}

void HeightFieldFootprint::addSunkenCrossings(const PhSegment& edge, float radius,
                                              FunctionRef<bool(uint32_t edge, float depth)> isTooDeep,
                                              ContactWriter& contacts) const {
    visitSunkenCrossings(edge, [&](const EdgeCrossing& crossing) {
        const PhVec3 across = cross(edge.direction(), field.getEdgeSegment(crossing.edge).direction());
        // The sign of the cross product depends on which way the two edges happen to run, so it is
        // settled before the normal is turned to the free side.
        const PhVec3 upward = across.y < 0 ? -across : across;
        PhVec3 normal = field.clampNormalAtEdge(crossing.edge, field.toFreeSide(upward));
        // Parallel edges give a zero vector, which `unitize` reports. The offset is vertical, and
        // `normal.y` turns it into a distance along the normal: -0.5 at 0.8 is a depth of 0.4.
        if (!field.isFreeSide(-normal.y) && normal.unitize() > 0 &&
            !isTooDeep(crossing.edge, -normal.y * crossing.offset)) {
            contacts.add(crossing.point, normal, normal.y * crossing.offset - radius,
                         *field.getSolidEdgeTriangle(crossing.edge));
        }
        return true;
    });
}

}  // namespace ph
