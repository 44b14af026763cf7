/*
 * Draws a quad with the built-in shaders and compares the centre pixel with a blend formula worked
 * out on the CPU. The textures are a single texel, so the result depends on the constants below
 * and not on texture coordinates. Draw makes a new material and clears the screen each time, but
 * fog, clip texture and winding stay set for later draws, so the clear cases have to be drawn
 * before the fog is turned on.
 */
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "tests/support/GraphicsFixture.h"

// The shaders of resources/shaders, against the formulas that the engine's drawing code counts on.

namespace vexil {
namespace {

constexpr ColorRGBAf kBehind = {0.1f, 0.2f, 0.3f, 1};
constexpr ColorRGBAf kTexture = {0.8f, 0.6f, 0.2f, 0.6f};
constexpr ColorRGBAf kVertex = {0.4f, 0.6f, 1, 0.4f};
constexpr ColorRGBAf kTint = {1, 0.5f, 0.7f, 0.9f};
constexpr float kClip = 0.8f;
constexpr float kLight = 0.4f;

ColorRGBAf Over(const ColorRGBAf& color, float opacity) {
    return Lerp(kBehind, color, opacity);
}

/// Alpha is left out: nothing reads it from the screen.
testing::Matcher<ColorRGBA32> LooksLike(ColorRGBAf color) {
    color.a = 1;
    return testing::ResultOf([](ColorRGBA32 pixel) { return ColorRGBA32{pixel.r, pixel.g, pixel.b, 255}; },
                             IsColor(color, 3));
}

class BuiltinShaders : public GraphicsFixture {
protected:
    BuiltinShaders() {
        ShaderLang::GetBuiltinParams().AssignTexture("_HaloFalloff", &m_Texture);
        ShaderLang::GetBuiltinParams().AssignTexture("_FlareTexture", &m_Texture);
        SetClipAlpha(kClip);
        device.SetAmbient({0.1f, 0.1f, 0.1f, 1});
        // Facing the quad, the light adds to the ambient 0.1, so that the sum is kLight: 0.3 + 0.1
        // = 0.4.
        device.SetLight(0, {{0, 0, -1, 0}, {}, ColorRGBAf::kWhite * (kLight - 0.1f), 0, {}});
    }

    void SetClipAlpha(float alpha) {
        Texture2D& clip = CreateTexture(1, 1, {ColorRGBAf{0, 0, 0, alpha}.ToColorRGBA32()});
        ShaderLang::GetShaderGlobals().properties.SetTexture(FastPropertyName("_GUIClipTexture"), &clip);
    }

    /// The centre pixel after a quad has been drawn over a background that is farthest at depth 1 and nearest at 0.
    ColorRGBA32 Draw(const char* fileName, float depthBehind = 1, int pass = 0, const char* slot = "_MainTex") {
        Material& material = Material::CreateMaterial(LoadBuiltinShader(fileName));
        material.SetTexture(FastPropertyName(slot), &m_Texture);
        material.SetColor(FastPropertyName("_Color"), kTint);
        // The quad is nearer than depth 1 and farther than depth 0, so a depthBehind of 0 hides it
        // from any shader that tests depth.
        device.Clear(kClearAll, kBehind, depthBehind);
        DrawQuad(*material.SetPass(pass), {-1, -1, 2, 2}, -0.5f, kVertex.ToColorRGBA32());
        return CentrePixel();
    }

    /// Thick enough to hide everything.
    void FillWithGreenFog() {
        ShaderLang::GetShaderGlobals().fogMode = FogMode::kExp;
        ShaderLang::GetBuiltinParams().SetVector("vexil_FogDensity", {100, 0, 0, 0});
        ShaderLang::GetBuiltinParams().SetVector("vexil_FogColor", {0, 1, 0, 1});
    }

private:
    Texture2D& m_Texture = CreateTexture(1, 1, {kTexture.ToColorRGBA32()});
};

TEST_F(BuiltinShaders, ThoseOfTheSceneAreHiddenByWhatIsNearerAndFadeInFog) {
    constexpr ColorRGBAf kFog = {0, 1, 0, 1};
    // Lit surfaces are doubled: red is 0.8 * 1 * 0.8 = 0.64. At the opacity 0.6 * 0.9 = 0.54,
    // Alpha-Diffuse gives 0.1 + 0.54 * 0.54 = 0.39.
    const ColorRGBAf lit = kTexture * kTint * (2 * kLight);
    const ColorRGBAf particle = kTexture * kVertex * kTint;
    // Additive shaders must fade to nothing in fog, hence kBehind: fog colour added to the screen
    // would brighten it. Blended ones keep their opacity and change only their colour.
    const std::tuple<const char*, ColorRGBAf, ColorRGBAf> cases[] = {
        {"Normal-Diffuse.shader", lit, kFog},
        {"Alpha-Diffuse.shader", Over(lit, kTexture.a * kTint.a), Over(kFog, kTexture.a * kTint.a)},
        {"Particle Alpha Blend.shader", Over(particle, particle.a), Over(kFog, particle.a)},
        {"Particle Add.shader", kBehind + particle * particle.a, kBehind},
        {"Internal-Halo.shader", kBehind + kVertex * kTexture.a, kBehind},
    };
    for (const auto& [shader, clear, foggy] : cases) {
        EXPECT_THAT(Draw(shader), LooksLike(clear)) << shader;
        EXPECT_THAT(Draw(shader, 0), LooksLike(kBehind)) << shader;
    }
    FillWithGreenFog();
    for (const auto& [shader, clear, foggy] : cases) EXPECT_THAT(Draw(shader), LooksLike(foggy)) << shader;
}

// A hero in 2D who has turned to the left is seen from behind, and his picture has see-through corners.
TEST_F(BuiltinShaders, ParticlesAndGlowsHaveTwoSidesAndHideNothing) {
    Material& later = CreateMaterial("Cull Off Color (1, 0, 0)");
    for (const char* shader : {"Particle Alpha Blend.shader", "Particle Add.shader", "Internal-Halo.shader"}) {
        device.SetWorldTransformFlags(NormalizationMode::kNone, false);
        const ColorRGBA32 front = Draw(shader);
        device.SetWorldTransformFlags(NormalizationMode::kNone, true);
        EXPECT_THAT(Draw(shader), IsColor(front)) << shader;
        // The red quad lies farther away. Had the glow written its depth, the red would fail the
        // depth test and the pixel would keep the glow's colour.
        DrawQuad(*later.SetPass(0));
        EXPECT_THAT(CentrePixel(), IsColor(kRed)) << shader << ": what is farther away and drawn later";
    }
}

TEST_F(BuiltinShaders, ThoseOfTheScreenIgnoreDepthFogAndWinding) {
    const ColorRGBAf tinted = kTexture * kVertex;
    // Some opacities: GUITexture has 0.6 * 0.4 * 2 = 0.48, GUITextureClip 0.24 * 0.8 = 0.192,
    // clipped text 0.9 * 0.6 * 0.8 = 0.432. Text takes its colour from _Color and only alpha from
    // the texture.
    const std::pair<const char*, ColorRGBAf> cases[] = {
        {"Internal-GUITexture.shader", Over(tinted * 2, tinted.a * 2)},
        {"Internal-GUITextureClip.shader", Over(tinted, tinted.a * kClip)},
        {"Internal-GUITextureClipText.shader", Over(kTint, kTint.a * kTexture.a * kClip)},
        {"Internal-GUITextureBlit.shader", tinted},
        {"Font.shader", Over(kTint, kTint.a * kTexture.a)},
        {"Internal-Flare.shader", kBehind + tinted},
        {"Internal-BlitCopy.shader", kTexture},
    };
    FillWithGreenFog();
    device.SetWorldTransformFlags(NormalizationMode::kNone, true);
    for (const auto& [shader, expected] : cases) EXPECT_THAT(Draw(shader, 0), LooksLike(expected)) << shader;

    // A clip alpha of 0.8 left the blit at full strength above, so it isn't blended by that alpha;
    // at zero the pixel is dropped.
    SetClipAlpha(0);
    EXPECT_THAT(Draw("Internal-GUITextureBlit.shader"), LooksLike(kBehind));
}

TEST_F(BuiltinShaders, EachPassOfTheSkyShowsItsOwnFaceThroughAnyFog) {
    FillWithGreenFog();
    int pass = 0;
    for (const char* face : {"_FrontTex", "_BackTex", "_RightTex", "_LeftTex", "_UpTex", "_DownTex"}) {
        // Only this face's slot is filled in the new material, so a pass that samples another
        // face's slot can't show kTexture.
        EXPECT_THAT(Draw("skybox.shader", 1, pass++, face), LooksLike(kTexture)) << face;
    }
}

}  // namespace
}  // namespace vexil
