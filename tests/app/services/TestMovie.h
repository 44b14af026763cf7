#pragma once

#include <string>

namespace vexil {

/// Writes a Matroska file of 64 x 64 pixels at 25 frames a second: a second of red, then a second of blue, with a mono
/// tone of 441 Hz at 22,050 Hz throughout.
void WriteTestMovie(const std::string& path);

}  // namespace vexil
