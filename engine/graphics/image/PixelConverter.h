#pragma once

#include "engine/graphics/image/PixelFormat.h"

namespace vexil {

/// Moves one channel from its place in a source pixel to its place in a destination pixel.
struct ChannelShift {
    uint8_t left = 0;
    uint8_t right = 0;
    uint32_t mask = 0;  ///< Empty: the channel contributes nothing.

    constexpr uint32_t Apply(uint32_t pixel) const { return ((pixel >> right) << left) & mask; }
};

/// Lines up the top bits of two channels: widening fills with zeros, narrowing truncates.
constexpr ChannelShift SetupChannelShift(uint32_t sourceMask, uint32_t destinationMask) {
    if (sourceMask == 0 || destinationMask == 0) return {};
    const int distance = HighestSetBit(destinationMask) - HighestSetBit(sourceMask);
    const auto left = static_cast<uint8_t>(distance > 0 ? distance : 0);
    const auto right = static_cast<uint8_t>(distance > 0 ? 0 : -distance);
    return {left, right, destinationMask & ((sourceMask >> right) << left)};
}

/// The shifts that bring a channel's top bit to bit 7 for filtering. The mask stays in the pixel's own bit positions.
constexpr ChannelShift SetupChannelTo8(uint32_t mask) {
    ChannelShift shift = SetupChannelShift(mask, 0xFF);
    shift.mask = mask & ((0xFFu >> shift.left) << shift.right);
    return shift;
}

/// One destination row of a blit. Source positions are 16.16 fixed point.
struct BlitSpan {
    uint8_t* destination = nullptr;
    const uint8_t* sourceRow = nullptr;
    const uint8_t* nextSourceRow = nullptr;  ///< Read only when filtering.
    int count = 0;                           ///< Destination pixels to produce.
    uint32_t xStart = 0;
    uint32_t xStep = 0;
    uint32_t yFraction = 0;  ///< Weight of the next source row, 0 to 0xFFFF.
};

/// What a converter does to each row.
enum class BlitOperation { kScale = 1, kConvert = 2, kConvertAndScale = 3, kFilter = 5 };

/// The per-channel arithmetic of one blit and the span function that applies it, chosen once for all rows.
struct PixelConverter {
    using SpanFunction = void (*)(const PixelConverter&, const BlitSpan&);

    /// Scaling and filtering without conversion need equal formats.
    PixelConverter(const PixelFormat& destination, const PixelFormat& source, BlitOperation operation);

    std::array<ChannelShift, PixelFormat::kChannelCount> channels{};
    ChannelShift luminanceOutput;
    uint32_t alphaFill = 0;       ///< ORed into every pixel when the source has no alpha.
    SpanFunction span = nullptr;  ///< Null when either format is not one to four bytes wide.
};

/// The bilinear span for `format`, which must be one to four bytes wide. It reads `channels` as set up by
/// SetupChannelTo8.
PixelConverter::SpanFunction GetFilteredSpan(const PixelFormat& format);

}  // namespace vexil
