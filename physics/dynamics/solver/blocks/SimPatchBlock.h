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
        SimRowAxis axis;
        Float4 biasVelocity;  ///< Undoes the drift of the anchor.
        Float4 impulse;
    };

    static size_t rowBytes(const Lanes<SimRun>& runs, uint32_t rowCount);

    void build(const SimBlockContext& context);
    void start();
    void solve(SimSolverPass pass);
    float handOut(int lane);

    Float4 staticFriction;
    Float4 dynamicFriction;
    Float4 anchorShare;    ///< One by the number of anchors.
    Float4 normalImpulse;  ///< Of the whole patch, as friction last saw it.
    Int4 slipped;
    uint32_t anchorCount;

private:
    static constexpr uint32_t kRowsPerAnchor = 2;

    std::span<FrictionRow> frictionRows() {
        return {reinterpret_cast<FrictionRow*>(SimRowsOf(*this).data() + rowCount), kRowsPerAnchor * anchorCount};
    }

    void buildFriction(const SimBlockContext& context, const SimLaneMotion& motion);
    void solveFriction(SimSolverPass pass, SimLaneMotion& motion);
};

}  // namespace ph
