#pragma once

#include <cstdint>
#include <string>

namespace vexil::net {

/// The digits of `value` in a radix from 2 to 16, and empty for any other. Only decimal numbers get a sign.
std::string Itoa(int32_t value, int radix);

}  // namespace vexil::net
