#pragma once

#include <array>

#include "physics/dynamics/bodies/SimBodyShape.h"

namespace ph {

/// One thread's world transforms of body shapes, so that a shape in many pairs is transformed once per update.
class SimTransformCache {
public:
    /// `stamp` names the update. A transform that is not an atom's own goes to `copy`, because the other shape of the
    /// pair may claim the same entry.
    const LowCachedTransform& get(const SimBodyShape& bodyShape, SimStamp stamp, LowCachedTransform& copy) {
        if (bodyShape.isAtAtom()) return bodyShape.getAtom()->getFrame();
        Entry& entry = entries[bodyShape.getIndex() % entries.size()];
        if (entry.stamp != stamp || entry.owner != &bodyShape) {
            entry = {&bodyShape, stamp, bodyShape.computeWorldFrame()};
        }
        return copy = entry.transform;
    }

private:
    struct Entry {
        const SimBodyShape* owner = nullptr;
        SimStamp stamp = 0;
        PhMat34 transform;
    };

    static constexpr size_t kEntryCount = 1024;

    std::array<Entry, kEntryCount> entries;  ///< By body-shape index, which may collide.
};

}  // namespace ph
