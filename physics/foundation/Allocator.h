#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <vector>

namespace ph {

/// Tells the user's allocator what a block is for. Higher layers define further values as `PhMemoryTag{n}`.
enum class PhMemoryTag : uint32_t {
    kPersistent = 0,
    kTemporary = 1,
    kFoundation = 37,
    kPointScratch = 263,
    kNormalScratch = 264,
    kPairMapLinks = 285,
    kPairMapEntries = 286,
    kArray = 289,
};

/// The source of all memory of the physics library. Blocks must be aligned as `malloc` aligns them.
/// It may be called from every thread that steps or queries a scene.
class PhUserAllocator {
public:
    virtual ~PhUserAllocator() = default;

    /// Returns null when memory is exhausted.
    virtual void* allocate(size_t size, PhMemoryTag tag) = 0;
    /// For the blocks whose origin the library knows: those of the solver and the contact generators. The texts are
    /// constants. An allocator that tracks nothing need not override it.
    virtual void* allocateDebug(size_t size, const char* /*file*/, int /*line*/, const char* /*className*/,
                                PhMemoryTag tag) {
        return allocate(size, tag);
    }
    virtual void* reallocate(void* memory, size_t size) = 0;
    virtual void free(void* memory) = 0;
};

/// The C heap.
class PhUserAllocatorDefault : public PhUserAllocator {
public:
    void* allocate(size_t size, PhMemoryTag tag) override;
    void* reallocate(void* memory, size_t size) override;
    void free(void* memory) override;
};

/// The installed allocator; the C heap until one is installed.
PhUserAllocator& userAllocator();

/// Null selects the C heap. No block of the previous allocator may be alive.
void installUserAllocator(PhUserAllocator* allocator);

/// Takes a block from the installed allocator; throws `std::bad_alloc` when it has none.
void* allocateOrThrow(size_t size, PhMemoryTag tag);

/// Base that sends `new`, `delete` and so `std::make_unique` of a class to the installed allocator.
/// `new (tag) T` overrides the class's tag.
template <PhMemoryTag Tag = PhMemoryTag::kPersistent>
class PhAllocateable {
public:
    static void* operator new(size_t size) { return allocateOrThrow(size, Tag); }
    static void* operator new(size_t size, PhMemoryTag tag) { return allocateOrThrow(size, tag); }
    static void operator delete(void* memory) { userAllocator().free(memory); }
    static void operator delete(void* memory, PhMemoryTag) { userAllocator().free(memory); }
};

/// Lets a standard container draw on a `Heap`, a type with static `allocate(size)` and `free(memory)`.
template <typename T, typename Heap>
struct HeapAdapter {
    using value_type = T;

    HeapAdapter() = default;
    template <typename U>
    HeapAdapter(const HeapAdapter<U, Heap>&) {}

    T* allocate(size_t count) {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        void* memory = Heap::allocate(count * sizeof(T));
        if (memory == nullptr) throw std::bad_alloc();
        return static_cast<T*>(memory);
    }

    void deallocate(T* memory, size_t) { Heap::free(memory); }
    bool operator==(const HeapAdapter&) const = default;
};

template <PhMemoryTag Tag>
struct UserHeap {
    static void* allocate(size_t size) { return userAllocator().allocate(size, Tag); }
    static void free(void* memory) { userAllocator().free(memory); }
};

/// The allocator argument of any standard container inside the library.
template <typename T, PhMemoryTag Tag = PhMemoryTag::kArray>
using PhStdAllocator = HeapAdapter<T, UserHeap<Tag>>;

/// A growable array in the user's memory.
template <typename T, PhMemoryTag Tag = PhMemoryTag::kArray>
using PhArray = std::vector<T, PhStdAllocator<T, Tag>>;

}  // namespace ph
