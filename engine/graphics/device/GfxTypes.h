#pragma once

#include <compare>
#include <cstdint>

// The vocabulary shared by the graphics device and everything that draws through it. Enumerator values are stored in
// data files.

namespace vexil {

/// The name of a device texture; 0 means none.
using TextureID = uint32_t;

inline constexpr int kMaxTextureUnits = 8;
inline constexpr int kMaxVertexLights = 8;

/// Depth and alpha test.
enum class CompareFunction { kDisabled, kNever, kLess, kEqual, kLEqual, kGreater, kNotEqual, kGEqual, kAlways };

enum class BlendFactor {
    kZero,
    kOne,
    kDstColor,
    kSrcColor,
    kOneMinusDstColor,
    kSrcAlpha,
    kOneMinusSrcColor,
    kDstAlpha,
    kOneMinusDstAlpha,
    kSrcAlphaSaturate,
    kOneMinusSrcAlpha,
    kConstantColor,
    kOneMinusConstantColor,
    kConstantAlpha,
    kOneMinusConstantAlpha,
};

constexpr bool IsConstantBlendFactor(BlendFactor factor) {
    return factor >= BlendFactor::kConstantColor;
}

enum class CullMode { kOff, kFront, kBack };

enum class FogMode : int32_t {
    kGlobal = -1,  ///< In a shader pass: whatever the level's render settings say.
    kOff,
    kLinear,
    kExp,
    kExp2,
};

/// Which material colours follow the vertex colour.
enum class ColorMaterialMode { kOff, kEmission, kAmbientAndDiffuse };

/// How normals are brought back to unit length after the world transform.
enum class NormalizationMode { kNone, kNormalize, kRescale };

/// Where a texture unit's coordinates come from.
enum class TexGenMode { kNone, kSphereMap, kObjectLinear, kEyeLinear, kCubeReflect, kCubeNormal };

enum class TextureDimension : int32_t { kNone, k1D, k2D, k3D, kCube, kAny };

enum class FilterMode : int32_t { kPoint, kBilinear, kTrilinear };
enum class TextureWrapMode : int32_t { kRepeat, kClamp };

enum class RenderTextureFormat : int32_t {
    kARGB32,
    kDepth,
    kFormat2,  ///< Reserved by stored data; no device renders to it.
    kShadowDepth,
    kRGB565,
    kARGB4444,
    kARGB1555,
    kDefault,  ///< Stands for the format of the current render target.
};
inline constexpr int kRenderTextureFormatCount = 7;

constexpr bool IsDepthRTFormat(RenderTextureFormat format) {
    return format == RenderTextureFormat::kDepth || format == RenderTextureFormat::kShadowDepth;
}

enum class DepthBufferFormat : int32_t { kNoDepth, kDepth16, kDepth24 };

enum ColorWriteMask : uint32_t {
    kColorWriteAlpha = 1,
    kColorWriteBlue = 2,
    kColorWriteGreen = 4,
    kColorWriteRed = 8,
    kColorWriteAll = 15,
};

enum GfxClearFlags : uint32_t { kClearColor = 1, kClearDepth = 2, kClearStencil = 4, kClearAll = 7 };

/// The graphics interfaces for which a shader may carry programs.
enum class GfxRenderer {
    kOpenGL = 0,
    kD3D9 = 1,
    kD3D11 = 2,
    kPS3 = 3,
    kFixedFunctionConsole = 5,
    kXbox360 = 6,
    kOpenGLES1 = 7,
    kOpenGLES2 = 8,
};

/// Blending, colour mask and alpha test of a pass.
struct GfxBlendState {
    BlendFactor source = BlendFactor::kOne;
    BlendFactor destination = BlendFactor::kZero;
    BlendFactor sourceAlpha = BlendFactor::kOne;
    BlendFactor destinationAlpha = BlendFactor::kZero;
    uint32_t colorMask = kColorWriteAll;
    CompareFunction alphaTest = CompareFunction::kDisabled;
    bool alphaToMask = false;  ///< Part of the state's identity; this device has no use for it.

    auto operator<=>(const GfxBlendState&) const = default;
};

struct GfxDepthState {
    bool write = true;
    CompareFunction test = CompareFunction::kLess;

    auto operator<=>(const GfxDepthState&) const = default;
};

struct GfxRasterState {
    CullMode cull = CullMode::kBack;
    int depthBias = 0;  ///< In units of the smallest depth difference.
    float slopeScaledDepthBias = 0;

    auto operator<=>(const GfxRasterState&) const = default;
};

/// A rectangle of whole pixels, with its origin at the bottom left.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    /// With the axes swapped.
    PixelRect Transposed() const { return {y, x, height, width}; }
    PixelRect Scaled(int factor) const { return {x * factor, y * factor, width * factor, height * factor}; }
    bool operator==(const PixelRect&) const = default;
};

}  // namespace vexil
