#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/math/Color.h"

namespace vexil {

/// Pixels with straight (not premultiplied) alpha. The bottom row comes first, as in a texture.
struct Picture {
    int width = 0;
    int height = 0;
    std::vector<ColorRGBA32> pixels;
    int sharpness = 1;  ///< Pixels to a unit of its source.

    ColorRGBA32& At(int x, int y) { return pixels[y * width + x]; }
    const ColorRGBA32& At(int x, int y) const { return pixels[y * width + x]; }
};

/// Draws each <symbol> that has an id and a viewBox, in the file's order, at the size of that viewBox, times the file's
/// `data-sharpness` if it has one. One file can so hold a whole screen's pictures and the shapes they share. Throws a
/// SourceError, also if the file refers to an id that nothing has.
std::vector<std::pair<std::string, Picture>> RasterizeSvg(const std::string& file);

/// The next mip level.
Picture Halve(const Picture& source);

}  // namespace vexil
