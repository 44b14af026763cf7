#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "transport/system/MemoryHooks.h"

// The standard containers, over the memory hooks.

namespace vexil::net {

template <class T>
using Vector = std::vector<T, HookAllocator<T>>;

template <class T>
using Deque = std::deque<T, HookAllocator<T>>;

template <class Key, class Value>
using Map = std::map<Key, Value, std::less<>, HookAllocator<std::pair<const Key, Value>>>;

using String = std::basic_string<char, std::char_traits<char>, HookAllocator<char>>;

template <class T>
using NetSharedPtr = std::shared_ptr<T>;

template <class T, class... Arguments>
NetSharedPtr<T> MakeShared(Arguments&&... arguments) {
    return std::allocate_shared<T>(HookAllocator<T>(), std::forward<Arguments>(arguments)...);
}

}  // namespace vexil::net
