#pragma once

#include "physics/foundation/SlabPool.h"
#include "physics/scene/pairs/ShapeInstancePairLL.h"
#include "physics/scene/pairs/TriggerInteraction.h"

namespace ph {

/// The memory of what the narrow phase makes and destroys as shapes meet and part.
struct InteractionPools {
    PhSlabPool<ActorPair> actorPairs;
    PhSlabPool<ShapeInstancePairLL> lowLevelPairs;
    PhSlabPool<TriggerInteraction> triggers;
    PhSlabPool<ElementInteractionMarker> markers;
};

}  // namespace ph
