#pragma once

#include "base/math/Rect.h"
#include "engine/graphics/device/GfxDevice.h"

namespace vexil {

/// For drawing geometry that was built in camera space: while it lives, the view and world matrices are the identity.
class CameraSpaceScope {
public:
    CameraSpaceScope() {
        GetGfxDevice().SetViewMatrix(Matrix4x4f::kIdentity);
        GetGfxDevice().SetWorldTransformFlags(NormalizationMode::kNone, false);  // Not those of a mirrored object.
    }
    ~CameraSpaceScope();
    CameraSpaceScope(const CameraSpaceScope&) = delete;
    CameraSpaceScope& operator=(const CameraSpaceScope&) = delete;

private:
    Matrix4x4f m_View = GetGfxDevice().GetViewMatrix();
    Matrix4x4f m_World = GetGfxDevice().GetWorldMatrix();
};

/// Puts the device's view, world and projection matrices back when it goes.
class DeviceMatricesScope {
public:
    DeviceMatricesScope() = default;
    ~DeviceMatricesScope();
    DeviceMatricesScope(const DeviceMatricesScope&) = delete;
    DeviceMatricesScope& operator=(const DeviceMatricesScope&) = delete;

private:
    Matrix4x4f m_View = GetGfxDevice().GetViewMatrix();
    Matrix4x4f m_World = GetGfxDevice().GetWorldMatrix();
    Matrix4x4f m_Projection = GetGfxDevice().GetProjectionMatrix();
};

/// A projection under which x and y are the pixels of `rect`, for depths from -1 to 100.
Matrix4x4f CalculatePixelOrthoMatrix(const Rectf& rect);
/// Loads that projection and, if asked, an identity view.
void LoadPixelMatrix(const Rectf& rect, bool setIdentityView = true);
/// The same for the whole window, which also becomes the viewport.
void LoadFullScreenPixelMatrix();
/// Makes the unit square fill the viewport.
void LoadFullScreenOrthoMatrix();

/// Loads an object's world matrix; `transformType` holds its `ScaleKind` bits.
void SetupObjectMatrix(const Matrix4x4f& matrix, uint32_t transformType);

}  // namespace vexil
