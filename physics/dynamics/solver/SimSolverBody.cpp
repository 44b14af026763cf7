/*
 * Changes a body's inverse mass or inertia for the step, and adapts the speed it has from
 * acceleration, so that the force behind that stays the same.
 */
#include "physics/dynamics/solver/SimSolverBody.h"

#include <utility>

#include "physics/dynamics/bodies/SimBodyAtom.h"

namespace ph {

void SimSolverSide::setInverseMass(float value, float dt) const {
    const float former = std::exchange(body->inverseMass.mass, value);
    const float lost = former - value;
    body->velocity.linear -= toFloat4(body->lentSpeed * (lost / former));
    body->lentSpeed *= value / former;
    // Going from the atom's own 2 to 1 takes away half of `acceleration * dt`. Neither divisor may
    // be zero.
    body->velocity.linear -= toFloat4(atom->acceleration.linear * (dt * lost / atom->inverseMass.mass));
}

void SimSolverSide::setInverseInertia(const PhVec3& value, float dt) const {
    const PhVec3 former = std::exchange(body->inverseMass.inertia, value);
    if (atom->acceleration.angular.isZero()) return;
    body->velocity.angular +=
        toFloat4(atom->getSpinIfHarderToTurn(value, dt) - atom->getSpinIfHarderToTurn(former, dt));
}

}  // namespace ph
