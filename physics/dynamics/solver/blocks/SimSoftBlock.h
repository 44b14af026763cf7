#pragma once

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// Four `SimSoftRow`s.
struct SimSoftBlock : SimBlock {
    static constexpr SimRowKind kKind = SimRowKind::kSoft;
    static constexpr bool kIsOfJoints = true;

    void build(const SimBlockContext& context);
    void start();
    void solve(SimSolverPass pass);
    float handOut(int lane);

    SimRowAxis axis;
    Int4 isRigid;
    Int4 carriesLoad;
    Float4 relaxation;
    Float4 targetVelocity;
    Float4 biasImpulse;  ///< Taken off at every pass: the push of a spring, or the room that is left before a limit.
    Float4 goal;         ///< The impulse that the position error of a rigid row asks for.
    Float4 compliance;   ///< The share of the applied impulse that each pass gives back.
    Float4 minImpulse;
    Float4 maxImpulse;
    Float4 velocityOnly;  ///< The first three are the sums of a `SimSolverImpulseAccumulator`.
    Float4 applied;
    Float4 borne;
    Float4 correction;  ///< The part of `applied` that corrects the position error.

private:
    void dropCorrection();
    void followCorrection();
};

}  // namespace ph
