#pragma once

#include <cstdint>
#include <string_view>

// The number that a text starts with, after any white space; 0 if it starts with none. The locale plays no part.

namespace vexil {

/// Both saturate.
int32_t ParseLeadingInt(std::string_view text);
int64_t ParseLeadingInt64(std::string_view text);

float ParseLeadingFloat(std::string_view text);

/// True for a text that, after any sign and zeros, goes on with Y, T (in either case) or a digit from 1 to 9.
bool ParseLeadingBool(std::string_view text);

}  // namespace vexil
