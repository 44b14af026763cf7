#include "physics/collision/SolidEntry.h"

#include <algorithm>
#include <array>
#include <utility>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/RimRule.h"
#include "physics/foundation/math/Scalar.h"
#include "physics/mesh/convex/ConvexMesh.h"

namespace ph {
namespace {

/// A solid at rest lies no deeper in another than this many rest depths.
constexpr float kSlack = 1.3f;
/// The cosine of the steepest ground.
constexpr float kLevel = 0.7f;

class ContactList final : public LowContactCallback {
public:
    explicit ContactList(LowArray<LowContact>& scratch) : contacts(scratch) {}
    void addContact(const LowContact& contact) override { contacts.push_back(contact); }

private:
    LowArray<LowContact>& contacts;
};

float reachOf(const LowGeometry& solid) {
    if (solid.type == LowGeometryType::kConvex) return solid.convexMesh->getBounds().extents().length();
    return solid.radius + solid.halfHeight + solid.halfExtents.length();
}

/// A hull may lie far from the origin of its points, as a part of a larger model does.
PhVec3 middleOf(const LowGeometry& solid, const LowCachedTransform& pose) {
    return solid.type == LowGeometryType::kConvex ? pose.transform(solid.convexMesh->getBounds().center()) : pose.t;
}

class SolidEntry {
public:
    SolidEntry(LowContactMethod contactMethod, const LowGeometry& geometry0, const LowGeometry& geometry1,
               const LowCachedTransform& transform0, const LowCachedTransform& transform1,
               const LowContactMethodContext& methodContext)
        : method(contactMethod),
          g0(geometry0),
          g1(geometry1),
          now{transform0, transform1},
          context(methodContext),
          motion(*methodContext.motion),
          turnedWay(LowTurnedWay(motion, geometry0, geometry1)),
          steadier(motion.turns[0].rotation.lengthSquared() < motion.turns[1].rotation.lengthSquared() ? 0 : 1),
          contacts(methodContext.threadCache.entryContacts) {}

    void findContacts() {
        if (g0.type == LowGeometryType::kSphere && g1.type == LowGeometryType::kSphere) return findContactOfBalls();
        if (PhVec3& overshoot = context.pairCache.overshoot; !overshoot.isZero()) {
            const PhVec3 inward = carry(overshoot.unit(), motion.turnBack(now, 1), now);
            const auto leavesFrom = [&](float depth, float mostCosine) {
                overshoot = inward * depth;
                return depth > 0 && touchesBefore(overshoot, now) && dot(deepest().normal, inward) < mostCosine;
            };
            // A solid that has turned meanwhile may be less deep, but leaves as before while its middle is in.
            if (leavesFrom(overshoot.length() + measureAdvance(-inward, 1), kLevel)) return;
            if (leavesFrom(measureMiddle(inward), -kLevel)) return;
            forgetEntry();
        }
        if (touchesBefore({}, now) && !couldHaveComeIn()) followBack();
    }

    bool giveContacts(LowContactCallback& callback) const {
        for (const LowContact& contact : contacts) callback.addContact(contact);
        return !contacts.empty();
    }

private:
    using Poses = std::array<LowCachedTransform, 2>;

    /// Balls push each other along the line on which they first touched. At the end of a fast step it is quite another.
    void findContactOfBalls() {
        const PhVec3 overshoot = std::exchange(context.pairCache.overshoot, {});
        if (!touchesBefore({}, now)) return;
        LowContact& contact = contacts[0];
        const PhVec3 offset = now[0].t - now[1].t;
        // The solids may be parts of bodies that spin.
        const Poses before = motion.turnBack(now, 1);
        const PhVec3 way = motion.way + offset - (before[0].t - before[1].t);
        const float reach = g0.radius + g1.radius;
        if (!overshoot.isZero()) {
            contact.normal = -overshoot.unit();
        } else if (const float share = findShareSinceTouch(offset, way, reach); share < 1) {
            contact.normal = (offset - way * share).unit();
        }
        contact.separation = dot(offset, contact.normal) - reach;
        contact.point = now[0].t - contact.normal * g0.radius;
        contact.gap = contact.normal * reach - offset;
        // Once their centres have passed each other, the shortest way out would be on through.
        if (contact.separation < -reach) context.pairCache.overshoot = contact.normal * contact.separation;
    }

    /// Which share of the last step two balls have spent in each other.
    static float findShareSinceTouch(const PhVec3& offset, const PhVec3& way, float reach) {
        constexpr float kRounding = 1e-3f;
        const float squaredWay = way.lengthSquared();
        const float along = dot(offset, way);
        const float root = std::sqrt(square(along) + squaredWay * (square(reach) - offset.lengthSquared()));
        return (along + root) / squaredWay - kRounding;
    }

    /// Finds the contacts that the solids would have, turned like this, if the first had not come the last stretch of
    /// its way, and deepens them by that.
    bool touchesBefore(const PhVec3& stretch, const Poses& poses) {
        contacts.clear();
        ContactList list(contacts);
        LowCachedTransform before = poses[0];
        before.t -= stretch;
        method(g0, g1, before, poses[1], list, context);
        const bool smallerIsFirst = reachOf(g0) < reachOf(g1);
        // Held by a corner alone, it would be spun rather than stopped.
        if (!contacts.empty() && !stretch.isZero()) {
            LowContact middle = deepest();
            const PhVec3 corner =
                std::exchange(middle.point, smallerIsFirst ? middleOf(g0, before) : middleOf(g1, poses[1]));
            // Where the other turns toward it faster than they met, this would throw it off.
            const PhVec3 spin = smallerIsFirst ? motion.turns[1].spin : -motion.turns[0].spin;
            const float push = dot(cross(spin, middle.point - corner), middle.normal);
            if (push <= std::max(-dot(motion.way, middle.normal), 0.0f)) contacts.push_back(middle);
        }
        for (LowContact& contact : contacts) {
            // The smaller one is held where it is now. Contacts beside it would turn it.
            if (smallerIsFirst) contact.point += stretch;
            contact.separation += dot(stretch, contact.normal);
        }
        return !contacts.empty();
    }

    const LowContact& deepest() const { return *std::ranges::min_element(contacts, {}, &LowContact::separation); }

    /// Turns a normal along with the solid that turns less. The other one shows ever new sides, while the face by which
    /// it has to leave stays the same on this one.
    PhVec3 carry(const PhVec3& normal, const Poses& from, const Poses& to) const {
        return to[steadier].rotate(from[steadier].inverseRotate(normal));
    }

    /// How much deeper they got into each other along a normal in the last share of the step.
    float measureAdvance(const PhVec3& normal, float share) const {
        const Poses before = motion.turnBack(now, share);
        const PhVec3 formerNormal = carry(normal, now, before);
        const auto measureDepth = [&](const Poses& poses, const PhVec3& axis) {
            const PhVec3 inward = steadier == 0 ? axis : -axis;
            return LowReachAlong(steadier == 0 ? g1 : g0, poses[1 - steadier], inward,
                                 context.threadCache.vertexStamps) -
                   dot(poses[steadier].t, inward);
        };
        return measureDepth(now, normal) - measureDepth(before, formerNormal) - dot(motion.way, formerNormal) * share;
    }

    /// How deep the middle of the solid that turns more is in the other.
    float measureMiddle(const PhVec3& inward) const {
        const PhVec3 out = steadier == 0 ? inward : -inward;
        const float face = LowReachAlong(steadier == 0 ? g0 : g1, now[steadier], out, context.threadCache.vertexStamps);
        return face - dot(middleOf(steadier == 0 ? g1 : g0, now[1 - steadier]), out);
    }

    /// Whether the solids were apart along the normal before the last step, but for the depth at which they rest.
    bool couldHaveComeIn() const {
        const LowContact& contact = deepest();
        const float depth = -contact.separation - kSlack * context.restDepth;
        return depth <= -dot(motion.way, contact.normal) - turnedWay || depth <= measureAdvance(contact.normal, 1);
    }

    void followBack() {
        constexpr int kMaxStretches = 16;
        const float length = motion.way.length() + turnedWay;
        const int count = std::clamp(PhFloatFloor(length / context.restDepth), 1, kMaxStretches - 1) + 1;
        const PhVec3 shortest = deepest().normal;
        for (int i = 0; i <= count; ++i) {
            const float share = 1 - static_cast<float>(i) / count;
            const PhVec3 stretch = motion.way * share;
            const Poses before = motion.turnBack(now, share);
            forgetEntry();
            if (!touchesBefore(stretch, before)) continue;
            const PhVec3 formerNormal = deepest().normal;
            const PhVec3 normal = carry(formerNormal, before, now);
            // The solids were deep in each other already, so there is no entry. They still go on to leave as they did.
            if (i == 0 && dot(stretch, formerNormal) - deepest().separation > kSlack * context.restDepth &&
                dot(normal, shortest) > kLevel)
                break;
            const float advance = measureAdvance(normal, share);
            const PhVec3 overshoot = normal * -(advance > 0 ? advance : std::max(measureMiddle(-normal), 0.0f));
            // Another corner may have turned in meanwhile.
            if (!overshoot.isZero() && !touchesBefore(overshoot, now)) touchesBefore(stretch, before);
            context.pairCache.overshoot = overshoot;
            return;
        }
        forgetEntry();
        touchesBefore({}, now);
    }

    void forgetEntry() { context.pairCache = {}; }

    const LowContactMethod method;
    const LowGeometry& g0;
    const LowGeometry& g1;
    const Poses now;
    const LowContactMethodContext& context;
    const LowMotion& motion;
    const float turnedWay;
    const int steadier;  ///< Which of the two turns less.
    LowArray<LowContact>& contacts;
};

}  // namespace

float LowReachAlong(const LowGeometry& solid, const LowCachedTransform& pose, const PhVec3& axis,
                    VertexStamps& stamps) {
    if (solid.type == LowGeometryType::kConvex) return solid.convexMesh->projectHull(axis, pose, stamps).max;
    const PhVec3 halfExtents = solid.halfExtents + PhVec3(solid.halfHeight, 0, 0);
    return dot(pose.t, axis) + solid.radius + dot(absolute(pose.inverseRotate(axis)), halfExtents);
}

float LowTurnedWay(const LowMotion& motion, const LowGeometry& g0, const LowGeometry& g1) {
    if (!motion.isTurning()) return 0;
    return (motion.turns[0].rotation - motion.turns[1].rotation).length() * std::min(reachOf(g0), reachOf(g1));
}

bool LowCollideFastSolids(LowContactMethod method, const LowGeometry& g0, const LowGeometry& g1,
                          const LowCachedTransform& t0, const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context) {
    SolidEntry entry(method, g0, g1, t0, t1, context);
    entry.findContacts();
    return entry.giveContacts(callback);
}

}  // namespace ph
