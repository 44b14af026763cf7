/*
 * Draws quads through fixed-function passes and compares the centre pixel with a colour worked out
 * in floating point from the same inputs. Most tests are tables of pass commands run one after
 * another on the same device, so a case also checks the change from the state that the case before
 * it left. Lights, matrices and globals set on the way stay in force for the draws that follow.
 * The last two tests look at the state cache itself, first by the calls it sends and then by
 * comparing whole pictures drawn with and without its help.
 */
#include "base/math/XorshiftRandom.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "tests/engine/graphics/GLRecorder.h"
#include "tests/support/GraphicsFixture.h"

// Shader passes on the real pipeline, against the equations of OpenGL ES 1.1.

namespace vexil {
namespace {

// The four components differ, so a mixed-up channel or blend factor changes the expected result.
constexpr ColorRGBAf kBackground = {0.2f, 0.4f, 0.6f, 0.8f};
constexpr const char* kMainTex = "_MainTex (\"\", 2D) = \"white\" {}";

ColorRGBAf Grey(float level, float alpha = 1) {
    return {level, level, level, alpha};
}

ColorRGBAf WithAlpha(ColorRGBAf color, float alpha) {
    color.a = alpha;
    return color;
}

class Pipeline : public GraphicsFixture {
protected:
    /// The centre pixel after a quad has been drawn over the background, which lies at depth 0.
    ColorRGBA32 Draw(Material& material, float z = 0) {
        // Depth 0.5 is where a quad at z = 0 lies. A negative z brings the quad in front of the
        // background: z = -0.5 gives a depth of 0.25.
        device.Clear(kClearAll, kBackground, 0.5f);
        DrawQuad(*material.SetPass(0), {-1, -1, 2, 2}, z);
        return CentrePixel();
    }
    ColorRGBA32 Draw(const std::string& pass, float z = 0) { return Draw(CreateMaterial(pass), z); }

    const FastPropertyName mainTex{"_MainTex"};
};

TEST_F(Pipeline, BlendsMasksTestsAndCulls) {
    constexpr ColorRGBAf kSource = {1, 0.5f, 0, 0.25f};
    // The same blend appears before and after Blend Off, which checks that blending comes back on.
    // DstColor SrcColor adds source times background twice, hence the factor 2. With an alpha of
    // 0, a threshold of 0.01 still lets the quad through, while 0.011 rejects it.
    const std::pair<const char*, ColorRGBAf> cases[] = {
        {"Blend SrcAlpha OneMinusSrcAlpha", Lerp(kBackground, kSource, 0.25f)},
        {"Blend Off", kSource},
        {"Blend SrcAlpha OneMinusSrcAlpha", Lerp(kBackground, kSource, 0.25f)},
        {"Blend One One", kSource + kBackground},
        {"Blend DstColor SrcColor", kSource * kBackground * 2},
        {"Blend OneMinusDstAlpha DstAlpha", Lerp(kSource, kBackground, 0.8f)},
        {"ColorMask GA", {0.2f, 0.5f, 0.6f, 0.25f}},
        {"AlphaTest Greater 0.3", kBackground},
        {"AlphaTest Less 0.3", kSource},
        {"Color (1, 1, 1, 0) AlphaTest Greater 0.01", {1, 1, 1, 0}},
        {"Color (1, 1, 1, 0) AlphaTest Greater 0.011", kBackground},
        {"ZTest Greater", kBackground},
        {"ZTest Off", kSource},
        {"Cull Front", kBackground},
        {"Cull Off", kSource},
    };
    for (const auto& [pass, expected] : cases) {
        EXPECT_THAT(Draw(std::string("Color (1, 0.5, 0, 0.25) ") + pass, -0.5f), IsColor(expected)) << pass;
    }

    // The pass is applied without a draw, so that its empty mask is still set when the clear
    // comes. OpenGL clears through the colour mask, and unless the mask is opened first the old
    // picture would remain.
    CreateMaterial("ColorMask 0").SetPass(0);
    device.Clear(kClearColor, kBackground);
    EXPECT_THAT(CentrePixel(), IsColor(kBackground)) << "no mask keeps the last picture";

    // Quad and background share a depth here, and Less rejects equal depths, so the quad shows
    // through its negative offset alone. The next line pushes it behind the background, where the
    // default test drops it.
    EXPECT_THAT(Draw("Color (1, 1, 1) ZTest Less Offset 0, -4"), IsColor(kWhite));
    EXPECT_THAT(Draw("Color (1, 1, 1) Offset 0, 4"), IsColor(kBackground));
    device.SetWorldTransformFlags(NormalizationMode::kNone, true);
    EXPECT_THAT(Draw("Color (1, 1, 1)", -0.5f), IsColor(kBackground)) << "mirroring swaps front and back";
}

TEST_F(Pipeline, AStateThatOpenGLESLacksIsReportedOncePerSwitchAndDrawnPlainly) {
    Material& material = CreateMaterial("Color (1, 1, 1) Blend SrcColor One ColorMaterial Emission");
    EXPECT_THAT(Draw(material, -0.5f), IsColor(kWhite));
    // The pass is already in force, so applying it again is no switch and must not add to the two
    // counts below.
    material.SetPass(0);
    EXPECT_EQ(engine.log.Count("Blend mode not supported by OpenGLES! Check source factor"), 1);
    EXPECT_EQ(engine.log.Count("Unsupported color material mode"), 1);
}

TEST_F(Pipeline, FogsByEyeDistance) {
    constexpr float kDistance = 0.8f;
    // At a distance of 0.8 the linear fog leaves (1 - 0.8) / (1 - 0.2) = 0.25 of the red, and Exp
    // with density 2 leaves e^-1.6, about 0.2. The rest is the blue of the fog.
    const std::pair<const char*, float> cases[] = {{"Mode Linear Range 0.2, 1", 0.25f},
                                                   {"Mode Exp Density 2", std::exp(-2 * kDistance)},
                                                   {"Mode Exp2 Density 0.5", std::exp(-Sqr(0.5f * kDistance))},
                                                   {"Mode Off", 1},
                                                   {"Mode Global", std::exp(-kDistance)}};
    // The Global case takes its mode and density from these two settings, which therefore come
    // before the loop. With density 1 it leaves e^-0.8, about 0.45.
    ShaderLang::GetShaderGlobals().fogMode = FogMode::kExp;
    ShaderLang::GetBuiltinParams().SetVector("vexil_FogDensity", {1, 1, 1, 1});
    for (const auto& [fog, visibility] : cases) {
        EXPECT_THAT(Draw(std::string("Color (1, 0, 0) Fog { Color (0, 0, 1) ") + fog + "}", -kDistance),
                    IsColor(ColorRGBAf{visibility, 0, 1 - visibility, 1}))
            << fog;
    }
}

TEST_F(Pipeline, LightsVertices) {
    Material& material = CreateMaterial(
        "Lighting On Material { Diffuse (0.8, 0.8, 0.8, 0.5) Ambient (1, 1, 1) Emission (0.1, 0.1, 0.1) }");
    device.SetAmbient(Grey(0.1f));

    // Every corner of the quad is as far from a light above its centre, and at the same angle.
    const float squaredDistance = 2 + 3 * 3;
    // The corners lie 2 squared units from the centre and the light 3 above it, which gives 3 /
    // sqrt(11), about 0.905. As the corners are lit alike, interpolation leaves the centre pixel
    // at the corner value.
    const float cosine = 3 / std::sqrt(squaredDistance);
    // A directional light holds the way its rays travel, so z = -0.8 shines on the quad with
    // strength 0.8. The corners are about 25.2 degrees off the axis of the spot light: inside the
    // half angle of 30 that 60 gives, and outside the 24 that 48 gives, where the strength is 0.
    const std::pair<GfxLight, float> cases[] = {
        {{{0.6f, 0, -0.8f, 0}, {}, Grey(1), 0, {}}, 0.8f},
        {{{0, 0, 3, 1}, {}, Grey(1), 0.1f, {}}, cosine / (1 + 0.1f * squaredDistance)},
        {{{0, 0, 3, 1}, {0, 0, -1, 0}, Grey(1), 0, 60}, cosine * std::pow(cosine, 12.0f)},
        {{{0, 0, 3, 1}, {0, 0, -1, 0}, Grey(1), 0, 48}, 0},
    };
    for (const auto& [light, strength] : cases) {
        device.SetLight(3, light);
        // Without any light the quad has 0.2: an emission of 0.1 plus the ambient light of 0.1
        // times the material's 1. The alpha comes from the diffuse colour.
        EXPECT_THAT(Draw(material), IsColor(Grey(0.2f + 0.8f * strength, 0.5f)));
    }
    // The last case left light 3 giving nothing, so a light that can be seen is set first.
    // DisableLights(2) then has to reach light 3 as well, not just the one at index 2.
    device.SetLight(3, cases[0].first);
    device.DisableLights(2);
    EXPECT_THAT(Draw(material), IsColor(Grey(0.2f, 0.5f)));
}

TEST_F(Pipeline, CombinesTextureStages) {
    Texture2D& texture = CreateTexture(1, 1, {{204, 153, 51, 102}});
    constexpr ColorRGBAf kTexture = {0.8f, 0.6f, 0.2f, 0.4f};
    constexpr ColorRGBAf kPrimary = {0.7f, 0.3f, 0.1f, 0.9f};
    constexpr ColorRGBAf kConstant = {0.1f, 0.2f, 0.3f, 0.25f};
    // A dot product combiner shifts both inputs by -0.5 and multiplies the sum by 4. Texture and
    // primary give 4 * (0.06 - 0.02 + 0.12) = 0.64.
    constexpr float kDot = 4 * (0.3f * 0.2f + 0.1f * -0.2f + -0.3f * -0.4f);
    // What follows a comma sets the alpha alone, and without a comma the expression serves both
    // colour and alpha. Dot3rgba overrides the alpha given after the comma, while dot3 leaves it
    // in place. The weight of a lerp is the alpha of the source in brackets, such as 0.4 for the
    // texture. One case closes its stage early and opens a second one.
    const std::pair<const char*, ColorRGBAf> cases[] = {
        {"texture * primary", kTexture * kPrimary},
        {"texture * constant Double, primary", WithAlpha(kTexture * kConstant * 2, 0.9f)},
        {"texture * constant Quad", kTexture * kConstant * 4},
        {"texture + constant", kTexture + kConstant},
        {"texture +- primary", kTexture + kPrimary + Grey(-0.5f, -0.5f)},
        {"texture - constant", kTexture + kConstant * -1},
        {"one - texture alpha, one - primary", Grey(0.6f, 0.1f)},
        {"texture, constant Double", WithAlpha(kTexture, 0.5f)},
        {"texture dot3rgba primary, constant Quad", Grey(kDot, kDot)},
        {"texture dot3 primary, constant", Grey(kDot, 0.25f)},
        {"texture lerp(texture) primary", Lerp(kPrimary, kTexture, 0.4f)},
        {"texture lerp(constant alpha) primary, texture", WithAlpha(Lerp(kPrimary, kTexture, 0.25f), 0.4f)},
        {"texture } SetTexture [_MainTex] { combine previous * primary", kTexture * kPrimary},
        {"constant", kConstant},
    };
    for (const auto& [combine, expected] : cases) {
        Material& material = CreateMaterial(
            std::string(
                "Color (0.7, 0.3, 0.1, 0.9) SetTexture [_MainTex] { ConstantColor (0.1, 0.2, 0.3, 0.25) combine ") +
                combine + "}",
            kMainTex);
        material.SetTexture(mainTex, &texture);
        EXPECT_THAT(Draw(material), IsColor(expected, 3)) << combine;
    }
}

TEST_F(Pipeline, GeneratesAndPlacesTextureCoordinates) {
    // Red and green give the texel's column and row.
    std::vector<ColorRGBA32> texels;
    for (uint8_t y = 0; y < 8; ++y) {
        for (uint8_t x = 0; x < 8; ++x) texels.push_back({x, y, 0, 255});
    }
    Texture2D& texture = CreateTexture(8, 8, texels);
    const auto makeMaterial = [&](const std::string& options) -> Material& {
        Material& material = CreateMaterial("SetTexture [_MainTex] {}", "_MainTex (\"\", 2D) = \"\" {" + options + "}");
        material.SetTexture(mainTex, &texture);
        return material;
    };
    // The coordinates fall between texel borders, so the colour read back is a column and row:
    // 0.55 * 8 = 4.4 gives column 4.
    const auto texelAt = [&](Material& material, int x, int y) {
        Draw(material, -0.5f);
        return std::pair<int, int>(Pixel(x, y).r, Pixel(x, y).g);
    };

    // (0.95, 0.55) turns about the centre to (0.55, 0.05).
    Material& turned = makeMaterial("");
    turned.GetProperties().GetOrCreateTexEnv(mainTex).SetPlacement({.centre = {0.5f, 0.5f}, .rotation = 90});
    EXPECT_EQ(texelAt(turned, 60, 35), std::pair(4, 0));

    // Pixel (49, 41) shows the eye-space point (0.55, 0.3).
    device.SetWorldMatrix(Matrix4x4f().SetTranslate({0.25f, 0, 0}));
    // Object space lies before the translation of 0.25, so x is 0.55 - 0.25 = 0.3 and gives column
    // 2. In eye space x stays 0.55 and gives column 4. The row is 2 for both, from y = 0.3.
    EXPECT_EQ(texelAt(makeMaterial("TexGen ObjectLinear"), 49, 41), std::pair(2, 2));
    EXPECT_EQ(texelAt(makeMaterial("TexGen EyeLinear"), 49, 41), std::pair(4, 2));

    // This shear takes the normal to (0.6, -0.3, 1), which is (0.8, 0.35) on the sphere map.
    Matrix4x4f shear;
    shear.Get(0, 2) = 0.6f;
    shear.Get(1, 2) = -0.3f;
    device.SetWorldMatrix(shear);
    // Half of the normal plus 0.5 gives the coordinates: 0.6 becomes 0.8 and column 6, and -0.3
    // becomes 0.35 and row 2.
    EXPECT_EQ(texelAt(makeMaterial("TexGen SphereMap"), 32, 32), std::pair(6, 2));
}

TEST_F(Pipeline, APictureKeepsItsPlaceWhileAnotherTextureMoves) {
    const FastPropertyName clouds("_Clouds");
    Material& material = CreateMaterial("SetTexture [_MainTex] {} SetTexture [_Clouds] { combine previous }",
                                        std::string(kMainTex) + " _Clouds (\"\", 2D) = \"white\" {}");
    const auto place = [&](FastPropertyName name, float offset) {
        material.SetTexturePlacementComponent(name, ShaderLang::TexturePlacement::kOffsetX, offset);
    };
    // Without its placement, the middle of the quad would show the blue texel.
    material.SetTexture(mainTex, &CreateTexture(2, 1, {kRed, kBlue}));
    place(mainTex, -0.25f);
    // On the second turn the placement of the clouds is the one thing that changes. Their stage
    // passes the previous colour on, so the pixel moves only if that placement reaches the wrong
    // texture.
    for (const float drift : {0.1f, 0.2f}) {
        place(clouds, drift);
        EXPECT_THAT(Draw(material), IsColor(kRed, 0)) << drift;
    }
}

TEST_F(Pipeline, ATexturePropertyFallsBackToItsDefaultThenTheGlobalThenGrey) {
    ShaderLang::GetShaderGlobals().properties.SetTexture(mainTex, &CreateTexture(1, 1, {kBlue}));
    // The global texture is set throughout, yet a named default such as red comes before it. _Time
    // is a known name that holds no texture and ends in grey like an unknown one.
    const std::tuple<const char*, const char*, ColorRGBA32> cases[] = {
        {"_MainTex", "_MainTex (\"\", 2D) = \"red\"", {255, 0, 0, 0}},
        {"_MainTex", "_MainTex (\"\", 2D) = \"\"", kBlue},
        {"_Unknown", "", {128, 128, 128, 128}},
        {"_Time", "", {128, 128, 128, 128}},
        {"bump", "", {127, 127, 255, 127}}};
    for (const auto& [name, properties, expected] : cases) {
        EXPECT_THAT(Draw(CreateMaterial(std::string("SetTexture [") + name + "] {}", properties)), IsColor(expected, 0))
            << name;
    }
}

TEST_F(Pipeline, ApplyingAPassAgainSendsNothing) {
    Material& material = CreateMaterial(
        "Blend One One AlphaTest Less 0.5 Offset 1, 1 Lighting On Material { Diffuse (1, 0, 0) } Fog { Mode Exp Color "
        "[_Fog] }"
        "SetTexture [_MainTex] { ConstantColor (1, 1, 0) combine texture * constant } SetTexture [gray] {}",
        kMainTex);
    DrawQuad(*material.SetPass(0));

    // The first draw has already brought the device to this state, so the recorder, created after
    // it, should see nothing new.
    const GLRecorder recorder;
    DrawQuad(*material.SetPass(0));
    EXPECT_THAT(recorder.GetCalls(), testing::IsEmpty());
    // The fog colour is the one input that differs now, so a single call has to be enough.
    material.SetColor(FastPropertyName("_Fog"), kBackground);
    material.SetPass(0);
    EXPECT_THAT(recorder.GetCalls(), testing::ElementsAre("glFogfv"));
}

TEST_F(Pipeline, TheStateCacheNeverChangesThePicture) {
    const std::vector<std::vector<std::string>> choices = {
        {"", "Blend One One", "Blend SrcAlpha OneMinusSrcAlpha", "Blend DstColor Zero"},
        {"", "ZWrite Off", "ZTest Always", "ZTest GEqual", "Offset 1, 50"},
        {"", "", "ColorMask RB", "AlphaTest Greater 0.5", "Cull Front", "Cull Off"},
        {"Color (1, 0.5, 0, 0.7)", "Lighting On Material { Diffuse (0, 1, 1, 0.6) Ambient (1, 0, 0) }",
         "Lighting On ColorMaterial AmbientAndDiffuse"},
        {"", "Fog { Mode Exp Density 1 Color (0, 1, 0) }", "Fog { Mode Linear Range 0, 2 }"},
        {"", "SetTexture [grayscaleRamp] { combine texture * primary }",
         "SetTexture [bump] { combine texture dot3rgba primary }",
         "SetTexture [_Eye] { combine texture + primary, primary } SetTexture [gray] { combine previous * texture "
         "Double }"}};
    // Fixed seeds make the materials and the draws the same on each run, so a failure can be
    // repeated.
    XorshiftRandom random(7);
    std::vector<Material*> materials;
    for (int i = 0; i < 40; ++i) {
        // One option is taken from each of the six groups. The empty string stands twice in the
        // third group, which makes a plain state more frequent there.
        std::string pass;
        for (const auto& options : choices) pass += options[random.Next() % options.size()] + " ";
        materials.push_back(&CreateMaterial(pass, "_Eye (\"\", 2D) = \"\" { TexGen EyeLinear }"));
        materials.back()->SetTexture(FastPropertyName("_Eye"), &CreateTexture(2, 1, {kRed, kBlue}));
    }

    const auto drawAll = [&](bool invalidate) {
        // The generator starts afresh in both calls, so they draw the same materials at the same
        // places and differ only in the invalidation.
        XorshiftRandom sequence(9);
        const auto between = [&](float low, float high) {
            return Lerp(low, high, static_cast<float>(sequence.Next() % 100) / 100);
        };
        device.Clear(kClearAll, kBackground);
        for (int draw = 0; draw < 400; ++draw) {
            if (invalidate) device.InvalidateState();
            // Without a fresh depth buffer from time to time, the nearest quads would hide more
            // and more of the later ones.
            if (draw % 25 == 0) device.Clear(kClearDepth, {});
            device.SetAmbient(Grey(0.3f));
            // The light alternates between two levels, so the lighting changes even when the same
            // material comes up twice running.
            device.SetLight(0, {{0, 0, -1, 0}, {}, Grey(draw % 2 ? 0.2f : 0.7f), 0, {}});
            const ChannelAssigns& bindings = *materials[sequence.Next() % materials.size()]->SetPass(0);
            DrawQuad(bindings, {between(-1, 0.8f), between(-1, 0.8f), 0.2f, 0.2f}, between(-1, 0), {90, 200, 30, 180});
        }
        return ReadTarget();
    };
    EXPECT_TRUE(drawAll(false) == drawAll(true));
}

}  // namespace
}  // namespace vexil
