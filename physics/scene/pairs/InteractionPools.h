#pragma once

#include "physics/foundation/containers/SlabPool.h"
#include "physics/scene/meshes/PageBoundsInteraction.h"
#include "physics/scene/pairs/ShapeInstancePairHL.h"
#include "physics/scene/pairs/ShapeInstancePairLL.h"
#include "physics/scene/pairs/TriggerInteraction.h"

namespace ph {

/// The memory of what the narrow phase makes and destroys as shapes meet and part.
struct InteractionPools {
    PhSlabPool<ActorPair> actorPairs;
    PhSlabPool<ShapeInstancePairHL> corePairs;
    PhSlabPool<ShapeInstancePairLL> lowLevelPairs;
    PhSlabPool<PageBoundsInteraction> pagePairs;
    PhSlabPool<TriggerInteraction> triggers;
    PhSlabPool<ElementInteractionMarker> markers;
};

}  // namespace ph
