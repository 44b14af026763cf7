#pragma once

#include "physics/dynamics/context/SimObject.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"
#include "physics/foundation/math/Bounds3.h"

namespace ph {

/// What has no mass and pushes bodies of an island aside: a hero, a sliding door, the world's walls. So does a car that
/// a script puts farther, as if it had none. No impulse can satisfy two that push against each other, so the one that
/// moved last yields. If both just did, as a hero in a wagon does, it is the one that does not carry the load. What
/// lifts, bears or presses down does not yield. But a hand that draws what it holds into a wall or a floor does.
class SimPushers {
public:
    /// Begins an island.
    void clear() {
        pushers.clear();
        towed.clear();
    }
    /// To be called once `SimPivots` has seen the island.
    void add(const SimRun& run, SimSolverBody& world);
    /// To be called once all runs of the island are added. Tells whether any of them yields.
    bool findYielding();
    /// Who yields, if the run is the push of such a one; else null.
    const SimSolverBody* getYielding(const SimRun& run) const;

private:
    struct Pusher {
        SimSolverBody* body;
        SimStamp lastMoved;        ///< Never, for the world.
        PhBounds3 pushes{{}, {}};  ///< The bounds of their directions.
        PhBounds3 holds{{}, {}};   ///< The same with those up and down.
        PhBounds3 pulls{{}, {}};   ///< The same for the joints by which it holds bodies.
        bool bears = false;        ///< Whether bodies stand on it.
        bool isYielding = false;
        float lightest = 0;  ///< The inverse mass of the lightest body that it pushes aside.
    };

    /// Adds the body if it is new.
    Pusher& find(SimSolverBody& body, SimStamp lastMoved);

    /// It counts as light as what it pushes, or a car as a 50th of itself.
    void yield(const Pusher& pusher);

    LowArray<Pusher> pushers;
    LowArray<const SimBodyAtom*> towed;  ///< Such as the wheels of a car; some more than once.
};

}  // namespace ph
