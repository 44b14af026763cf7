#include "engine/graphics/shader/ShaderTags.h"

#include <algorithm>
#include <deque>
#include <string>

#include "base/text/Strings.h"

namespace vexil {
namespace {

/// By ID. A game has a few dozen tags, and they are looked up when shaders are built.
std::deque<std::string>& GetTagTexts() {
    static std::deque<std::string> texts;
    return texts;
}

}  // namespace

ShaderTagID GetShaderTagID(std::string_view text) {
    auto& texts = GetTagTexts();
    const auto index =
        std::ranges::find_if(texts, [&](const std::string& known) { return EqualsIgnoreCase(known, text); }) -
        texts.begin();
    if (index == std::ssize(texts)) texts.emplace_back(text);
    return static_cast<ShaderTagID>(index);
}

std::string_view GetShaderTagName(ShaderTagID tag) {
    const auto index = static_cast<size_t>(tag);
    if (index >= GetTagTexts().size()) return "<unknown tag>";
    return GetTagTexts()[index];
}

ShaderTagID FindShaderTag(const ShaderTagMap& tags, ShaderTagID key) {
    const auto entry = tags.find(key);
    return entry == tags.end() ? ShaderTagID::kNone : entry->second;
}

}  // namespace vexil
