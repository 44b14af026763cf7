#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// Stands where a character is broken or cannot be shown.
inline constexpr char16_t kReplacementCharacter = 0xFFFD;

/// Replaces `out` with the UTF-16 form of `text`. A sequence cut off by the end of the text is dropped. An illegal
/// sequence (overlong, a surrogate, beyond U+10FFFF) gives false and an empty result.
bool ConvertUTF8toUTF16(std::string_view text, std::u16string& out);

/// Half a surrogate pair becomes U+FFFD.
std::string ConvertUTF16toUTF8(std::u16string_view units);

}  // namespace vexil
