#pragma once

#include <array>
#include <optional>
#include <utility>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "engine/graphics/device/CombinerWord.h"
#include "engine/graphics/device/GfxTypes.h"

namespace vexil {

/// A piece of GL state as last sent. It starts unknown, so the first request always counts as a change.
template <class T>
class Cached {
public:
    /// Stores `value` and tells whether GL must hear of it.
    bool Change(const T& value) {
        if (Is(value)) return false;
        m_Value = value;
        return true;
    }
    bool Is(const T& value) const { return m_Value && *m_Value == value; }
    void Forget() { m_Value.reset(); }

private:
    std::optional<T> m_Value;
};

struct TextureUnitCache {
    bool enabled = false;
    Cached<TextureID> texture;
    Cached<float> mipBias;
    Cached<ColorRGBAf> constantColor;
    Cached<CombinerWord> colorCombiner;
    Cached<CombinerWord> alphaCombiner;

    TexGenMode texGen = TexGenMode::kNone;
    Matrix4x4f matrix;
    Cached<Matrix4x4f> loadedMatrix;
};

struct LightCache {
    Cached<bool> enabled;
    Cached<ColorRGBAf> color;
    Cached<float> quadraticAttenuation;
    Cached<std::optional<float>> spotAngle;
};

/// All that the graphics device remembers of GL.
struct StateCache {
    Matrix4x4f view, world, projection;
    Cached<Matrix4x4f> modelView;
    Cached<NormalizationMode> normalization;
    Cached<bool> mirrored;
    PixelRect viewport, scissorRect;
    Cached<bool> scissorEnabled;

    // The state objects applied last spare the comparison of the values below them.
    const GfxBlendState* blendState = nullptr;
    float alphaReference = 0;
    Cached<uint32_t> colorMask;
    Cached<bool> blending;
    Cached<std::pair<BlendFactor, BlendFactor>> blendFactors;
    Cached<std::pair<CompareFunction, float>> alphaTest;

    const GfxDepthState* depthState = nullptr;
    Cached<CompareFunction> depthTest;
    Cached<bool> depthWrite;

    const GfxRasterState* rasterState = nullptr;
    Cached<CullMode> cull;
    Cached<std::pair<float, int>> polygonOffset;

    Cached<bool> lighting;
    Cached<ColorMaterialMode> colorMaterial;
    Cached<ColorRGBAf> materialAmbient, materialDiffuse, materialSpecular, materialEmission;
    Cached<float> shininess;
    Cached<ColorRGBAf> ambient, color;
    std::array<LightCache, kMaxVertexLights> lights;

    Cached<FogMode> fogMode;
    Cached<ColorRGBAf> fogColor;
    Cached<float> fogStart, fogEnd, fogDensity;

    Cached<int> activeUnit;
    std::array<TextureUnitCache, kMaxTextureUnits> units;
    uint32_t positionTexGenUnits = 0;
    uint32_t normalTexGenUnits = 0;
};

}  // namespace vexil
