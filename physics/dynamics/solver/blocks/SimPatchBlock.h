#pragma once

#include <span>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/blocks/SimNormalRows.h"

namespace ph {

/// Four `SimPatch`es. The block is followed by the rows of each group, and then by two friction rows for each anchor.
struct SimPatchBlock : SimBlock {
    using Row = SimNormalRows;
    static constexpr SimRowKind kKind = SimRowKind::kPatch;

    struct FrictionRow {
        SimTorqueArms arms;
        Float4 effectiveMass;
        Float4 driftVelocity;  ///< Undoes the drift of the anchor.
        Float4 impulse;        ///< In this substep.
        Float4 total;
    };

    static size_t rowBytes(const Lanes<SimRun>& runs, uint32_t rowCount);

    void build(const SimBlockContext& context);
    void start();
    template <SimSolverPass pass>
    void solve();
    float handOut(int lane);

    /// These move apart what is deep in each other, once the velocities are done with.
    bool isDeep();
    void forgetImpulses();
    void part();

    Float4 staticFriction;
    Float4 dynamicFriction;
    std::array<Vec3x4, 2> tangents;
    Int4 slipped;  ///< In the last pass.
    uint32_t anchorCount;

private:
    static constexpr uint32_t kRowsPerAnchor = 2;

    std::span<FrictionRow> frictionRows() {
        return {reinterpret_cast<FrictionRow*>(SimRowsOf(*this).data() + rowCount), kRowsPerAnchor * anchorCount};
    }

    Float4 sumNormalImpulses();
    void buildFriction(const SimBlockContext& context, const SimLaneMotion& motion);
    template <SimSolverPass pass>
    void solveFriction(SimLaneMotion& motion);
    void applyFriction(const FrictionRow* rows, const std::array<Float4, 2>& impulses, SimLaneMotion& motion) const;
};

}  // namespace ph
