#pragma once

#include <span>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/blocks/SimNormalRows.h"

namespace ph {

/// Four `SimPatch`es. The block is followed by the rows of each group, and then by those of friction.
struct SimPatchBlock : SimBlock {
    using Row = SimNormalRows;
    static constexpr SimRowKind kKind = SimRowKind::kPatch;

    /// Holds the surfaces along one tangent, or keeps them from turning about the normal.
    struct FrictionRow {
        Vec3x4 tangent;
        SimTorqueArms arms;
        Float4 effectiveMass;
        Float4 biasVelocity;  ///< Undoes the drift of the anchors.
        Float4 impulse;       ///< That against turning is what it takes at the distance of the anchors.
    };

    static size_t rowBytes(const Lanes<SimRun>& runs, uint32_t rowCount);

    void build(const SimBlockContext& context);
    void start();
    void solve(SimSolverPass pass);
    float handOut(int lane);

    Float4 staticFriction;
    Float4 dynamicFriction;
    Float4 normalImpulse;  ///< Of the whole patch, as friction last saw it.
    Int4 slipped;
    uint32_t frictionRowCount;  ///< One for each tangent, and the last against turning if any lane has two anchors.

private:
    std::span<FrictionRow> frictionRows() {
        return {reinterpret_cast<FrictionRow*>(SimRowsOf(*this).data() + rowCount), frictionRowCount};
    }

    void buildFriction(const SimBlockContext& context, const SimLaneMotion& motion, const SimLoadCenter& loadCenter);
    void solveFriction(SimSolverPass pass, SimLaneMotion& motion);
    void slide(const SimFrictionLimit& limit, const std::array<Float4, 3>& holding, std::array<Float4, 3>& pushes);
};

}  // namespace ph
