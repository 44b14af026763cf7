/*
 * Turns a queue name with an optional signed offset into a queue number, ignoring letter case.
 */
#include "engine/graphics/shader/RenderQueue.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "base/text/Strings.h"

namespace vexil {

std::optional<int> ParseRenderQueue(std::string_view text) {
    static constexpr std::pair<std::string_view, int> kQueues[] = {{"BACKGROUND", kBackgroundQueue},
                                                                   {"GEOMETRY", kGeometryQueue},
                                                                   {"ALPHATEST", kAlphaTestQueue},
                                                                   {"TRANSPARENT", kTransparentQueue},
                                                                   {"OVERLAY", kOverlayQueue}};
    // Bounds the offset so that adding it to a queue cannot overflow an int.
    constexpr long kMaxOffset = std::numeric_limits<int>::max() - kRenderQueueEnd;

    const std::string upper = ToUpperString(text);
    for (const auto& [name, queue] : kQueues) {
        if (upper == name) return queue;
        if (!upper.starts_with(name)) continue;

        // For "Transparent+10" the rest is "+10", which adds 10 to kTransparentQueue. Text after
        // the number is ignored, but a name followed by no number matches nothing.
        const char* digits = upper.c_str() + name.size();
        char* end = nullptr;
        const long offset = std::strtol(digits, &end, 10);
        if (end != digits) return queue + static_cast<int>(std::clamp(offset, -kMaxOffset, kMaxOffset));
    }
    return std::nullopt;
}

}  // namespace vexil
