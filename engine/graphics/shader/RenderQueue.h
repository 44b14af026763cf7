#pragma once

#include <optional>
#include <string_view>

namespace vexil {

/// Objects are drawn in ascending order of their material's queue. These are the queues that have names.
enum RenderQueue : int {
    kBackgroundQueue = 1000,
    kGeometryQueue = 2000,
    kAlphaTestQueue = 2450,
    kLastOpaqueQueue = 2500,  ///< Up to here objects are drawn near to far, beyond it far to near.
    kTransparentQueue = 3000,
    kOverlayQueue = 4000,
    kRenderQueueEnd = 5000,
};

/// Reads a queue name in any letter case, with an optional offset: "Transparent+1".
std::optional<int> ParseRenderQueue(std::string_view text);

}  // namespace vexil
