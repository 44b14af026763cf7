#pragma once

#include "base/math/Rect.h"
#include "engine/graphics/device/GfxTypes.h"

// The surface is always upright while the picture may be turned. A rectangle of the picture reaches the surface in two
// steps: MirrorScreenRect, then OrientScreenRect. Inside a render texture neither changes anything.

namespace vexil {

/// The origin and the size are each rounded to the nearest pixel.
PixelRect RoundRect(const Rectf& rect);

/// Measures a rectangle from those edges of the window that become the surface's left and bottom.
Rectf MirrorScreenRect(Rectf rect);
/// In the landscape orientations, swaps the axes.
PixelRect OrientScreenRect(const PixelRect& rect);

/// Rounds and orients a rectangle that is mirrored already, and makes it the device's viewport.
void SetViewportFromRect(const Rectf& rect);

}  // namespace vexil
