#pragma once

#include "physics/dynamics/context/SimObject.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"
#include "physics/foundation/math/Bounds3.h"

namespace ph {

/// The bodies without mass that push others of an island aside, such as a character, a sliding door or the world's
/// walls. No impulse can satisfy two that push against each other, so the one that moved last yields. If both just did,
/// it is the one that does not carry the load. A pusher that lifts, bears or presses down does not yield. But one that
/// draws a body into a wall or a floor by a joint does.
class SimPushers {
public:
    /// Begins an island.
    void clear() { pushers.clear(); }
    /// To be called once `SimPivots` has seen the island.
    void add(const SimRun& run, SimSolverBody& world);
    /// To be called once all runs of the island are added. Tells whether any of them yields.
    bool findYielding();
    /// Whether the run is the push of one that yields.
    bool yields(const SimRun& run) const;

private:
    struct Pusher {
        SimSolverBody* body;
        SimStamp lastMoved;        ///< Never, for the world.
        PhBounds3 pushes{{}, {}};  ///< The bounds of their directions.
        PhBounds3 holds{{}, {}};   ///< The same with those up and down.
        PhBounds3 pulls{{}, {}};   ///< The same for the joints by which it holds bodies.
        bool bears = false;        ///< Whether bodies stand on it.
        bool isYielding = false;
    };

    /// Adds the body if it is new.
    Pusher& find(SimSolverBody& body, SimStamp lastMoved);

    LowArray<Pusher> pushers;
};

}  // namespace ph
