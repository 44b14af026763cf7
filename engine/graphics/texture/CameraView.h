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

/// Gives nothing while there is no current camera. The render manager installs the real answer.
inline std::optional<CameraView> (*GetCurrentCameraView)() = []() -> std::optional<CameraView> { return {}; };

}  // namespace vexil
