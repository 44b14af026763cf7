#pragma once

#include "physics/dynamics/DynD6Joint.h"
#include "physics/dynamics/constraints/SimConstraintBase.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// What follows from a joint's motions, limits and drive types.
struct SimD6Layout {
    explicit SimD6Layout(const DynD6JointDesc& desc = {});

    uint8_t lockedLinearCount = 0;
    uint8_t lockedAngularCount = 0;
    uint8_t limitedLinearCount = 0;
    bool isWeld = false;  ///< Whether it lets nothing turn.
    bool angularLimited = false;
    bool linearDriveActive = false;
    bool angularDriveActive = false;
    PhVec3 hinge;  ///< The only axis of its frames about which it lets anything turn; zero for none or several.
    std::array<float, 5> quarterTangents{};  ///< Of each angular limit, by its index.
    std::array<float, 5> halfTangents{};
    float twistMiddle = 0;
    float twistHalfRange = 0;
};

/// What the locked freedoms applied in the last step, in the world.
struct SimLockImpulses {
    PhVec3 linear;
    PhVec3 angular;
};

/// What a joint's limits and drives applied in the last step: first the drives along and about x, y and z, then the
/// linear limit, and then both ends of the angular ones.
struct SimD6SoftImpulses : std::array<SimSolverImpulseAccumulator, 13> {
    static constexpr int kLinearDrives = 0;
    static constexpr int kAngularDrives = 3;
    static constexpr int kLinearLimit = 6;
    static constexpr int kAngularLimits = 7;
};

/// The six-degree-of-freedom joint: at every step it chooses its rows from the poses of its atoms.
class SimD6Joint final : public SimObject<DynObjectType::kD6Joint>, public SimConstraintBase {
public:
    using SimObject::SimObject;

    void init(const DynD6JointDesc& desc, SimBodyAtom* first, SimBodyAtom* second);

    void buildRows(const SimRowContext& context) override;

    const DynD6JointDesc& get() const { return properties; }

    /// A change takes effect at the next step; one of the atom handles never does.
    DynD6JointDesc& edit() {
        layoutIsStale = true;
        return properties;
    }

    DynVecPair getForceAndTorque() const { return {toVec3(force.sum), toVec3(torque.sum)}; }
    bool isBroken() const { return force.broken || torque.broken; }

private:
    bool layoutIsStale = false;
    bool isNew = false;  ///< Whether it has yet to learn what it bears.
    SimD6Layout layout;
    SimJointLoad force;
    SimJointLoad torque;
    SimLockImpulses lockImpulses;
    SimD6SoftImpulses softImpulses{};
    DynD6JointDesc properties;
};

}  // namespace ph
