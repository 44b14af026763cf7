#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/SimRowContext.h"

namespace ph {

/// Anything that adds solver rows between two atoms, of which one may be null for the static world.
class SimConstraintBase {
public:
    SimBodyAtom* getAtom0() const { return atom0; }
    SimBodyAtom* getAtom1() const { return atom1; }

    /// Whether the constraint ties two atoms that both take part in the step.
    bool joinsAwakeAtoms() const { return atom0 && atom1 && atom0->awake && atom1->awake; }

    /// To be called when it begins or ceases to act. Ties to the world and to sleepers make no islands.
    void invalidateIslands() const {
        if (joinsAwakeAtoms()) atom0->invalidateIslands();
    }

    /// A constraint is listed with both its atoms, but builds its rows once: with the lower-indexed awake one.
    bool buildsRowsWith(const SimBodyAtom& awakeAtom) const {
        const SimBodyAtom* other = atom0 == &awakeAtom ? atom1 : atom0;
        return !other || !other->awake || other->getIndex() >= awakeAtom.getIndex();
    }

    /// Appends this step's rows.
    virtual void buildRows(const SimRowContext& context) = 0;

    /// Takes the constraint out of its atoms' lists.
    void detach();

    /// Looks up the solver bodies. A sleeping atom has none and counts as the static world.
    SimSolverPair makeSolverPair(const SimRowContext& context, float dominance0, float dominance1) const;

protected:
    ~SimConstraintBase() = default;

    /// Adds the constraint to the given list of both atoms.
    void attach(SimBodyAtom* first, SimBodyAtom* second, SimConstraintList SimBodyAtom::*list);

private:
    SimBodyAtom* atom0 = nullptr;
    SimBodyAtom* atom1 = nullptr;
    SimConstraintList::Link link0;
    SimConstraintList::Link link1;
};

}  // namespace ph
