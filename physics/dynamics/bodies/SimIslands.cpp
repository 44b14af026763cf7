/*
 * Groups the awake atoms with a union-find and threads each group into a linked list. The setters
 * raise the stale flag only on a real change, and an update without it leaves lists and roots as
 * they were. A rebuild must unite before it links, since the links follow the finished sets.
 */
#include "physics/dynamics/bodies/SimIslands.h"

#include <utility>

#include "physics/dynamics/contacts/SimNarrowPhase.h"

namespace ph {

void SimIslands::setAwake(SimBodyAtom& atom, bool awake) {
    if (std::exchange(atom.awake, awake) == awake) return;
    changes.islandsAreStale = true;
    if (awake) {
        awakeAtoms.set(atom.getIndex());
    } else {
        awakeAtoms.clear(atom.getIndex());
    }
}

void SimIslands::setSleepRequested(SimBodyAtom& atom, bool requested) {
    if (std::exchange(atom.sleepRequested, requested) != requested) changes.islandsAreStale = true;
}

bool SimIslands::update(const SimNarrowPhase& narrowPhase) {
    // The flag is lowered before the rebuild, so that one raised meanwhile stays for the next
    // update.
    if (!changes.islandsAreStale.exchange(false)) return false;
    uniteTiedAtoms(narrowPhase);
    linkAtoms();
    return true;
}

bool SimIslands::hasLeft(const SimBodyAtom& atom) {
    // An atom that is new, or slept at the last update, was left as well.
    return atom.awake && !(sets.holds(atom.getIndex()) && roots.test(sets.find(atom.getIndex())));
}

void SimIslands::uniteTiedAtoms(const SimNarrowPhase& narrowPhase) {
    sets.growToHold(atoms.capacity());
    awakeAtoms.forEach([this](uint32_t index) { sets.isolate(index); });

    const auto unite = [this](const SimConstraintBase& constraint) {
        if (constraint.joinsAwakeAtoms())
            sets.unite(constraint.getAtom0()->getIndex(), constraint.getAtom1()->getIndex());
    };
    awakeAtoms.forEach([&](uint32_t index) { atoms[index].constraints.forEach(unite); });
    narrowPhase.forEachRespondingManager(unite);
}

void SimIslands::linkAtoms() {
    // A root is the lowest index of its set, so it comes up before the atoms that are appended to it.
    roots.clearAll();
    awakeAtoms.forEach([this](uint32_t index) {
        SimBodyAtom& atom = atoms[index];
        // Drops the links of the former update. For a set of 3, 5 and 9, atom 3 starts with size
        // 1, then 5 and 9 are appended through `last` without a walk, which makes it 3.
        atom.island = {.last = &atom, .size = 1};
        const uint32_t rootIndex = sets.find(index);
        if (rootIndex != index) {
            SimBodyAtom::IslandFields& island = atoms[rootIndex].island;
            island.last->island.next = &atom;
            island.last = &atom;
            ++island.size;
        }
        // One atom that does not ask for sleep is enough to list its whole island.
        if (!atom.sleepRequested) roots.set(rootIndex);
    });
}

}  // namespace ph
