/*
 * Checks pixel conversion, scaling, mip levels, block formats and PNG output against values worked
 * out by hand or by a plain version of the rule. BlitRow carries one row through Blit, and
 * ConvertByRule gives the values to expect for the layouts in kKnown. Other layouts widen alpha
 * differently, so their results are written out as literals. Many expected numbers also fix the
 * direction of rounding.
 */
#include <gmock/gmock.h>
#include <png.h>

#include <numeric>

#include "engine/graphics/image/CompressedImage.h"
#include "engine/graphics/image/ImagePNG.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using Values = std::vector<uint32_t>;
using namespace PixelLayouts;

constexpr PixelFormat kL8 = PixelFormat::Luminance(8, 0xFF, 0);

/// Blits one row of pixel values, from buffers that are neither aligned nor a byte too long.
Values BlitRow(const PixelFormat& to, const PixelFormat& from, const Values& row, int width = 0,
               ScaleMode mode = ScaleMode::kNone) {
    const auto sourceWidth = static_cast<int>(row.size());
    Values result(width != 0 ? width : sourceWidth);
    const int fromBytes = from.GetBytesPerPixel(), toBytes = to.GetBytesPerPixel();
    // The extra first byte makes the pixels start at an odd offset, hence memcpy. All buffers
    // start as zeros, so a pixel that Blit leaves alone reads as 0, and so do the unused high
    // bytes of each result.
    std::vector<uint8_t> source(1 + row.size() * fromBytes), destination(1 + result.size() * toBytes);
    for (size_t i = 0; i < row.size(); ++i) std::memcpy(&source[1 + i * fromBytes], &row[i], fromBytes);
    Blit({static_cast<int>(result.size()), 1, 0, to, &destination[1]}, {sourceWidth, 1, 0, from, &source[1]}, mode);
    for (size_t i = 0; i < result.size(); ++i) std::memcpy(&result[i], &destination[1 + i * toBytes], toBytes);
    return result;
}

/// The conversion rule in plain arithmetic: top bits line up, missing alpha is opaque, and a narrow alpha stretches.
uint32_t ConvertByRule(const PixelFormat& to, const PixelFormat& from, uint32_t pixel) {
    uint32_t result = from.masks[PixelFormat::kAlpha] == 0 ? to.masks[PixelFormat::kAlpha] : 0;
    for (int channel = 0; channel < PixelFormat::kChannelCount; ++channel) {
        if (from.masks[channel] == 0 || to.masks[channel] == 0) continue;
        const uint32_t fromLevels = 1u << std::popcount(from.masks[channel]);
        const uint32_t toLevels = 1u << std::popcount(to.masks[channel]);
        const uint32_t value = (pixel & from.masks[channel]) >> LowestSetBit(from.masks[channel]);
        const bool stretches = channel == PixelFormat::kAlpha && toLevels > fromLevels;
        // Five bits of red at 31 become 31 * 256 / 32 = 248, so full red stays short of 255. Four
        // bits of alpha at 15 become 15 * 255 / 15 = 255, so opaque stays opaque.
        result |= (stretches ? value * (toLevels - 1) / (fromLevels - 1) : value * toLevels / fromLevels)
                  << LowestSetBit(to.masks[channel]);
    }
    return result;
}

TEST(Blitter, KnownLayoutsConvertByTheRuleWithAndWithoutScaling) {
    for (const PixelFormat& from : kKnown) {
        // An odd multiplier visits every 16-bit value, and scatters the wider ones.
        Values row(from.bitsPerPixel == 8 ? 256 : 65536);
        for (uint32_t i = 0; i < row.size(); ++i) row[i] = i * 0x9E3779B1u & (~0u >> (32 - from.bitsPerPixel));
        for (const PixelFormat& to : kKnown) {
            Values expected;
            for (const uint32_t pixel : row) expected.push_back(ConvertByRule(to, from, pixel));
            EXPECT_TRUE(BlitRow(to, from, row) == expected) << from.masks[0] << " to " << to.masks[0];
            EXPECT_THAT(BlitRow(to, from, {row[5], row[9]}, 3, ScaleMode::kNearest),
                        ElementsAre(expected[5], expected[5], expected[9]));
        }
    }
}

TEST(Blitter, OtherLayoutsWidenWithZerosAndWeighLuminance) {
    const PixelFormat rgba = TextureFormatToPixelFormat(TextureFormat::kRGBA32);
    const PixelFormat alpha = TextureFormatToPixelFormat(TextureFormat::kAlpha8);
    // Alpha widens with zeros here, too: 15 in 4 bits becomes 0xF0, where ConvertByRule would give
    // 0xFF. White comes out as luminance 254, not 255.
    const struct {
        PixelFormat to, from;
        uint32_t pixel, expected;
    } cases[] = {
        {rgba, kRGB565, 0xF800, 0xFF0000F8}, {rgba, kARGB4444, 0xF000, 0xF0000000}, {kL8, rgba, ~0u, 254},
        {kL8, kRGB565, 0xFFFF, 249},         {rgba, kL8, 0x40, 0xFF404040},         {rgba, alpha, 0x80, 0x80000000},
        {alpha, rgba, 0x12FFFFFF, 0x12}};
    for (const auto& [to, from, pixel, expected] : cases)
        EXPECT_THAT(BlitRow(to, from, {pixel}), ElementsAre(expected));
}

TEST(Blitter, ScalesByNearestPixelOrBilinearly) {
    // Pixel centres decide: halving four pixels samples at 1 and 3, giving 11 and 13.
    EXPECT_THAT(BlitRow(kL8, kL8, {10, 11, 12, 13}, 2, ScaleMode::kNearest), ElementsAre(11, 13));
    EXPECT_THAT(BlitRow(kL8, kL8, {1, 2}, 4, ScaleMode::kNearest), ElementsAre(1, 1, 2, 2));
    EXPECT_THAT(BlitRow(kL8, kL8, {1, 2}, 3, ScaleMode::kNone), ElementsAre(1, 2, 0));
    // Both ends line up, so the exact values are 0, 85, 170 and 255; all but the first come out
    // one lower.
    EXPECT_THAT(BlitRow(kL8, kL8, {0, 255}, 4, ScaleMode::kBilinear), ElementsAre(0, 84, 169, 254));
    EXPECT_THAT(BlitRow(kL8, kL8, {0, 10, 21, 200}, 1, ScaleMode::kBilinear), ElementsAre(15));
    EXPECT_THAT(BlitRow(kL8, kL8, {7}, 3, ScaleMode::kBilinear), ElementsAre(7, 7, 7));
    EXPECT_THAT(BlitRow(kRGB565, kRGB565, {0, 0xF800}, 1, ScaleMode::kBilinear), ElementsAre(15 << 11));
    // Blue is halved from 31 to 15, while an alpha halfway between 1 and 0 counts as set.
    EXPECT_THAT(BlitRow(kARGB1555, kARGB1555, {0x8000, 0x001F}, 1, ScaleMode::kBilinear), ElementsAre(0x800F));
}

TEST(Image, APlainColourSurvivesEveryResize) {
    for (const TextureFormat format :
         {TextureFormat::kAlpha8, TextureFormat::kRGB565, TextureFormat::kRGB24, TextureFormat::kARGB32}) {
        ImageBuffer image(1, 1, format);
        std::memset(image.GetData(), 0xA5, image.GetRowBytes());
        for (const auto& [width, height] : {std::pair{7, 3}, {2, 9}, {13, 13}, {5, 1}}) {
            // Each resize starts from the last one's result, so levels lost to rounding would add
            // up and show.
            image.ReformatIfNeeded(width, height, format, ScaleMode::kBilinear);
            EXPECT_THAT(std::vector(image.GetData(), image.GetData() + height * image.GetRowBytes()),
                        testing::Each(0xA5));
        }
    }
}

TEST(Image, FloatPixelsAreCopiedButNeverConverted) {
    const CapturedLog log;
    const ImageBuffer floats(1, 1, TextureFormat::kFloat128), copy(1, 1, TextureFormat::kFloat128);
    floats.GetData()[15] = 9;
    BlitImage(copy, floats, ScaleMode::kNone);
    EXPECT_EQ(copy.GetData()[15], 9);
    BlitImage(ImageBuffer(1, 1, TextureFormat::kRGBA32), floats, ScaleMode::kNone);
    EXPECT_EQ(log.Count("Float blitting is not supported in the standalone player"), 1);
}

TEST(Image, SizesFollowTheBlockRules) {
    using enum TextureFormat;
    // DXT rounds up to blocks of 4 by 4: 5 by 5 takes four blocks of 16 bytes. PVRTC counts at
    // least 8 by 8 pixels at 4 bits, or 16 by 8 at 2 bits, which is 32 bytes either way. ETC1
    // isn't rounded here: 36 pixels at 4 bits are 18 bytes.
    EXPECT_EQ(TextureImageSize(1, 1, kDXT1), 8u);
    EXPECT_EQ(TextureImageSize(5, 5, kDXT5), 64u);
    EXPECT_EQ(TextureImageSize(4, 4, kPVRTC4RGB), 32u);
    EXPECT_EQ(TextureImageSize(8, 8, kPVRTC2RGB), 32u);
    EXPECT_EQ(TextureImageSize(6, 6, kETC1RGB), 18u);
    EXPECT_EQ(FullMipChainSize(4, 4, kRGBA32), 84u);
    EXPECT_EQ(MipLevelCount(256, 128), 9);
}

TEST(Image, AMipLevelIsTheFlooredMeanOfFlooredRowMeans) {
    std::vector<uint8_t> chain = {1, 2, 100, 101, 2, 5, 200, 255, 0, 0, 0};
    // Rows are halved first: 100 and 101 give 100, 200 and 255 give 227, and these give 163, where
    // the mean of all four would be 164. The last level is (2 + 163) / 2 = 82.
    BuildMipLevels(chain.data(), 4, 2, TextureFormat::kAlpha8);
    EXPECT_THAT(std::vector(chain.begin() + 8, chain.end()), ElementsAre(2, 163, 82));
}

TEST(Image, ClipsAndExtends) {
    std::vector<uint8_t> pixels = {1, 2, 0, 3, 4, 0, 0, 0, 0};
    const ImageView image(3, 3, TextureFormat::kAlpha8, pixels.data());
    ExtendImageEdges(image, 2, 2);
    EXPECT_THAT(pixels, ElementsAre(1, 2, 2, 3, 4, 4, 3, 4, 4));

    // A negative x moves to 0 but the width stays 2, while the height is cut to the one row left
    // from y = 2, at index 2 * 3 = 6.
    const ImageView clipped = ClipImageView(image, -5, 2, 2, 10);
    EXPECT_EQ(std::tuple(clipped.GetData(), clipped.GetWidth(), clipped.GetHeight()), std::tuple(&pixels[6], 2, 1));
    EXPECT_EQ(ClipImageView(image, 3, 0, 1, 1).GetData(), nullptr);
}

TEST(Image, CompressedCopiesStayInsideBothImages) {
    for (const TextureFormat format : {TextureFormat::kETC1RGB, TextureFormat::kPVRTC2RGB, TextureFormat::kDXT5}) {
        const std::vector<uint8_t> source(TextureImageSize(22, 22, format), 1);
        const size_t size = TextureImageSize(32, 32, format);
        std::vector<uint8_t> destination(size + 1, 7);
        CopyCompressedBlocks(format, source.data(), 22, 22, destination.data(), 32, 32, true);
        EXPECT_EQ(destination.front(), 1);
        EXPECT_EQ(destination.back(), 7);
        // The source is all ones, so the sum counts copied bytes. If all 576 of the DXT5 source
        // arrive, a single 7 left elsewhere breaks the limit, so the rest has to be cleared.
        EXPECT_LE(std::accumulate(destination.begin(), destination.end() - 1, size_t{0}), source.size());
    }
}

TEST(ImagePNG, DecodesUprightAndExact) {
    std::vector<uint8_t> bottomRowFirst = {1, 2, 3, 4, 5, 6, 7, 8}, file, decoded(8);
    ASSERT_TRUE(EncodeImagePNG({1, 2, TextureFormat::kARGB32, bottomRowFirst.data()}, file));

    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_memory(&png, file.data(), file.size()));
    EXPECT_EQ(png.format, uint32_t{PNG_FORMAT_RGBA});
    ASSERT_TRUE(png_image_finish_read(&png, nullptr, decoded.data(), 0, nullptr));
    // PNG stores the top row first, so the second row leads, and ARGB turns into RGBA: 5, 6, 7, 8
    // becomes 6, 7, 8, 5.
    EXPECT_THAT(decoded, ElementsAre(6, 7, 8, 5, 2, 3, 4, 1));

    EXPECT_FALSE(EncodeImagePNG(ImageView(), file));
    EXPECT_FALSE(EncodeImagePNG(ImageBuffer(1, 1, TextureFormat::kFloat128), file));
}

}  // namespace
}  // namespace vexil
