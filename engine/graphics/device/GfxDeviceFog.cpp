/*
 * Keeps the current fog in m_Fog and sends GL just the values that the cache sees change. Between
 * BeginFogPastEye and EndFogPastEye the last texture unit makes the fog instead: eye depth becomes
 * a coordinate into a table of curves, whose alpha blends the picture towards the fog colour.
 * UploadFogCurves has to fill that table beforehand, with the numeric value of FogMode as the row.
 */
#include <cmath>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"

namespace vexil {
namespace {

constexpr int kCurveTexels = 256;
constexpr int kCurveRows = 4;
/// Distance times density where a curve ends. An object's share in the picture there is less than a step of colour.
constexpr float kExpReach = 6.3f;
constexpr float kExp2Reach = 2.5f;

GLenum ToGL(FogMode mode) {
    if (mode == FogMode::kExp) return GL_EXP;
    return mode == FogMode::kExp2 ? GL_EXP2 : GL_LINEAR;
}

/// How much fog hides, `t` of the way along its curve.
float GetThickness(FogMode mode, float t) {
    if (mode == FogMode::kExp) return 1 - std::exp(-kExpReach * t);
    return mode == FogMode::kExp2 ? 1 - std::exp(-Sqr(kExp2Reach * t)) : t;
}

/// From eye space, which looks along -z, to the curve of `fog`.
Matrix4x4f FogCurveMatrix(const GfxFogParams& fog) {
    float start = 0, perUnit = 0;
    if (fog.mode == FogMode::kExp) {
        perUnit = fog.density / kExpReach;
    } else if (fog.mode == FogMode::kExp2) {
        perUnit = fog.density / kExp2Reach;
    } else {
        start = fog.start;
        // Equal start and end would divide by zero, so the fog then thickens fully within one
        // unit.
        perUnit = fog.end == fog.start ? 1 : 1 / (fog.end - fog.start);
    }
    // The curve runs from the middle of the first texel to that of the last.
    constexpr float kFirst = 0.5f / kCurveTexels, kLength = 1 - 2 * kFirst;
    Matrix4x4f matrix;
    matrix.Get(0, 0) = matrix.Get(1, 1) = 0;
    // With start 10 and end 110, a point at z = -60 lands at 0.6 - 0.1 = 0.5 of the curve, before
    // the inset of half a texel.
    matrix.Get(0, 2) = -perUnit * kLength;
    matrix.Get(0, 3) = kFirst - start * perUnit * kLength;
    // Aims at the middle of the mode's row, so that bilinear filtering mixes in no other row:
    // value 1 gives 1.5 / 4 = 0.375.
    matrix.Get(1, 3) = (static_cast<float>(fog.mode) + 0.5f) / kCurveRows;
    return matrix;
}

}  // namespace

void GfxDevice::SetFog(const GfxFogParams& fog) {
    m_Fog = fog;
    if (m_Cache.fogMode.Change(fog.mode)) {
        gl.Fogf(GL_FOG_MODE, static_cast<GLfloat>(ToGL(fog.mode)));
        gl.Enable(GL_FOG);
    }
    if (m_Cache.fogStart.Change(fog.start)) gl.Fogf(GL_FOG_START, fog.start);
    if (m_Cache.fogEnd.Change(fog.end)) gl.Fogf(GL_FOG_END, fog.end);
    if (m_Cache.fogDensity.Change(fog.density)) gl.Fogf(GL_FOG_DENSITY, fog.density);
    if (m_Cache.fogColor.Change(fog.color)) gl.Fogfv(GL_FOG_COLOR, fog.color.GetPtr());
}

void GfxDevice::DisableFog() {
    m_Fog.reset();
    if (m_Cache.fogMode.Change(FogMode::kOff)) gl.Disable(GL_FOG);
}

bool GfxDevice::BeginFogPastEye() {
    const int unit = gGraphicsCaps.textureUnitCount - 1;
    // The caller's own textures must be set by now, since an enabled last unit means there is no
    // room for the curve.
    if (!m_Fog || m_Cache.units[unit].enabled) return false;

    const GfxFogParams fog = *m_Fog;
    DisableFog();
    // DisableFog has just emptied m_Fog, which EndFogPastEye needs to bring the fog back.
    m_Fog = fog;
    SetTexture(unit, m_FogCurves);
    SetTextureTransform(unit, TexGenMode::kEyeLinear, FogCurveMatrix(fog));
    SetTextureConstantColor(unit, fog.color);
    SetTextureCombiners(unit, {CombinerOperation::kLerp, kCombineConstant, kCombinePrevious, 1, kCombineTexture},
                        {CombinerOperation::kReplace, kCombinePrevious});
    return true;
}

// Valid only after BeginFogPastEye returned true and while m_Fog is still set, as it is read
// unchecked. The cached mode is kOff by then, so SetFog sees a change and enables GL fog again.
void GfxDevice::EndFogPastEye() {
    DisableTextureUnits(gGraphicsCaps.textureUnitCount - 1);
    SetFog(*m_Fog);
}

void GfxDevice::UploadFogCurves() {
    uint8_t texels[kCurveRows][kCurveTexels];
    for (int row = 0; row < kCurveRows; ++row) {
        for (int i = 0; i < kCurveTexels; ++i) {
            const float thickness = GetThickness(static_cast<FogMode>(row), static_cast<float>(i) / (kCurveTexels - 1));
            // The exponential curves also end at 255, as 255 * 0.998 = 254.5 rounds up. Clamping
            // then hides whatever lies past the end completely.
            texels[row][i] = static_cast<uint8_t>(std::lround(255 * thickness));
        }
    }
    UploadTexture2D(m_FogCurves, TextureDimension::k2D,
                    {&texels[0][0], kCurveTexels, kCurveRows, TextureFormat::kAlpha8, 1}, 0);
    SetTextureParams(m_FogCurves, FilterMode::kBilinear, TextureWrapMode::kClamp, 1, false);
}

}  // namespace vexil
