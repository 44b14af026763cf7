#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "engine/graphics/image/PixelFormat.h"

namespace vexil {

/// How a texture stores its pixels. The numbers are stored in data files.
enum class TextureFormat : int32_t {
    kAlpha8 = 1,
    kARGB4444 = 2,  ///< One 16-bit word, alpha in the top bits.
    kRGB24 = 3,     ///< Bytes R, G, B.
    kRGBA32 = 4,    ///< Bytes R, G, B, A.
    kARGB32 = 5,    ///< Bytes A, R, G, B.
    kFloat128 = 6,  ///< Four floats; can be copied but not converted.
    kRGB565 = 7,    ///< One 16-bit word, red in the top bits.
    kRGB24b = 8,    ///< Laid out like kRGB24.
    kAlpha16 = 9,   ///< Has a size but no layout, so it cannot be converted.
    kDXT1 = 10,
    kDXT3 = 11,
    kDXT5 = 12,
    kPVRTC2RGB = 30,
    kPVRTC2RGBA = 31,
    kPVRTC4RGB = 32,
    kPVRTC4RGBA = 33,
    kETC1RGB = 34,
};

/// One more than the highest format number.
inline constexpr size_t kTextureFormatCount = 35;

/// Side of the square pixel block of the compressed formats.
inline constexpr int kCompressedBlockSide = 4;

constexpr bool IsDXTFormat(TextureFormat format) {
    return format >= TextureFormat::kDXT1 && format <= TextureFormat::kDXT5;
}
constexpr bool IsPVRTCFormat(TextureFormat format) {
    return format >= TextureFormat::kPVRTC2RGB && format <= TextureFormat::kPVRTC4RGBA;
}
constexpr bool IsCompressedTextureFormat(TextureFormat format) {
    return IsDXTFormat(format) || IsPVRTCFormat(format) || format == TextureFormat::kETC1RGB;
}
constexpr bool IsValidTextureFormat(TextureFormat format) {
    return (format >= TextureFormat::kAlpha8 && format <= TextureFormat::kAlpha16) || IsCompressedTextureFormat(format);
}

/// 0 for compressed and unknown formats.
int GetTextureFormatBytesPerPixel(TextureFormat format);
int GetRowBytesFromWidthAndFormat(int width, TextureFormat format);
/// The blitter's description of a format; empty for formats that have no layout.
PixelFormat TextureFormatToPixelFormat(TextureFormat format);

/// Compressed blocks needed to cover `pixels` along one side.
constexpr int BlockCount(int pixels) {
    return (pixels + kCompressedBlockSide - 1) / kCompressedBlockSide;
}
/// Length of a side at a mip level.
constexpr int MipSide(int side, int level) {
    return std::max(side >> level, 1);
}

/// Stored bytes of one level. An ETC1 level whose sides are not multiples of 4 stores fewer bytes than its blocks
/// take, so block-wise readers must stop at this size.
size_t TextureImageSize(int width, int height, TextureFormat format);
/// Levels down to a single pixel.
int MipLevelCount(int width, int height, int depth = 1);
/// Bytes of the first `levelCount` levels, which is also the offset of level `levelCount`.
size_t MipChainSize(int width, int height, TextureFormat format, int levelCount);
size_t FullMipChainSize(int width, int height, TextureFormat format);

}  // namespace vexil
