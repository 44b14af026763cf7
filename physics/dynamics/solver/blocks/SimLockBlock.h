#pragma once

#include <array>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimLock.h"

namespace ph {

/// Four `SimLock`s. As in `SimNormalRows`, the velocities are measured once and `coupling` carries the effect of each
/// impulse to the remaining rows. The result is that of solving the rows one after the other.
struct SimLockBlock : SimBlock {
    static constexpr SimRowKind kKind = SimRowKind::kLock;
    static constexpr bool kIsOfJoints = true;

    struct Axis {
        Vec3x4 linear;  ///< Zero in an angular lock.
        SimTorqueArms arms;
        /// The impulse that this row is spared for each unit applied by an earlier one.
        std::array<Float4, SimLock::kMaxAxes - 1> coupling;
        Float4 effectiveMass;
        Float4 goal;                     ///< The impulse that the position error asks for.
        std::array<Float4, 2> impulses;  ///< All of it, and the part that corrects the position error.
        Float4 borne;                    ///< What is left without that part, to start from in the next step.
    };

    void build(const SimBlockContext& context);
    void start();
    void solve(SimSolverPass pass);
    float handOut(int lane);

    Float4 relaxation;
    Float4 bound;
    std::array<Axis, SimLock::kMaxAxes> axes;

private:
    using Impulses = std::array<Float4, SimLock::kMaxAxes>;

    /// Works on the first one or on both of the bodies' velocities, and then also corrects the errors.
    template <size_t kVelocities>
    void solveAxes();

    template <size_t kVelocities>
    void apply(const std::array<Impulses, kVelocities>& impulses,
               std::array<SimLaneMotion, kVelocities>& motions) const;
};

}  // namespace ph
