#pragma once

#include <source_location>

#include "physics/foundation/Allocator.h"

namespace ph {

/// Where the solver and the contact generators get their memory. A hook is told which line asked.
struct LowMemoryHooks {
    void* (*allocate)(size_t size, const char* file, int line) = nullptr;
    void (*free)(void* memory, const char* file, int line) = nullptr;
};

/// Without hooks the memory comes from the user allocator. No block of the previous hooks may be alive.
void LowSetMemoryHooks(const LowMemoryHooks& hooks);

/// Returns null when memory is exhausted.
void* LowMemAlloc(size_t size, std::source_location where = std::source_location::current());
/// Throws `std::bad_alloc` instead.
void* LowMemAllocOrThrow(size_t size, std::source_location where = std::source_location::current());
void LowMemFree(void* memory, std::source_location where = std::source_location::current());

struct LowHeap {
    static void* allocate(size_t size) { return LowMemAlloc(size); }
    static void free(void* memory) { LowMemFree(memory); }
};

/// A growable array in the memory of the hooks.
template <typename T>
using LowArray = std::vector<T, HeapAdapter<T, LowHeap>>;

/// Base that sends `new`, `delete` and so `std::make_unique` of a class to the hooks.
class LowAllocateable {
public:
    static void* operator new(size_t size) { return LowMemAllocOrThrow(size); }
    static void operator delete(void* memory) { LowMemFree(memory); }
};

}  // namespace ph
