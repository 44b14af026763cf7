/*
 * Reads a number off the front of a text and ignores what follows it. The number parsers share one
 * template, which drops the preamble and leaves the digits to `from_chars`. The bool parser judges
 * by a single character, so "true" counts as well as "1".
 */
#include "platform/storage/LeadingNumber.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace vexil {
namespace {

void SkipAll(std::string_view& text, const char* characters) {
    text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
}

/// Drops the white space and the plus sign, which `from_chars` does not accept.
std::string_view SkipPreamble(std::string_view text) {
    SkipAll(text, " \t\n\r\f\v");
    if (text.starts_with('+')) text.remove_prefix(1);
    return text;
}

template <class Number>
Number ParseLeading(std::string_view text) {
    text = SkipPreamble(text);
    Number value = 0;
    const std::errc error = std::from_chars(text.begin(), text.end(), value).ec;
    // An integer out of range leaves `value` untouched, so the sign picks the limit:
    // "-99999999999" gives the lowest `int32_t`.
    if (std::is_integral_v<Number> && error == std::errc::result_out_of_range) {
        return text.starts_with('-') ? std::numeric_limits<Number>::lowest() : std::numeric_limits<Number>::max();
    }
    return value;
}

}  // namespace

int32_t ParseLeadingInt(std::string_view text) {
    return ParseLeading<int32_t>(text);
}

int64_t ParseLeadingInt64(std::string_view text) {
    return ParseLeading<int64_t>(text);
}

float ParseLeadingFloat(std::string_view text) {
    return ParseLeading<float>(text);
}

bool ParseLeadingBool(std::string_view text) {
    text = SkipPreamble(text);
    if (text.starts_with('-')) text.remove_prefix(1);
    // "-007" comes down to "7" and is true; "0.5" comes down to ".5" and is false.
    SkipAll(text, "0");
    return text.find_first_of("YyTt123456789") == 0;
}

}  // namespace vexil
