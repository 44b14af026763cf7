/*
 * Copies, converts or scales one pixel rectangle into another. Blit drops empty surfaces, sends
 * equal formats without scaling to a plain row copy, and otherwise builds one PixelConverter whose
 * span function serves the whole blit. The row loops then hand that function one destination row
 * at a time. When scaling, StepThrough turns the two sizes into 16.16 positions, whose high half
 * picks a source pixel and whose low half is the blend weight when filtering.
 */
#include "engine/graphics/image/Blitter.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/graphics/image/PixelConverter.h"

namespace vexil {
namespace {

constexpr uint32_t kFixedOne = 1 << 16;

/// The 16.16 source positions of successive destination pixels along one axis.
struct Stepping {
    uint32_t start;
    uint32_t step;
};

// Both sizes must lie between 1 and 65535, so that size times 65536 fits in 32 bits and nothing is
// divided by zero.
Stepping StepThrough(uint32_t sourceSize, uint32_t destinationSize, bool filtered) {
    if (filtered && destinationSize >= sourceSize) {
        // Enlarging pins the first and last samples to the first and last source pixels.
        return {0, (sourceSize - 1) * kFixedOne / std::max(destinationSize - 1, 1u)};
    }
    // From 4 to 2 pixels the step is 131072: nearest sampling starts at 65536 and takes pixels 1
    // and 3, while filtering starts at 32768 and blends 0 with 1, then 2 with 3. Filtering gets
    // here only when shrinking, so step / 2 is at least kFixedOne / 2 and the subtraction can't
    // wrap.
    const uint32_t step = sourceSize * kFixedOne / destinationSize;
    return {filtered ? step / 2 - kFixedOne / 2 : step / 2, step};
}

void CopyRows(const BlitSurface& destination, const BlitSurface& source) {
    const size_t bytes =
        static_cast<size_t>(std::min(destination.width, source.width)) * source.format.GetBytesPerPixel();
    for (int y = 0; y < std::min(destination.height, source.height); ++y) {
        std::memmove(destination.GetRow(y), source.GetRow(y), bytes);
    }
}

void ConvertRows(const PixelConverter& converter, const BlitSurface& destination, const BlitSurface& source) {
    const int count = std::min(destination.width, source.width);
    for (int y = 0; y < std::min(destination.height, source.height); ++y) {
        converter.span(converter,
                       {.destination = destination.GetRow(y), .sourceRow = source.GetRow(y), .count = count});
    }
}

void ScaleRows(const PixelConverter& converter, const BlitSurface& destination, const BlitSurface& source,
               bool filtered) {
    const Stepping across = StepThrough(source.width, destination.width, filtered);
    const Stepping down = StepThrough(source.height, destination.height, filtered);
    uint32_t position = down.start;
    for (int y = 0; y < destination.height; ++y, position += down.step) {
        const auto row = static_cast<int>(position / kFixedOne);
        // A sample in the last source row uses that row as its own neighbour, which keeps the read
        // inside the surface.
        converter.span(converter, {.destination = destination.GetRow(y),
                                   .sourceRow = source.GetRow(row),
                                   .nextSourceRow = source.GetRow(std::min(row + 1, source.height - 1)),
                                   .count = destination.width,
                                   .xStart = across.start,
                                   .xStep = across.step,
                                   .yFraction = position % kFixedOne});
    }
}

BlitOperation ChooseOperation(bool converts, bool scales, ScaleMode mode) {
    if (!scales) return BlitOperation::kConvert;
    if (converts) return BlitOperation::kConvertAndScale;
    return mode == ScaleMode::kBilinear ? BlitOperation::kFilter : BlitOperation::kScale;
}

bool IsEmpty(const BlitSurface& surface) {
    return surface.width <= 0 || surface.height <= 0 || !surface.pixels;
}

}  // namespace

void Blit(const BlitSurface& destination, const BlitSurface& source, ScaleMode mode) {
    if (IsEmpty(destination) || IsEmpty(source)) return;

    const bool converts = destination.format != source.format;
    const bool scales =
        mode != ScaleMode::kNone && (destination.width != source.width || destination.height != source.height);
    if (!converts && !scales) {
        CopyRows(destination, source);
        return;
    }
    // This test has to stay below the plain copy, which moves bytes without interpreting them and
    // so serves float formats too.
    if (!destination.format.IsInteger() || !source.format.IsInteger()) {
        LogError("Float blitting is not supported in the standalone player");
        return;
    }

    const BlitOperation operation = ChooseOperation(converts, scales, mode);
    const PixelConverter converter(destination.format, source.format, operation);
    if (!converter.span) return;
    if (scales) {
        ScaleRows(converter, destination, source, operation == BlitOperation::kFilter);
    } else {
        ConvertRows(converter, destination, source);
    }
}

}  // namespace vexil
