#include "physics/collision/ccd/RotationalImpact.h"

#include "physics/collision/ccd/EarliestImpact.h"
#include "physics/collision/ccd/SkeletonLimits.h"
#include "physics/geo/Overlap.h"

namespace ph {
namespace {

using Edge = CCDPosedSkeleton::Edge;
using Triangle = CCDPosedSkeleton::Triangle;

/// A turning feature on its way to a plane or line. That is unbounded, so whether the feature is over the triangle or
/// edge itself has yet to be seen: at `stop`, or else at `touch`, for the arc may curve onto it in between.
struct Approach {
    float stop;                  ///< The x at which it comes within the epsilon.
    std::optional<float> touch;  ///< The x at which it would arrive, if the turn goes that far.
};

/// `distance` is to the plane or line, and `gap` to its pushed-out copy.
std::optional<float> findStop(const Sinusoid& distance, const Sinusoid& gap) {
    if (gap.at(0) > 0) return gap.findFall();
    if (distance.at(0) >= 0 && gap.sine <= 0) return 0.0f;

    // It starts near and parts, or starts behind. It stops on its way back, or, if it never gets clear, where it turns.
    const std::optional<float> peak = gap.findPeak();
    if (!peak || distance.at(*peak) < 0) return std::nullopt;
    return gap.at(*peak) > 0 ? gap.findFall() : peak;
}

std::optional<Approach> findApproach(const Sinusoid& distance, const Sinusoid& gap, const CCDTurn& turn) {
    const std::optional<float> stop = findStop(distance, gap);
    if (!stop || *stop > turn.getLimit()) return std::nullopt;
    const std::optional<float> touch = distance.findFall();
    return Approach{*stop, touch <= turn.getLimit() ? touch : std::nullopt};
}

/// The fraction of the turn at which the point meets one of the skeleton's triangles.
std::optional<float> rotatingPointTriangle(const PhVec3& point, const CCDPosedSkeleton& faces, const Triangle& triangle,
                                           const CCDTurn& turn) {
    const Sinusoid distance = turn.project(point, triangle.plane.normal) + triangle.plane.d;
    const std::optional<Approach> approach = findApproach(distance, distance + -faces.getEpsilon(), turn);
    if (!approach) return std::nullopt;

    const auto headsIntoTriangle = [&](float x) {
        const PhVec3 place = turn.rotate(point, x);
        return faces.lineCrossesTriangle(CCDLine::fromPointDirection(place, turn.velocityAt(place)), triangle);
    };
    const bool hits = headsIntoTriangle(approach->stop) || (approach->touch && headsIntoTriangle(*approach->touch));
    return hits ? std::optional(turn.fractionAt(approach->stop)) : std::nullopt;
}

/// `line.side(fixed)` while the line turns.
Sinusoid turningSide(const CCDLine& line, const CCDLine& fixed, const CCDTurn& turn) {
    return turn.project(line.direction, fixed.moment) + turn.project(line.moment, fixed.direction);
}

/// The common normal of two edges that pass over each other, if `sign` times their cross product points outward.
std::optional<PhVec3> findCrossingNormal(const PhSegment& turned, const PhSegment& fixed, const PhVec3& outward,
                                         float sign) {
    // The side product also vanishes where two edges are parallel, however far apart.
    constexpr float kMinSine = 1e-3f;
    const PhVec3 normal = cross(turned.direction().unit(), fixed.direction().unit()) * sign;
    const bool crossing =
        normal.lengthSquared() > square(kMinSine) && dot(normal, outward) >= 0 && segmentsCross(turned, fixed, normal);
    return crossing ? std::optional(normal.unit()) : std::nullopt;
}

void rotatingEdgeEdge(const PhSegment& turning, const CCDPosedSkeleton& fixed, const Edge& edge, const CCDTurn& turn,
                      EarliestImpact& earliest) {
    const CCDLine line = CCDLine::fromPoints(turning);
    const Sinusoid distance = turningSide(line, edge.line, turn);
    const Sinusoid gap = turningSide(line, edge.offsetLine, turn);

    // Which sign of the side product is the outside is known only once the edges have turned to where they meet.
    for (const float sign : {1.0f, -1.0f}) {
        const std::optional<Approach> approach = findApproach(distance * sign, gap * sign, turn);
        if (!approach) continue;
        const auto normalAt = [&](float x, float offset) {
            const PhSegment turned{turn.rotate(turning.p0, x), turn.rotate(turning.p1, x)};
            const PhSegment target = fixed.getEnds(edge).transformed({.t = edge.normal * offset});
            return findCrossingNormal(turned, target, edge.normal, sign);
        };
        std::optional<PhVec3> normal = normalAt(approach->stop, fixed.getEpsilon());
        if (!normal && approach->touch) normal = normalAt(*approach->touch, 0);
        if (normal) earliest.offer({turn.fractionAt(approach->stop), *normal});
    }
}

/// The vertices of `points` turn. `normalSign` is -1 when, in truth, the triangles do.
void turnVertices(const CCDPosedSkeleton& points, const CCDPosedSkeleton& faces, const CCDTurn& turn, float normalSign,
                  EarliestImpact& earliest) {
    for (const PhVec3& vertex : points.getVertices()) {
        PhBounds3 arc;
        turn.growArcBox(vertex, arc);
        arc = arc.fattened(faces.getEpsilon());
        for (const Triangle& triangle : faces.getTriangles()) {
            if (!arc.intersects(faces.getCorners(triangle).bounds())) continue;
            if (const std::optional<float> fraction = rotatingPointTriangle(vertex, faces, triangle, turn))
                earliest.offer({*fraction, triangle.plane.normal * normalSign});
        }
    }
}

void turnEdges(const CCDPosedSkeleton& turning, const CCDPosedSkeleton& fixed, const CCDTurn& turn,
               EarliestImpact& earliest) {
    for (const Edge& mover : turning.getEdges()) {
        const PhSegment ends = turning.getEnds(mover);
        PhBounds3 arcs;
        turn.growArcBox(ends.p0, arcs);
        turn.growArcBox(ends.p1, arcs);
        arcs = arcs.fattened(fixed.getEpsilon());
        for (const Edge& edge : fixed.getEdges()) {
            if (PhSegmentAABBOverlap(fixed.getEnds(edge), arcs)) rotatingEdgeEdge(ends, fixed, edge, turn, earliest);
        }
    }
}

}  // namespace

std::optional<CCDImpact> rotationalTimeOfImpact(const CCDPosedSkeleton& turning, const CCDPosedSkeleton& fixed,
                                                const CCDTurn& turn) {
    warnOfManyEdges(fixed);
    warnOfManyVertices(fixed);
    return rotationalMeshTimeOfImpact(turning, fixed, turn);
}

std::optional<CCDImpact> rotationalMeshTimeOfImpact(const CCDPosedSkeleton& turning, const CCDPosedSkeleton& mesh,
                                                    const CCDTurn& turn) {
    EarliestImpact earliest;
    turnVertices(turning, mesh, turn, 1, earliest);
    turnVertices(mesh, turning, turn.reversed(), -1, earliest);
    turnEdges(turning, mesh, turn, earliest);
    return earliest.get();
}

}  // namespace ph
