#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>

namespace ph {

/// Removes one element in constant time: the last element takes its place.
template <typename Array>
void swapRemoveAt(Array& array, size_t index) {
    if (index + 1 != array.size()) array[index] = std::move(array.back());
    array.pop_back();
}

/// Removes the first element equal to `value` in the same way. False when there is none.
template <typename Array, typename Value>
bool swapRemove(Array& array, const Value& value) {
    const auto found = std::find(array.begin(), array.end(), value);
    if (found == array.end()) return false;
    swapRemoveAt(array, static_cast<size_t>(found - array.begin()));
    return true;
}

}  // namespace ph
