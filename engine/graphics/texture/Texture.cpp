/*
 * Sends per-texture sampler settings to the graphics device and holds the quality values shared by
 * all textures. A changed filter or wrap mode goes through ApplySettings, which updates the device
 * copies first and then the mip bias of the registered slots. A new anisotropic mode reapplies
 * settings in place, while a new master limit makes textures reload, because it decides which
 * levels are uploaded.
 */
#include "engine/graphics/texture/Texture.h"

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/properties/TexEnv.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/object/PPtr.h"

namespace vexil {
namespace {

AnisotropicFilteringMode gAnisotropicMode = AnisotropicFilteringMode::kDisabled;
AnisotropyLimits gAnisotropyLimits;
int gMasterTextureLimit = 0;

}  // namespace

Texture::Texture() : m_TextureID(GfxDevice::CreateTextureID()) {}

Texture::~Texture() = default;

void Texture::CleanupClass() {
    ForgetBuiltinTextures();
    GetRenderBufferManager() = {};
    gAnisotropicMode = AnisotropicFilteringMode::kDisabled;
    gAnisotropyLimits = {};
    gMasterTextureLimit = 0;
}

Vector2f Texture::GetTexelSize() const {
    // The floor of 1 avoids a division by zero for an empty texture.
    return {1.0f / static_cast<float>(std::max(GetGLWidth(), 1)),
            1.0f / static_cast<float>(std::max(GetGLHeight(), 1))};
}

void Texture::ApplySettings() {
    ApplySettingsToDevice();
    for (ShaderLang::TexEnv& slot : m_Users) slot.SetMipBias(m_TextureSettings.m_MipBias);
}

void Texture::ApplySettingsTo(TextureID texture) const {
    if (!gGfxDevice || !gGfxDevice->IsTextureName(texture)) return;
    gGfxDevice->SetTextureParams(texture, m_TextureSettings.m_FilterMode, m_TextureSettings.m_WrapMode,
                                 m_TextureSettings.GetEffectiveAnisotropy(gAnisotropyLimits), HasMipMap());
}

void Texture::SetFilterMode(FilterMode mode) {
    if (std::exchange(m_TextureSettings.m_FilterMode, mode) != mode) ApplySettings();
}

void Texture::SetWrapMode(TextureWrapMode mode) {
    if (std::exchange(m_TextureSettings.m_WrapMode, mode) != mode) ApplySettings();
}

void Texture::SetAnisotropicFilteringMode(AnisotropicFilteringMode mode) {
    // Setting the same mode again returns here, so limits given through SetAnisoLimits survive it.
    if (std::exchange(gAnisotropicMode, mode) == mode) return;
    // Must precede the loop, since ApplySettingsTo reads the limits.
    SetAnisoLimits(AnisotropyLimits::Of(mode));
    for (Object* texture : FindObjectsOfClass(kClassID)) static_cast<Texture*>(texture)->ApplySettings();
}

void Texture::SetAnisoLimits(AnisotropyLimits limits) {
    if (limits.min < 1) LogError("gUserMinAniso < 1");
    if (limits.max > AnisotropyLimits::kMost) LogError("gUserMaxAniso > 16");
    // Limits out of range are stored all the same.
    gAnisotropyLimits = limits;
}

void Texture::SetMasterTextureLimit(int limit) {
    if (std::exchange(gMasterTextureLimit, limit) == limit) return;
    // IDs are resolved one by one just before use, so an object that is gone by then is skipped.
    for (const InstanceID id : FindInstanceIDsOfClass(kClassID)) {
        if (Texture* texture = PPtr<Texture>(id).Dereference()) texture->ReloadToGfxDevice();
    }
}

int Texture::GetMasterTextureLimit() {
    return gMasterTextureLimit;
}

}  // namespace vexil
