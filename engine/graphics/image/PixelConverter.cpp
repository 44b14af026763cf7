/*
 * Chooses and implements the per-row loops that rescale or convert pixels of one to four bytes.
 * The constructor computes the channel shifts and picks a span from tables of template instances,
 * so format decisions are made once per blit and not per pixel. Pairs of known layouts get spans
 * with constant shifts; other pairs use general spans that read the shifts from the converter. The
 * loops share MapPixels, which reads a pixel, applies a conversion and writes the result.
 * Filtering spans come from GetFilteredSpan.
 */
#include "engine/graphics/image/PixelConverter.h"

#include <algorithm>
#include <utility>

namespace vexil {
namespace {

using SpanFunction = PixelConverter::SpanFunction;
using ChannelShifts = std::array<ChannelShift, PixelFormat::kChannelCount>;
using PixelLayouts::kKnown;

constexpr int kMaxBytesPerPixel = 4;

struct LuminanceWeight {
    uint8_t red, green, blue;
};

/// Each product is truncated by itself, so white comes to 254.
constexpr auto kLuminanceWeights = [] {
    // For level 255 the entries are 76, 149 and 29, which add up to 254.
    std::array<LuminanceWeight, 256> weights{};
    for (size_t i = 0; i < weights.size(); ++i) {
        const auto level = static_cast<float>(i);
        weights[i] = {static_cast<uint8_t>(level * 0.299f), static_cast<uint8_t>(level * 0.587f),
                      static_cast<uint8_t>(level * 0.114f)};
    }
    return weights;
}();

// A luminance source keeps its value under the blue mask, so all three colours read it from there.
// For a luminance destination the colours are brought to plain 8-bit values instead, because
// WeighLuminance uses them as table indices.
constexpr ChannelShifts SetupChannels(const PixelFormat& destination, const PixelFormat& source) {
    ChannelShifts channels{};
    for (const int channel : {PixelFormat::kRed, PixelFormat::kGreen, PixelFormat::kBlue}) {
        const uint32_t from = source.masks[source.IsLuminance() ? PixelFormat::kBlue : channel];
        channels[channel] = SetupChannelShift(from, destination.IsLuminance() ? 0xFF : destination.masks[channel]);
    }
    channels[PixelFormat::kAlpha] =
        SetupChannelShift(source.masks[PixelFormat::kAlpha], destination.masks[PixelFormat::kAlpha]);
    return channels;
}

// Makes pixels opaque when the source has no alpha. If the destination has none either, its mask
// is zero and nothing is added.
constexpr uint32_t AlphaFill(const PixelFormat& destination, const PixelFormat& source) {
    return source.masks[PixelFormat::kAlpha] == 0 ? destination.masks[PixelFormat::kAlpha] : 0;
}

constexpr uint32_t MoveColor(const ChannelShifts& channels, uint32_t pixel) {
    return channels[PixelFormat::kRed].Apply(pixel) | channels[PixelFormat::kGreen].Apply(pixel) |
           channels[PixelFormat::kBlue].Apply(pixel);
}

// Expects shifts made for a luminance destination, whose 0xFF masks keep each index below 256. The
// sum is at most 254, so it fits in eight bits.
uint32_t WeighLuminance(const ChannelShifts& channels, uint32_t pixel) {
    return kLuminanceWeights[channels[PixelFormat::kRed].Apply(pixel)].red +
           kLuminanceWeights[channels[PixelFormat::kGreen].Apply(pixel)].green +
           kLuminanceWeights[channels[PixelFormat::kBlue].Apply(pixel)].blue;
}

template <int SourceBytes, int DestinationBytes, bool Scaled, class Convert>
void MapPixels(const BlitSpan& span, Convert convert) {
    uint32_t x = span.xStart;
    for (int i = 0; i < span.count; ++i, x += span.xStep) {
        // Without scaling the index is simply i, and xStart and xStep have no effect.
        const uint32_t pixel = ReadPixel<SourceBytes>(span.sourceRow, Scaled ? x >> 16 : i);
        WritePixel<DestinationBytes>(span.destination, i, convert(pixel));
    }
}

template <int Bytes>
void NearestSpan(const PixelConverter&, const BlitSpan& span) {
    MapPixels<Bytes, Bytes, true>(span, [](uint32_t pixel) { return pixel; });
}

template <int SourceBytes, int DestinationBytes, bool Scaled, bool ToLuminance>
void GeneralSpan(const PixelConverter& converter, const BlitSpan& span) {
    MapPixels<SourceBytes, DestinationBytes, Scaled>(span, [converter](uint32_t pixel) {
        // The weighed sum is an 8-bit value, which luminanceOutput moves to the destination's blue
        // mask.
        const uint32_t color = ToLuminance ? converter.luminanceOutput.Apply(WeighLuminance(converter.channels, pixel))
                                           : MoveColor(converter.channels, pixel);
        // At most one of the two alpha terms is nonzero: alphaFill is set only when the source has
        // no alpha mask, and then the alpha shift is empty.
        return color | converter.channels[PixelFormat::kAlpha].Apply(pixel) | converter.alphaFill;
    });
}

/// Between known layouts the shifts are constants, and a narrow alpha is stretched so that opaque stays opaque.
template <size_t Source, size_t Destination, bool Scaled>
void FastSpan(const PixelConverter&, const BlitSpan& span) {
    static constexpr PixelFormat kFrom = kKnown[Source];
    static constexpr PixelFormat kTo = kKnown[Destination];
    MapPixels<kFrom.GetBytesPerPixel(), kTo.GetBytesPerPixel(), Scaled>(span, [](uint32_t pixel) {
        constexpr ChannelShifts kChannels = SetupChannels(kTo, kFrom);
        constexpr uint32_t kFromAlpha = kFrom.masks[PixelFormat::kAlpha];
        constexpr uint32_t kToAlpha = kTo.masks[PixelFormat::kAlpha];
        if constexpr (kFromAlpha != 0 && std::popcount(kFromAlpha) < std::popcount(kToAlpha)) {
            constexpr int kShift = LowestSetBit(kFromAlpha);
            // A 4-bit alpha going to mask 0xFF000000 gets the factor 0xFF000000 / 15 = 0x11000000,
            // so 15 becomes 0xFF and 8 becomes 0x88 in the top byte. A plain shift would turn 15
            // into 0xF0.
            constexpr uint32_t kStretch = kToAlpha / (kFromAlpha >> kShift);
            return MoveColor(kChannels, pixel) | ((pixel & kFromAlpha) >> kShift) * kStretch;
        }
        return MoveColor(kChannels, pixel) | kChannels[PixelFormat::kAlpha].Apply(pixel) | AlphaFill(kTo, kFrom);
    });
}

template <bool Scaled, bool ToLuminance>
SpanFunction GetGeneralSpan(int sourceBytes, int destinationBytes) {
    // The table runs through the destination sizes for each source size, and the index below must
    // match. From 2 to 4 bytes is entry 1 * 4 + 3 = 7, which was built with 7 / 4 + 1 = 2 and 7 %
    // 4 + 1 = 4.
    static constexpr auto kSpans = []<int... I>(std::integer_sequence<int, I...>) {
        return std::array{&GeneralSpan<I / kMaxBytesPerPixel + 1, I % kMaxBytesPerPixel + 1, Scaled, ToLuminance>...};
    }(std::make_integer_sequence<int, kMaxBytesPerPixel * kMaxBytesPerPixel>());
    return kSpans[(sourceBytes - 1) * kMaxBytesPerPixel + destinationBytes - 1];
}

template <bool Scaled>
SpanFunction GetConversionSpan(const PixelFormat& destination, const PixelFormat& source) {
    static constexpr auto kFastSpans = []<size_t... I>(std::index_sequence<I...>) {
        return std::array{&FastSpan<I / kKnown.size(), I % kKnown.size(), Scaled>...};
    }(std::make_index_sequence<kKnown.size() * kKnown.size()>());

    // An unknown layout yields kKnown.size(), which the test below uses to turn to the general
    // spans.
    const size_t from = std::ranges::find(kKnown, source) - kKnown.begin();
    const size_t to = std::ranges::find(kKnown, destination) - kKnown.begin();
    if (from < kKnown.size() && to < kKnown.size()) return kFastSpans[from * kKnown.size() + to];

    const auto getSpan = destination.IsLuminance() ? GetGeneralSpan<Scaled, true> : GetGeneralSpan<Scaled, false>;
    return getSpan(source.GetBytesPerPixel(), destination.GetBytesPerPixel());
}

bool HasSpans(const PixelFormat& format) {
    return format.GetBytesPerPixel() >= 1 && format.GetBytesPerPixel() <= kMaxBytesPerPixel;
}

}  // namespace

PixelConverter::PixelConverter(const PixelFormat& destination, const PixelFormat& source, BlitOperation operation) {
    // The tables are indexed by bytes per pixel minus one, so other widths must leave before any
    // lookup. The span then stays null, and Blit writes nothing.
    if (!HasSpans(destination) || !HasSpans(source)) return;

    switch (operation) {
        case BlitOperation::kScale: {
            static constexpr std::array kSpans = {NearestSpan<1>, NearestSpan<2>, NearestSpan<3>, NearestSpan<4>};
            // Pixels are copied whole, so the source's width alone decides.
            span = kSpans[source.GetBytesPerPixel() - 1];
            break;
        }
        case BlitOperation::kConvert:
        case BlitOperation::kConvertAndScale:
            // These three values are read by the general spans only; the fast ones work them out
            // at compile time.
            channels = SetupChannels(destination, source);
            luminanceOutput = SetupChannelShift(0xFF, destination.masks[PixelFormat::kBlue]);
            alphaFill = AlphaFill(destination, source);
            span = operation == BlitOperation::kConvert ? GetConversionSpan<false>(destination, source)
                                                        : GetConversionSpan<true>(destination, source);
            break;
        case BlitOperation::kFilter:
            // The general filtering span needs shifts to eight bits here, not the shifts between
            // formats used for conversion.
            std::ranges::transform(source.masks, channels.begin(), SetupChannelTo8);
            span = GetFilteredSpan(source);
            break;
    }
}

}  // namespace vexil
