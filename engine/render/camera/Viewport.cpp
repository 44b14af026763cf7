/*
 * Takes rectangles from the picture to the device's viewport. Mirroring works on unrounded values
 * against the window's size; rounding and the swap of axes follow.
 */
#include "engine/render/camera/Viewport.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/render/camera/RenderManager.h"

namespace vexil {

PixelRect RoundRect(const Rectf& rect) {
    // A negative size becomes 0.
    return {RoundToInt(rect.x), RoundToInt(rect.y), std::max(RoundToInt(rect.width), 0),
            std::max(RoundToInt(rect.height), 0)};
}

Rectf MirrorScreenRect(Rectf rect) {
    const Rectf& window = GetRenderManager().GetWindowRect();
    const int turns = GetQuarterTurns(GetGfxDevice().GetTargetOrientation());
    // In a window 100 wide, a rectangle from 10 to 40 moves to x = 60.
    if (turns == 2 || turns == 3) rect.x = window.width - rect.GetXMax();
    if (turns == 2 || turns == 1) rect.y = window.height - rect.GetYMax();
    return rect;
}

PixelRect OrientScreenRect(const PixelRect& rect) {
    return IsLandscape(GetGfxDevice().GetTargetOrientation()) ? rect.Transposed() : rect;
}

void SetViewportFromRect(const Rectf& rect) {
    GetGfxDevice().SetViewport(OrientScreenRect(RoundRect(rect)));
}

}  // namespace vexil
