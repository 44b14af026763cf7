#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "physics/dynamics/containers/LowBitMap.h"

namespace ph {

/// The broad-phase volumes whose bounds depend on one shape, body shape or atom. Most have one or two, which are
/// kept inline.
class SimVolumeSet {
public:
    SimVolumeSet() = default;
    SimVolumeSet(SimVolumeSet&& other) noexcept;
    ~SimVolumeSet();

    std::span<const uint16_t> indices() const { return {heap ? heap : inlineSlots.data(), count}; }

    void add(uint16_t volume);

    /// Does not keep the order. An absent volume is ignored.
    void remove(uint16_t volume);

    void clear() { count = 0; }

    /// Has the next broad-phase update refresh the bounds of these volumes.
    void markChanged(LowBitMap& changedVolumes) const {
        for (const uint16_t volume : indices()) changedVolumes.set(volume);
    }

private:
    static constexpr uint32_t kInlineCapacity = 2;

    uint16_t* data() { return heap ? heap : inlineSlots.data(); }
    void freeHeap();

    uint16_t* heap = nullptr;
    std::array<uint16_t, kInlineCapacity> inlineSlots{};
    uint32_t count = 0;
    uint32_t capacity = kInlineCapacity;
};

}  // namespace ph
