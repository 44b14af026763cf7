#pragma once

#include <cstdint>
#include <string_view>

namespace vexil {

/// Packs a version such as "10.2.1f12" into a number that compares in release order. Its hexadecimal digits are, from
/// the top: major (two), minor, patch, release type (d 2, a 4, b 6, f or r 8) and build (three); here 0x10218012.
uint32_t ParseNumericVersion(std::string_view version);

}  // namespace vexil
