/*
 * Routes the library's allocations through Resize, which counts bytes and refuses requests that
 * are too large. The hooks capture nothing and find the meter through s_Current, so only one meter
 * can be in use at a time. The destructor puts the earlier hooks back.
 */
#pragma once

#include <malloc.h>

#include <cstdlib>

#include "transport/system/MemoryHooks.h"

namespace vexil::net {

/// Watches the library's heap through its hooks, on one thread, and can make it run out.
class MemoryMeter {
public:
    MemoryMeter() {
        s_Current = this;
        gMemoryHooks = {.allocate = [](size_t size, const char*, unsigned) { return s_Current->Resize(nullptr, size); },
                        .reallocate = [](void* block, size_t size, const char*,
                                         unsigned) { return s_Current->Resize(block, size); },
                        .free =
                            [](void* block, const char*, unsigned) {
                                // The size has to be read while the block still exists.
                                s_Current->bytes -= SizeOf(block);
                                std::free(block);
                            },
                        .notifyOutOfMemory = [](const char*, unsigned) { ++s_Current->failures; }};
    }
    ~MemoryMeter() { gMemoryHooks = m_Original; }

    ptrdiff_t bytes = 0;  ///< Held now, beyond what was held at the start.
    ptrdiff_t peak = 0;
    size_t largestAllowed = SIZE_MAX;
    int failures = 0;

private:
    // Gives the usable size, which can exceed the size asked for, and 0 for null.
    static ptrdiff_t SizeOf(void* block) { return static_cast<ptrdiff_t>(malloc_usable_size(block)); }

    void* Resize(void* block, size_t size) {
        // Limits a single request, not the total. A refusal leaves the old block and the count as
        // they were.
        if (size > largestAllowed) return nullptr;
        bytes -= SizeOf(block);
        block = std::realloc(block, size);
        bytes += SizeOf(block);
        if (bytes > peak) peak = bytes;
        return block;
    }

    static inline MemoryMeter* s_Current = nullptr;
    // Initialized before the constructor's body replaces the hooks, so it holds the earlier ones.
    const MemoryHooks m_Original = gMemoryHooks;
};

}  // namespace vexil::net
