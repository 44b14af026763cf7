#pragma once

#include <map>
#include <string_view>

namespace vexil {

/// An interned tag key or tag value. Texts that differ only in letter case are the same tag.
enum class ShaderTagID : int { kNone = -1 };

/// The tags of a pass or sub-shader, from key to value.
using ShaderTagMap = std::map<ShaderTagID, ShaderTagID>;

ShaderTagID GetShaderTagID(std::string_view text);
/// The text as it was first written; "<unknown tag>" for an ID that was never handed out.
std::string_view GetShaderTagName(ShaderTagID tag);

/// The value of `key`, or kNone.
ShaderTagID FindShaderTag(const ShaderTagMap& tags, ShaderTagID key);
inline ShaderTagID FindShaderTag(const ShaderTagMap& tags, std::string_view key) {
    return FindShaderTag(tags, GetShaderTagID(key));
}

}  // namespace vexil
