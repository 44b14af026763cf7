#pragma once

#include <cstddef>
#include <source_location>

namespace vexil::net {

using MallocHook = void* (*)(size_t size, const char* file, unsigned line);
using ReallocHook = void* (*)(void* block, size_t size, const char* file, unsigned line);
using FreeHook = void (*)(void* block, const char* file, unsigned line);
using OutOfMemoryHook = void (*)(const char* file, unsigned line);

/// Where the library's heap memory comes from. They start as the C library's functions.
struct MemoryHooks {
    MallocHook allocate;
    ReallocHook reallocate;
    FreeHook free;
    OutOfMemoryHook notifyOutOfMemory;
};

/// To be changed only before the library is first used, since it keeps spare blocks.
extern MemoryHooks gMemoryHooks;

inline MallocHook GetMallocHook() {
    return gMemoryHooks.allocate;
}

inline FreeHook GetFreeHook() {
    return gMemoryHooks.free;
}

/// Null, after telling the notifier, when there is no memory.
void* TryAllocate(size_t size, std::source_location where = std::source_location::current());

/// For small records that nobody can do without: these tell the notifier and throw `std::bad_alloc`.
void* Allocate(size_t size, std::source_location where = std::source_location::current());
void* Reallocate(void* block, size_t size, std::source_location where = std::source_location::current());

/// Null does nothing.
void Free(void* block, std::source_location where = std::source_location::current());

/// A base that sends `new` and `delete` of a class through the hooks.
struct HookAllocated {
    static void* operator new(size_t size) { return Allocate(size); }
    static void operator delete(void* block) { Free(block); }
};

/// Sends a standard container's storage through the hooks.
template <class T>
struct HookAllocator {
    using value_type = T;

    HookAllocator() = default;
    template <class Other>
    HookAllocator(const HookAllocator<Other>&) {}

    T* allocate(size_t count) { return static_cast<T*>(Allocate(count * sizeof(T))); }
    void deallocate(T* block, size_t) { Free(block); }
    bool operator==(const HookAllocator&) const = default;
};

}  // namespace vexil::net
