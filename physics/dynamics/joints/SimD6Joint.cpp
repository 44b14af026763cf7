/*
 * Turns a joint's description into solver rows, afresh in every step. Facts that follow from the
 * description alone are kept in a layout, which is worked out again only after an edit has marked
 * it stale. What limits, drives and locks applied in the last step stays in the joint between
 * steps, so that new rows can start from it.
 */
#include "physics/dynamics/joints/SimD6Joint.h"

#include <numeric>
#include <optional>
#include <utility>

#include "physics/dynamics/joints/SimD6AngularRows.h"
#include "physics/dynamics/joints/SimD6LinearRows.h"

namespace ph {

// Without an angular limit the constructor returns early, and the tangents and twist range stay
// zero.
SimD6Layout::SimD6Layout(const DynD6JointDesc& desc) {
    for (int linear = 0; linear < 3; ++linear) {
        const int angular = DynD6JointDesc::kTwist + linear;
        lockedLinearCount += desc.motions[linear] == DynD6Motion::kLocked;
        lockedAngularCount += desc.motions[angular] == DynD6Motion::kLocked;
        limitedLinearCount += desc.motions[linear] == DynD6Motion::kLimited;
        angularLimited |= desc.motions[angular] == DynD6Motion::kLimited;
        linearDriveActive |= desc.drives[linear].type.any();
        angularDriveActive |= desc.drives[angular].type.any();
    }
    isWeld = lockedAngularCount == 3;
    // With two of three rotations locked, the sum leaves a unit axis: if only the twist is
    // unlocked, `hinge` is (1, 0, 0). A limited axis counts as unlocked here.
    if (lockedAngularCount == 2) {
        for (int i = 0; i < 3; ++i) hinge[i] = desc.motions[DynD6JointDesc::kTwist + i] != DynD6Motion::kLocked;
    }
    if (!angularLimited) return;
    for (size_t limit = DynD6JointDesc::kSwing1Limit; limit < desc.limits.size(); ++limit) {
        quarterTangents[limit] = std::tan(desc.limits[limit].value / 4);
        halfTangents[limit] = std::tan(desc.limits[limit].value / 2);
    }
    const float lower = desc.limits[DynD6JointDesc::kTwistLowerLimit].value;
    const float upper = desc.limits[DynD6JointDesc::kTwistUpperLimit].value;
    twistMiddle = std::midpoint(lower, upper);
    twistHalfRange = (upper - lower) / 2;
    // Twist limits of 0.3 and 0.3 give a middle of 0.3 and a half range of 0, so nothing can turn.
    // `lockedAngularCount` stays 2 even so, as the twist is held by its limit and not by a lock.
    if (hinge.x != 0 && twistHalfRange == 0) {
        isWeld = true;
        hinge = {};
    }
}

// `edit()` marks the layout stale, so the first `buildRows` works it out. The stored impulses are
// cleared because rows would otherwise start from those of an earlier use.
void SimD6Joint::init(const DynD6JointDesc& desc, SimBodyAtom* first, SimBodyAtom* second) {
    edit() = desc;
    force = torque = {};
    lockImpulses = {};
    softImpulses = {};
    isNew = true;
    attach(first, second, &SimBodyAtom::constraints);
}

// The rows that come last are the ones that hold best, so the drives come first and the locked anchors last. A limit
// under a load would else roll a thin arm over, whose locks resist far less than it pushes.
void SimD6Joint::buildRows(const SimRowContext& context) {
    if (std::exchange(layoutIsStale, false)) layout = SimD6Layout(properties);
    force = {.breakingImpulse = properties.maxForce};
    torque = {.breakingImpulse = properties.maxTorque};

    const bool hasSoftRows =
        layout.linearDriveActive || layout.angularDriveActive || layout.limitedLinearCount > 0 || layout.angularLimited;
    std::optional<SimD6SoftImpulses> lastImpulses;
    // The old impulses move out and zeros take their place, so a limit that gets no row in this
    // step starts from zero when it next gets one. `startFromLast` reads `lastImpulses` unchecked:
    // whatever calls it must be covered by `hasSoftRows`.
    if (hasSoftRows) lastImpulses = std::exchange(softImpulses, {});
    const SimD6RowWriter writer{context, *this,        properties,   layout,      force,
                                torque,  lockImpulses, lastImpulses, softImpulses};
    // A weld holds up the body that is welded on. A new joint may have to take up as much at once.
    context.island.hasArm |= layout.isWeld || std::exchange(isNew, false);
    const SimD6LinearRows linear(writer, SimFrameOf(getAtom0()), SimFrameOf(getAtom1()));
    if (layout.linearDriveActive) linear.addDrives();

    if (layout.angularDriveActive || properties.gearRatio != 0 || layout.lockedAngularCount || layout.angularLimited) {
        const SimD6AngularRows angular(writer, SimPoseOf(getAtom0()).q, SimPoseOf(getAtom1()).q);
        if (layout.angularDriveActive) angular.addDrives();
        if (properties.gearRatio != 0) angular.addGear();
        if (layout.angularLimited) angular.addLimits();
        if (layout.lockedAngularCount) angular.addLocks();
    }

    if (layout.limitedLinearCount) linear.addLimit();
    if (layout.lockedLinearCount) linear.addLocks();
}

}  // namespace ph
