#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/collision/sweeps/SweepTable.h"
#include "physics/controller/movement/TouchedGeometry.h"
#include "physics/geo/Distance.h"
#include "physics/geo/Overlap.h"

namespace ph {
namespace {

constexpr float kInsetShare = 0.0025f;

/// The cosine of the most grazing contact for which the whole difference is taken off.
constexpr float kMinApproach = 0.1f;

/// The upward part of the normal of a surface that certainly carries a character.
constexpr float kFootingNormal = 0.9f;

/// So many of its lengths a lift may rise in one long frame without losing a character on it.
constexpr float kMaxRideJump = 2;

}  // namespace

bool isLooseBody(const PhShape& shape) {
    const PhActor& actor = shape.getActor();
    return actor.isDynamic() && !actor.readBodyFlag(PhBodyFlag::kKinematic);
}

std::optional<TriangleSweepHit> TouchedGeometry::sweepMesh(const PhBox& box, const TouchedMesh& mesh,
                                                           const SweepPath& path, uint32_t first) const {
    const auto edges = std::span(edgeNormals).subspan(mesh.first, mesh.count);
    // Without flags every edge counts: a box would sink into the ridges that a mesh takes for too flat to be hit.
    return SweepBoxVsTriangles(box.bounds(), trianglesOf(mesh), edges, {}, path, first);
}

std::optional<TriangleSweepHit> TouchedGeometry::sweepMesh(const UprightCapsule& capsule, const TouchedMesh& mesh,
                                                           const SweepPath& path, uint32_t first) const {
    return SweepUpAxisCapsuleVsTriangles(capsule, trianglesOf(mesh), path, first);
}

bool TouchedGeometry::overlapsMesh(const PhBox& box, const TouchedMesh& mesh) const {
    return std::ranges::any_of(trianglesOf(mesh), [&](const PhTriangle& triangle) {
        return PhTriangleAABBOverlap(triangle, box.center, box.extents);
    });
}

bool TouchedGeometry::overlapsMesh(const UprightCapsule& capsule, const TouchedMesh& mesh) const {
    const PhCapsule whole = capsule.toCapsule();
    const PhBounds3 bounds = whole.bounds();
    return std::ranges::any_of(trianglesOf(mesh), [&](const PhTriangle& triangle) {
        return bounds.intersects(triangle.bounds()) &&
               SegmentTriangleDistSq(whole.segment, triangle).distanceSquared < square(whole.radius);
    });
}

template <class Mover>
std::optional<SweptContact> TouchedGeometry::sweepRecords(std::span<const Record> obstacles, const Mover& mover,
                                                          SweepPath path, uint32_t& firstTriangle,
                                                          std::span<const PhShape* const> passed) const {
    const auto sweep = [&]<class Solid>(const Solid& solid) -> std::optional<SweepHit> {
        if constexpr (std::is_same_v<Solid, TouchedMesh>) {
            if (solid.count == 0) return std::nullopt;
            const auto hit = sweepMesh(mover, solid, path, firstTriangle);
            // Like other solids, a hull stops no character that it overlaps, or a leaning one would hold it.
            if (hit && solid.isHull && overlapsMesh(mover, solid)) return std::nullopt;
            if (hit) firstTriangle = hit->triangle;
            return hit;
        } else if constexpr (std::is_same_v<Mover, UprightCapsule>) {
            return SweepAgainst(mover.toCapsule(), solid, path);
        } else {
            return SweepAgainst(mover, solid, path);
        }
    };

    std::optional<SweptContact> nearest;
    for (const Record& record : obstacles) {
        if (!passed.empty() && std::ranges::find(passed, record.shape) != passed.end()) continue;
        const std::optional<SweepHit> hit = std::visit(sweep, record.solid);
        if (!hit || hit->distance >= path.length) continue;
        path.length = hit->distance;
        nearest = {hit->distance, cachedBox.center + hit->point, hit->normal, record.shape, record.controller,
                   record.height};
    }
    return nearest;
}

float TouchedGeometry::getInset(const SweptVolume& volume) {
    const PhVec3 size = volume.halfSize();
    return kInsetShare * std::min({size.x, size.y, size.z});
}

std::optional<SweptContact> TouchedGeometry::sweep(std::span<const Record> obstacles, const SweptVolume& volume,
                                                   const SweepPath& path, uint32_t& firstTriangle,
                                                   std::span<const PhShape* const> passed) const {
    const float inset = getInset(volume);
    const SweepPath longer{path.direction, path.length + 2 * inset};
    const PhVec3d origin = cachedBox.center + path.direction * inset;

    auto contact = volume.isBox()
                       ? sweepRecords(obstacles, volume.asBox(origin, inset), longer, firstTriangle, passed)
                       : sweepRecords(obstacles, volume.asCapsule(origin, inset), longer, firstTriangle, passed);
    if (contact) {
        // A box has lost the inset on each of its axes.
        const float depth = volume.isBox() ? dot(absolute(contact->normal), PhVec3(inset)) : inset;
        const float approach = std::max(-dot(contact->normal, path.direction), kMinApproach);
        contact->distance = std::max(contact->distance - inset - depth / approach, 0.0f);
    }
    return contact;
}

PhVec3 TouchedGeometry::findWayOutOfOthers(const SweptVolume& capsule) const {
    const int up = capsule.upAxis;
    const PhVec3 center = capsule.position - cachedBox.center;
    const float radius = capsule.radius - getInset(capsule);
    PhVec3 way;
    for (const Record& record : std::span(records).subspan(shapeRecords)) {
        const auto* other = std::get_if<PhCapsule>(&record.solid);
        if (!other) continue;
        const PhVec3 between = center - (other->segment.p0 + other->segment.p1) * 0.5f;
        const float halfHeights = (capsule.height + std::abs((other->segment.p1 - other->segment.p0)[up])) / 2;
        // A character on the head of another has no reason to slide off.
        const float above = std::max(std::abs(between[up]) - halfHeights, 0.0f);
        if (above > std::min(radius, other->radius) / 2) continue;
        const PhVec3 apart = between - PhVec3::unitAxis(up) * between[up];
        if (std::hypot(apart.length(), above) >= radius + other->radius) continue;
        way += apart.unit();
    }
    return way;
}

std::optional<SweptContact> TouchedGeometry::sweepLifted(const SweptVolume& volume, SweepPath path, float lift) {
    auto nearest = sweepAll(volume, path, Slot::kSide, Obstacles::kShapes);
    const SweptVolume whole = volume.withoutLift(lift);
    // A character that is no higher than two steps would climb onto others of its size.
    const bool stepsOver = 2 * lift < volume.getLength();
    for (const Record& other : std::span(records).subspan(shapeRecords)) {
        if (nearest) path.length = nearest->distance;
        uint32_t firstTriangle = 0;
        const SweptVolume& mover = stepsOver && other.height <= lift ? volume : whole;
        if (const auto contact = sweep({&other, 1}, mover, path, firstTriangle)) nearest = contact;
    }
    return nearest;
}

PhVec3 TouchedGeometry::Place::carry(const PhVec3d& point, const Place& to) const {
    const PhVec3 arm = point - PhVec3d::fromFloat(pose.t);
    PhVec3 inShape = pose.inverseRotate(arm);
    for (int axis = 0; axis < 3; ++axis) {
        if (size[axis] > 0 && to.size[axis] > 0) inShape[axis] *= to.size[axis] / size[axis];
    }
    return to.pose.rotate(inShape) - arm + (to.pose.t - pose.t) + (to.yielded - yielded);
}

std::optional<SweptContact> TouchedGeometry::meetOnWayBack(const Record& record, SweptVolume volume, const PhVec3& way,
                                                           float skinWidth) const {
    if (way.isZero()) return std::nullopt;
    volume.position = volume.position + way;
    const SweepPath back = SweepPath::fromMotion(-way);
    uint32_t firstTriangle = 0;
    return sweep({&record, 1}, volume, {back.direction, back.length + skinWidth}, firstTriangle);
}

/// An obstacle that has gone farther than it is long was put elsewhere, and did not pass by.
bool TouchedGeometry::hasJumped(const Record& record, const Place& former, float lengths) {
    const PhVec3 reach = record.shape ? record.shape->getWorldBounds().extents() : PhVec3(kMaxFloat);
    const float way = (record.place.pose.t - former.pose.t).length();
    return way > lengths * 2 * std::max({reach.x, reach.y, reach.z});
}

void TouchedGeometry::visitMoved(const SweptVolume& volume, MovedVisitor visit) {
    // Mostly the obstacles are found in the same order again.
    size_t next = 0;
    for (Record& record : records) {
        const Place& now = record.place;
        if (next >= formerPlaces.size() || formerPlaces[next].obstacle != now.obstacle) {
            next = static_cast<size_t>(std::ranges::find(formerPlaces, now.obstacle, &Place::obstacle) -
                                       formerPlaces.begin());
            if (next == formerPlaces.size()) continue;
        }
        const Place& former = formerPlaces[next++];
        if (former.pose == now.pose && former.size == now.size && former.yielded == now.yielded) continue;

        // Thin and fast, it may be too far off to have been copied because it has passed by, or sunk below the volume.
        if (record.shape && std::holds_alternative<TouchedMesh>(record.solid)) {
            const PhVec3 itsWay = former.carry(volume.position, now);
            const bool mayBeGone = itsWay.length() > volume.reachAlong(itsWay.unit()) || itsWay[volume.upAxis] < 0;
            if (const auto solid = mayBeGone ? copySimple(*record.shape) : std::nullopt) record.solid = *solid;
        }
        visit(record, former);
    }
}

float TouchedGeometry::findSinking(const SweptVolume& volume, float skinWidth) {
    const PhVec3 up = PhVec3::unitAxis(volume.upAxis);
    const PhVec3d foot = volume.position - up * volume.halfSize()[volume.upAxis];
    float deepest = 0;
    visitMoved(volume, [&](const Record& record, const Place& former) {
        const PhVec3 way = former.carry(foot, record.place);
        const float sunk = -dot(way, up);
        if (sunk <= deepest || hasJumped(record, former, kMaxRideJump)) return;
        SweptVolume onBoard = volume;
        onBoard.position = volume.position + way;
        uint32_t firstTriangle = 0;
        const auto ground = sweep({&record, 1}, onBoard, {-up, 2 * skinWidth}, firstTriangle);
        if (ground && dot(ground->normal, up) > kFootingNormal) deepest = sunk;
    });
    return deepest;
}

void TouchedGeometry::visitPushes(const SweptVolume& volume, float skinWidth, PushVisitor visit) {
    visitMoved(volume, [&](const Record& record, const Place& former) {
        const Place& now = record.place;
        // A shape that turns or grows takes each corner another way, and the character itself does neither.
        const bool isOneWay = former.pose.M == now.pose.M && former.size == now.size;
        for (int corner = 0; corner < (isOneWay ? 1 : volume.countCorners()); ++corner) {
            const PhVec3 way = former.carry(volume.position + volume.getCorner(corner), now);
            visitPushesOf(record, former, volume, way, skinWidth, visit);
        }
        // Ground that mostly slides along is hardly met on that way.
        visitPushesOf(record, former, volume, PhVec3::unitAxis(volume.upAxis) * skinWidth, skinWidth, visit);
    });
}

void TouchedGeometry::visitPushesOf(const Record& record, const Place& former, const SweptVolume& volume,
                                    const PhVec3& way, float skinWidth, PushVisitor visit) const {
    const Place& now = record.place;
    const TouchedMesh* mesh = std::get_if<TouchedMesh>(&record.solid);
    // In one mesh, a wall hides the next one until there is room to it, even if it does not push.
    const int mostWalls = mesh && !mesh->isHull ? 3 : 1;
    SweptVolume yielding = volume;
    PhVec3 aside;
    for (int wall = 0; wall < mostWalls; ++wall) {
        const auto contact = meetOnWayBack(record, yielding, way, skinWidth);
        if (!contact) return;
        const PhVec3& normal = contact->normal;

        const bool stoodOnIt = contact->distance <= 2 * skinWidth && normal[volume.upAxis] > kFootingNormal;
        if (hasJumped(record, former, stoodOnIt ? kMaxRideJump : 1)) return;

        // The obstacle pushes only as far as it has moved itself where they meet, which may be far from that corner. As
        // it turns, that is more along its former normal than along the present one, or less. The sweep starts a skin
        // beyond that: a wall that turns comes a little nearer than its straight way tells.
        const PhVec3 wayBack = now.carry(contact->point, former);
        const PhVec3 formerNormal = former.pose.rotate(now.pose.inverseRotate(normal));
        const float approach = std::max({-dot(wayBack, normal), -dot(wayBack, formerNormal), 0.0f});
        auto push = meetOnWayBack(record, yielding, normal * (approach + skinWidth), skinWidth);
        if (!push) return;
        push->distance -= approach + skinWidth + dot(yielding.position - volume.position, normal);
        aside += normal * skinWidth;
        yielding.position = volume.position + (visit(former, *push, approach) + aside);
    }
}

}  // namespace ph
