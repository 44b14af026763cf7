#pragma once

#include <array>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimContactRow.h"

namespace ph {

/// Four `SimContactRow`s.
struct SimContactBlock : SimBlock {
    static constexpr SimRowKind kKind = SimRowKind::kContact;

    struct Tangent {
        SimRowAxis axis;
        Float4 driftVelocity;  ///< Undoes the drift.
        Float4 staticFriction;
        Float4 dynamicFriction;
        Float4 impulse;
    };

    void build(const SimBlockContext& context);
    void start();
    template <SimSolverPass pass>
    void solve();
    float handOut(int lane);

    SimRowAxis normal;
    Float4 targetVelocity;
    Float4 biasImpulse;
    Float4 minImpulse;
    Float4 maxImpulse;
    Float4 normalImpulse;  ///< In this substep, as in each tangent.
    Vec3x4 total;          ///< Along the normal and the tangents.
    Int4 isAnisotropic;
    std::array<Tangent, 2> tangents;

private:
    void solveFriction(SimSolverPass pass, SimLaneMotion& motion);
};

}  // namespace ph
