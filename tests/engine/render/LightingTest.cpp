/*
 * Checks what vertex lights, fog and lightmaps put on the screen. The tests change the global
 * render or lightmap settings, place lights around a shared wall, and then either compare a
 * rendered pixel with a value worked out by hand or ask the light manager which lights it picked
 * for one renderer. Lights stay in the scene until they are disabled or deleted, so a test that
 * tries several in turn has to switch each one off again.
 */
#include "engine/graphics/texture/Cubemap.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/render/lights/RenderSettings.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

class Lighting : public RenderFixture {
protected:
    Lighting() { AddCamera(engine, Orthographic()); }

    // Runs frames first, because the question goes through the renderer's scene node and must see
    // what the test has just changed. The pointers are copied out in their order, which one test
    // relies on, as the VertexLights object ends with this function.
    std::vector<const Light*> ChosenFor(Renderer& renderer, bool isLightmapped = false) {
        engine.RunFrames();
        const VertexLights lights = GetRenderSettings().GetLightManager().FindVertexLightsForObject(
            *renderer.GetSceneNode().visibleNode, isLightmapped);
        return {lights.Get().begin(), lights.Get().end()};
    }

    // The unlit pass adds nothing, and leaves the lit one its lamps.
    Material& matte = CreateMaterial(
        "Lighting On Material { Diffuse (1, 1, 1) Ambient (1, 1, 1) } } Pass { Blend One One Fog { Mode Off }");
    Renderer& wall = AddQuad(matte, {0, 0, 10});
};

TEST_F(Lighting, ALitAndFoggedPixelFollowsTheEquations) {
    AddLight(engine, {.color = {1, 0.5f, 0, 1}, .intensity = 1.5f, .range = 20}, {0, 0, 6});
    GetRenderSettings().SetSettings(
        {.fog = true, .fogColor = {0, 0, 1, 1}, .fogDensity = 0.5f, .ambientLight = {0.4f, 0.2f, 0, 1}});
    // This has to override the 0.5 set above. At a distance of 10 that would give exp(-25) and
    // leave nothing but fog, while 0.05 gives exp(-0.25), so 0.78 of the lit colour stays.
    GetRenderSettings().SetFogDensity(0.05f);

    // The corners are 0.5 to each side and 4 behind the light: 16 + 0.25 + 0.25 = 16.5. All four
    // get the same light, so interpolation leaves it unchanged at the centre.
    const float squaredDistance = 4 * 4 + 0.5f;  // To every corner of the wall.
    // The cosine 4 / 4.06 times the falloff 1 / (1 + 25 * 16.5 / 400) and the intensity comes to
    // about 0.73.
    const float strength = 1.5f * (4 / std::sqrt(squaredDistance)) / (1 + 25 * squaredDistance / 400);
    const float clear = std::exp(-Sqr(0.05f * 10));
    const ColorRGBAf lit = {0.2f + strength, 0.1f + strength / 2, 0, 1};
    EXPECT_THAT(RenderCentre(), IsColor(Lerp(ColorRGBAf{0, 0, 1, 1}, lit, clear)));
    GetRenderSettings().SetFogColor({0, 1, 0, 1});
    EXPECT_THAT(RenderCentre(), IsColor(Lerp(ColorRGBAf{0, 1, 0, 1}, lit, clear)));
    EXPECT_NEAR(GetRenderSettings().CalcFogFactor(10), 1 - clear, 1e-6f);
}

TEST_F(Lighting, ALightOfOneObjectGoesOutForTheNext) {
    GetRenderSettings().SetSettings({.ambientLight = ColorRGBAf::kBlack});
    AddLight(engine, {.type = LightType::kDirectional, .cullingMask = {1u << 5}});
    // This quad is nearer, so it is drawn before the wall, and it stands beside the centre. Its
    // light would show on the wall if it were still on for the next draw.
    AddQuad(matte, {-1, 0, 5}).GetGameObject()->SetLayer(5);
    EXPECT_EQ(RenderCentre(), kBlack);

    AddLight(engine, {.type = LightType::kDirectional, .color = {0, 0, 1, 1}, .cullingMask = {1}});
    EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{0, 0, 1, 1})) << "each has one of its own";
}

TEST_F(Lighting, ALightStaysInItsPlaceFromOneObjectToTheNext) {
    AddLight(engine, {.range = 20}, {0, 0, 6});
    const ColorRGBA32 alone = RenderCentre();
    AddLight(engine, {.cullingMask = {1u << 5}}, {0, 0, 4});
    // Just before the wall this quad is lit from another place, so a light position left over from
    // it would change the wall's colour.
    AddQuad(matte, {-2, 1, 5}).GetGameObject()->SetLayer(5);
    EXPECT_EQ(RenderCentre(), alone);
}

TEST_F(Lighting, ALampOnTheGroundMakesNoBlackSpot) {
    Transform& ground = *wall.FindComponent<Transform>();
    ground.SetLocalEulerAngles({60, 0, 0});
    const int ambient = RenderCentre().r;
    // The light coincides with a vertex, so the vector between them has practically no length and
    // gives no usable direction.
    AddLight(engine, {}, ground.TransformPointByChain({0.5f, 0.5f, 0}));  // At a corner of its mesh.
    EXPECT_GT(RenderCentre().r, ambient);
}

TEST_F(Lighting, TheEightMostImportantLightsAreChosenInOrder) {
    std::vector<const Light*> byBrightness(10);
    // The mixed order keeps age from passing for importance. Rank 0 has an intensity of 10 and
    // rank 9 of 1, and the last two ranks drop out.
    for (const int rank : {4, 9, 0, 7, 2, 5, 8, 1, 6, 3}) {
        byBrightness[rank] = &AddLight(engine, {.intensity = static_cast<float>(10 - rank)}, {0, 0, 5});
    }
    EXPECT_THAT(ChosenFor(wall), ElementsAreArray(byBrightness.data(), 8));

    // The render mode alone puts it in front, ahead of brighter lights that are also closer to the
    // wall.
    const Light& faint = AddLight(engine, {.renderMode = LightRenderMode::kImportant}, {0, 0, 0.5f});
    EXPECT_EQ(ChosenFor(wall).front(), &faint);
    EXPECT_FLOAT_EQ(AddLight(engine, {}).GetImportance({0, 0, 10}), 1 / 26.0f);
    EXPECT_FLOAT_EQ(AddLight(engine, {.type = LightType::kDirectional, .shadows = {.m_Type = 1}}).GetImportance({}),
                    16);
}

TEST_F(Lighting, ALightReachesOnlyWhatIsInItsShapeLayerAndRole) {
    // A thin plank from (-3, -3) to (3, 3), whose world box is mostly empty.
    Renderer& plank = AddQuad(matte, {0, 0, 10}, {8, 0.1f, 1});
    plank.FindComponent<Transform>()->SetLocalEulerAngles({0, 0, 45});
    using enum LightmappingMode;
    // The plank ends at 4 * 0.707 = 2.83 on both axes, so (2, -2) is in its world box but 2.8 away
    // from the plank itself. The 60 degree spots are 8 in front of it, where their cone has a
    // radius of 8 * tan 30 = 4.6: from x = 6 the end is 3.2 off the axis, from x = 9 it is 6.2
    // off.
    const std::tuple<Light::Settings, Vector3f, bool> cases[] = {
        {{.range = 1}, {2, 2, 10}, true},
        {{.range = 1}, {2, -2, 10}, false},
        {{.type = LightType::kSpot}, {2, 2, 8}, true},
        {{.type = LightType::kSpot}, {5, 0, 8}, false},
        {{.type = LightType::kSpot}, {0, 0, 12}, false},
        {{.type = LightType::kSpot, .spotAngle = 60}, {6, 3, 2}, true},
        {{.type = LightType::kSpot, .spotAngle = 60}, {9, 3, 2}, false},
        {{.type = LightType::kDirectional}, {500, 0, 0}, true},
        {{.cullingMask = {~1u}}, {0, 0, 9}, false},
        {{.lightmapping = kBakedOnly}, {0, 0, 9}, true},
        {{.actuallyLightmapped = true, .lightmapping = kBakedOnly}, {0, 0, 9}, false},
    };
    for (const auto& [settings, position, reaches] : cases) {
        Light& light = AddLight(engine, settings, position);
        EXPECT_EQ(ChosenFor(plank).size(), reaches) << position.x << ", " << position.y << ", " << position.z;
        // The number of lights is compared with a bool, so no light may be left over for the next
        // case.
        light.SetEnabled(false);
    }
    Renderer& board = AddQuad(matte, {0, 0, 10}, Vector3f::kOne * 4);
    board.FindComponent<Transform>()->SetLocalEulerAngles({0, 0, 45});
    // Along the diagonal the light is 2.2 * 1.414 = 3.11 from the middle and the edge is at 2,
    // which leaves 1.11, just beyond the range of 1.
    Light& beside = AddLight(engine, {.range = 1}, {2.2f, 2.2f, 10});
    EXPECT_TRUE(ChosenFor(board).empty()) << "it lies in the board's world box, but too far from its edge";
    beside.SetEnabled(false);
    AddLight(engine, {.actuallyLightmapped = true}, {0, 0, 9});
    EXPECT_EQ(std::pair(ChosenFor(plank, false).size(), ChosenFor(plank, true).size()),
              std::pair(size_t{1}, size_t{0}));
}

TEST_F(Lighting, ALightThatIsDeletedWithoutNoticeLeavesItsSlot) {
    AddLight(engine, {}).GetGameObject()->DeleteWithComponents();
    EXPECT_THAT(GetRenderSettings().GetLightManager().GetSlots().front(), testing::IsNull());
}

TEST_F(Lighting, ALightRepairsItsSettings) {
    const Light::Settings repaired =
        AddLight(
            engine,
            {.type = LightType::kSpot, .range = -1, .spotAngle = 200, .cookie = &CreateTexture(2, 1, {kRed, kRed})})
            .GetSettings();
    EXPECT_EQ(std::tuple(repaired.range, repaired.spotAngle, repaired.cookie),
              std::tuple(0.0f, 179.0f, PPtr<Texture>()));
    EXPECT_TRUE(engine.log.Contains("Spotlight cookies must be square (width and height must be equal)"));
    EXPECT_TRUE(AddLight(engine, {.cookie = &CreateObject<Cubemap>()}).GetSettings().cookie.Dereference());
}

TEST_F(Lighting, EachObjectSamplesItsOwnPartOfItsLightmap) {
    const LightmapData lightmaps[] = {{&CreateTexture(2, 1, {kRed, kGreen})}};
    GetLightmapSettings().AppendLightmaps(lightmaps);
    Material& material = Material::CreateMaterial(CreateShader(R"(Shader "Baked" { SubShader {
        Pass { Tags { LightMode = Vertex } Color (0, 0, 1) }
        Pass { Tags { LightMode = VertexLM } BindChannels { Bind "vertex", vertex Bind "texcoord1", texcoord0 }
               SetTexture [vexil_Lightmap] { Matrix [vexil_LightmapMatrix] } } } })"));
    // The tiling halves u, so offset 0 shows the red texel and 0.5 the green one. There is no
    // lightmap with index 1, so the last quad falls back to the blue Vertex pass.
    for (const auto& [x, index, offset] : {std::tuple{-1.0f, 0, 0.0f}, {0.0f, 0, 0.5f}, {1.0f, 1, 0.0f}}) {
        Renderer& renderer = AddQuad(material, {x, 0, 5});
        renderer.SetLightmapIndex(index);
        renderer.SetLightmapTilingOffset({0.5f, 1, offset, 0});
    }
    engine.RunFrames();
    EXPECT_THAT((std::vector{Pixel(20, 32), Pixel(28, 32), Pixel(48, 32)}), ElementsAre(kRed, kGreen, kBlue));
}

TEST_F(Lighting, AnAddedLevelsLightmapsGoBehindThePresentOnes) {
    // Merges one more level whose wall uses its own lightmap 0. That index moves up by the number
    // of lightmaps already there, so the results are 0, then 3, then 3 + 247 = 250.
    const auto addLevel = [&](size_t lightmapCount) {
        LightmapSettings& loaded = CreateObject<LightmapSettings>();
        loaded.AppendLightmaps(std::vector<LightmapData>(lightmapCount));
        const InstanceID objects[] = {wall.GetInstanceID(), loaded.GetInstanceID()};
        wall.SetLightmapIndex(0);
        MergeAdditiveLevelLightmaps(objects);
        return wall.GetLightmapIndex();
    };
    EXPECT_EQ(addLevel(3), 0);
    EXPECT_EQ(addLevel(247), 3);
    EXPECT_EQ(addLevel(10), 250);
    EXPECT_TRUE(engine.log.Contains(
        "Can't append 10 lightmaps, since that would exceed the 254 lightmaps limit. Appending only 4"));
    // All 254 places are taken, so the wall is left without a lightmap instead of showing one of
    // another level.
    EXPECT_EQ(addLevel(1), Renderer::kNoLightmap);
    EXPECT_TRUE(engine.log.Contains("Lightmap index must be less than 256"));
    EXPECT_TRUE(engine.log.Contains("Appending only 0"));
    EXPECT_EQ(Object::FindObjectsOfClass(ClassID::kLightmapSettings).size(), 1u);
}

TEST_F(Lighting, TheDiffuseShadersShowALightmap) {
    const LightmapData lightmaps[] = {{&CreateTexture(1, 1, {{128, 64, 0, 255}})}};
    GetLightmapSettings().AppendLightmaps(lightmaps);
    wall.SetLightmapIndex(0);
    // The lightmap is shown at double strength, 128 as 255 and 64 as 128. The second shader also
    // blends by the opacity of 0.5 over black, which halves both again.
    for (const auto& [shader, red] : {std::pair{"Normal-Diffuse.shader", 255}, {"Alpha-Diffuse.shader", 128}}) {
        Material& material = Material::CreateMaterial(LoadBuiltinShader(shader));
        material.SetColor(FastPropertyName("_Color"), {1, 1, 1, 0.5f});
        wall.SetMaterial(&material, 0);
        const ColorRGBA32 pixel = RenderCentre();
        EXPECT_NEAR(pixel.r, red, 2) << shader;
        EXPECT_NEAR(pixel.g, red / 2, 2) << shader;
    }
}

}  // namespace
}  // namespace vexil
