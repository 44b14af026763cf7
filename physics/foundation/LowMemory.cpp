/*
 * Chooses on each call between the installed hooks and the user allocator. The two hooks are
 * tested separately, so they must be set or left null together; otherwise a block would be freed
 * by another heap than the one it came from.
 */
#include "physics/foundation/LowMemory.h"

namespace ph {
namespace {

LowMemoryHooks installedHooks;

}  // namespace

void LowSetMemoryHooks(const LowMemoryHooks& hooks) {
    installedHooks = hooks;
}

void* LowMemAlloc(size_t size, std::source_location where) {
    if (installedHooks.allocate == nullptr) return userAllocator().allocate(size, PhMemoryTag::kPersistent);
    return installedHooks.allocate(size, where.file_name(), static_cast<int>(where.line()));
}

void* LowMemAllocOrThrow(size_t size, std::source_location where) {
    void* memory = LowMemAlloc(size, where);
    if (memory == nullptr) throw std::bad_alloc();
    return memory;
}

void LowMemFree(void* memory, std::source_location where) {
    // Spares the hooks from handling null.
    if (memory == nullptr) return;
    if (installedHooks.free == nullptr) return userAllocator().free(memory);
    installedHooks.free(memory, where.file_name(), static_cast<int>(where.line()));
}

}  // namespace ph
