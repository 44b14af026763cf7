/*
 * Adapts the 2D texture code to cube maps: initialization rejects unsuitable sizes before the base
 * class sees them, and uploading does nothing on a device without cube map support.
 */
#include "engine/graphics/texture/Cubemap.h"

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"

namespace vexil {

bool Cubemap::InitTexture(int width, int height, TextureFormat format, uint32_t flags, int /*imageCount*/) {
    if (!CheckPowerOfTwo({width, height})) return false;
    if (width != height) {
        LogError("Cubemap faces must be square", GetInstanceID());
        return false;
    }
    return Super::InitTexture(width, height, format, flags, kFaceCount);
}

void Cubemap::UploadTexture() {
    if (!gGraphicsCaps.hasCubeMaps) return;
    if (GetGLWidth() != GetGLHeight() || GetImageCount() != kFaceCount) {
        LogError("GetGLWidth() != GetGLHeight() || m_ImageCount != 6", GetInstanceID());
    }
    GetGfxDevice().UploadTextureCube();
    // Set before ApplySettings so that it is applied with the rest; each upload overrides another
    // wrap mode.
    m_TextureSettings.m_WrapMode = TextureWrapMode::kClamp;
    ApplySettings();
}

}  // namespace vexil
