#include "physics/collision/RimRule.h"
#include "physics/collision/primitives/BoxCorners.h"
#include "physics/collision/primitives/ContactGenerators.h"
#include "physics/geo/Distance.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// Capsules whose axes have a larger cosine lie side by side and need more than one contact to rest.
constexpr float kSideBySideCosine = 0.9998f;
/// How far an end may stick out past the other segment, as a fraction of that segment's length.
constexpr float kOverhang = 0.001f;
/// Closer together than this share of the radii, two segments give no usable direction.
constexpr float kMinOffsetShare = 1e-3f;
/// How much the edges of a box are lengthened, as a share of the radius, so that no segment slips past their ends.
constexpr float kBoxEdgeExtension = 0.02f;
constexpr float kMinCrossing = 1e-6f;

/// Contacts between the ends of `other` and the side of `base`. `sign` is +1 when `base` is the first shape, else -1.
int contactEndsWithSide(const PhCapsule& base, const PhCapsule& other, float sign, LowContactCallback& callback) {
    PhVec3 axis = base.segment.direction();
    const float length = axis.unitize();
    int count = 0;
    for (const PhVec3& end : {other.segment.p0, other.segment.p1}) {
        const float along = dot(end - base.segment.p0, axis);
        if (along < -kOverhang * length || along > length + kOverhang * length) continue;

        const PhVec3 foot = base.segment.p0 + axis * along;
        const PhVec3 offset = (foot - end) * sign;
        const float reach = base.radius + other.radius;
        const float length = offset.length();
        if (length <= kMinOffsetShare * reach || length >= reach) continue;

        const PhVec3 normal = offset.unit();
        const float fromFirst = length * (sign > 0 ? base : other).radius / reach;
        callback.addContact({(sign > 0 ? foot : end) - normal * fromFirst, normal, length - reach});
        ++count;
    }
    return count;
}

/// For a segment that passes through the box: the way out along which they overlap least.
LowContact leastOverlapContact(const PhVec3& point, const PhCapsule& capsule, const PhBox& box) {
    const PhVec3 offset = capsule.segment.center() - box.center;
    const PhVec3 direction = capsule.segment.direction();
    float leastOverlap = kMaxFloat;
    PhVec3 best;
    const auto consider = [&](const PhVec3& axis) {
        const float capsuleRadius = std::fabs(dot(direction, axis)) / 2 + capsule.radius;
        const float overlap = capsuleRadius + box.radiusAlong(axis) - std::fabs(dot(offset, axis));
        if (overlap < leastOverlap) {
            leastOverlap = overlap;
            best = axis;
        }
    };

    for (int i = 0; i < 3; ++i) consider(box.rot.column(i));
    for (int i = 0; i < 3; ++i) {
        const PhVec3 axis = cross(direction.unit(), box.rot.column(i));
        const PhVec3 size = absolute(axis);
        if (size[largestAxis(size)] > kMinCrossing) consider(axis.unit());
    }
    return {point, dot(offset, best) < 0 ? -best : best, -leastOverlap};
}

/// Contacts at the box edges that cross the segment when seen along the normal. `side` is +1 when the segment floats
/// above those edges and -1 when it has sunk below them.
int contactBoxEdges(const PhCapsule& capsule, const PhBox& box, const PhVec3& normal, float side,
                    LowContactCallback& callback) {
    const std::array<PhVec3, 8> corners = cornersWithZFastest(box);
    int count = 0;
    for (const auto [from, to] : kEdgesByBits) {
        const PhSegment edge = ExtendSegment({corners[from], corners[to]}, kBoxEdgeExtension * capsule.radius);
        const auto hit = LowSweepSegmentAgainstSegment(edge, normal * side, capsule.segment);
        if (hit && hit->distance * side < capsule.radius) {
            const float separation = hit->distance * side - capsule.radius;
            callback.addContact({hit->point + normal * separation, normal, separation});
            ++count;
        }
    }
    return count;
}

int contactEndCaps(const PhCapsule& capsule, const PhBox& box, const PhVec3& normal, LowContactCallback& callback) {
    const PhVec3 down = box.rot.transposeMultiply(-normal);
    int count = 0;
    for (const PhVec3& end : {capsule.segment.p0, capsule.segment.p1}) {
        const auto crossing = PhIntersectRayWithBox({box.toLocal(end), down}, box.localBounds());
        if (crossing && crossing->entry < capsule.radius) {
            callback.addContact({end - normal * capsule.radius, normal, crossing->entry - capsule.radius});
            ++count;
        }
    }
    return count;
}

}  // namespace

bool LowContactCapsuleCapsule(const PhCapsule& a, const PhCapsule& b, LowContactCallback& callback) {
    const SegmentDistance closest = SegmentSegmentDistSq(a.segment, b.segment);
    const float reach = a.radius + b.radius;
    if (!(closest.distanceSquared < square(reach))) return false;

    PhVec3 axisA = a.segment.direction();
    const float lengthA = axisA.unitize();
    if (std::fabs(dot(axisA, b.segment.direction().unit())) > kSideBySideCosine) {
        const int onA = contactEndsWithSide(a, b, 1, callback);
        const int onB = contactEndsWithSide(b, a, -1, callback);
        if (onA + onB > 0) return true;
    }

    const PhVec3 pointA = a.segment.pointAt(closest.s);
    const PhVec3 offset = pointA - b.segment.pointAt(closest.t);
    const PhVec3 fallback = lengthA > 0 ? axisA : kAxisX;
    const PhVec3 normal = offset.lengthSquared() >= square(kMinOffsetShare * reach) ? offset.unit() : fallback;
    const float length = std::sqrt(closest.distanceSquared);
    callback.addContact({pointA - normal * (length * a.radius / reach), normal, length - reach});
    return true;
}

bool LowContactCapsuleBox(const PhCapsule& capsule, const PhBox& box, float restDepth, LowContactCallback& callback) {
    const BoxDistance closest = SegmentBoxDistSq(capsule.segment, box);
    if (!(closest.distanceSquared < square(capsule.radius))) return false;

    const PhVec3 boxPoint = box.toWorld(closest.boxPoint);
    const PhVec3 offset = capsule.segment.pointAt(closest.t) - boxPoint;
    if (RimRule(restDepth).isRollingOnto(capsule.radius, box.rot.transposeMultiply(offset))) return false;

    const bool sunk = closest.distanceSquared == 0 || offset.isZero();
    const LowContact deepest = sunk ? leastOverlapContact(boxPoint, capsule, box)
                                    : LowContact{boxPoint, offset.unit(), offset.length() - capsule.radius};

    const int atEdges = contactBoxEdges(capsule, box, deepest.normal, sunk ? -1 : 1, callback);
    const int atCaps = contactEndCaps(capsule, box, deepest.normal, callback);
    // A segment that skewers a thin box comes near no edge, and has both ends clear of it.
    if (atEdges + atCaps == 0) callback.addContact(deepest);
    return true;
}

}  // namespace ph
