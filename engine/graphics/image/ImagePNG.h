#pragma once

#include <string>
#include <vector>

#include "engine/graphics/image/Image.h"

namespace vexil {

/// Encodes an image that holds its bottom row first as an upright 8-bit PNG: RGB for RGB24 and RGB565, else RGBA.
/// Fails for an image without data and for float pixels.
bool EncodeImagePNG(const ImageView& image, std::vector<uint8_t>& output);
bool SaveImagePNG(const ImageView& image, const std::string& path);

}  // namespace vexil
