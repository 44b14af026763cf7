#pragma once

#include <cstdint>

namespace vexil {

/// Robert Jenkins' 32-bit integer hash. It spreads keys that step evenly, such as instance IDs.
constexpr uint32_t HashInteger(uint32_t a) {
    a = a + 0x7ED55D16 + (a << 12);
    a = (a ^ 0xC761C23C) ^ (a >> 19);
    a = a + 0x165667B1 + (a << 5);
    a = (a + 0xD3A2646C) ^ (a << 9);
    a = a + 0xFD7046C5 + (a << 3);
    return (a ^ 0xB55A4F09) ^ (a >> 16);
}

}  // namespace vexil
