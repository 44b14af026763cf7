/*
 * Compares the trigger overlaps found in this substep with those of the last one to tell entering,
 * staying and leaving apart. During the tests, `current` and `separated` fill up;
 * `updateTriggerEvents` then matches them against `previous` and makes `current` the next
 * `previous`. Pairs that sleep are carried over, since not finding them says nothing about whether
 * they still overlap.
 */
#include "physics/scene/reports/TriggerPairLists.h"

#include "physics/scene/actors/RbActor.h"
#include "physics/scene/reports/ReportBuffer.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {
namespace {

void report(ReportBuffer& reports, TriggerPair pair, PhTriggerStatus status) {
    // The flags may have changed since the pair was found.
    if (!pair.trigger->isTrigger()) std::swap(pair.trigger, pair.other);

    // Each status has the value of the flag that asks for it.
    if (pair.trigger->getFlags().has(static_cast<PhShapeFlag>(status))) {
        reports.addTriggerEvent(pair.trigger->getPublicShape(), pair.other->getPublicShape(), status);
    }
}

}  // namespace

void TriggerPairLists::addSeparated(const Shape& a, const Shape& b) {
    // If either actor is active, `updateTriggerEvents` counts the pair as tested anyway, so it
    // need not be listed.
    if (!a.getActor().isActive() && !b.getActor().isActive()) separated.push_back({&a, &b});
}

void TriggerPairLists::updateTriggerEvents(ReportBuffer& reports) {
    previousIndices.reset();
    for (uint32_t index = 0; const TriggerPair& pair : previous) {
        previousIndices.insert(pair.trigger->getShapeId(), pair.other->getShapeId(), index++);
    }

    for (const TriggerPair& pair : current) {
        const PhPairHashMap::Entry* known = previousIndices.find(pair.trigger->getShapeId(), pair.other->getShapeId());
        // A null trigger marks the pair as found again, which makes the second loop pass over it.
        if (known != nullptr) previous[known->value].trigger = nullptr;
        report(reports, pair, known != nullptr ? PhTriggerStatus::kStay : PhTriggerStatus::kEnter);
    }

    for (const TriggerPair& pair : previous) {
        const bool foundAgain = pair.trigger == nullptr;
        if (foundAgain) continue;
        const bool wasTested = pair.trigger->getActor().isActive() || pair.other->getActor().isActive() ||
                               std::ranges::any_of(separated, [&pair](const auto& shapes) {
                                   return (shapes[0] == pair.trigger && shapes[1] == pair.other) ||
                                          (shapes[0] == pair.other && shapes[1] == pair.trigger);
                               });
        // A sleeping pair must move to `current`, or the next substep would have forgotten it and
        // would report it as entering when it wakes.
        if (!wasTested) current.push_back(pair);
        report(reports, pair, wasTested ? PhTriggerStatus::kLeave : PhTriggerStatus::kStay);
    }

    // Swapping rather than copying lets both arrays keep their memory.
    previous.swap(current);
    current.clear();
    separated.clear();
}

void TriggerPairLists::replaceShape(const Shape& former, Shape& shape) {
    for (TriggerPair& pair : previous) {
        if (pair.trigger != &former && pair.other != &former) continue;
        (pair.trigger == &former ? pair.trigger : pair.other) = &shape;
        // If the new shape is too far from the other, the two will not be tested.
        separated.push_back({pair.trigger, pair.other});
    }
}

void TriggerPairLists::removeShape(const Shape& shape) {
    // `current` is not searched: it is empty from the end of `updateTriggerEvents` until the next
    // `addCurrent`.
    std::erase_if(previous, [&](const TriggerPair& pair) { return pair.trigger == &shape || pair.other == &shape; });
    std::erase_if(separated, [&](const auto& pair) { return pair[0] == &shape || pair[1] == &shape; });
}

}  // namespace ph
