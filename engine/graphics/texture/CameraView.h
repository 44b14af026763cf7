#pragma once

#include <optional>

#include "base/math/Matrix4x4.h"
#include "engine/graphics/device/GfxTypes.h"

namespace vexil {

/// What temporary render textures and grab passes need to know of the camera that is rendering.
struct CameraView {
    int pixelWidth;
    int pixelHeight;
    PixelRect targetRect;  ///< The camera's part of the current render target.
    Matrix4x4f projection;
};

/// Nothing while there is no current camera. Scripts set passes and borrow textures too, so it cannot be handed down.
std::optional<CameraView> GetCurrentCameraView();

using CameraViewSource = std::optional<CameraView> (*)();
/// For the render manager, which knows the answer.
void SetCameraViewSource(CameraViewSource source);

}  // namespace vexil
