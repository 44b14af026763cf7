#pragma once

#include <optional>
#include <span>

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/geo/GeoContainer.h"

namespace ph::Spatial {

/// Keeps objects in a table without holes and names them by handles that survive the moves inside it. A handle is a
/// 16-bit index under a 16-bit stamp, which changes whenever the index is freed, so a stale handle names nothing.
template <typename T>
class HandleManager {
public:
    using Handle = uint32_t;

    /// Reuses the index freed last. Nothing when all indices are taken.
    std::optional<Handle> Add(T object) {
        if (freeIndices.empty()) {
            if (entries.size() == kNoSlot) return std::nullopt;
            freeIndices.push_back(static_cast<uint16_t>(entries.size()));
            entries.emplace_back();
        }
        const uint16_t index = freeIndices.back();
        freeIndices.pop_back();
        entries[index].slot = static_cast<uint16_t>(objects.size());
        objects.push_back(std::move(object));
        indexOfSlot.push_back(index);
        return Handle{entries[index].stamp} << kStampShift | index;
    }

    /// The last object takes the freed slot. A stale handle changes nothing.
    void Remove(Handle handle) {
        const auto index = static_cast<uint16_t>(handle);
        if (index >= entries.size()) return;
        Entry& entry = entries[index];
        if (entry.slot == kNoSlot || entry.stamp != handle >> kStampShift) return;

        entries[indexOfSlot.back()].slot = entry.slot;
        swapRemoveAt(objects, entry.slot);
        swapRemoveAt(indexOfSlot, entry.slot);
        entry.slot = kNoSlot;
        ++entry.stamp;
        freeIndices.push_back(index);
    }

    std::span<const T> GetObjects() const { return objects; }

private:
    static constexpr uint16_t kNoSlot = 0xFFFF;
    static constexpr int kStampShift = 16;

    struct Entry {
        uint16_t slot = kNoSlot;
        uint16_t stamp = 0;
    };

    GeoContainer<T> objects;
    GeoContainer<uint16_t> indexOfSlot;
    GeoContainer<Entry> entries;  ///< By the index of a handle.
    GeoContainer<uint16_t> freeIndices;
};

}  // namespace ph::Spatial
