#pragma once

#include <vector>

#include "base/memory/TemporaryAllocator.h"

namespace vexil {

template <class T>
struct FrameAllocator {
    using value_type = T;

    T* allocate(size_t count) {
        return static_cast<T*>(FrameTempBlocks().AllocateFromBlocks(count * sizeof(T), alignof(T)));
    }
    void deallocate(T* memory, size_t count) { FrameTempBlocks().GiveBack(memory, count * sizeof(T)); }

    bool operator==(const FrameAllocator&) const = default;
};

/// Scratch space for the main thread that costs a steady frame no allocation. It must not outlive the frame.
template <class T>
using FrameVector = std::vector<T, FrameAllocator<T>>;

}  // namespace vexil
