#pragma once

#include <optional>

#include "physics/collision/overlap/TriggerOverlapCache.h"
#include "physics/scene/pairs/ElementInteraction.h"
#include "physics/scene/reports/TriggerPairLists.h"

namespace ph {

struct NPhaseContext;

/// A trigger and a shape close to it. The two are tested at every substep while either actor is awake, and once after
/// one of them was made or moved.
class TriggerInteraction final : public ElementInteraction {
public:
    TriggerInteraction(Shape& shape0, Shape& shape1) : ElementInteraction(shape0, shape1, InteractionType::kTrigger) {}

    /// The two shapes, if they overlap now. Two triggers make one pair, in which the lower shape type is the trigger.
    std::optional<TriggerPair> testTriggerPair(NPhaseContext& context);

    ListSlot testSlot;

private:
    void destroy(InteractionPools& pools) override;

    TriggerOverlapCache cache;
};

}  // namespace ph
