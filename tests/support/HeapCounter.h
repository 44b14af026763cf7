#pragma once

#include <cstddef>
#include <functional>

namespace vexil {

/// How often `work` calls `operator new` on this thread. Linking this in replaces the program's operator.
size_t CountHeapAllocations(const std::function<void()>& work);

}  // namespace vexil
