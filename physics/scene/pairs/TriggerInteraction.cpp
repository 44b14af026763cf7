/*
 * Tests whether a trigger and another shape overlap, and decides which of the two is reported as
 * the trigger.
 */
#include "physics/scene/pairs/TriggerInteraction.h"

#include "physics/scene/Parameters.h"
#include "physics/scene/pairs/CollisionMap.h"
#include "physics/scene/pairs/InteractionPools.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

std::optional<TriggerPair> TriggerInteraction::testTriggerPair(NPhaseContext& context) {
    Shape& a = getShape(0);
    Shape& b = getShape(1);
    const bool bothTriggers = a.isTrigger() && b.isTrigger();
    if (bothTriggers && !sdkParameters.isOn(PhParameter::kTriggerTriggerReports)) return std::nullopt;
    if (!CollisionMap::overlap(a, b, cache, context)) return std::nullopt;

    // The comparison is strict, so of two triggers with equal types b comes first. With a single
    // trigger, that one does, whichever side it is on.
    const bool firstReports = bothTriggers ? a.getType() < b.getType() : a.isTrigger();
    return firstReports ? TriggerPair{&a, &b} : TriggerPair{&b, &a};
}

void TriggerInteraction::destroy(InteractionPools& pools) {
    pools.triggers.destroy(this);
}

}  // namespace ph
