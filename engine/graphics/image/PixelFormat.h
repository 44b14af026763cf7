#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

namespace vexil {

/// Index of the highest set bit, -1 for an empty mask.
constexpr int HighestSetBit(uint32_t mask) {
    return static_cast<int>(std::bit_width(mask)) - 1;
}

/// Index of the lowest set bit, -1 for an empty mask.
constexpr int LowestSetBit(uint32_t mask) {
    return mask == 0 ? -1 : std::countr_zero(mask);
}

/// A pixel layout, described by the masks of its channels on the little-endian pixel value.
struct PixelFormat {
    enum Channel { kRed, kGreen, kBlue, kAlpha, kChannelCount };
    enum class Form : uint8_t { kNone, kRGB, kLuminance, kFloatRGB };

    int bitsPerPixel = 0;
    Form form = Form::kNone;
    /// The luminance form keeps its luminance in the blue slot and has no red or green.
    std::array<uint32_t, kChannelCount> masks{};

    static constexpr PixelFormat RGB(int bits, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
        return {bits, Form::kRGB, {red, green, blue, alpha}};
    }
    static constexpr PixelFormat Luminance(int bits, uint32_t luminance, uint32_t alpha) {
        return {bits, Form::kLuminance, {0, 0, luminance, alpha}};
    }

    constexpr int GetBytesPerPixel() const { return bitsPerPixel / 8; }
    constexpr bool IsLuminance() const { return form == Form::kLuminance; }
    constexpr bool IsInteger() const { return form == Form::kRGB || form == Form::kLuminance; }
    constexpr bool operator==(const PixelFormat&) const = default;
};

/// The layouts for which the blitter has specialised spans.
namespace PixelLayouts {
inline constexpr PixelFormat kRGB332 = PixelFormat::RGB(8, 0xE0, 0x1C, 0x03, 0);
inline constexpr PixelFormat kRGB565 = PixelFormat::RGB(16, 0xF800, 0x07E0, 0x001F, 0);
inline constexpr PixelFormat kRGB888 = PixelFormat::RGB(24, 0xFF0000, 0x00FF00, 0x0000FF, 0);
inline constexpr PixelFormat kARGB1555 = PixelFormat::RGB(16, 0x7C00, 0x03E0, 0x001F, 0x8000);
inline constexpr PixelFormat kARGB4444 = PixelFormat::RGB(16, 0x0F00, 0x00F0, 0x000F, 0xF000);
inline constexpr PixelFormat kARGB8888 = PixelFormat::RGB(32, 0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000);
inline constexpr std::array kKnown = {kRGB332, kRGB565, kRGB888, kARGB1555, kARGB4444, kARGB8888};
}  // namespace PixelLayouts

static_assert(std::endian::native == std::endian::little, "Pixel values are read straight from memory");

/// Pixel `index` of a row of any alignment.
template <int Bytes>
uint32_t ReadPixel(const uint8_t* row, size_t index) {
    uint32_t value = 0;
    std::memcpy(&value, row + index * Bytes, Bytes);
    return value;
}

template <int Bytes>
void WritePixel(uint8_t* row, size_t index, uint32_t value) {
    std::memcpy(row + index * Bytes, &value, Bytes);
}

}  // namespace vexil
