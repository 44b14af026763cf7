/*
 * Builds and solves the row of one contact point: a push along the normal and friction along two
 * tangents. `build` turns errors into biases and starts all impulses at zero. Each `solve` then
 * corrects the impulses gathered so far and applies just the difference to the velocities of both
 * bodies. The normal goes first, since its impulse sets how much friction can hold.
 */
#include "physics/dynamics/solver/SimContactRow.h"

#include <algorithm>
#include <cmath>

namespace ph {

void SimContactRow::build(const SimRowContext& context, const SimSolverPair& pair, const SimContactGeometry& geometry,
                          const DynContactProperties& contact, float bounceThreshold, PhVec3* result) {
    const PhMat33 frame(geometry.frame);
    const auto axisAlong = [&](int column) {
        const Float4 direction = toFloat4(frame.column(column));
        SimRowAxis axis;
        axis.setLinear(pair, direction, toFloat4(geometry.arm0), direction, toFloat4(geometry.arm1));
        return axis;
    };
    // The velocity that would undo the whole error in one step: -0.01 at 60 steps a second gives
    // -0.6. The normal takes only a share of it, the tangents take all.
    const PhVec3 bias = contact.positionError * context.step.inverseDt;
    const float staticFrictionV = contact.anisotropic ? contact.staticFrictionV : contact.staticFriction;
    const float dynamicFrictionV = contact.anisotropic ? contact.dynamicFrictionV : contact.dynamicFriction;

    auto& row = context.rows.append<SimContactRow>();
    row.kind = contact.anisotropic ? SimRowKind::kAnisotropicContact : SimRowKind::kContact;
    row.pair = pair;
    row.normal = axisAlong(0);
    row.tangents[0] = {axisAlong(1), bias.y, contact.staticFriction, contact.dynamicFriction, 0};
    row.tangents[1] = {axisAlong(2), bias.z, staticFrictionV, dynamicFrictionV, 0};
    row.targetVelocity = contact.targetVelocity.x;
    row.biasImpulse = kSimContactErrorReduction * bias.x * row.normal.effectiveMass;
    row.minImpulse = contact.minImpulse;
    row.maxImpulse = contact.maxImpulse;
    row.normalImpulse = 0;
    row.result = result;

    const SimBounce bounce{contact.restitution, bounceThreshold};
    const float approach = row.normal.relativeVelocity(pair.side0.body->velocity, pair.side1.body->velocity);
    // A bounce replaces the target with a speed found from the approach before solving. The bias
    // has to go, or the bodies would miss that speed by its amount.
    if (bounce.happensAt(approach)) {
        row.targetVelocity = bounce.separationSpeed(approach);
        row.biasImpulse = 0;
    }
}

void SimContactRow::solve(SimSolverPass pass) {
    // The last pass drops the push that parts overlapping bodies, so that it does not stay in
    // their final velocity: a bias of -2 becomes 0, one of 3 remains. The row is changed for good,
    // so this pass has to come last.
    if (pass == SimSolverPass::kConclude) {
        // A positive bias stays: it lets the bodies close a gap and pushes nothing.
        biasImpulse = std::max(biasImpulse, 0.0f);
        for (Tangent& tangent : tangents) tangent.biasVelocity = 0;
    }

    SimSolverVelocity v0 = pair.side0.body->velocity;
    SimSolverVelocity v1 = pair.side1.body->velocity;
    const float toTarget = (targetVelocity - normal.relativeVelocity(v0, v1)) * normal.effectiveMass;
    // The limits apply to the total, not to the step. With a mass of 2, no bias, a target of 0 and
    // a total of 1, a relative velocity of -3 asks for 7 and applies 6. A later pass may take some
    // back.
    const float wanted = normalImpulse + (toTarget - biasImpulse);
    const float limited = SimLimitImpulse(wanted, minImpulse, maxImpulse);
    normal.applyImpulse(limited - normalImpulse, v0, v1);
    normalImpulse = limited;
    if (normalImpulse > 0) solveFriction(v0, v1);
    pair.side0.body->velocity = v0;
    pair.side1.body->velocity = v1;

    if (pass == SimSolverPass::kConclude && result) *result = {normalImpulse, tangents[0].impulse, tangents[1].impulse};
}

void SimContactRow::solveFriction(SimSolverVelocity& v0, SimSolverVelocity& v1) {
    // Both tangents are worked out before either is applied, so they see the same velocities and
    // the result favours neither.
    std::array<float, 2> wanted;
    for (size_t i = 0; i < tangents.size(); ++i) {
        const Tangent& tangent = tangents[i];
        const float slip = tangent.axis.relativeVelocity(v0, v1) + tangent.biasVelocity;
        wanted[i] = tangent.impulse - slip * tangent.axis.effectiveMass;
    }

    if (kind == SimRowKind::kAnisotropicContact) {
        for (size_t i = 0; i < tangents.size(); ++i) {
            wanted[i] = SimLimitFriction(wanted[i], tangents[i].staticFriction * normalImpulse,
                                         tangents[i].dynamicFriction * normalImpulse);
        }
    } else {
        const float length = std::sqrt(wanted[0] * wanted[0] + wanted[1] * wanted[1]);
        // Here both tangents share one limit, which keeps the direction. For (3, 4), a normal
        // impulse of 10 and coefficients of 0.4 and 0.3, the length 5 exceeds 4, so it is scaled
        // to 3: (1.8, 2.4).
        if (length > 0 && length > tangents[0].staticFriction * normalImpulse) {
            for (float& component : wanted) component *= tangents[0].dynamicFriction * normalImpulse / length;
        }
    }

    for (size_t i = 0; i < tangents.size(); ++i) {
        tangents[i].axis.applyImpulse(wanted[i] - tangents[i].impulse, v0, v1);
        tangents[i].impulse = wanted[i];
    }
}

}  // namespace ph
