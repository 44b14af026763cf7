/*
 * Builds the alpha mask that cuts the GUI, and the matrix that maps a clip rectangle onto its
 * opaque inside. `SetGUIClipRect` updates the matrix at each change. The texture waits until a
 * material is asked for, since the getters go through `InitializeGUIClipTexture` first.
 */
#include "engine/gui/GUIClipMask.h"

#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/Texture2D.h"

namespace vexil {
namespace {

constexpr int kMaskSize = 16;
/// The width of the transparent rim, in texture coordinates.
constexpr float kRim = 1.0f / kMaskSize;

Rectf gClipRect;
PPtr<Texture2D> gMask;

Texture2D& CreateMask() {
    Texture2D& mask = CreateObject<Texture2D>();
    mask.SetHideFlags(kHideFlagsEngineOwned);
    mask.InitTexture(kMaskSize, kMaskSize, TextureFormat::kAlpha8);
    // Clamping makes points far outside the rectangle read the rim, and point filtering keeps the
    // cut hard.
    mask.GetSettings() = {.m_FilterMode = FilterMode::kPoint, .m_Aniso = 0, .m_WrapMode = TextureWrapMode::kClamp};
    // Rows and columns 1 to 14 become opaque.
    for (int y = 1; y < kMaskSize - 1; ++y) std::fill_n(mask.GetImageView().GetPixel(1, y), kMaskSize - 2, UINT8_MAX);
    mask.AwakeAfterLoad(AwakeMode::kCreated);
    return mask;
}

Material* GetMaskedMaterial(const char* shaderFile) {
    InitializeGUIClipTexture();
    return GetBuiltinShaderMaterial(shaderFile);
}

}  // namespace

void SetGUIClipRect(const Rectf& rect) {
    gClipRect = rect;

    // As it starts, the matrix sends every point to the rim.
    Matrix4x4f toMask = Matrix4x4f().SetScale(Vector3f::kZero);
    // Also keeps the division below from meeting a zero.
    if (rect.width > 0 && rect.height > 0) {
        // For x = 0 and a width of 140 the scale is 0.875 / 140 = 0.00625, so 0 lands on 0.0625
        // and 140 on 0.9375, the two inner edges of the rim.
        const Vector3f scale{(1 - 2 * kRim) / rect.width, (1 - 2 * kRim) / rect.height, 0};
        toMask.SetScale(scale).SetPosition({kRim - rect.x * scale.x, kRim - rect.y * scale.y, 1});
    }
    ShaderLang::GetBuiltinParams().SetMatrix("_GUIClipTextureMatrix", toMask);
}

const Rectf& GetGUIClipRect() {
    return gClipRect;
}

void InitializeGUIClipTexture() {
    // A mask that is no longer loaded is made anew and given to the shaders again.
    if (gMask.GetIfLoaded()) return;
    gMask = &CreateMask();

    const FastPropertyName name("_GUIClipTexture");
    ShaderLang::PropertySheet& globals = ShaderLang::GetShaderGlobals().properties;
    // The matrix name has to match the one that `SetGUIClipRect` sets.
    globals.DeclareTexture(name,
                           {.matrix = FastPropertyName("_GUIClipTextureMatrix"), .texGen = TexGenMode::kEyeLinear});
    globals.SetTexture(name, gMask.GetIfLoaded());
}

Material* GetGUIClipMaterial() {
    return GetMaskedMaterial("Internal-GUITextureClip.shader");
}

Material* GetGUIBlitMaterial() {
    return GetMaskedMaterial("Internal-GUITextureBlit.shader");
}

Material* GetGUIClipTextMaterial() {
    return GetMaskedMaterial("Internal-GUITextureClipText.shader");
}

}  // namespace vexil
