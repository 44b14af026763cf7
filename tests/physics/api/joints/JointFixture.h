#pragma once

#include "physics/api/joints/PhJointKinds.h"
#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {

/// Far enough above the ground for everything to hang free.
inline constexpr PhVec3 kPivot{0, 100, 0};

/// A body that never sleeps, and whose joints are solved thoroughly.
inline constexpr BodyDescriptor kRestless{.wakeUpCounter = kMaxFloat, .solverIterationCount = 32};

class JointTest : public PhysicsTest {
protected:
    PhActor& addBox(const PhVec3& offset, const BodyDescriptor& body = kRestless) {
        return addBody(kPivot + offset, kUnitBox, body);
    }

    static PhVec3 offsetOf(const PhActor& actor) { return actor.getGlobalPosition() - kPivot; }

    static void putAtRest(PhActor& actor, const PhVec3& offset) {
        actor.setGlobalPose({.t = kPivot + offset});
        actor.setLinearVelocity({});
        actor.setAngularVelocity({});
    }

    /// With both frames at `offset` from the pivot.
    template <class Desc>
    static Desc describe(PhActor* actor0, PhActor* actor1, const PhVec3& offset = {}, const PhVec3& axis = kAxisZ) {
        Desc desc;
        desc.actor = {actor0, actor1};
        DynJointDescAnchorFromWorld(desc, kPivot + offset);
        DynJointDescAxisFromWorld(desc, axis);
        return desc;
    }

    template <class Kind>
    Kind& create(const typename Kind::Desc& desc) {
        return *scene->createJoint(desc)->template as<Kind>();
    }

    /// Calls `visit(desc)` for each of the ten kinds. Every joint leaves the actors where they are, and at least
    /// keeps them from parting along the x axis, at which they must stand on either side of the pivot.
    template <class Visitor>
    static void forEachKind(PhActor* actor0, PhActor* actor1, Visitor visit) {
        visit(describe<PhPrismaticJointDesc>(actor0, actor1));
        visit(describe<PhRevoluteJointDesc>(actor0, actor1));
        visit(describe<PhCylindricalJointDesc>(actor0, actor1));
        visit(describe<PhSphericalJointDesc>(actor0, actor1));
        visit(describe<PhPointOnLineJointDesc>(actor0, actor1));
        visit(describe<PhPointInPlaneJointDesc>(actor0, actor1, {}, kAxisX));
        visit(describe<PhFixedJointDesc>(actor0, actor1));

        auto distance = describe<PhDistanceJointDesc>(actor0, actor1);
        distance.flags = PhDistanceFlag::kMaximum;
        visit(distance);

        auto pulley = describe<PhPulleyJointDesc>(actor0, actor1);
        pulley.pulley = {kPivot + kAxisX * 5, kPivot - kAxisX * 5};
        pulley.distance = 10;
        visit(pulley);

        auto d6 = describe<PhD6JointDesc>(actor0, actor1);
        d6.xMotion = d6.yMotion = d6.zMotion = PhD6Motion::kLocked;
        visit(d6);
    }
};

}  // namespace ph::test
