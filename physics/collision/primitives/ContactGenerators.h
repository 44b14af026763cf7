#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/math/Primitives.h"

// The contacts of each pair of solids, given in world space. Every generator returns whether it reported any.
// `restDepth` is for the `RimRule`; with 0 all that overlaps has contacts.

namespace ph {

/// One contact between the surfaces, nearer to that of the smaller sphere. Touching gives none.
bool LowContactSphereSphere(const PhSphere& a, const PhSphere& b, LowContactCallback& callback);

/// One contact at the sphere's deepest point, also when it only touches.
bool LowContactSpherePlane(const PhSphere& sphere, const PhPlane& plane, LowContactCallback& callback);

/// One contact between the surfaces, nearer to that of the smaller radius. Touching gives none.
bool LowContactSphereCapsule(const PhSphere& sphere, const PhCapsule& capsule, LowContactCallback& callback);

/// One contact at the sphere's deepest point, also when they only touch.
bool LowContactSphereBox(const PhSphere& sphere, const PhBox& box, float restDepth, LowContactCallback& callback);

/// One contact for each cap that reaches into the plane.
bool LowContactPlaneCapsule(const PhPlane& plane, const PhCapsule& capsule, LowContactCallback& callback);

/// One contact for each corner on or behind the plane, up to six.
bool LowContactPlaneBox(const PhPlane& plane, const PhBox& box, LowContactCallback& callback);

/// Up to four contacts for capsules that lie side by side, else one. Touching gives none.
bool LowContactCapsuleCapsule(const PhCapsule& a, const PhCapsule& b, LowContactCallback& callback);

/// Contacts with one normal, at the box edges under the segment and under the caps; at least one
/// whenever they overlap. Touching gives none.
bool LowContactCapsuleBox(const PhCapsule& capsule, const PhBox& box, float restDepth, LowContactCallback& callback);

/// Up to sixteen contacts of one box against the face of the other that it has sunk into least. `pairCache` remembers
/// that face's axis, so that the normal of a resting pair does not flicker between two nearly equal choices.
/// Boxes that meet edge on edge get a contact where the two edges are closest, and up to three beside it.
///
/// It takes the boxes in parts: the processor would have to wait for one that was put together just for the call.
bool LowContactBoxBox(const PhVec3& extentsA, const PhMat34& poseA, const PhVec3& extentsB, const PhMat34& poseB,
                      float restDepth, LowContactCallback& callback, LowPairCache& pairCache,
                      const PhVec3& settling = {});

}  // namespace ph
