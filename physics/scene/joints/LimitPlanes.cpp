/*
 * Holds the planes that confine one point of a joint, and turns each plane the point has crossed
 * into a solver row. The point is stored in the frame of its own actor and the planes in that of
 * the other, so both follow their bodies without being rewritten. Edits and queries go by
 * published poses, rows by step poses. The point's side decides which body carries the planes, so
 * it must be set before they are added.
 */
#include "physics/scene/joints/LimitPlanes.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {

// The old planes must go, because they are stored relative to the body opposite the old side and
// would be read in the wrong frame after a change of side.
void LimitPlanes::setPoint(const PhVec3& point, int side) {
    purge();
    pointSide = side;
    limitPoint = actorPoseOf(pointBody(), PoseView::kPublished).inverseTransform(point);
}

PhVec3 LimitPlanes::getPoint(PoseView view) const {
    return actorPoseOf(pointBody(), view).transform(limitPoint);
}

void LimitPlanes::add(const PhVec3& normal, const PhVec3& pointInPlane, float restitution) {
    const PhPose pose = actorPoseOf(planeBody(), PoseView::kPublished);
    const PhPlane plane = PhPlane::through(pose.inverseTransform(pointInPlane), pose.inverseRotate(normal).unit());
    planes.push_back({{plane, restitution}, {}});
}

void LimitPlanes::purge() {
    planes.clear();
    remaining = 0;
}

PhPlane LimitPlanes::inWorld(const LimitPlane& limit, PoseView view) const {
    return limit.plane.transformed(actorPoseOf(planeBody(), view).toMatrix());
}

LimitPlanes::Plane LimitPlanes::operator[](size_t index) const {
    const LimitPlane& limit = planes[size() - 1 - index];
    return {inWorld(limit, PoseView::kPublished), limit.restitution};
}

std::optional<LimitPlanes::Plane> LimitPlanes::next() {
    // The element reached is `planes[remaining - 1]`, so the walk runs from newest to oldest, and
    // a plane added midway does not disturb it.
    if (hasMore()) return (*this)[size() - remaining--];
    PhFoundationReport(PhErrorCode::kInvalidOperation,
                       "Joint::getNextLimitPlane: you didn't call resetLimitPlaneIterator first!");
    return std::nullopt;
}

void LimitPlanes::updateRows(Scene& scene, float maxForce) {
    const PhVec3 point = getPoint(PoseView::kStep);
    const PhVec3 velocity = pointVelocityOf(pointBody(), point) - pointVelocityOf(planeBody(), point);
    for (LimitPlane& limit : planes) {
        const PhPlane plane = inWorld(limit, PoseView::kStep);
        if (plane.distance(point) >= 0) {
            limit.row.release();
            continue;
        }
        // Like a shape, the point rests a skin deep, so that its row does not come and go.
        limit.row.set(scene, {pointBody(), planeBody()},
                      {.kind = DynCustomKind::kLinear,
                       .points = {point, point},
                       .directions = {plane.normal, plane.normal},
                       .error = plane.distance(point) + sdkParameters[PhParameter::kSkinWidth],
                       .targetVelocity = std::max(0.0f, -limit.restitution * dot(velocity, plane.normal)),
                       .maxImpulse = maxForce});
    }
}

void LimitPlanes::releaseRows() {
    for (LimitPlane& limit : planes) limit.row.release();
}

std::optional<float> LimitPlanes::findOverload(float maxForce) const {
    for (const LimitPlane& limit : planes) {
        // A plane without a row is passed over before its load is read.
        if (limit.row.exists() && limit.row.getLoad() >= maxForce) return limit.row.getLoad();
    }
    return std::nullopt;
}

}  // namespace ph
