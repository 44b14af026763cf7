/*
 * Contacts of a capsule or a box with a plane, found from the signed distances of cap centres or
 * corners; the plane is the first solid, so the normal is the plane's own, reversed.
 */
#include "physics/collision/primitives/BoxCorners.h"
#include "physics/collision/primitives/ContactGenerators.h"

namespace ph {

bool LowContactPlaneCapsule(const PhPlane& plane, const PhCapsule& capsule, LowContactCallback& callback) {
    bool touching = false;
    for (const PhVec3& end : {capsule.segment.p0, capsule.segment.p1}) {
        const float height = plane.distance(end);
        if (height < capsule.radius) {
            callback.addContact({end - plane.normal * capsule.radius, -plane.normal, height - capsule.radius});
            touching = true;
        }
    }
    return touching;
}

bool LowContactPlaneBox(const PhPlane& plane, const PhBox& box, LowContactCallback& callback) {
    constexpr int kMaxContacts = 6;
    int count = 0;
    for (const PhVec3& corner : cornersWithZFastest(box)) {
        const float height = plane.distance(corner);
        if (height <= 0) {
            callback.addContact({corner, -plane.normal, height});
            // Corners are taken by number, not by depth: a box wholly behind the plane reports 0
            // to 5 and drops 6 and 7.
            if (++count == kMaxContacts) break;
        }
    }
    return count > 0;
}

}  // namespace ph
