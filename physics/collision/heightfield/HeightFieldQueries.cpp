/*
 * Answers ray, segment and bounds queries against a height field, and describes single triangles
 * for contact code. A segment query is a ray query with a reach of 1; the ray is cut to the
 * field's enlarged bounds and then followed from grid edge to grid edge until its offset from the
 * surface changes sign on a solid triangle. Triangle visits go cell by cell and skip cells whose
 * heights miss the bounds.
 */
#include "physics/collision/heightfield/HeightFieldQueries.h"

#include "physics/collision/heightfield/HeightFieldWalk.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// The field's bounds with room above and below, so that a ray clipped to them is clear of the surface at both ends.
PhBounds3 boundsForRay(const LowHeightField& field, const PhRay& ray) {
    constexpr float kRoundingShare = 1e-4f;
    PhBounds3 bounds = field.getBounds();
    const float reach = std::fabs(ray.orig.y) + std::fabs(bounds.min.y) + std::fabs(bounds.max.y);
    // A flat field has bounds without thickness, and rounding grows with the coordinates. For a
    // scale of 0.01, a ray from y = 1000 and bounds from 0 to 1, the room is 0.01 + 0.1001.
    const float room = std::fabs(field.getScale().y) + reach * kRoundingShare;
    bounds.min.y -= room;
    bounds.max.y += room;
    return bounds;
}

/// `segment` lies over the grid, or so near that rounding may have moved it off.
std::optional<HeightFieldHit> findFirstPassage(const PhSegment& segment, const LowHeightField& field) {
    // Between two edges both the segment and the surface are straight, so the sign of the offset tells all.
    std::optional<HeightFieldHit> hit;
    float lastT = 0;
    float lastOffset = segment.p0.y - field.getSurfaceHeight(segment.p0);
    const auto advanceTo = [&](float t, float offset) {
        // An offset of zero counts as below, so touching the surface from above is a passage. The
        // two offsets then always differ, and the division is by a nonzero number. Offsets of 3 at
        // t = 0.2 and -1 at t = 0.6 meet the surface at t = 0.5.
        if ((lastOffset > 0) != (offset > 0)) {
            const PhVec3 point = segment.pointAt(lastT + (t - lastT) * (lastOffset / (lastOffset - offset)));
            const uint32_t triangle = field.getTriangleAt(field.locate(point));
            if (field.isSolid(triangle)) hit = {point, triangle};
        }
        // After a passage through a triangle that is not solid the search goes on from the other
        // side, so the ray can still hit the field from there.
        lastT = t;
        lastOffset = offset;
        return !hit;
    };
    // The walk reports edges only, so the stretch from the last edge to the segment's end needs
    // its own step, unless a hit has ended the walk.
    if (LowWalkHeightFieldSegment(field, segment, [&](const EdgeCrossing& at) { return advanceTo(at.t, at.offset); })) {
        advanceTo(1, segment.p1.y - field.getSurfaceHeight(segment.p1));
    }
    return hit;
}

HeightFieldFace::Edge describeEdge(const LowHeightField& field, uint32_t triangle, uint32_t edge) {
    const bool isBoundary = field.isBoundaryEdge(edge);
    PhVec3 normal = field.getFaceNormal(triangle).unit();
    for (const uint32_t other : field.getEdgeTriangles(edge)) {
        // The mean of two unit normals is not scaled back to unit length: for faces at right
        // angles it is about 0.71 long. A boundary edge keeps the normal of its own triangle.
        if (other != triangle && !isBoundary) normal = (normal + field.getFaceNormal(other).unit()) * 0.5f;
    }
    return {normal, field.isConvexEdge(edge), isBoundary};
}

}  // namespace

std::optional<HeightFieldHit> IntersectSegmentWithHeightField(const PhSegment& segment, const LowHeightField& field) {
    return IntersectRayWithHeightField({segment.p0, segment.direction()}, 1, field);
}

std::optional<HeightFieldHit> IntersectRayWithHeightField(const PhRay& ray, float maxDistance,
                                                          const LowHeightField& field) {
    // Distances here are multiples of the ray's direction, which need not be a unit vector.
    const std::optional<BoxCrossing> crossing = PhIntersectRayWithBox(ray, boundsForRay(field, ray));
    if (!crossing) return std::nullopt;
    // A ray that starts within the bounds has a negative entry and is followed from its origin.
    const float entry = std::max(crossing->entry, 0.0f);
    const float exit = std::min(crossing->exit, maxDistance);
    return entry < exit ? findFirstPassage({ray.pointAt(entry), ray.pointAt(exit)}, field) : std::nullopt;
}

void VisitHeightFieldTriangles(const LowHeightField& field, const PhBounds3& bounds,
                               FunctionRef<bool(uint32_t)> visit) {
    if (!bounds.intersects(field.getBounds())) return;
    const PhBounds3 samples = field.toSampleSpace(bounds);
    field.getRangeAround(samples).anyCell([&](uint32_t row, uint32_t column) {
        const HeightRange heights = field.measureHeights({row, row + 1, column, column + 1});
        if (heights.min > samples.max.y || heights.max < samples.min.y) return false;

        // Each cell owns two triangles, numbered from twice its first vertex: vertex 7 gives 14
        // and 15.
        const uint32_t first = 2 * field.vertexAt(row, column);
        // `anyCell` stops on true while `visit` stops on false, hence the negation.
        const auto stopsAt = [&](uint32_t triangle) { return field.isSolid(triangle) && !visit(triangle); };
        return stopsAt(first) || stopsAt(first + 1);
    });
}

HeightFieldFace GetHeightFieldFace(const LowHeightField& field, uint32_t triangle) {
    HeightFieldFace face{field.getTriangle(triangle), {}};
    std::ranges::transform(field.getTriangleEdges(triangle), face.edges.begin(),
                           [&](uint32_t edge) { return describeEdge(field, triangle, edge); });

    // One negative horizontal scale reverses the winding, two cancel out, and a flipped field
    // reverses it once more.
    const bool isMirrored = (field.getScale().x < 0) != (field.getScale().z < 0);
    if (isMirrored != field.isFlipped()) {
        std::swap(face.triangle.verts[1], face.triangle.verts[2]);
        // With vertices 1 and 2 swapped, the edges 01, 12, 20 have to be listed as 02, 21, 10,
        // which is the old order backwards.
        std::ranges::reverse(face.edges);
    }
    return face;
}

}  // namespace ph
