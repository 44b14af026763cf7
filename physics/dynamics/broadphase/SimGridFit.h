#pragma once

#include <span>

#include "physics/dynamics/broadphase/SimGrid.h"

namespace ph {

/// Settings that suit `volumeCount` volumes, of which `sample` holds some. They are now in the grid `present`.
///
/// Only the middle of the volumes counts. As a grid repeats, those far out do no harm, and a body that falls for ever
/// must not stretch the cells of all others. Reorders the sample, whose numbers must all be finite.
SimGridSettings SimFitGrid(std::span<SimBounds> sample, uint32_t volumeCount, const SimGridSettings& present);

/// Whether it soon pays to move every volume from the one to the other.
bool SimAreGridsFarApart(const SimGridSettings& a, const SimGridSettings& b);

}  // namespace ph
