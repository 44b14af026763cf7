#include "physics/dynamics/constraints/SimContactConstraint.h"

#include "physics/dynamics/solver/SimContactRow.h"

namespace ph {

void SimContactConstraint::init(const DynContactProperties& initial, SimBodyAtom* first, SimBodyAtom* second) {
    properties = initial;
    impulse = {};
    attach(first, second, &SimBodyAtom::constraints);
}

void SimContactConstraint::buildRows(const SimRowContext& context) {
    SimBuildContactRow(context, *this, properties, context.step.bounceThreshold, impulse);
}

void SimBuildContactRow(const SimRowContext& context, const SimConstraintBase& constraint,
                        const DynContactProperties& contact, float bounceThreshold, PhVec3& impulse) {
    const PhPose& pose0 = SimPoseOf(constraint.getAtom0());
    const PhPose& pose1 = SimPoseOf(constraint.getAtom1());
    const SimContactGeometry geometry{pose0.q * contact.frame0.q, pose0.rotate(contact.frame0.p),
                                      pose1.rotate(contact.frame1.p)};
    const SimSolverPair pair = constraint.makeSolverPair(context, contact.dominance0, contact.dominance1);
    const bool accumulate = contact.accumulateImpulses || pair.reportThreshold < FLT_MAX;
    SimContactRow::build(context, pair, geometry, contact, bounceThreshold, accumulate ? &impulse : nullptr);
}

}  // namespace ph
