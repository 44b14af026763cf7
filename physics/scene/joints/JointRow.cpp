/*
 * Wraps one solver constraint that is made on first use and rewritten by each later set().
 * World-space points and directions are turned into each side's mass frame on the way in, and side
 * 0's direction is kept so that getPush() can give the impulse back as a world-space vector. After
 * release() the row is empty, and the next set() creates it anew.
 */
#include "physics/scene/joints/JointRow.h"

#include "physics/scene/joints/JointSides.h"

namespace ph {

void JointRow::set(Scene& scene, const BodyPair& bodies, const JointRowDesc& desc) {
    const bool isNew = !exists();
    if (isNew) {
        // These are read only at creation, so a row that must change its kind or flags has to be
        // released first.
        DynCustomConstraintDesc created{.kind = desc.kind,
                                        .carriesLoad = desc.carriesLoad,
                                        .accumulateImpulse = desc.canBreak,
                                        .impulseSelect = DynImpulseSelect::kApplied};
        describeSides(scene, bodies, created);
        handle = DynCustomConstraintCreate(scene.getFwScene().getContext(), created);
        // If creation fails the row stays empty, and the next set() tries again.
        if (!exists()) return;
    }

    direction = desc.directions[0];
    const PhPose pose0 = massPoseOf(bodies[0]);
    const PhPose pose1 = massPoseOf(bodies[1]);
    if (desc.kind != DynCustomKind::kAngular) {
        DynCustomConstraintSetVec(handle, DynCustomVec::kAnchor0, pose0.inverseTransform(desc.points[0]));
        DynCustomConstraintSetVec(handle, DynCustomVec::kAnchor1, pose1.inverseTransform(desc.points[1]));
    }
    DynCustomConstraintSetVec(handle, DynCustomVec::kAxis0, pose0.inverseRotate(desc.directions[0]));
    DynCustomConstraintSetVec(handle, DynCustomVec::kAxis1, pose1.inverseRotate(desc.directions[1]));
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kPositionError, desc.error);
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kTargetVelocity, desc.targetVelocity);
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kMinImpulse, desc.minImpulse);
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kMaxImpulse, desc.maxImpulse);
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kSpringStart, desc.springStart);
    // A new row has not been given its spring yet, so it takes the values even when keepsSpring is
    // set.
    if (!isNew && desc.keepsSpring) return;
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kSpring, desc.spring);
    DynCustomConstraintSetFloat(handle, DynCustomFloat::kDamping, desc.damping);
}

void JointRow::release() {
    if (exists()) DynCustomConstraintDestroy(std::exchange(handle, kDynNoHandle));
}

}  // namespace ph
