#pragma once

#include <array>

#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/image/TextureFormat.h"

namespace vexil {

/// What the graphics device can do. The initial values are those of OpenGL ES 1.1 without extensions.
struct GraphicsCaps {
    /// Asks the driver of the current GL context.
    static GraphicsCaps Probe();

    bool Supports(TextureFormat format) const;
    bool Supports(RenderTextureFormat format) const;
    bool Supports(TextureDimension dimension) const;
    /// Whether a picture can be drawn into, or copied to, a texture of any size.
    bool CanRenderToAnySize() const { return hasFramebufferObjects && hasNonPowerOfTwoRenderTextures; }

    int maxGpuProgramLevel = 0;
    int maxLights = kMaxVertexLights;

    int textureUnitCount = 2;
    int maxTextureSize = 1024;
    int maxAnisotropy = 1;
    bool hasAnisotropicFiltering = false;
    bool hasNonPowerOfTwoMipMaps = false;
    bool hasMipBias = false;
    bool hasMaxMipLevel = false;
    bool hasCubeMaps = false;
    bool has3DTextures = false;
    bool hasRGBMLightmaps = false;
    std::array<bool, kTextureFormatCount> textureFormats{};

    bool hasConstantBlendFactors = false;
    bool hasBlendSquare = true;  ///< Source colour as a source factor, destination colour as a destination factor.
    bool hasSeparateAlphaBlend = false;

    bool hasFramebufferObjects = true;
    bool hasNonPowerOfTwoRenderTextures = true;
    bool hasRenderTextureMipMaps = false;
    bool hasDepthTextures = false;
    int maxRenderTextureSize = 1024;
    std::array<bool, kRenderTextureFormatCount> renderTextureFormats{};

    bool hasVertexArrayObjects = false;
    bool has32BitIndices = false;
};

/// Filled when the device is created.
inline GraphicsCaps gGraphicsCaps;

}  // namespace vexil
