/*
 * Writes an integer's digits into a stack buffer and returns them as a string.
 */
#include "transport/text/Itoa.h"

#include <charconv>
#include <cstdlib>

namespace vexil::net {

std::string Itoa(int32_t value, int radix) {
    if (radix < 2 || radix > 16) return {};
    char digits[32];
    // Widened to 64 bits before abs, since the magnitude of INT32_MIN does not fit an int32_t. In
    // radix 2 it takes all 32 digits.
    const int64_t printed = radix == 10 ? value : std::abs(int64_t{value});
    return {digits, std::to_chars(digits, std::end(digits), printed, radix).ptr};
}

}  // namespace vexil::net
