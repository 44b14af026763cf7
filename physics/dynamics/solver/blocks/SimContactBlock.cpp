/*
 * Solves up to four contact points side by side, each with a normal row and two friction rows.
 * `build` has to run before a pass changes the velocities, since it works out bounces from the
 * approach speed that it finds. Each `solve` then loads the velocities, updates the normal
 * impulse, limits friction by it and stores the velocities for the next block. The impulses add up
 * in the block over the passes, until `handOut` passes them on.
 */
#include "physics/dynamics/solver/blocks/SimContactBlock.h"

#include "physics/foundation/VectorCode.h"

namespace ph {

PH_VECTOR_CODE void SimContactBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimContactRow> contacts = runsAs<SimContactRow>();
    const Vec3x4 arm0 = contacts.gather(&SimContactRow::arm0);
    const Vec3x4 arm1 = contacts.gather(&SimContactRow::arm1);

    normal.setLinear(contacts.gather(&SimContactRow::normal), bodies0, arm0, bodies1, arm1);
    const Float4 bounceThreshold = contacts.gather(&SimContactRow::bounceThreshold);
    const Float4 pushedSpeed = SimPushedSpeed(contacts, normal.linear0, step);
    const SimBounce bounce(normal.relativeVelocity(load()) - pushedSpeed, contacts.gather(&SimContactRow::restitution),
                           bounceThreshold);
    // A negative error parts the bodies, but no faster than `maxPartingSpeed`. At 60 steps a
    // second, an error of -0.01 asks for -0.48, which a limit of 0.3 cuts to -0.3. A positive
    // error is not cut.
    const Float4 bias = maximum(contacts.gather(&SimContactRow::error) * (kSimContactErrorReduction * step.inverseDt),
                                -contacts.gather(&SimContactRow::maxPartingSpeed));
    targetVelocity = bounce.happens ? bounce.speed : contacts.gather(&SimContactRow::targetVelocity);
    // A bounce parts the bodies by itself, so the error adds nothing to it.
    biasImpulse = bounce.happens ? Float4{} : bias * normal.effectiveMass;
    minImpulse = contacts.gather(&SimContactRow::minImpulse);
    maxImpulse = contacts.gather(&SimContactRow::maxImpulse);
    normalImpulse = Float4{};

    isAnisotropic = contacts.gather(&SimContactRow::isAnisotropic);
    for (size_t i = 0; i < tangents.size(); ++i) {
        using Given = SimContactRow::Tangent;
        const Lanes<Given> given = contacts.follow([i](const SimContactRow& row) -> auto& { return row.tangents[i]; });
        tangents[i].axis.setLinear(given.gather(&Given::direction), bodies0, arm0, bodies1, arm1);
        tangents[i].biasVelocity = given.gather(&Given::drift) * step.inverseDt;
        tangents[i].dynamicFriction = given.gather(&Given::dynamicFriction);
        // Static friction below the dynamic one is raised to it, so a contact never holds with
        // less than it slides with.
        tangents[i].staticFriction = maximum(given.gather(&Given::staticFriction), tangents[i].dynamicFriction);
        tangents[i].impulse = Float4{};
    }
}

inline void SimContactBlock::solveFriction(SimLaneMotion& motion) {
    std::array<Float4, 2> holding;  // What would stop the contact.
    std::array<Float4, 2> wanted;   // What would also undo its drift.
    for (size_t i = 0; i < tangents.size(); ++i) {
        const Tangent& tangent = tangents[i];
        holding[i] = tangent.impulse - tangent.axis.relativeVelocity(motion) * tangent.axis.effectiveMass;
        wanted[i] = holding[i] - tangent.biasVelocity * tangent.axis.effectiveMass;
    }
    const auto limitOf = [&](const Tangent& tangent, Float4 squaredDemand) {
        return SimFrictionLimit(squaredDemand, tangent.staticFriction * normalImpulse,
                                tangent.dynamicFriction * normalImpulse);
    };

    // A sliding contact is pushed right against its motion, even if it is harder to move one way than the other.
    const SimFrictionLimit cone = limitOf(tangents[0], SimSquaredLength(holding));
    // Multiplying by the other axis's effective mass leaves the ratio of the speeds. Speeds of 3
    // and 4 with masses of 1 and 2 give holding impulses of -3 and -8 from rest, and here -6 and
    // -8. A limit of 5 then scales these to -3 and -4.
    const std::array inCone{cone.slides ? holding[0] * tangents[1].axis.effectiveMass : wanted[0],
                            cone.slides ? holding[1] * tangents[0].axis.effectiveMass : wanted[1]};
    const Float4 length = squareRoot(SimSquaredLength(inCone));
    const Float4 coneScale = cone.slides | (length > cone.impulse) ? cone.impulse / length : splat(1);

    for (size_t i = 0; i < tangents.size(); ++i) {
        Tangent& tangent = tangents[i];
        // Anisotropic contacts limit each tangent by its own friction. The others share the cone,
        // which uses that of the first tangent.
        const Float4 most = limitOf(tangent, holding[i] * holding[i]).impulse;
        const Float4 limited = isAnisotropic ? SimLimitImpulse(wanted[i], -most, most) : inCone[i] * coneScale;
        // Without a pressing normal impulse, friction that was applied earlier is taken back in
        // full.
        const Float4 impulse = normalImpulse > 0 ? limited : Float4{};
        tangent.axis.applyImpulse(impulse - tangent.impulse, motion);
        tangent.impulse = impulse;
    }
}

PH_VECTOR_CODE void SimContactBlock::solve(SimSolverPass pass) {
    if (pass == SimSolverPass::kConclude) {
        // A positive bias stays: it lets the bodies close a gap and pushes nothing.
        biasImpulse = maximum(biasImpulse, Float4{});
        for (Tangent& tangent : tangents) tangent.biasVelocity = Float4{};
    }

    SimLaneMotion motion = load();
    const Float4 toTarget = (targetVelocity - normal.relativeVelocity(motion)) * normal.effectiveMass;
    // The limits hold for the sum over all passes, not for one change. With a sum of 5, a change
    // of -8 and a minimum of 0, only -5 is applied.
    const Float4 limited = SimLimitImpulse(normalImpulse + (toTarget - biasImpulse), minImpulse, maxImpulse);
    normal.applyImpulse(limited - normalImpulse, motion);
    normalImpulse = limited;
    solveFriction(motion);
    store(motion);
}

float SimContactBlock::handOut(int lane) {
    PhVec3* result = static_cast<const SimContactRow&>(runs[lane]).result;
    if (result) *result = {normalImpulse[lane], tangents[0].impulse[lane], tangents[1].impulse[lane]};
    return normalImpulse[lane];
}

}  // namespace ph
