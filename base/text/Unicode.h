#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// Replaces `out` with the UTF-16 form of `text`. A sequence cut off by the end of the text is dropped. An illegal
/// sequence (overlong, a surrogate, beyond U+10FFFF) gives false and an empty result.
bool ConvertUTF8toUTF16(std::string_view text, std::u16string& out);

}  // namespace vexil
