#pragma once

#include "physics/collision/LowContactCache.h"
#include "physics/scene/MemoryTags.h"

namespace ph {

/// The colliders and the scratch memory of the core's own narrow phase. That runs under the scene's lock, so one is
/// enough for a scene.
struct NPhaseContext : LowContactCache, PhAllocateable<memoryTag::kNPhaseContext> {};

}  // namespace ph
