#pragma once

#include <array>

#include "physics/dynamics/bodies/SimBodyAtom.h"

namespace ph {

/// Which sides of a joint count as moving because a script puts them a little farther in every step; see `SimTow`.
class SimTowedSides {
public:
    /// To be called in every step before the rows are built.
    void update(const SimBodyAtom* atom0, const SimBodyAtom* atom1);

    /// Null for a side that is as its atom says.
    const SimTow* operator[](size_t side) const { return tows[side]; }

    void applyTo(SimSolverPair& pair) const {
        if (tows[0] && !tows[0]->isDrive) pair.side0.body = &tows[0]->body;
        if (tows[1] && !tows[1]->isDrive) pair.side1.body = &tows[1]->body;
    }

private:
    std::array<SimTow*, 2> tows{};
    /// The other side is put farther with it, as the child of a ship is, and needs no pull.
    bool isAccompanied = false;
};

}  // namespace ph
