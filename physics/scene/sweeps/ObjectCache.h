#pragma once

#include <optional>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/threads/Mutex.h"
#include "physics/scene/sweeps/SweepTypes.h"
#include "physics/spatial/pruning/PruningEngine.h"

namespace ph {

class Shape;

/// The shapes of a scene, triggers aside, that touch a box. Only `setVolume` takes the scene's lock itself.
class ObjectCache final : public PhSweepCache, public PhAllocateable<> {
public:
    ObjectCache(Spatial::PruningEngine& scenePruners, PhRecursiveMutex& sceneMutex)
        : pruners(scenePruners), mutex(sceneMutex) {}

    void setVolume(const PhBox& box) override;

    /// Makes an automatic cache hold at least the shapes that touch `box`.
    void updateSweepCache(const PhBox& box);
    /// The shape leaves the scene's queries.
    void forget(const Shape& shape);

    /// The static ones come first.
    std::span<Shape* const> getShapes() const { return entries; }

private:
    void fillSweepCache(Spatial::PrunerSlot slot);

    Spatial::PruningEngine& pruners;
    PhRecursiveMutex& mutex;

    PhArray<Shape*> entries;
    size_t staticCount = 0;
    std::optional<PhBox> cachedBox;
    // The pruners' change counts when the entries were gathered.
    uint32_t staticStamp = 0;
    uint32_t dynamicStamp = 0;
    bool automatic = true;
};

}  // namespace ph
