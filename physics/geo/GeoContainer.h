#pragma once

#include "physics/foundation/Allocator.h"

namespace ph {

/// The growable array of the trees, models and pruners.
template <typename T>
using GeoContainer = PhArray<T, PhMemoryTag::kPersistent>;

/// An array that lives for the length of one build or load.
template <typename T>
using GeoScratch = PhArray<T, PhMemoryTag::kTemporary>;

}  // namespace ph
