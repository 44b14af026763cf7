/*
 * Renders a picture of 16 by 16 pixels through the whole player loop and checks its centre, or
 * reads back a texture. ShowOnQuad builds a camera and a quad from objects of the stored game, and
 * RenderCentre runs one frame and reads the result. Because each reading is a full frame, two in a
 * row also tell what one frame leaves behind for the next. Between readings the tests put
 * something in front of the quad, change the level or change the texture limit.
 */
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/PersistentManager.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/host/ScreenManager.h"
#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/player/Player.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/renderers/IntermediateRenderer.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/settings/QualitySettings.h"
#include "tests/engine/player/PlayerFixture.h"
#include "tests/support/GraphicsFixture.h"
#include "tests/support/TestScenery.h"

namespace vexil {
namespace {

/// What the player shows of objects that come from files or outlive a level.
class PlayerGraphics : public PlayerFixture {
protected:
    static constexpr int kSide = 16;

    // The player has to go while m_Graphics still exists. Members are destroyed after this body
    // but before the base destructor runs, whose own shutdown would come too late. The texture
    // limit is static and would otherwise reach the next test.
    ~PlayerGraphics() override {
        PlayerShutdown();
        Texture::SetMasterTextureLimit(0);
    }

    static GameObject& Named(const char* path) { return *GameObject::Find(path)->GetGameObject(); }

    static Shader& CreateShader(const std::string& pass) {
        Shader& shader = CreateObject<Shader>();
        shader.SetScriptText("Shader \"\" { SubShader { Pass { " + pass + " } } }");
        return shader;
    }

    /// Turns "hero" into a camera, and "sword" into a quad that fills its view.
    static void ShowOnQuad(Material& material) {
        GetScreenManager().SetScreenSize(kSide, kSide);
        // A half height of 0.5 shows 1 unit of the world on the square screen.
        AddComponent<Camera>(Named("hero"))
            ->SetSettings({.backgroundColor = ColorRGBAf::kBlack, .orthographic = true, .orthographicSize = 0.5f});
        GameObject& sword = Named("hero/sword");
        sword.FindComponent<Transform>()->SetPosition({0, 0, 30});
        AddComponent<MeshFilter>(sword)->SetSharedMesh(&CreateQuadMesh());
        AddComponent<MeshRenderer>(sword)->SetMaterial(&material, 0);
    }

    ColorRGBA32 RenderCentre() {
        RunFrame();
        ColorRGBA32 pixel;
        GetGfxDevice().ReadPixels({kSide / 2, kSide / 2, 1, 1}, &pixel.r);
        // Alpha is fixed so that comparisons are about the colour alone.
        pixel.a = 255;
        return pixel;
    }

    OffscreenGraphics m_Graphics{kSide, kSide};
};

TEST_F(PlayerGraphics, ADrawRequestLastsOneFrame) {
    ASSERT_TRUE(Start());
    ShowOnQuad(Material::CreateMaterial(CreateShader("Color (0, 0, 1)")));
    // Sits at z = 29, just in front of the quad at 30, so red hides blue for as long as it is
    // drawn.
    const DrawRequest cover = {&CreateQuadMesh(), &Material::CreateMaterial(CreateShader("Color (1, 0, 0)")),
                               Matrix4x4f().SetTranslate({0, 0, 29})};
    // The scene takes ownership and has to drop the renderer by itself after one frame.
    GetScene().AddIntermediateRenderer(std::make_unique<IntermediateRenderer>(cover));
    EXPECT_EQ(RenderCentre(), kRed);
    EXPECT_EQ(RenderCentre(), kBlue);
}

TEST_F(PlayerGraphics, ParticlesShowInTheFrameInWhichTheyAreEmitted) {
    ASSERT_TRUE(Start());
    ShowOnQuad(Material::CreateMaterial(CreateShader("Color (0, 0, 1)")));
    GameObject& lamp = Named("lamp");
    lamp.FindComponent<Transform>()->SetPosition({0, 0, 20});
    AddComponent<ParticleRenderer>(lamp)->SetMaterial(&Material::CreateMaterial(CreateShader("Color (1, 0, 0)")), 0);
    EllipsoidParticleEmitter& emitter = *AddComponent<EllipsoidParticleEmitter>(lamp);
    // Emission stays off for the first reading. The empty ellipsoid puts the particles at the lamp
    // itself, between the camera and the quad, and equal minimum and maximum leave nothing to
    // chance in their size and number.
    emitter.SetEllipsoid({});
    emitter.SetEmit(false);
    emitter.GetSettings() = {.minSize = 1, .maxSize = 1, .minEmission = 1000, .maxEmission = 1000};
    EXPECT_EQ(RenderCentre(), kBlue);
    emitter.SetEmit(true);
    EXPECT_EQ(RenderCentre(), kRed);
}

TEST_F(PlayerGraphics, AKeptRendererLightAndHaloAreDrawnOnceInTheNextLevel) {
    ASSERT_TRUE(Start());
    ShowOnQuad(Material::CreateMaterial(CreateShader("Lighting On Material { Diffuse (1, 1, 1) Ambient (0, 0, 0) }")));
    // The halo adds a quarter of blue each time that it is drawn.
    Shader& glow = CreateShader("Cull Off ZWrite Off Blend One One Color (0, 0, 0.25)");
    // Marked so that the level change does not take the shader away.
    glow.SetHideFlags(kHideFlagsEngineOwned);
    ProvideBuiltinResource("Internal-Halo.shader", glow);

    GameObject& lamp = Named("lamp");
    lamp.FindComponent<Transform>()->SetPosition({0.1f, 0.3f, 20});
    AddComponent<Light>(lamp)->SetSettings({.type = LightType::kDirectional, .color = {1, 0, 0, 1}, .drawHalo = true});
    // Red comes from the light on the quad, and 0.25 of blue from one halo. A halo that was
    // registered twice would give 0.5.
    const auto isLitAndGlowing = IsColor(ColorRGBAf{1, 0, 0.25f, 1});
    EXPECT_THAT(RenderCentre(), isLitAndGlowing);

    // Keeping the hero also keeps its child, the sword, which is the quad.
    DontDestroyOnLoad(Named("hero"));
    DontDestroyOnLoad(lamp);
    ChangeLevel(1);
    ASSERT_EQ(GetLoadedLevel(), 1);
    EXPECT_THAT(RenderCentre(), isLitAndGlowing);

    // Ambient is 0, so the quad is black without the lamp. An entry left over from the first level
    // would still show here.
    lamp.DeactivateComponents();
    EXPECT_THAT(RenderCentre(), IsColor(kBlack));
}

TEST_F(PlayerGraphics, ATextureForgetsWhatACameraSawWithTheLevelButNotWhenAnotherIsAdded) {
    ASSERT_TRUE(Start());
    RenderTexture& seen = CreateObject<RenderTexture>();
    // Keeps the texture object through both level changes, so only its pixels are in question.
    seen.SetHideFlags(kHideFlagsEngineOwned);
    RenderTexture::SetActive(&seen);
    GetGfxDevice().Clear(kClearAll, {1, 0, 0, 1});
    RenderTexture::SetActive(nullptr);

    // Adding a level comes first, since loading a single one wipes the red that adding must leave
    // alone.
    for (const auto& [mode, color] :
         {std::pair{LevelLoadMode::kAdditive, kRed}, {LevelLoadMode::kSingle, ColorRGBA32{0, 0, 0, 0}}}) {
        ChangeLevel(1, mode);
        RenderTexture::SetActive(&seen);
        ColorRGBA32 pixel;
        GetGfxDevice().ReadPixels({0, 0, 1, 1}, &pixel.r);
        EXPECT_EQ(pixel, color);
        RenderTexture::SetActive(nullptr);
    }
}

TEST_F(PlayerGraphics, ANewMasterLimitReadsAnUnreadableTextureAgainAndKeepsItsSettings) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        AuthorGame(bundle);
        Texture2D& stored = bundle.Add<Texture2D>("textures.assets");
        stored.InitTexture(64, 64, TextureFormat::kRGBA32, Texture2D::kMipMap);
        stored.SetIsReadable(false);
        // Red and blue halves in the first level, green and blue in the second.
        for (const auto& [level, left] : {std::pair{0, kRed}, {1, kGreen}}) {
            const ImageView image = stored.GetImageView(0, level);
            const int side = image.GetWidth();
            for (int i = 0; i < side * side; ++i) {
                // A row of the first level has 64 pixels: columns 0 to 31 get the left colour and
                // 32 to 63 get blue. The second level has rows of 32 and splits at 16.
                std::memcpy(image.GetData() + 4 * i, i % side < side / 2 ? &left : &kBlue, 4);
            }
        }
    }));
    Texture2D* texture =
        PPtr<Texture2D>(AccessPersistentManager().GetInstanceIDFromPathAndFileID("textures.assets", 1)).Dereference();
    ASSERT_NE(texture, nullptr);
    // The pixels are no longer held here after loading, so a limit that needs other levels has to
    // go back to the file.
    EXPECT_TRUE(texture->GetImageData().empty());
    // Set on the loaded object and not in the file, so reading the file again must not overwrite
    // it.
    texture->SetFilterMode(FilterMode::kPoint);

    // The quad shows a speck just left of the middle, where any other filter would mix the halves.
    const FastPropertyName picture("_Picture");
    Material& material = Material::CreateMaterial(CreateShader("SetTexture [_Picture] {}"));
    material.SetTexture(picture, texture);
    ShowOnQuad(material);
    // With a unit quad centred at x = 1 and scaled to 1000, the middle of the view shows 0.499 of
    // the picture's width. That is column 31 of 64 or column 15 of 32, the last one of the left
    // colour in both levels.
    Named("hero/sword").FindComponent<Transform>()->SetLocalTRS({1, 0, 30}, {}, {1000, 1000, 1});

    QualitySettings& quality = GetQualitySettings();
    // Limit 1 leaves out the red level and shows the green one. Going back to 0 needs the red
    // level again, which shows that the texture is read anew each way.
    for (const auto& [limit, color] : {std::pair{0, kRed}, {1, kGreen}, {0, kRed}}) {
        quality.levels[quality.GetCurrentLevel()].textureQuality = limit;
        quality.ApplySettings();
        EXPECT_THAT(RenderCentre(), IsColor(color)) << limit;
        EXPECT_EQ(texture->GetSettings().m_FilterMode, FilterMode::kPoint);
        EXPECT_TRUE(texture->GetImageData().empty());
    }

    material.SetTexture(picture, static_cast<Texture2D*>(CloneObjectNamed(*texture)));
    // At 4 units wide the view covers 0.125 to 0.375 of the picture, all within the left half, so
    // filtering cannot mix in blue.
    Named("hero/sword").FindComponent<Transform>()->SetLocalTRS({1, 0, 30}, {}, {4, 4, 1});
    EXPECT_THAT(RenderCentre(), IsColor(kRed)) << "a copy";
    // The stored texture would turn green at this limit. The copy has no file to be read from
    // again, so it has to keep its pixels and stay red.
    Texture::SetMasterTextureLimit(1);
    EXPECT_THAT(RenderCentre(), IsColor(kRed));
    Texture::SetMasterTextureLimit(0);
    // Neither reading the texture again nor copying it may log anything.
    EXPECT_EQ(m_Log.Text(), "");
}

}  // namespace
}  // namespace vexil
