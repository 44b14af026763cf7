/*
 * Holds a level's fog, ambient, sky, halo and flare values and hands them on to the shader globals
 * and the device. Loading fills `m_Settings` through `Transfer`, `CheckConsistency` limits two of
 * the values, and `AwakeAfterLoad` publishes the result; `SetSettings` takes that last step too.
 * The two fog setters publish the fog alone. Ambient light is not part of this path:
 * `RenderLoop::Render` applies it for each camera.
 */
#include "engine/render/lights/RenderSettings.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/lights/Light.h"

namespace vexil {
namespace {

Vector4f Splat(float value) {
    return {value, value, value, value};
}

}  // namespace

template <class Pass>
void RenderSettings::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Settings.fog, "m_Fog", kMetaSimple);
    transfer.Align();
    transfer.Transfer(m_Settings.fogColor, "m_FogColor", kMetaSimple);
    transfer.Transfer(m_Settings.fogMode, "m_FogMode", kMetaSimple);
    transfer.Transfer(m_Settings.fogDensity, "m_FogDensity", kMetaSimple);
    transfer.Transfer(m_Settings.linearFogStart, "m_LinearFogStart", kMetaSimple);
    transfer.Transfer(m_Settings.linearFogEnd, "m_LinearFogEnd", kMetaSimple);
    transfer.Transfer(m_Settings.ambientLight, "m_AmbientLight", kMetaSimple);
    transfer.Transfer(m_Settings.skyboxMaterial, "m_SkyboxMaterial", kMetaSimple);
    transfer.Transfer(m_Settings.haloStrength, "m_HaloStrength");
    transfer.Transfer(m_Settings.flareStrength, "m_FlareStrength");
    transfer.Transfer(m_Settings.haloTexture, "m_HaloTexture");
    transfer.Transfer(m_Settings.spotCookie, "m_SpotCookie");
}
VEXIL_DEFINE_TRANSFER(RenderSettings)

void RenderSettings::InitializeClass() {
    if (gGfxDevice) InitializeBuiltinTextures();
}

// Brings density and halo strength into the range from 0 to 1, so a stored density of 3 becomes 1.
// The other settings stay as they were read.
void RenderSettings::CheckConsistency() {
    m_Settings.fogDensity = Clamp01(m_Settings.fogDensity);
    m_Settings.haloStrength = Clamp01(m_Settings.haloStrength);
}

// Also runs on every `SetSettings`, so it must stay repeatable. A halo texture that is unset or
// cannot be found gives way to the generated one.
void RenderSettings::AwakeAfterLoad(AwakeMode) {
    ApplyFog();
    Texture2D* halo = m_Settings.haloTexture.Dereference();
    ShaderLang::GetBuiltinParams().AssignTexture("_HaloFalloff", halo ? halo : GetHaloFalloffTexture());
    if (gGfxDevice) gGfxDevice->DisableLights(0);

    // The list can have empty slots, hence the null check.
    for (Light* light : m_LightManager.GetSlots()) {
        if (light) light->UpdateHaloAndFlare();
    }
}

void RenderSettings::SetSettings(const Settings& settings) {
    m_Settings = settings;
    AwakeAfterLoad(AwakeMode::kDefault);
}

void RenderSettings::SetFogColor(const ColorRGBAf& color) {
    m_Settings.fogColor = color;
    ApplyFog();
}

void RenderSettings::SetFogDensity(float density) {
    m_Settings.fogDensity = density;
    ApplyFog();
}

Material* RenderSettings::GetSkyboxMaterial() const {
    return m_Settings.skyboxMaterial.Dereference();
}

// With fog off only the mode changes, to `kOff`; the other values are still published. Each single
// number fills all four components of its vector.
void RenderSettings::ApplyFog() const {
    ShaderLang::ShaderGlobals& globals = ShaderLang::GetShaderGlobals();
    globals.fogMode = m_Settings.fog ? m_Settings.fogMode : FogMode::kOff;
    globals.builtins.SetVector("vexil_FogStart", Splat(m_Settings.linearFogStart));
    globals.builtins.SetVector("vexil_FogEnd", Splat(m_Settings.linearFogEnd));
    globals.builtins.SetVector("vexil_FogDensity", Splat(m_Settings.fogDensity));
    globals.builtins.SetVector("vexil_FogColor", ShaderLang::ToVector(m_Settings.fogColor));
}

void RenderSettings::ApplyAmbient() const {
    GetGfxDevice().SetAmbient(m_Settings.ambientLight * 0.5f);
}

// The fog mode is not consulted, so linear fog gets this curve as well. With the default density
// of 0.01, a distance of 100 gives 1 - exp(-1), about 0.63, and 300 gives almost 1.
float RenderSettings::CalcFogFactor(float distance) const {
    return m_Settings.fog ? 1 - std::exp(-Sqr(m_Settings.fogDensity * distance)) : 0;
}

}  // namespace vexil
