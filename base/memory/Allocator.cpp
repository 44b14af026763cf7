#include "base/memory/Allocator.h"

#include <cstdlib>

namespace vexil {

void* VexilDefaultAllocator::Allocate(size_t size) {
    return std::malloc(size);
}

void VexilDefaultAllocator::Deallocate(void* memory) {
    std::free(memory);
}

BaseAllocator& GetDefaultAllocator() {
    // Never destroyed: static containers return their storage to it at exit.
    static auto* const allocator = new VexilDefaultAllocator;
    return *allocator;
}

}  // namespace vexil
