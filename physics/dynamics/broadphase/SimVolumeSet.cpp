/*
 * Stores volume indices in inline slots and moves them to a pooled heap block when a third is
 * added. From then on the block is used even if the set shrinks, until the set is destroyed or
 * moved from.
 */
#include "physics/dynamics/broadphase/SimVolumeSet.h"

#include <algorithm>
#include <utility>

#include "physics/dynamics/containers/LowPoolMalloc.h"

namespace ph {

SimVolumeSet::SimVolumeSet(SimVolumeSet&& other) noexcept
    : heap(std::exchange(other.heap, nullptr)),
      inlineSlots(other.inlineSlots),
      count(std::exchange(other.count, 0)),
      capacity(std::exchange(other.capacity, kInlineCapacity)) {}

SimVolumeSet::~SimVolumeSet() {
    freeHeap();
}

void SimVolumeSet::add(uint16_t volume) {
    if (count == capacity) {
        auto* larger = static_cast<uint16_t*>(LowPoolMalloc::allocate(2 * capacity * sizeof(uint16_t)));
        std::ranges::copy(indices(), larger);
        // Comes after the copy and before `capacity` changes, as the old block is freed by its old
        // size.
        freeHeap();
        heap = larger;
        capacity *= 2;
    }
    data()[count++] = volume;
}

void SimVolumeSet::remove(uint16_t volume) {
    uint16_t* end = data() + count;
    // The last index fills the gap.
    if (uint16_t* found = std::find(data(), end, volume); found != end) *found = data()[--count];
}

void SimVolumeSet::freeHeap() {
    if (heap) LowPoolMalloc::free(heap, capacity * sizeof(uint16_t));
}

}  // namespace ph
