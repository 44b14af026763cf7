#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/containers/LowPool.h"
#include "physics/dynamics/containers/LowUnionFind.h"

namespace ph {

class SimNarrowPhase;

using SimAtomPool = LowPool<SimBodyAtom, 128, 2048>;

/// Sorts the awake atoms into islands: those that are tied by constraints or touching contacts. An island is a list
/// through `SimBodyAtom::island` in the order of the indices, and its first atom is its root.
///
/// The islands are kept until `SimChangeLog::islandsAreStale` is raised, and sleeping atoms are never looked at.
class SimIslands {
public:
    SimIslands(SimChangeLog& changes, SimAtomPool& atoms) : changes(changes), atoms(atoms) {}

    void setAwake(SimBodyAtom& atom, bool awake);
    void setSleepRequested(SimBodyAtom& atom, bool requested);

    /// Returns whether they may have changed.
    bool update(const SimNarrowPhase& narrowPhase);

    /// Of the islands that have an atom which does not ask for sleep.
    const LowBitMap& getRoots() const { return roots; }

    /// Whether an awake atom was in none of them at the last update.
    bool hasLeft(const SimBodyAtom& atom);

private:
    void uniteTiedAtoms(const SimNarrowPhase& narrowPhase);
    void linkAtoms();

    SimChangeLog& changes;
    SimAtomPool& atoms;
    LowBitMap awakeAtoms;
    LowUnionFind sets;
    LowBitMap roots;
};

}  // namespace ph
