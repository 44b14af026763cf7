#include "engine/graphics/image/PixelConverter.h"

namespace vexil {
namespace {

constexpr int kFractionBits = 16;

/// The four source pixels around a sample position, and the position between them.
struct Footprint {
    uint32_t p00, p01, p10, p11;
    uint32_t xFraction, yFraction;

    /// Blends the channel that `extract` picks, rows first, with weights of `WeightBits` bits.
    template <int WeightBits, class Extract>
    uint32_t Blend(Extract extract) const {
        const auto lerp = [](uint32_t from, uint32_t to, uint32_t fraction) {
            const uint32_t weight = fraction >> (kFractionBits - WeightBits);
            return (((1u << WeightBits) - weight) * from + weight * to) >> WeightBits;
        };
        const uint32_t top = lerp(extract(p00), extract(p01), xFraction);
        const uint32_t bottom = lerp(extract(p10), extract(p11), xFraction);
        return lerp(top, bottom, yFraction);
    }
};

template <int Bytes, class Filter>
void FilterPixels(const BlitSpan& span, Filter filter) {
    uint32_t x = span.xStart;
    for (int i = 0; i < span.count; ++i, x += span.xStep) {
        const uint32_t fraction = x & 0xFFFF;
        const uint32_t left = x >> kFractionBits;
        // Only a sample exactly on a pixel can lie in the last column, so this never reads past the row.
        const uint32_t right = fraction == 0 ? left : left + 1;
        const Footprint footprint{ReadPixel<Bytes>(span.sourceRow, left),
                                  ReadPixel<Bytes>(span.sourceRow, right),
                                  ReadPixel<Bytes>(span.nextSourceRow, left),
                                  ReadPixel<Bytes>(span.nextSourceRow, right),
                                  fraction,
                                  span.yFraction};
        WritePixel<Bytes>(span.destination, i, filter(footprint));
    }
}

/// Any layout: each channel is blended as its eight top bits, with full-precision weights.
template <int Bytes>
void GeneralFilteredSpan(const PixelConverter& converter, const BlitSpan& span) {
    FilterPixels<Bytes>(span, [channels = converter.channels](const Footprint& footprint) {
        uint32_t result = 0;
        for (const ChannelShift& channel : channels) {
            const uint32_t value = footprint.Blend<kFractionBits>(
                [&](uint32_t pixel) { return ((pixel >> channel.right) << channel.left) & 0xFF; });
            result |= ((value >> channel.left) << channel.right) & channel.mask;
        }
        return result;
    });
}

/// A known layout: each channel is blended at its own width, with weights no finer than the channel.
template <const PixelFormat& Format, int WeightBits>
void FastFilteredSpan(const PixelConverter&, const BlitSpan& span) {
    FilterPixels<Format.GetBytesPerPixel()>(span, [](const Footprint& footprint) {
        uint32_t result = 0;
        for (const uint32_t mask : Format.masks) {
            if (std::popcount(mask) <= 1) {
                result |= footprint.p00 & mask;  // A single bit has nothing between its values.
                continue;
            }
            const int shift = LowestSetBit(mask);
            result |= footprint.Blend<WeightBits>([=](uint32_t pixel) { return (pixel & mask) >> shift; }) << shift;
        }
        return result;
    });
}

}  // namespace

PixelConverter::SpanFunction GetFilteredSpan(const PixelFormat& format) {
    using namespace PixelLayouts;
    if (format == kRGB565) return FastFilteredSpan<kRGB565, 5>;
    if (format == kARGB1555) return FastFilteredSpan<kARGB1555, 5>;
    if (format == kARGB4444) return FastFilteredSpan<kARGB4444, 4>;
    if (format == kRGB888) return FastFilteredSpan<kRGB888, 8>;
    if (format == kARGB8888) return FastFilteredSpan<kARGB8888, 8>;

    static constexpr std::array kSpans = {GeneralFilteredSpan<1>, GeneralFilteredSpan<2>, GeneralFilteredSpan<3>,
                                          GeneralFilteredSpan<4>};
    return kSpans[format.GetBytesPerPixel() - 1];
}

}  // namespace vexil
