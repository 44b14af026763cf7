#pragma once

#include <array>
#include <cassert>
#include <cstddef>

namespace ph {

/// A list whose greatest length is known beforehand, and which therefore needs no heap.
template <typename T, size_t Capacity>
class FixedList {
public:
    constexpr void push_back(const T& value) {
        assert(count < Capacity);
        items[count++] = value;
    }

    constexpr size_t size() const { return count; }
    constexpr bool empty() const { return count == 0; }
    constexpr const T& operator[](size_t index) const { return items[index]; }
    constexpr const T* begin() const { return items.data(); }
    constexpr const T* end() const { return items.data() + count; }

private:
    std::array<T, Capacity> items;
    size_t count = 0;
};

}  // namespace ph
