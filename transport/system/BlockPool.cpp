#include "transport/system/BlockPool.h"

#include <algorithm>
#include <array>
#include <bit>
#include <new>

#include "transport/system/NetThread.h"

namespace vexil::net {
namespace {

/// Blocks have 64, 128, 256 or 512 bytes.
constexpr size_t kSmallestBlock = 64;
constexpr size_t kSizeCount = 4;
#ifdef __SANITIZE_ADDRESS__
constexpr size_t kLargestPooled = 0;  // A block that is reused would hide a use after its release.
#else
constexpr size_t kLargestPooled = kSmallestBlock << (kSizeCount - 1);
#endif

/// Of a usual heap, for its own records and for alignment.
constexpr size_t kHeapOverhead = 16;

constexpr size_t kTradedAtOnce = 64;
constexpr size_t kPrefetchDistance = 4;
constexpr size_t kCacheLine = 64;

template <size_t kCapacity>
struct BlockStack {
    /// As many of `wanted` as there are and as fit.
    template <class Other>
    void MoveTo(Other& other, size_t wanted) {
        const size_t moved = std::min({wanted, count, other.blocks.size() - other.count});
        count -= moved;
        std::copy_n(blocks.begin() + count, moved, other.blocks.begin() + other.count);
        other.count += moved;
    }

    void FreeDownTo(size_t kept) {
        while (count > kept) Free(blocks[--count]);
    }

    std::array<void*, kCapacity> blocks{};
    size_t count = 0;
};

struct Spares {
    ~Spares() {
        for (auto& stack : stacks) stack.FreeDownTo(0);
    }

    /// Static, so that they outlast the object: the destructor of a static may still release a message.
    static inline constinit thread_local std::array<BlockStack<2 * kTradedAtOnce>, kSizeCount> stacks;
};

LazyMutex gStoreMutex;
constinit std::array<BlockStack<4096>, kSizeCount> gStore;

auto& SparesOfSize(size_t sizeIndex) {
    thread_local const Spares emptiedAtExit;
    return Spares::stacks[sizeIndex];
}

size_t SizeIndex(size_t size) {
    return std::bit_width((size - 1) / kSmallestBlock);
}

}  // namespace

size_t CountBlockBytes(size_t size) {
    return kHeapOverhead + (size == 0 || size > kLargestPooled ? size : kSmallestBlock << SizeIndex(size));
}

void* TryAllocateBlock(size_t size, std::source_location where) {
    if (size == 0 || size > kLargestPooled) return TryAllocate(size, where);

    const size_t index = SizeIndex(size);
    auto& spares = SparesOfSize(index);
    if (spares.count == 0) {
        const std::lock_guard lock(gStoreMutex);
        gStore[index].MoveTo(spares, kTradedAtOnce);
    }
    if (spares.count == 0) return TryAllocate(kSmallestBlock << index, where);

    // The coming blocks were last in another core's cache.
    if (spares.count > kPrefetchDistance) {
        const char* coming = static_cast<const char*>(spares.blocks[spares.count - 1 - kPrefetchDistance]);
        for (size_t at = 0; at < size; at += kCacheLine) __builtin_prefetch(coming + at, /*forWriting=*/1);
    }
    return spares.blocks[--spares.count];
}

void FreeBlock(void* block, size_t size) {
    if (size == 0 || size > kLargestPooled) return Free(block);

    const size_t index = SizeIndex(size);
    auto& spares = SparesOfSize(index);
    if (spares.count == spares.blocks.size()) {
        const std::lock_guard lock(gStoreMutex);
        spares.MoveTo(gStore[index], kTradedAtOnce);
        spares.FreeDownTo(kTradedAtOnce);
    }
    spares.blocks[spares.count++] = block;
}

void* BlockAllocated::operator new(size_t size) {
    if (void* block = TryAllocateBlock(size)) return block;
    throw std::bad_alloc();
}

}  // namespace vexil::net
