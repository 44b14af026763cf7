#pragma once

#include <string>

namespace vexil {

struct TestMovieOptions {
    bool hasHighDefinitionColors = false;
    int firstFrame = 0;  ///< Where the time stamps start.
    int framesToHoldLast = 1;
    int pixelAspect = 1;  ///< Only the container tells of it.
};

/// Writes a movie of 64 x 64 pixels at 25 frames a second: a second of red, then a second of blue, with a mono
/// tone of 441 Hz at 22,050 Hz throughout. The extension chooses the format.
void WriteTestMovie(const std::string& path, const TestMovieOptions& options = {});

}  // namespace vexil
