#pragma once

#include <span>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/blocks/SimNormalRows.h"

namespace ph {

/// Four `SimPatch`es. The block is followed by the rows of each group, and then by the friction anchors.
struct SimPatchBlock : SimBlock {
    using Row = SimNormalRows;
    static constexpr SimRowKind kKind = SimRowKind::kPatch;

    struct FrictionAnchor {
        struct Row {
            SimRowAxis axis;
            Float4 biasVelocity;  ///< Undoes the drift of the anchor.
            Float4 impulse;
        };

        std::array<Row, 2> rows;
        Float4 strength;  ///< Of both impulses together.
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
    std::span<FrictionAnchor> frictionAnchors() {
        return {reinterpret_cast<FrictionAnchor*>(SimRowsOf(*this).data() + rowCount), anchorCount};
    }

    void buildFriction(const SimBlockContext& context, const SimLaneMotion& motion);
    void solveFriction(SimSolverPass pass, SimLaneMotion& motion);
};

}  // namespace ph
