/*
 * Moves compressed texture blocks between levels of different sizes and decodes ETC1 levels to
 * RGBA. The copy works on whole rows of blocks and clips each one to the smaller row and to the
 * bytes left in both levels. The decoder walks the image block by block, loads each block into a
 * 64-bit integer and asks it for one pixel at a time. Both treat the size given by
 * TextureImageSize as the limit of what they may touch.
 */
#include "engine/graphics/image/CompressedImage.h"

namespace vexil {
namespace {

constexpr size_t kETC1BlockBytes = 8;

/// A 4 x 4 ETC1 block: two half blocks, each a base colour whose brightness every pixel shifts by a table entry.
class ETC1Block {
public:
    /// `available` may be short of a whole block; the missing bytes count as zero.
    ETC1Block(const uint8_t* bytes, size_t available) {
        // The first byte ends up in bits 56 to 63, and the field positions below rely on this
        // big-endian order.
        for (size_t i = 0; i < kETC1BlockBytes; ++i) m_Bits = m_Bits << 8 | (i < available ? bytes[i] : 0);
    }

    void DecodePixel(int x, int y, uint8_t* rgba) const {
        static constexpr int kModifiers[8][2] = {{2, 8},   {5, 17},  {9, 29},   {13, 42},
                                                 {18, 60}, {24, 80}, {33, 106}, {47, 183}};
        // With the flip bit set the halves lie one above the other, otherwise side by side.
        const bool second = (Field(kFlipBit, 1) ? y : x) >= 2;
        // Pixels are numbered down the columns, so x = 1, y = 2 is pixel 6, with its magnitude in
        // bit 6 and its sign in bit 22.
        const int pixel = x * kCompressedBlockSide + y;
        const int magnitude = kModifiers[Field(second ? kSecondTable : kFirstTable, 3)][Field(pixel, 1)];
        const int modifier = Field(kSignBits + pixel, 1) ? -magnitude : magnitude;
        for (int channel = 0; channel < 3; ++channel) {
            rgba[channel] = static_cast<uint8_t>(std::clamp(BaseColor(channel, second) + modifier, 0, 255));
        }
        rgba[3] = 255;
    }

private:
    // Positions of the fields' lowest bits.
    static constexpr int kSignBits = 16, kFlipBit = 32, kDifferentialBit = 33;
    static constexpr int kSecondTable = 34, kFirstTable = 37, kRed = 56;

    int Field(int position, int width) const { return static_cast<int>(m_Bits >> position & ((1u << width) - 1)); }

    int BaseColor(int channel, bool second) const {
        const int position = kRed - 8 * channel;
        // Each half has its own 4-bit colour, the first in the upper half of the byte. Multiplying
        // by 0x11 repeats the digit, so 0xA becomes 0xAA and 15 becomes 255.
        if (!Field(kDifferentialBit, 1)) return Field(second ? position : position + 4, 4) * 0x11;

        // Sign-extends three bits: 3 stays 3, while 7 becomes 3 - 4 = -1.
        const int signedDelta = (Field(position, 3) ^ 4) - 4;
        const int fiveBits = (Field(position + 3, 5) + (second ? signedDelta : 0)) & 31;
        // Refilling the low bits from the top ones spans the full range: 31 gives 248 + 7 = 255
        // and 16 gives 128 + 4 = 132.
        return fiveBits << 3 | fiveBits >> 2;
    }

    uint64_t m_Bits = 0;
};

}  // namespace

void CopyCompressedBlocks(TextureFormat format, const uint8_t* source, int sourceWidth, int sourceHeight,
                          uint8_t* destination, int destinationWidth, int destinationHeight, bool clearRest) {
    const size_t blockBytes = format == TextureFormat::kETC1RGB || format == TextureFormat::kDXT1 ? 8 : 16;
    const size_t sourceRowBytes = BlockCount(sourceWidth) * blockBytes;
    const size_t destinationRowBytes = BlockCount(destinationWidth) * blockBytes;
    const size_t sourceSize = TextureImageSize(sourceWidth, sourceHeight, format);
    const size_t destinationSize = TextureImageSize(destinationWidth, destinationHeight, format);

    if (clearRest) std::memset(destination, 0, destinationSize);
    for (int row = 0; row < BlockCount(sourceHeight); ++row) {
        const size_t from = row * sourceRowBytes;
        const size_t to = row * destinationRowBytes;
        // The sizes are unsigned, so the subtractions below would wrap to huge values if an offset
        // had passed its end.
        if (from >= sourceSize || to >= destinationSize) break;
        std::memcpy(destination + to, source + from,
                    std::min({sourceRowBytes, destinationRowBytes, sourceSize - from, destinationSize - to}));
    }
}

bool DecompressNativeTextureFormat(TextureFormat format, const uint8_t* source, const ImageView& destination) {
    if (format != TextureFormat::kETC1RGB || !destination.GetData()) return false;

    const int width = destination.GetWidth();
    const int height = destination.GetHeight();
    const size_t size = TextureImageSize(width, height, format);
    size_t offset = 0;
    for (int top = 0; top < height; top += kCompressedBlockSide) {
        for (int left = 0; left < width; left += kCompressedBlockSide) {
            const ETC1Block block(source + offset, size - offset);
            // Stopping at the size keeps size - offset from wrapping. Past the end a block gets no
            // bytes, and its pixels come out as 2, 2, 2, 255, because modifier 2 is added to a
            // black base.
            offset = std::min(offset + kETC1BlockBytes, size);
            // Blocks at the far edges may reach beyond the image: at width 6, the second block
            // writes only two of its columns.
            for (int y = 0; y < std::min(kCompressedBlockSide, height - top); ++y) {
                for (int x = 0; x < std::min(kCompressedBlockSide, width - left); ++x) {
                    block.DecodePixel(x, y, destination.GetPixel(left + x, top + y));
                }
            }
        }
    }
    return true;
}

}  // namespace vexil
