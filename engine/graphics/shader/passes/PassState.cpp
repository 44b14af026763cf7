/*
 * Sends a pass's fixed-function state to the graphics device. The blend, depth and raster parts
 * are turned into device state objects once, at construction, and only bound when the pass is
 * applied. Fog, material, colour and the alpha reference are instead read through the property
 * sheet at each Apply, so one PassState can serve many sheets. IsBlendSupported compares the blend
 * factors with the device's capabilities and changes nothing.
 */
#include "engine/graphics/shader/passes/PassState.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"

namespace vexil::ShaderLang {

PassState::PassState(const FixedFunctionState& state)
    : m_Values(state),
      m_BlendState(GfxDevice::CreateBlendState(state.blend)),
      m_DepthState(GfxDevice::CreateDepthState(state.depth)),
      m_RasterState(GfxDevice::CreateRasterState(state.raster)) {}

void PassState::Apply(const PropertySheet* sheet) const {
    GfxDevice& device = GetGfxDevice();
    ApplyFog(sheet);
    device.SetLighting(m_Values.lighting, m_Values.colorMaterial);
    // The material properties are looked up only for lit passes; the plain colour below is sent
    // either way.
    if (m_Values.lighting) {
        const FixedFunctionState::Material& material = m_Values.material;
        device.SetMaterial({.ambient = ToColor(material.ambient.Get(sheet)),
                            .diffuse = ToColor(material.diffuse.Get(sheet)),
                            .specular = ToColor(material.specular.Get(sheet)),
                            .emission = ToColor(material.emission.Get(sheet)),
                            .shininess = material.shininess.Get(sheet)});
    }
    device.SetColor(ToColor(m_Values.color.Get(sheet)));
    // The alpha reference travels beside the state object because it is looked up per sheet, while
    // the object is shared by all of them.
    device.SetBlendState(m_BlendState, m_Values.alphaReference.Get(sheet));
    device.SetDepthState(m_DepthState);
    device.SetRasterState(m_RasterState);
}

void PassState::ApplyFog(const PropertySheet* sheet) const {
    const FixedFunctionState::Fog& fog = m_Values.fog;
    // Resolved at each Apply, so a change of the global fog mode reaches passes that are already
    // built.
    const FogMode mode = fog.mode == FogMode::kGlobal ? GetShaderGlobals().fogMode : fog.mode;
    if (mode == FogMode::kOff) {
        GetGfxDevice().DisableFog();
        return;
    }
    GetGfxDevice().SetFog(
        {mode, ToColor(fog.color.Get(sheet)), fog.start.Get(sheet), fog.end.Get(sheet), fog.density.Get(sheet)});
}

bool PassState::IsBlendSupported() const {
    using enum BlendFactor;
    const GfxBlendState& blend = m_Values.blend;
    const bool usesConstant = IsConstantBlendFactor(blend.source) || IsConstantBlendFactor(blend.destination);
    // A source factor taken from the source colour, or a destination factor taken from the
    // destination colour, multiplies a colour by itself: 0.5 becomes 0.25.
    const bool squares = blend.source == kSrcColor || blend.source == kOneMinusSrcColor ||
                         blend.destination == kDstColor || blend.destination == kOneMinusDstColor;
    // A colour source factor of one beside an alpha source factor of zero, for example, needs
    // separate alpha blending.
    const bool separatesAlpha = blend.sourceAlpha != blend.source || blend.destinationAlpha != blend.destination;
    return (!usesConstant || gGraphicsCaps.hasConstantBlendFactors) && (!squares || gGraphicsCaps.hasBlendSquare) &&
           (!separatesAlpha || gGraphicsCaps.hasSeparateAlphaBlend);
}

}  // namespace vexil::ShaderLang
