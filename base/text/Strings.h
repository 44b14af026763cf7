#pragma once

#include <cstdarg>
#include <string>
#include <string_view>
#include <vector>

// Engine strings are byte strings. Case rules cover the ASCII letters only and ignore the locale.

namespace vexil {

constexpr char ToLower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

constexpr char ToUpper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

std::string ToLowerString(std::string_view text);
std::string ToUpperString(std::string_view text);
void ToUpperInPlace(std::string& text);

/// Like strcmp without case. Bytes are signed, so those from 0x80 on sort before ASCII.
int StrICmp(std::string_view a, std::string_view b);

inline bool EqualsIgnoreCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && StrICmp(a, b) == 0;
}

/// Orders the keys of a map without case.
struct LessIgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return StrICmp(a, b) < 0; }
};

inline bool BeginsWith(std::string_view text, std::string_view prefix) {
    return text.starts_with(prefix);
}

/// printf into a string. Results longer than 10239 bytes are cut.
std::string Format(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string VFormat(const char* format, va_list arguments);

std::string IntToString(int value, const char* format = "%i");
/// The leading decimal number of `text`, or 0.
int StringToInt(const std::string& text);

/// The pieces between separators, without the empty ones.
std::vector<std::string> SplitString(std::string_view text, char separator);

}  // namespace vexil
