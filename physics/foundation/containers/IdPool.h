#pragma once

#include <algorithm>
#include <functional>

#include "physics/foundation/Allocator.h"

namespace ph {

/// Hands out small integer ids from 0 upward, always the smallest free one.
class PhIdPool {
public:
    uint32_t acquire() {
        if (released.empty()) return nextId++;
        std::ranges::pop_heap(released, std::greater());
        const uint32_t id = released.back();
        released.pop_back();
        return id;
    }

    void release(uint32_t id) {
        released.push_back(id);
        std::ranges::push_heap(released, std::greater());
    }

private:
    uint32_t nextId = 0;
    PhArray<uint32_t> released;  ///< A heap with the smallest id on top.
};

}  // namespace ph
