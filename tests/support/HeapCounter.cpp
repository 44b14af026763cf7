/*
 * Counts heap allocations by replacing the global allocation functions with ones that raise a
 * per-thread counter and then use malloc; a caller gets the difference across its work.
 */
#include "tests/support/HeapCounter.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace {

thread_local size_t gAllocationCount = 0;

}  // namespace

size_t vexil::CountHeapAllocations(const std::function<void()>& work) {
    const size_t before = gAllocationCount;
    work();
    return gAllocationCount - before;
}

void* operator new(size_t size, const std::nothrow_t&) noexcept {
    ++gAllocationCount;
    // A request for zero bytes must still give a non-null pointer, which malloc(0) does not
    // promise.
    return std::malloc(std::max<size_t>(size, 1));
}

void* operator new(size_t size) {
    if (void* memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
