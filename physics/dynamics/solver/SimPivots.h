#pragma once

#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {

/// Where joints hold the bodies of an island to immovable ones, or to others that are held so, and how these can still
/// turn there.
///
/// A body that hangs on a hinge may stand deep in the ground. Were it parted from that like any other, hinge and ground
/// would press against each other harder in every pass, until the hinge broke.
class SimPivots {
public:
    /// Takes note of a run of a joint.
    void add(const SimRun& run);
    /// To be called once all runs of the island are added, of which the first is given. Bodies that lie deep in each
    /// other then part no faster than the pivots let them. Also notes the sides that they hold fast. Ends the island.
    void slowParting(SimRowStream& runs, size_t first);

private:
    struct Anchor {
        const SimSolverBody* body;
        const SimSolverSide* holder;  ///< Null if it cannot move.
        PhVec3 position;
    };
    struct LockedTurn {
        const SimSolverBody* body;
        const SimSolverBody* holder;
        PhVec3 axis;
        bool isLimit;  ///< And only keeps the body from turning back.
    };

    void add(const SimRun& run, const SimSolverSide& held, const SimSolverSide& holder);
    float findEase(const SimSolverSide& side, const PhVec3& push, const PhVec3& point, bool isHolder = false) const;

    LowArray<Anchor> anchors;
    LowArray<LockedTurn> lockedTurns;
};

}  // namespace ph
