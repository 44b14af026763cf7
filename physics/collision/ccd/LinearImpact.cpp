/*
 * Finds how far along a straight motion two skeletons first come within the epsilon. Three passes
 * share one `EarliestImpact`: moving vertices against fixed triangles, fixed vertices against
 * moving triangles with the motion reversed, then edges against edges. The second pass reads the
 * epsilon of the moving skeleton and the others that of the fixed one, so both should be reset to
 * the same value.
 */
#include "physics/collision/ccd/LinearImpact.h"

#include "physics/collision/ccd/EarliestImpact.h"
#include "physics/collision/ccd/SkeletonLimits.h"

namespace ph {
namespace {

using Edge = CCDPosedSkeleton::Edge;

/// The vertices of `points` travel along `motion`. `normalSign` is -1 when, in truth, the triangles are what moves.
void sweepVertices(const CCDPosedSkeleton& points, const CCDPosedSkeleton& faces, const PhVec3& motion,
                   float normalSign, EarliestImpact& earliest) {
    for (const CCDPosedSkeleton::Triangle& triangle : faces.getTriangles()) {
        const float approach = -dot(triangle.plane.normal, motion);
        if (!(approach > 0)) continue;
        for (const PhVec3& vertex : points.getVertices()) {
            const float distance = triangle.plane.distance(vertex);
            // At distance 0.5, epsilon 0.1 and approach 2 the fraction is 0.2. At distance 0.05 it
            // is clamped to 0, while a vertex behind the plane is dropped by the test below.
            const float fraction = std::max(distance - faces.getEpsilon(), 0.0f) / approach;
            if (distance >= 0 && earliest.isBeatenBy(fraction) &&
                faces.lineCrossesTriangle(CCDLine::fromPointDirection(vertex, motion), triangle)) {
                earliest.offer({fraction, triangle.plane.normal * normalSign});
            }
        }
    }
}

void sweepEdges(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& fixed, const PhVec3& motion,
                EarliestImpact& earliest) {
    // Between edges that are parallel, or that slide along each other, the time of crossing is rounding noise.
    constexpr float kMinSine = 1e-4f;

    for (const Edge& mover : moving.getEdges()) {
        // Moving a line by t * motion adds t * cross(motion, direction) to its moment, so its side
        // product with a fixed line changes linearly in t, and one division finds the zero.
        const PhVec3 momentRate = cross(motion, mover.line.direction);
        const float minRateSquared = square(kMinSine) * motion.lengthSquared() * mover.line.direction.lengthSquared();
        for (const Edge& edge : fixed.getEdges()) {
            const float rate = dot(momentRate, edge.line.direction);
            // Both sides are squared to avoid roots. Equality also skips, which keeps a zero
            // motion or an edge of no length from dividing by zero.
            if (square(rate) <= minRateSquared * edge.line.direction.lengthSquared()) continue;

            const float atEdge = -mover.line.side(edge.line) / rate;
            const float atOffset = -mover.line.side(edge.offsetLine) / rate;
            // From outside, the pushed-out line is met before the edge. Times of 0.3 and then 0.4
            // stop at 0.3, and -0.1 and then 0.2 stop at 0, but an offset met at 0.5 after the
            // edge at 0.4 means an arrival from behind.
            const bool comesFromOutside = atEdge >= 0 && atOffset <= atEdge;
            const float fraction = std::max(atOffset, 0.0f);
            // The times hold for endless lines. Seen along the motion the segments do not shift
            // against each other, so their starting positions can decide whether they really
            // cross.
            if (comesFromOutside && earliest.isBeatenBy(fraction) &&
                segmentsCross(moving.getEnds(mover), fixed.getEnds(edge), motion)) {
                const PhVec3 normal = cross(mover.line.direction, edge.line.direction).unit();
                // `rate` equals dot(motion, cross of the two directions). If it is positive, that
                // cross product points along the motion and must be flipped to point back at the
                // mover.
                earliest.offer({fraction, rate > 0 ? -normal : normal});
            }
        }
    }
}

std::optional<CCDImpact> search(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& fixed, const PhVec3& motion) {
    EarliestImpact earliest;
    sweepVertices(moving, fixed, motion, 1, earliest);
    sweepVertices(fixed, moving, -motion, -1, earliest);
    sweepEdges(moving, fixed, motion, earliest);
    return earliest.get();
}

}  // namespace

std::optional<CCDImpact> linearTimeOfImpact(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& fixed,
                                            const PhVec3& motion) {
    return search(moving, fixed, motion);
}

std::optional<CCDImpact> linearMeshTimeOfImpact(const CCDPosedSkeleton& moving, const CCDPosedSkeleton& mesh,
                                                const PhVec3& motion) {
    if (mesh.getTriangles().empty()) return std::nullopt;
    warnOfManyVertices(moving);
    return search(moving, mesh, motion);
}

}  // namespace ph
