#pragma once

#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/shader/properties/ValueRefs.h"

namespace vexil::ShaderLang {

/// What the state commands of the shader language set, with the values that hold when a shader says nothing.
struct FixedFunctionState {
    /// How the surface answers to light.
    struct Material {
        VectorRef ambient = VectorRef::Literal(0, 0, 0, 1);
        VectorRef diffuse = VectorRef::Literal(0, 0, 0, 1);
        VectorRef specular = VectorRef::Literal(0, 0, 0, 1);
        VectorRef emission = VectorRef::Literal(0, 0, 0, 1);
        FloatRef shininess;  ///< 0 to 1.
    };

    /// Follows the level's render settings unless the shader overrides it.
    struct Fog {
        FogMode mode = FogMode::kGlobal;
        VectorRef color{.property = FastPropertyName("vexil_FogColor")};
        FloatRef start{.property = FastPropertyName("vexil_FogStart")};
        FloatRef end{.property = FastPropertyName("vexil_FogEnd")};
        FloatRef density{.property = FastPropertyName("vexil_FogDensity")};
    };

    GfxBlendState blend;
    GfxDepthState depth{.write = true, .test = CompareFunction::kLEqual};
    GfxRasterState raster;
    FloatRef alphaReference;

    VectorRef color = VectorRef::Literal(0, 0, 0, 1);  ///< The primary colour of unlit vertices that have none.
    bool lighting = false;
    bool separateSpecular = false;  ///< Accepted by the language; OpenGL ES 1.1 cannot do it.
    ColorMaterialMode colorMaterial = ColorMaterialMode::kOff;
    Material material;
    Fog fog;
};

}  // namespace vexil::ShaderLang
