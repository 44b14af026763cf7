#include "physics/dynamics/constraints/SimTowedSides.h"

namespace ph {

void SimTowedSides::update(const SimBodyAtom* atom0, const SimBodyAtom* atom1) {
    const auto towOf = [](const SimBodyAtom* atom) { return atom && atom->awake ? atom->island.tow : nullptr; };
    tows = {towOf(atom0), towOf(atom1)};
    if (!tows[0] && !tows[1]) return;
    const SimBodyAtom* carrier = tows[0] ? atom0 : atom1;
    const SimBodyAtom* load = tows[0] ? atom1 : atom0;
    // Between two frames, and when the whole world is shifted, it remains as it was.
    if (carrier->wasJustPut() && !carrier->island.tow->hasJustJumped()) {
        isAccompanied = load && load->wasPutAlongWith(*carrier);
    }
    if (isAccompanied) tows = {};
}

}  // namespace ph
