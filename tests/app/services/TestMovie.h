#pragma once

#include <string>

namespace vexil {

struct TestMovieOptions {
    bool hasHighDefinitionColors = false;
    int firstFrame = 0;       ///< Where the time stamps start.
    int framesToHoldRed = 1;  ///< The last of them; the sound pauses with it.
    int framesToHoldLast = 1;
    int framesBeforeSound = 0;
    bool storesSoundLast = false;  ///< Behind all pictures.
    int strayFrame = -1;           ///< Its time stamp is a second too high.
    int hiddenFrames = 0;          ///< After the red ones, as between joined pieces: all due a little before.
    int pixelAspect = 1;           ///< Only the container tells of it.
    int width = 64;                ///< In pixels.
};

/// Writes a movie, 64 pixels high, at 25 frames a second: a second of red, then a second of blue, with a mono
/// tone of 441 Hz at 22,050 Hz throughout. The extension chooses the format.
void WriteTestMovie(const std::string& path, const TestMovieOptions& options = {});

/// Two seconds of that tone, as a radio station sends them that goes over from stereo to mono.
std::string MakeTestStation();

/// A red JPEG, and a blue one behind it. Without the usual head, libav tells it less easily from a film.
std::string MakeTestPhoto(bool hasHead);

}  // namespace vexil
