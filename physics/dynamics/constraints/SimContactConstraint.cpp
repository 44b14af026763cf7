/*
 * Turns one contact point described from outside into a single solver row. `init` stores the
 * description and attaches the constraint to its atoms. `buildRows` reads the stored properties
 * afresh, so an edit counts from the next build on.
 */
#include "physics/dynamics/constraints/SimContactConstraint.h"

namespace ph {

void SimContactConstraint::init(const DynContactProperties& initial, SimBodyAtom* first, SimBodyAtom* second) {
    properties = initial;
    impulse = {};
    attach(first, second, &SimBodyAtom::constraints);
}

void SimContactConstraint::buildRows(const SimRowContext& context) {
    SimBuildContactRow(context, *this, properties, context.step.bounceThreshold, impulse);
}

SimContactRow& SimBuildContactRow(const SimRowContext& context, const SimConstraintBase& constraint,
                                  const DynContactProperties& contact, float bounceThreshold, PhVec3& impulse) {
    const PhPose& pose0 = SimPoseOf(constraint.getAtom0());
    const PhPose& pose1 = SimPoseOf(constraint.getAtom1());
    // Side 0 alone sets the frame: column 0 is the normal, and columns 1 and 2 are the two
    // friction directions with their own coefficients.
    const PhMat33 frame(pose0.q * contact.frame0.q);
    const PhVec3& error = contact.positionError;

    auto& row = constraint.beginRun<SimContactRow>(context, contact.dominance0, contact.dominance1);
    row.arm0 = toFloat4(pose0.rotate(contact.frame0.p));
    row.arm1 = toFloat4(pose1.rotate(contact.frame1.p));
    row.normal = toFloat4(frame.column(0));
    row.tangents[0] = {toFloat4(frame.column(1)), error.y, contact.staticFriction, contact.dynamicFriction};
    row.tangents[1] = {toFloat4(frame.column(2)), error.z, contact.staticFrictionV, contact.dynamicFrictionV};
    row.isAnisotropic = contact.anisotropic;
    row.error = error.x;
    row.targetVelocity = contact.targetVelocity.x;
    row.minImpulse = contact.minImpulse;
    row.maxImpulse = contact.maxImpulse;
    row.restitution = contact.restitution;
    row.bounceThreshold = bounceThreshold;
    // `FLT_MAX` means that no report threshold is set. The row keeps the address, so `impulse`
    // must stay in place until the solve is over.
    row.result = contact.accumulateImpulses || row.pair.reportThreshold < FLT_MAX ? &impulse : nullptr;
    return row;
}

}  // namespace ph
