#pragma once

#include <cstdint>

namespace ph {

/// One line of a profile as the user sees it.
struct PhProfileReport {
    const char* name = nullptr;
    uint32_t callCount = 0;
    uint32_t hierarchicalTime = 0;
    uint32_t selfTime = 0;
    uint32_t depth = 0;
    float percent = 0;  ///< Of the parent's time, or of all top-level zones.
};

}  // namespace ph
