#pragma once

#include <cstddef>

#include "engine/graphics/image/PixelFormat.h"

namespace vexil {

/// How a blit treats surfaces of different sizes.
enum class ScaleMode {
    kNone = 0,      ///< Only the common area, from the first pixel on, is written.
    kNearest = 1,   ///< The whole source covers the whole destination.
    kBilinear = 2,  ///< As kNearest but filtered, provided that the formats are equal.
};

/// A rectangle of pixels owned by someone else. Its sides must stay below 65536.
struct BlitSurface {
    int width = 0;
    int height = 0;
    int pitch = 0;  ///< Bytes from one row to the next.
    PixelFormat format;
    uint8_t* pixels = nullptr;

    uint8_t* GetRow(int y) const { return pixels + static_cast<ptrdiff_t>(y) * pitch; }
};

/// Copies, converts or scales `source` into `destination`. Float layouts can only be copied; anything else asked of
/// them logs an error and writes nothing.
void Blit(const BlitSurface& destination, const BlitSurface& source, ScaleMode mode);

}  // namespace vexil
