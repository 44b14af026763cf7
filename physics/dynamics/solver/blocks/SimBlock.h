#pragma once

#include <array>

#include "physics/dynamics/solver/blocks/SimRowAxis.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// The share of a contact's position error that one step corrects.
inline constexpr float kSimContactErrorReduction = 0.8f;
/// The same for joints and custom constraints.
inline constexpr float kSimJointErrorReduction = 0.7f;

/// The passes over the blocks, in order. Only `kYield` comes later: after `kFinal`.
enum class SimSolverPass : uint8_t {
    kBrace,     ///< Additional ones, in which only rows that carry a load take part.
    kBear,      ///< Velocity passes in which joints only work out what they bear, and patches leave friction out.
    kYield,     ///< The same where something yields, but with the friction between two movable bodies.
    kEarly,     ///< All other velocity passes but the last.
    kFinal,     ///< The last one. Its result moves the bodies, unless something yields.
    kConclude,  ///< Takes the position corrections out of the velocities again.
    kSettle,    ///< Goes on with that, where one pass is not enough.
};

/// Whether joints correct their position errors in a pass.
inline bool SimCorrects(SimSolverPass pass) {
    return pass == SimSolverPass::kEarly || pass == SimSolverPass::kFinal;
}

/// One of the two velocities of a body.
using SimVelocityOfBody = SimSolverVelocity SimSolverBody::*;

/// Where a block finds the velocities of one side of its runs, and where it leaves them.
struct SimBlockSide {
    Lanes<SimSolverBody> sources;
    /// The results of sides that are not pushed go to `discarded`, so that blocks read the world without waiting.
    std::array<SimSolverBody*, kLaneCount> targets;
    Float4 inverseMass;

    void bind(const Lanes<SimSolverSide>& sides, Float4 inverseMasses, SimSolverBody& discarded) {
        for (int lane = 0; lane < kLaneCount; ++lane) {
            SimSolverBody* body = sides[lane].body;
            sources.objects[lane] = body;
            targets[lane] = sides[lane].isPushed ? body : &discarded;
        }
        inverseMass = inverseMasses;
    }

    void store(const SimLaneVelocity& v, SimVelocityOfBody which) const {
        const auto linear = transposed(v.linear.x, v.linear.y, v.linear.z, Float4{});
        const auto angular = transposed(v.angular.x, v.angular.y, v.angular.z, Float4{});
#pragma GCC unroll 4
        for (int lane = 0; lane < kLaneCount; ++lane) targets[lane]->*which = {linear[lane], angular[lane]};
    }
};

/// What a block builds its rows from, apart from its runs.
struct SimBlockContext {
    SimLaneBodies bodies0;
    SimLaneBodies bodies1;
    const SimStepSettings& step;
};

/// How fast the forces of this step have already made the sides of runs that bounce part along `direction`. They must
/// not bounce back with that too, or they would rise higher each time.
template <class Run>
Float4 SimPushedSpeed(const Lanes<Run>& runs, const Vec3x4& direction, const SimStepSettings& step) {
    if (!any(runs.gather(&Run::restitution) > 0)) return Float4{};
    const auto accelerationOf = [](const SimSolverSide& side) {
        return side.atom ? side.atom->acceleration.linear : PhVec3();
    };
    const Vec3x4 acceleration =
        runs.gather([&](const Run& run) { return accelerationOf(run.pair.side0) - accelerationOf(run.pair.side1); });
    return dot(direction, acceleration) * step.dt;
}

/// Up to four runs of one kind that share no movable body, solved side by side. A run that is shorter than the others
/// is padded with rows that do nothing, so what comes out of a lane does not depend on its neighbours.
///
/// A derived block can `build` its rows, `solve` them, and `handOut` the results of one lane. That returns the impulse
/// which counts towards the pair's report threshold, and only contacts have one. The first two are flattened, so that
/// their values stay in registers.
struct SimBlock : SimRowHeader {
    static constexpr bool kIsOfJoints = false;

    /// How many bytes follow a block of these runs.
    static size_t rowBytes(const Lanes<SimRun>&, uint32_t /*rowCount*/) { return 0; }

    /// Applies the impulses that the rows begin with, if they have any.
    void start() {}

    int runCount;  ///< The remaining lanes repeat the last run.
    uint32_t iterationCount;
    uint32_t settlingPasses;  ///< Those after which it keeps no speed of the corrections.
    bool isArm;               ///< Whether they have arms.
    bool isSqueezed;          ///< Whether something yields to these runs; see `SimPushers`.
    Lanes<SimRun> runs;
    SimBlockSide side0;
    SimBlockSide side1;

protected:
    template <class Run>
    Lanes<Run> runsAs() const {
        return runs.follow([](const SimRun& run) -> auto& { return static_cast<const Run&>(run); });
    }

    SimLaneMotion load(SimVelocityOfBody which = &SimSolverBody::velocity) const {
        return {SimGatherVelocities(side0.sources.follow(which)), SimGatherVelocities(side1.sources.follow(which)),
                side0.inverseMass, side1.inverseMass};
    }

    void store(const SimLaneMotion& motion, SimVelocityOfBody which = &SimSolverBody::velocity) const {
        side0.store(motion.v0, which);
        side1.store(motion.v1, which);
    }
};

}  // namespace ph
