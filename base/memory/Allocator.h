#pragma once

#include <cstddef>

namespace vexil {

/// A source of memory, aligned for any ordinary type. Objects and containers return memory to where it came from.
class BaseAllocator {
public:
    virtual ~BaseAllocator() = default;
    virtual void* Allocate(size_t size) = 0;
    virtual void Deallocate(void* memory) = 0;
};

/// The C library's heap.
class VexilDefaultAllocator final : public BaseAllocator {
public:
    void* Allocate(size_t size) override;
    void Deallocate(void* memory) override;
};

/// The allocator of everything that is not given another. It outlives all static objects.
BaseAllocator& GetDefaultAllocator();

/// Lets a standard container take its storage from a BaseAllocator.
template <class T>
class ContainerAllocator {
public:
    using value_type = T;

    ContainerAllocator(BaseAllocator& source = GetDefaultAllocator()) : m_Source(&source) {}
    template <class U>
    ContainerAllocator(const ContainerAllocator<U>& other) : m_Source(&other.GetSource()) {}

    T* allocate(size_t count) { return static_cast<T*>(m_Source->Allocate(count * sizeof(T))); }
    void deallocate(T* memory, size_t) { m_Source->Deallocate(memory); }

    BaseAllocator& GetSource() const { return *m_Source; }
    bool operator==(const ContainerAllocator&) const = default;

private:
    BaseAllocator* m_Source;
};

}  // namespace vexil
