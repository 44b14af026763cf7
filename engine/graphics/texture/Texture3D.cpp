/*
 * Stores slices as Texture2D images, with depth as the image count, and refuses sides that are not
 * powers of two beforehand.
 */
#include "engine/graphics/texture/Texture3D.h"

#include "engine/graphics/device/GfxDevice.h"

namespace vexil {

bool Texture3D::InitTexture(int width, int height, TextureFormat format, uint32_t flags, int depth) {
    return CheckPowerOfTwo({width, height, depth}) && Super::InitTexture(width, height, format, flags, depth);
}

void Texture3D::UploadTexture() {
    if (gGfxDevice) gGfxDevice->UploadTexture3D();
    ApplySettings();
}

}  // namespace vexil
