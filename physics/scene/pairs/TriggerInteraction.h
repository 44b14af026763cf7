#pragma once

#include <optional>

#include "physics/collision/overlap/TriggerOverlapCache.h"
#include "physics/scene/pairs/ElementInteraction.h"
#include "physics/scene/reports/TriggerPairLists.h"

namespace ph {

struct NPhaseContext;

/// A trigger and a shape close to it. While either actor is awake the two are tested at every substep.
class TriggerInteraction final : public ElementInteraction {
public:
    TriggerInteraction(Shape& shape0, Shape& shape1) : ElementInteraction(shape0, shape1, InteractionType::kTrigger) {}

    /// The two shapes, if they overlap now. Two triggers make one pair, in which the lower shape type is the trigger.
    std::optional<TriggerPair> testTriggerPair(NPhaseContext& context);

private:
    void destroy(InteractionPools& pools) override;

    TriggerOverlapCache cache;
};

}  // namespace ph
