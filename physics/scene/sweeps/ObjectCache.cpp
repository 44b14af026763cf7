/*
 * Gathers the shapes that touch a box into one array, static ones before dynamic ones, so that
 * repeated sweeps need not query the pruners. An automatic cache refills when the requested box
 * leaves the cached one or a pruner's change count moves; `setVolume` ends that for good.
 */
#include "physics/scene/sweeps/ObjectCache.h"

#include "physics/geo/BoxGeometry.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

using enum Spatial::PrunerSlot;

void ObjectCache::setVolume(const PhBox& box) {
    const std::lock_guard lock(mutex);
    automatic = false;
    cachedBox = box;
    fillSweepCache(kStatic);
    fillSweepCache(kDynamic);
}

void ObjectCache::updateSweepCache(const PhBox& box) {
    if (!automatic) return;
    const bool staticDirty =
        !cachedBox || !isEnclosedBy(box, *cachedBox) || staticStamp != pruners.GetChangeCount(kStatic);
    if (staticDirty) {
        cachedBox = {box.center, box.extents + PhVec3(sdkParameters[PhParameter::kSweepCacheMargin]), box.rot};
        fillSweepCache(kStatic);
    }
    // A static refill empties the whole array, so the dynamic part must follow even if its stamp
    // still matches.
    if (staticDirty || dynamicStamp != pruners.GetChangeCount(kDynamic)) fillSweepCache(kDynamic);
}

void ObjectCache::fillSweepCache(Spatial::PrunerSlot slot) {
    // The dynamic slot keeps the static prefix: with 5 static and 3 dynamic entries, it cuts the
    // array to 5 and appends.
    entries.resize(slot == kStatic ? 0 : staticCount);
    pruners.OverlapQuery(*cachedBox, {.pruners = slot}, [&](Spatial::Prunable& object) {
        auto& shape = static_cast<Shape&>(object);
        if (!shape.isTrigger() && shape.checkOverlapOBB(*cachedBox)) entries.push_back(&shape);
        return true;
    });
    if (slot == kStatic) staticCount = entries.size();
    (slot == kStatic ? staticStamp : dynamicStamp) = pruners.GetChangeCount(slot);
}

void ObjectCache::forget(const Shape& shape) {
    // An automatic cache sees from the stamps that its entries are stale.
    if (!automatic) std::erase(entries, &shape);
}

}  // namespace ph
