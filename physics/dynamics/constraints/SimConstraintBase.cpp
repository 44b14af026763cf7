#include "physics/dynamics/constraints/SimConstraintBase.h"

namespace ph {

void SimConstraintBase::attach(SimBodyAtom* first, SimBodyAtom* second, SimConstraintList SimBodyAtom::*list) {
    atom0 = first;
    atom1 = second;
    if (atom0) (atom0->*list).pushFront(link0, *this);
    if (atom1 && atom1 != atom0) (atom1->*list).pushFront(link1, *this);
    invalidateIslands();
}

void SimConstraintBase::detach() {
    link0.unlink();
    link1.unlink();
    invalidateIslands();
}

SimSolverPair SimConstraintBase::makeSolverPair(const SimRowContext& context, float dominance0,
                                                float dominance1) const {
    const auto sideOf = [&context](const SimBodyAtom* atom, float dominance) {
        SimSolverBody* body = atom && atom->awake ? atom->island.solverBody : &context.world;
        return SimSolverSide{body, atom, dominance != 0 ? 1.0f : 0.0f};
    };
    const auto thresholdOf = [](const SimBodyAtom* atom) { return atom ? atom->contactReportThreshold : FLT_MAX; };
    return {sideOf(atom0, dominance0), sideOf(atom1, dominance1), std::min(thresholdOf(atom0), thresholdOf(atom1))};
}

}  // namespace ph
