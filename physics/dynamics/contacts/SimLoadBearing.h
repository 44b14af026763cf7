#pragma once

#include <array>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// Lets a light body carry a heavy one.
///
/// A pass of the solver hands a load on only as fast as the body in between can move, so that a heavy body would sink
/// through a light one. What is pressed with many times its own weight by a heavier body therefore counts as heavier
/// than it is, in all rows of a step.
class SimLoadBearing {
public:
    /// Whether either body may count as heavier than it is, so that `update` must be called.
    static bool concerns(const SimSolverPair& pair) {
        if (!pair.side0.isPushed || !pair.side1.isPushed) return false;
        const SimBodyAtom& atom = *pair.side0.atom;
        return atom.solvedInverseMass != pair.side1.atom->solvedInverseMass ||
               atom.solvedInverseMass != atom.inverseMass.mass;
    }

    /// `load` is the impulse with which the contact pressed on both in the last step. That of a blow does not count, or
    /// what is struck would strike on as a heavier body.
    void update(const SimSolverPair& pair, const PhVec3& normal, float load, const SimStepSettings& step);

private:
    /// What the last step made of one of the two.
    struct Side {
        PhVec3 velocity{};  ///< Before that step.
        float addedMass = 0;
    };

    std::array<Side, 2> sides;
};

}  // namespace ph
