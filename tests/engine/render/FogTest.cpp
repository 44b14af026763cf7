/*
 * Checks that fog depends on the distance of each pixel, whichever way a surface is drawn.
 * ExpectFogByDistance renders the scene once in clear air and then in three kinds of fog, and
 * works out each expected colour from the clear picture and the distance of the pixel's row. The
 * test makes the same floor from one mesh, two meshes, a request and a line. Only one of these may
 * be active at a time, so each is switched off before the next.
 */
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/renderers/IntermediateRenderer.h"
#include "engine/render/renderers/LineRenderer.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

// GetDistance relies on this height, so the camera has to stay at the origin with the floor this
// far below it.
constexpr float kEyeHeight = 1.6f;
constexpr float kHorizon = 28;  ///< How far away a wall ends the floor.
// The floor reaches half of this, 30, ahead of the viewer, so it meets the wall at 28 without a
// gap.
constexpr float kWidth = 60;

/// The viewer stands in the middle of a wide floor, which is made in several ways.
class Fog : public RenderFixture {
protected:
    Fog() {
        AddLight(engine, {.type = LightType::kDirectional})
            .FindComponent<Transform>()
            ->SetLocalEulerAngles({50, 20, 0});
        // The members have their initialisers, so the material already exists when this body runs.
        AddQuad(material, {0, 0, kHorizon}, {kWidth, kWidth, 1});
    }

    std::vector<ColorRGBA32> Render(const GfxFogParams& fog) {
        GetRenderSettings().SetSettings({.fog = fog.mode != FogMode::kOff,
                                         .fogColor = fog.color,
                                         .fogMode = fog.mode,
                                         .fogDensity = fog.density,
                                         .linearFogStart = fog.start,
                                         .linearFogEnd = fog.end});
        if (isRequested) {
            // The request has to be in the scene before the frame runs, and is made anew for each
            // picture.
            GetScene().AddIntermediateRenderer(
                std::make_unique<IntermediateRenderer>(DrawRequest{&quad, &material, floorMatrix}));
        }
        engine.RunFrames();
        return ReadTarget();
    }

    /// From the eye, along the line of sight, to what a row of pixels shows.
    float GetDistance(int row) const {
        // Row 0 is the lowest. The centre of its pixels looks down by 63/64 * tan(30°) = 0.57,
        // which meets the floor at 1.6 / 0.57 = 2.8. This is depth along the view axis, so it is
        // the same for a whole row.
        const float slope = (1 - (2 * static_cast<float>(row) + 1) / 64) * std::tan(Deg2Rad(30.0f));
        // Near the middle the floor would be met far behind the wall, at 177 in row 31, so the
        // wall limits the distance. Rows above the middle see only the wall.
        return slope > 0 ? std::min(kEyeHeight / slope, kHorizon) : kHorizon;
    }

    /// Compares each pixel with the same one in clear air.
    void ExpectFogByDistance(const char* what) {
        constexpr ColorRGBAf kHaze = {0.2f, 0.3f, 1, 1};
        const std::vector<ColorRGBA32> clear = Render({.mode = FogMode::kOff});
        // The background is black, so this catches a floor that was not drawn at all, which the
        // comparison could otherwise miss.
        ASSERT_NE(clear[32], kBlack) << what;
        for (const GfxFogParams& fog : {GfxFogParams{FogMode::kLinear, kHaze, 2, 40},
                                        {.mode = FogMode::kExp, .color = kHaze, .density = 0.1f},
                                        {.mode = FogMode::kExp2, .color = kHaze, .density = 0.06f}}) {
            const std::vector<ColorRGBA32> foggy = Render(fog);
            // A step of 5 shares no factor with 64, so the samples move through the columns from
            // row to row.
            for (int i = 0; i < 64 * 64; i += 5) {
                const float distance = GetDistance(i / 64);
                // Visibility is the share of the surface's own colour that is left. At the wall,
                // linear fog leaves (40 - 28) / 38 = 0.32, and both exponential kinds leave about
                // 0.06.
                float visibility = std::clamp((fog.end - distance) / (fog.end - fog.start), 0.0f, 1.0f);
                if (fog.mode == FogMode::kExp) visibility = std::exp(-fog.density * distance);
                if (fog.mode == FogMode::kExp2) visibility = std::exp(-Sqr(fog.density * distance));
                ColorRGBA32 expected = Lerp(kHaze, ColorRGBAf::FromColorRGBA32(clear[i]), visibility).ToColorRGBA32();
                // Fog must change the colour only and leave alpha alone.
                expected.a = clear[i].a;
                ASSERT_THAT(foggy[i], IsColor(expected))
                    << what << ", mode " << static_cast<int>(fog.mode) << ", pixel " << i % 64 << ", " << i / 64;
            }
        }
    }

    Camera& camera = AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack});
    Material& material = CreateMaterial(
        "Lighting On Material { Diffuse (1, 1, 1) Ambient (1, 1, 1) } Cull Off "
        "SetTexture [grayscaleRamp] { combine texture * primary }");
    // Has to stand before floorMatrix, which uses it, as members are initialised in the order of
    // their declaration.
    const Quaternionf facingUp = EulerToQuaternion({Deg2Rad(90.0f), 0, 0});
    const Matrix4x4f floorMatrix = Matrix4x4f().SetTRS({0, -kEyeHeight, 0}, facingUp, {kWidth, kWidth, 1});
    bool isRequested = false;
};

TEST_F(Fog, ThickensWithDistanceOnWhatReachesBehindTheViewer) {
    // The floor goes 30 behind the viewer as well as ahead, so fog worked out only at its corners
    // could not match.
    const auto addFloor = [&](float x, float width) -> Renderer& {
        Renderer& floor = AddQuad(material, {x, -kEyeHeight, 0}, {width, kWidth, 1});
        floor.FindComponent<Transform>()->SetLocalRotation(facingUp);
        return floor;
    };
    Renderer& whole = addFloor(0, kWidth);
    ExpectFogByDistance("one mesh");

    Shader& plain = CreateShader("Shader \"Plain\" { SubShader { Pass { Color (1, 0, 0) } } }");
    camera.SetReplacementShader(&plain, "");
    ExpectFogByDistance("a replacement shader");

    // A pass that has no texture unit to spare keeps them all.
    std::string stages;
    // Each stage inverts the one before it. If fog took the place of a single stage, the final
    // colour would flip to its negative.
    for (int i = 0; i < gGraphicsCaps.textureUnitCount; ++i) stages += "SetTexture [ramp] { combine one - previous } ";
    camera.SetReplacementShader(
        &CreateShader("Shader \"Full\" { SubShader { Pass { Color (1, 0, 0) " + stages + "} } }"), "");
    // At density 0 the visibility is exp(0) = 1, so the fog itself changes nothing and the
    // pictures must be equal to the last bit.
    EXPECT_EQ(Render({.mode = FogMode::kExp, .density = 0}), Render({.mode = FogMode::kOff}));
    camera.SetReplacementShader(nullptr, "");
    whole.SetEnabled(false);

    // The halves span -30 to 0 and 0 to 30, and share a material. Together they cover exactly what
    // the single floor did.
    const std::array halves = {&addFloor(-kWidth / 4, kWidth / 2), &addFloor(kWidth / 4, kWidth / 2)};
    ExpectFogByDistance("meshes that could be merged");
    for (Renderer* half : halves) half->SetEnabled(false);

    isRequested = true;
    ExpectFogByDistance("a request");
    isRequested = false;

    LineRenderer& line = engine.Spawn<LineRenderer>();
    line.SetMaterial(&material, 0);
    // A line turns its width towards the camera. As it runs straight below the eye, it lies flat
    // and covers the same ground as the floor.
    line.SetParameters({kWidth, kWidth});
    line.SetPosition(0, {0, -kEyeHeight, -kWidth / 2});
    line.SetPosition(1, {0, -kEyeHeight, kWidth / 2});
    ExpectFogByDistance("a line");
}

}  // namespace
}  // namespace vexil
