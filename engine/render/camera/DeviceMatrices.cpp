/*
 * Loads view, world and projection matrices into the device for pixel, unit square and object
 * drawing, and restores earlier ones through scopes that save them when constructed. Nested scopes
 * have to end in reverse order, or the wrong state is left behind.
 */
#include "engine/render/camera/DeviceMatrices.h"

#include "engine/render/camera/RenderManager.h"
#include "engine/render/camera/Viewport.h"
#include "engine/scene/Transform.h"

namespace vexil {

CameraSpaceScope::~CameraSpaceScope() {
    // The view goes first: the constructor counts on setting it to make the world matrix the
    // identity too, which would undo a world matrix restored earlier.
    GetGfxDevice().SetViewMatrix(m_View);
    GetGfxDevice().SetWorldMatrix(m_World);
}

DeviceMatricesScope::~DeviceMatricesScope() {
    GetGfxDevice().SetViewMatrix(m_View);
    GetGfxDevice().SetWorldMatrix(m_World);
    GetGfxDevice().SetProjectionMatrix(m_Projection);
}

Matrix4x4f CalculatePixelOrthoMatrix(const Rectf& rect) {
    constexpr float kNear = -1, kFar = 100;
    return Matrix4x4f().SetOrtho(rect.x, rect.GetXMax(), rect.y, rect.GetYMax(), kNear, kFar);
}

void LoadPixelMatrix(const Rectf& rect, bool setIdentityView) {
    GetGfxDevice().SetProjectionMatrix(CalculatePixelOrthoMatrix(rect));
    if (setIdentityView) GetGfxDevice().SetViewMatrix(Matrix4x4f::kIdentity);
}

void LoadFullScreenPixelMatrix() {
    SetViewportFromRect(GetRenderManager().GetWindowRect());
    LoadPixelMatrix(GetRenderManager().GetWindowRect());
}

void LoadFullScreenOrthoMatrix() {
    LoadPixelMatrix({0, 0, 1, 1});
}

void SetupObjectMatrix(const Matrix4x4f& matrix, uint32_t transformType) {
    NormalizationMode normalization = NormalizationMode::kNone;
    if (transformType & kScaleUniform) normalization = NormalizationMode::kRescale;
    // Tested second, so it wins if both bits are set: a non-uniform scale changes normals by
    // different amounts, which no common factor can put right.
    if (transformType & kScaleNonUniform) normalization = NormalizationMode::kNormalize;
    GetGfxDevice().SetWorldMatrix(matrix);
    GetGfxDevice().SetWorldTransformFlags(normalization, transformType & kScaleNegative);
}

}  // namespace vexil
