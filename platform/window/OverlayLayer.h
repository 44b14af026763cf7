#pragma once

#include <cstdint>

#include "base/math/Vector2.h"

namespace vexil {

/// All the presented overlays, painted into one texture that is kept for as long as none of them changes.
class OverlayLayer {
public:
    OverlayLayer();

    /// Binds the texture, up to date for a picture of `size` points with `sharpness` pixels to each.
    void Bind(Vector2f size, int sharpness);

private:
    /// What the texture was painted from.
    struct Source {
        uint64_t revision = 0;
        Vector2f size;
        int sharpness = 0;

        bool operator==(const Source&) const = default;
    };

    uint32_t m_Texture;
    Source m_Painted;
};

}  // namespace vexil
