#include "transport/system/MemoryHooks.h"

#include <cstdlib>
#include <new>

namespace vexil::net {

constinit MemoryHooks gMemoryHooks{
    .allocate = [](size_t size, const char*, unsigned) { return std::malloc(size); },
    .reallocate = [](void* block, size_t size, const char*, unsigned) { return std::realloc(block, size); },
    .free = [](void* block, const char*, unsigned) { std::free(block); },
    .notifyOutOfMemory = [](const char*, unsigned) {},
};

void* TryAllocate(size_t size, std::source_location where) {
    void* block = gMemoryHooks.allocate(size, where.file_name(), where.line());
    if (!block) gMemoryHooks.notifyOutOfMemory(where.file_name(), where.line());
    return block;
}

void* Allocate(size_t size, std::source_location where) {
    if (void* block = TryAllocate(size, where)) return block;
    throw std::bad_alloc();
}

void* Reallocate(void* block, size_t size, std::source_location where) {
    if (void* moved = gMemoryHooks.reallocate(block, size, where.file_name(), where.line())) return moved;
    gMemoryHooks.notifyOutOfMemory(where.file_name(), where.line());
    throw std::bad_alloc();
}

void Free(void* block, std::source_location where) {
    if (block) gMemoryHooks.free(block, where.file_name(), where.line());
}

}  // namespace vexil::net
