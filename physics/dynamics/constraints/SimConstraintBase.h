#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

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

    /// Begins a run of rows between the two atoms. A side whose dominance factor is zero is not pushed.
    template <class Run>
    Run& beginRun(const SimRowContext& context, float dominance0, float dominance1) const {
        Run& run = context.rows.appendHeader<Run>();
        run.pair.side0 = sideOf(atom0, dominance0, context.world);
        run.pair.side1 = sideOf(atom1, dominance1, context.world);
        run.pair.reportThreshold = std::min(reportThresholdOf(atom0), reportThresholdOf(atom1));
        return run;
    }

protected:
    ~SimConstraintBase() = default;

    /// Adds the constraint to the given list of both atoms.
    void attach(SimBodyAtom* first, SimBodyAtom* second, SimConstraintList SimBodyAtom::* list);

private:
    /// A sleeping atom has no solver body and counts as the static world.
    static SimSolverSide sideOf(const SimBodyAtom* atom, float dominance, SimSolverBody& world) {
        SimSolverBody* body = atom && atom->awake ? atom->island.solverBody : &world;
        return {body, atom, body->isMovable && dominance != 0};
    }

    static float reportThresholdOf(const SimBodyAtom* atom) { return atom ? atom->contactReportThreshold : FLT_MAX; }

    SimBodyAtom* atom0 = nullptr;
    SimBodyAtom* atom1 = nullptr;
    SimConstraintList::Link link0;
    SimConstraintList::Link link1;
};

}  // namespace ph
