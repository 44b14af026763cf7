/*
 * Gives a sphere at most one contact with another sphere, a plane, a capsule or a box. Each
 * generator first rejects pairs that are too far apart, then reports a normal that points from the
 * other solid towards the sphere, or towards `a` for two spheres, and a separation that is
 * negative by the depth of the overlap.
 */
#include "physics/collision/RimRule.h"
#include "physics/collision/primitives/ContactGenerators.h"
#include "physics/geo/Distance.h"

namespace ph {
namespace {

/// Centres closer than this share of the radii give no usable direction.
constexpr float kCoincidentShare = 1e-5f;

/// The contact of a sphere whose centre is inside the box: out through the nearest face.
LowContact leaveThroughNearestFace(const PhSphere& sphere, const PhBox& box, const PhVec3& localCenter) {
    const PhVec3 depths = box.extents - absolute(localCenter);
    const int candidate = depths.x <= depths.y ? 0 : 1;
    // A tie with z goes to z, so a centre in the very middle of a cube leaves along -z.
    const int axis = depths[candidate] < depths.z ? candidate : 2;
    const PhVec3 normal = localCenter[axis] > 0 ? box.rot.column(axis) : -box.rot.column(axis);
    // With extents of 1, a local centre of (0.9, 0, 0) and a radius of 0.5, the x depth of 0.1 is
    // least, so the separation is -0.6.
    return {sphere.center - normal * sphere.radius, normal, -depths[axis] - sphere.radius};
}

}  // namespace

bool LowContactSphereSphere(const PhSphere& a, const PhSphere& b, LowContactCallback& callback) {
    const PhVec3 offset = a.center - b.center;
    const float reach = a.radius + b.radius;
    // Negated so that a NaN distance also counts as a miss.
    if (!(offset.lengthSquared() < square(reach))) return false;

    const float length = offset.length();
    const PhVec3 normal = length > kCoincidentShare * reach ? offset / length : kAxisX;
    // The overlap is split by radius: for radii 1 and 3 with centres 3.6 apart, the point lies 0.9
    // from `a`, between the surfaces at 0.6 and 1, and the separation is -0.4.
    callback.addContact({a.center - normal * (length * a.radius / reach), normal, length - reach});
    return true;
}

bool LowContactSpherePlane(const PhSphere& sphere, const PhPlane& plane, LowContactCallback& callback) {
    const float separation = plane.distance(sphere.center) - sphere.radius;
    if (!(separation <= 0)) return false;
    callback.addContact({sphere.center - plane.normal * sphere.radius, plane.normal, separation});
    return true;
}

bool LowContactSphereCapsule(const PhSphere& sphere, const PhCapsule& capsule, LowContactCallback& callback) {
    const PointLineDistance closest = PhSegmentPointDistSq(capsule.segment, sphere.center);
    const float reach = sphere.radius + capsule.radius;
    if (!(closest.distanceSquared < square(reach))) return false;

    PhVec3 normal = sphere.center - capsule.segment.pointAt(closest.t);
    if (normal.unitize() == 0) normal = kAxisX;
    const float length = std::sqrt(closest.distanceSquared);
    callback.addContact({sphere.center - normal * (length * sphere.radius / reach), normal, length - reach});
    return true;
}

bool LowContactSphereBox(const PhSphere& sphere, const PhBox& box, float restDepth, LowContactCallback& callback) {
    const PhVec3 localCenter = box.toLocal(sphere.center);
    const PhVec3 boxPoint = clamp(localCenter, -box.extents, box.extents);
    // Measured in the box's frame: in the world, rounding could swallow the offset of a centre just outside.
    PhVec3 outward = localCenter - boxPoint;
    if (!(outward.lengthSquared() <= square(sphere.radius))) return false;

    if (RimRule(restDepth).isRollingOnto(sphere.radius, outward)) return false;

    // A gap of 0 means that the centre is inside or on the surface. On the surface the face depth
    // is 0, so both branches give a separation of minus the radius.
    if (const float gap = outward.unitize(); gap > 0) {
        const PhVec3 normal = box.rot * outward;
        callback.addContact({sphere.center - normal * sphere.radius, normal, gap - sphere.radius});
    } else {
        callback.addContact(leaveThroughNearestFace(sphere, box, localCenter));
    }
    return true;
}

}  // namespace ph
