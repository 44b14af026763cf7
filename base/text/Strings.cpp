/*
 * Converts, compares, formats and splits byte strings. Case work goes through the ASCII helpers of
 * the header, and Format hands its arguments to VFormat, so both share one fixed stack buffer and
 * its limit.
 */
#include "base/text/Strings.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace vexil {

std::string ToLowerString(std::string_view text) {
    std::string result(text);
    for (char& c : result) c = ToLower(c);
    return result;
}

std::string ToUpperString(std::string_view text) {
    std::string result(text);
    ToUpperInPlace(result);
    return result;
}

void ToUpperInPlace(std::string& text) {
    for (char& c : text) c = ToUpper(c);
}

int StrICmp(std::string_view a, std::string_view b) {
    const auto lowered = [](std::string_view text, size_t i) -> int {
        // Reading 0 past the end sorts a prefix first: "ab" against "abc" gives 0 - 99, which is
        // negative.
        return i < text.size() ? static_cast<signed char>(ToLower(text[i])) : 0;
    };
    for (size_t i = 0; i < std::max(a.size(), b.size()); ++i) {
        if (const int difference = lowered(a, i) - lowered(b, i)) return difference;
    }
    return 0;
}

std::string Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string result = VFormat(format, arguments);
    va_end(arguments);
    return result;
}

std::string VFormat(const char* format, va_list arguments) {
    char buffer[10240];
    // vsnprintf cuts and terminates a long result itself; a negative return means an error and
    // gives an empty string.
    return std::vsnprintf(buffer, sizeof buffer, format, arguments) < 0 ? "" : buffer;
}

std::string IntToString(int value, const char* format) {
    char buffer[255];
    return std::snprintf(buffer, sizeof buffer, format, value) < 0 ? "" : buffer;
}

int StringToInt(const std::string& text) {
    using Limits = std::numeric_limits<int>;
    // strtol saturates at the range of long, and the clamp then narrows that to int: "3000000000"
    // gives 2147483647.
    return static_cast<int>(std::clamp<long>(std::strtol(text.c_str(), nullptr, 10), Limits::min(), Limits::max()));
}

std::vector<std::string> SplitString(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    for (size_t start = 0; start < text.size();) {
        // Without a further separator, npos is lowered to the text's size, so the last piece is
        // taken and start then moves past the end. In "a,,b" the second round has end equal to
        // start and adds nothing.
        const size_t end = std::min(text.find(separator, start), text.size());
        if (end > start) pieces.emplace_back(text.substr(start, end - start));
        start = end + 1;
    }
    return pieces;
}

}  // namespace vexil
