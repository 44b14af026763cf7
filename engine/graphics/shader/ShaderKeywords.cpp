/*
 * Numbers keywords in order of registration and holds one global mask of those that are switched
 * on. An index never changes once given, so masks built from it stay valid.
 */
#include "engine/graphics/shader/ShaderKeywords.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

namespace vexil::ShaderKeywords {
namespace {

Mask gEnabled = 0;

}  // namespace

int GetIndex(std::string_view keyword) {
    static std::mutex mutex;
    static std::vector<std::string> keywords = {
        "SPOT",           "DIRECTIONAL",   "DIRECTIONAL_COOKIE", "POINT",          "POINT_COOKIE",
        "SHADOWS_OFF",    "SHADOWS_DEPTH", "SHADOWS_SCREEN",     "SHADOWS_CUBE",   "SHADOWS_SOFT",
        "SHADOWS_NATIVE", "LIGHTMAP_OFF",  "LIGHTMAP_ON",        "VERTEXLIGHT_ON", "SOFTPARTICLES_ON"};

    const std::lock_guard lock(mutex);
    const auto index = static_cast<int>(std::ranges::find(keywords, keyword) - keywords.begin());
    // The built-in keywords take 0 to 14 and new ones 15 to 30. After that the search ends at 31
    // for every unknown keyword, and nothing is added.
    if (index == std::ssize(keywords) && index < kOverflowIndex) keywords.emplace_back(keyword);
    return index;
}

void SetEnabled(Mask keywords, bool enabled) {
    gEnabled = enabled ? gEnabled | keywords : gEnabled & ~keywords;
}

Mask GetEnabled() {
    return gEnabled;
}

}  // namespace vexil::ShaderKeywords
