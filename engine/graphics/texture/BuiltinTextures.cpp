/*
 * Computes small textures pixel by pixel and assigns most of them to named built-in shader slots.
 * InitializeBuiltinTextures does all the work; the getters only read what it left in gKept. The
 * white texture doubles as the mark that this has happened, so a second call does nothing while
 * that texture is loaded. ForgetBuiltinTextures drops the references without destroying anything,
 * after which initialization can run again.
 */
#include "engine/graphics/texture/BuiltinTextures.h"

#include "base/math/Color.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/object/PPtr.h"

namespace vexil {
namespace {

constexpr int kHaloSize = 64;
constexpr int kAttenuationWidth = 1024;

// The PPtr members are looked up on each use through GetIfLoaded, while the two ids are plain
// numbers that stay set until ForgetBuiltinTextures resets them.
struct KeptTextures {
    PPtr<Texture2D> white, haloFalloff, attenuation;
    TextureID black = 0;
    TextureID neutral = 0;
};

KeptTextures gKept;

/// `pixelAt(x, y)` gives a ColorRGBA32 or an alpha byte, and with that the format.
Texture2D& CreateBuiltinTexture2D(int width, int height, TextureWrapMode wrap, auto pixelAt) {
    using Pixel = decltype(pixelAt(0, 0));
    Texture2D& texture = CreateObject<Texture2D>();
    texture.SetHideFlags(kHideFlagsEngineOwned);
    texture.InitTexture(width, height, sizeof(Pixel) == 1 ? TextureFormat::kAlpha8 : TextureFormat::kRGBA32);
    texture.GetSettings() = {.m_Aniso = 0, .m_WrapMode = wrap};

    const ImageView image = texture.GetImageView();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const Pixel pixel = pixelAt(x, y);
            std::memcpy(image.GetPixel(x, y), &pixel, sizeof pixel);
        }
    }
    // Comes after the pixel loop so that the texture wakes with its finished picture.
    texture.AwakeAfterLoad(AwakeMode::kCreated);
    return texture;
}

Texture2D& CreatePlain(ColorRGBA32 color, int size = 4) {
    return CreateBuiltinTexture2D(size, size, TextureWrapMode::kRepeat, [color](int, int) { return color; });
}

Texture2D& Install(Texture2D& texture, std::initializer_list<BuiltinTexture> slots) {
    for (const BuiltinTexture slot : slots) ShaderLang::GetBuiltinParams().AssignTexture(slot, &texture);
    return texture;
}

// Adding 0.5 before the cast rounds to the nearest byte: 0.5 gives 127.5 + 0.5 = 128. Values below
// 0 rely on the cast saturating, as the corners of the halo do.
uint8_t ToByte(float value) {
    return SaturatingCast<uint8_t>(value * 255 + 0.5f);
}

// The ramp is 256 pixels wide, so x fits a byte exactly and each column has its own level. Both
// rows are the same.
ColorRGBA32 RampPixel(int x, int) {
    const auto level = static_cast<uint8_t>(x);
    return {level, level, level, level};
}

// Brightness falls with the squared distance from pixel (32, 32), where it is 255. At (48, 32) the
// offset is 0.5, giving 1 - 0.25 = 0.75 and byte 191; at (0, 0) the result is -1, which must
// saturate to 0.
uint8_t HaloPixel(int x, int y) {
    constexpr float kRadius = kHaloSize / 2;
    const Vector2f fromCentre = {static_cast<float>(x) / kRadius - 1, static_cast<float>(y) / kRadius - 1};
    return ToByte(1 - SqrMagnitude(fromCentre));
}

// The column stands for squared distance, so a lookup needs no square root. Column 256 is 0.25,
// giving 1 / 7.25 and byte 35. The last column rounds to 0, and clamping keeps it dark beyond the
// range.
uint8_t AttenuationPixel(int x, int) {
    return ToByte(LightAttenuation(static_cast<float>(x) / kAttenuationWidth));
}

}  // namespace

void InitializeBuiltinTextures() {
    if (GetWhiteTexture()) return;

    Install(CreatePlain({127, 127, 255, 127}), {"bump"});
    gKept.white = &Install(CreatePlain(ColorRGBA32::kWhite), {"white"});
    gKept.black =
        Install(CreatePlain({0, 0, 0, 0}), {"black", "lightmap", "vexil_Lightmap", "vexil_LightmapInd"}).GetTextureID();
    Install(CreatePlain({255, 0, 0, 0}), {"red"});
    Install(CreatePlain({127, 127, 127, 127}), {"gray", "grey"});
    Install(CreateBuiltinTexture2D(256, 2, TextureWrapMode::kClamp, RampPixel), {"grayscaleRamp", "greyscaleRamp"});
    gKept.haloFalloff = &CreateBuiltinTexture2D(kHaloSize, kHaloSize, TextureWrapMode::kClamp, HaloPixel);
    gKept.attenuation = &CreateBuiltinTexture2D(kAttenuationWidth, 1, TextureWrapMode::kClamp, AttenuationPixel);
    // Takes no named slot; it is reached only through GetDefaultTextureID.
    gKept.neutral = CreatePlain({128, 128, 128, 128}, 16).GetTextureID();
}

void ForgetBuiltinTextures() {
    gKept = {};
}

Texture2D* GetWhiteTexture() {
    return gKept.white.GetIfLoaded();
}

Texture2D* GetHaloFalloffTexture() {
    return gKept.haloFalloff.GetIfLoaded();
}

Texture2D* GetAttenuationTexture() {
    return gKept.attenuation.GetIfLoaded();
}

TextureID GetBlackTextureID() {
    return gKept.black;
}

TextureID GetDefaultTextureID(TextureDimension dimension) {
    return dimension == TextureDimension::k2D || dimension == TextureDimension::kAny ? gKept.neutral : 0;
}

// The plain curve would still be 1/26 at the full range and end in a visible edge. The second
// factor therefore fades it out linearly from 0.64, which is 80% of the range: at 0.82 it halves
// 1/21.5 to about 0.023.
float LightAttenuation(float squaredDistance) {
    constexpr float kFadeStart = 0.8f * 0.8f;
    const float attenuation = 1 / (1 + 25 * squaredDistance);
    return attenuation * (1 - Clamp01((squaredDistance - kFadeStart) / (1 - kFadeStart)));
}

}  // namespace vexil
