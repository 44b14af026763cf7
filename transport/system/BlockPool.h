#pragma once

#include "transport/system/MemoryHooks.h"

// The small blocks that every message needs. They are made on one thread and dropped on another, which the general heap
// does badly: the threads fight over its lock, and it threads its free lists through memory that the other core has in
// its cache. Here each thread keeps a stack of spare blocks and trades them in bulk with a shared store of a few
// megabytes at most. The blocks come from the memory hooks, and larger ones go straight there.

namespace vexil::net {

/// The heap memory that a block for that many bytes takes.
size_t CountBlockBytes(size_t size);

/// Null, after telling the notifier, when there is no memory.
void* TryAllocateBlock(size_t size, std::source_location where = std::source_location::current());
/// `size` is the one that it was allocated with.
void FreeBlock(void* block, size_t size);

/// A base that sends `new` and `delete` of a small record through the pool.
struct BlockAllocated {
    static void* operator new(size_t size);
    static void operator delete(void* block, size_t size) { FreeBlock(block, size); }
};

}  // namespace vexil::net
