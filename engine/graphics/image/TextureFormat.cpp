/*
 * Maps each texture format to a pixel layout and works out how many bytes rows, levels and mip
 * chains take. Uncompressed sizes follow from the layout's bytes per pixel, while compressed
 * formats have no layout and are sized by blocks or by bits per pixel. The mip functions add up
 * the single-level sizes.
 */
#include "engine/graphics/image/TextureFormat.h"

namespace vexil {
namespace {

// Raises each side to its minimum, then rounds the bits up to whole bytes. A 4x4 level at 4 bits
// with a minimum of 8x8 counts as 64 pixels, so 32 bytes; a 5x5 ETC1 level has 100 bits, so 13
// bytes.
size_t PackedSize(int width, int height, int minWidth, int minHeight, int bitsPerPixel) {
    const size_t pixels = static_cast<size_t>(std::max(width, minWidth)) * std::max(height, minHeight);
    return (pixels * bitsPerPixel + 7) / 8;
}

}  // namespace

// Masks apply to the little-endian value, so the first byte in memory is the lowest: kARGB32 has
// its alpha in 0x000000FF.
PixelFormat TextureFormatToPixelFormat(TextureFormat format) {
    switch (format) {
        case TextureFormat::kAlpha8: return PixelFormat::Luminance(8, 0, 0xFF);
        case TextureFormat::kARGB4444: return PixelLayouts::kARGB4444;
        case TextureFormat::kRGB24:
        case TextureFormat::kRGB24b: return PixelFormat::RGB(24, 0x0000FF, 0x00FF00, 0xFF0000, 0);
        case TextureFormat::kRGBA32: return PixelFormat::RGB(32, 0x000000FF, 0x0000FF00, 0x00FF0000, 0xFF000000);
        case TextureFormat::kARGB32: return PixelFormat::RGB(32, 0x0000FF00, 0x00FF0000, 0xFF000000, 0x000000FF);
        case TextureFormat::kFloat128: return {.bitsPerPixel = 128, .form = PixelFormat::Form::kFloatRGB};
        case TextureFormat::kRGB565: return PixelLayouts::kRGB565;
        default: return {};
    }
}

int GetTextureFormatBytesPerPixel(TextureFormat format) {
    // kAlpha16 has no layout to take a size from, so its 2 bytes are given here.
    return format == TextureFormat::kAlpha16 ? 2 : TextureFormatToPixelFormat(format).GetBytesPerPixel();
}

int GetRowBytesFromWidthAndFormat(int width, TextureFormat format) {
    return width * GetTextureFormatBytesPerPixel(format);
}

size_t TextureImageSize(int width, int height, TextureFormat format) {
    switch (format) {
        case TextureFormat::kDXT1: return size_t{8} * BlockCount(width) * BlockCount(height);
        case TextureFormat::kDXT3:
        case TextureFormat::kDXT5: return size_t{16} * BlockCount(width) * BlockCount(height);
        case TextureFormat::kPVRTC4RGB:
        case TextureFormat::kPVRTC4RGBA: return PackedSize(width, height, 8, 8, 4);
        case TextureFormat::kPVRTC2RGB:
        case TextureFormat::kPVRTC2RGBA: return PackedSize(width, height, 16, 8, 2);
        case TextureFormat::kETC1RGB: return PackedSize(width, height, 4, 4, 4);
        default: return static_cast<size_t>(GetRowBytesFromWidthAndFormat(width, format)) * height;
    }
}

int MipLevelCount(int width, int height, int depth) {
    // The 0 in the list keeps negative sides from becoming huge when cast. For 256x64 the highest
    // bit is 8, which gives 9 levels; with no positive side it is -1, which gives 0.
    return HighestSetBit(static_cast<uint32_t>(std::max({width, height, depth, 0}))) + 1;
}

size_t MipChainSize(int width, int height, TextureFormat format, int levelCount) {
    size_t size = 0;
    for (int level = 0; level < levelCount; ++level) {
        size += TextureImageSize(MipSide(width, level), MipSide(height, level), format);
    }
    return size;
}

size_t FullMipChainSize(int width, int height, TextureFormat format) {
    return MipChainSize(width, height, format, MipLevelCount(width, height));
}

}  // namespace vexil
