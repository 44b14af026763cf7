/*
 * Builds one animated scene and uses it to check that steady frames allocate no heap memory and
 * that each listed part shows in the picture. The constructor fills the scene through the Add
 * functions, which share a list of ways to hide the parts and keep pointers to the three things
 * that move. While frames run, a hook after the update poses those three from a frame counter, so
 * the motion is cyclic. One test counts allocations over whole cycles, the other hides the parts
 * in turn and compares pictures.
 */
#include "engine/gui/GUIElementClasses.h"
#include "engine/gui/GUILayer.h"
#include "engine/gui/GUIText.h"
#include "engine/gui/GUITexture.h"
#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleAnimator.h"
#include "engine/particles/ParticleClasses.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/render/effects/Flare.h"
#include "engine/render/effects/FlareLayer.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/renderers/LineRenderer.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/render/renderers/TrailRenderer.h"
#include "engine/text/TextMesh.h"
#include "tests/support/HeapCounter.h"
#include "tests/support/RenderFixture.h"
#include "tests/support/TestFont.h"

namespace vexil {
namespace {

const FastPropertyName kMainTex("_MainTex");
const FastPropertyName kColor("_Color");

Transform& TransformOf(const Component& component) {
    return *component.FindComponent<Transform>();
}

void UseClassesThatDraw() {
    UseParticleClasses();
    UseGUIElementClasses();
    UseClass<Flare, TextMesh>();
}

/// A lit and fogged scene in motion that holds everything that can be drawn. A filtered camera shows it, with a second
/// one as an inset.
class WholeFrame : public RenderFixture {
protected:
    /// The motion repeats after this many frames, which is longer than particles and trails last.
    static constexpr int kPeriod = 20;
    static constexpr double kFrameSeconds = 0.3;

    WholeFrame() : RenderFixture(480, 320, UseClassesThatDraw) {
        for (const char* name : {"BlitCopy", "Flare", "GUITexture", "Halo"}) {
            LoadBuiltinShader(std::string("Internal-") + name + ".shader");
        }
        AddCameras();
        AddSkyAndLights();
        AddMeshes();
        AddSkinnedColumn();
        AddRibbons();
        AddFountains();
        AddTexts();
        // Set last, because Animate dereferences joint, stretched and trail, which stay null until
        // the Add functions have run.
        engine.steps.afterUpdate = [this] { Animate(); };
    }

    Material& Paint(const ColorRGBAf& color) {
        Material& material = Material::CreateMaterial(diffuse);
        material.SetColor(kColor, color);
        return material;
    }

    void AddCameras() {
        TransformOf(camera).SetLocalTRS({0, 3, -9}, AngleAxis(0.15f, Vector3f::kXAxis), Vector3f::kOne);
        AddComponent<FlareLayer>(*camera.GetGameObject());
        AddComponent<GUILayer>(*camera.GetGameObject());
        // The filter copies the image unchanged, so the main camera goes through the filter path
        // without altering the picture.
        camera.GetImageFilters().AddFilter(
            {&camera, [](Component&, RenderTexture* from, RenderTexture* to) { ImageFilters::BlitCopy(from, to); }});

        Camera& map = AddCamera(
            engine, {.viewport = {0.78f, 0.72f, 0.2f, 0.25f}, .orthographic = true, .orthographicSize = 6, .depth = 1});
        TransformOf(map).SetLocalTRS({0, 10, 0}, AngleAxis(kPi / 2, Vector3f::kXAxis), Vector3f::kOne);
        // map is a reference, so the lambda refers to the camera itself and stays valid after this
        // function returns.
        parts.emplace_back("inset", [&map] { map.SetEnabled(false); });
    }

    void AddSkyAndLights() {
        constexpr ColorRGBA32 kHaze = {70, 80, 120, 255}, kNight = {10, 10, 50, 255};
        // Two texels of haze and two of night blend into a gradient under the bilinear filter.
        // Clamping keeps the two ends from bleeding into each other. The haze is also the fog
        // colour, so the distant floor fades into the sky.
        Texture2D& dusk = CreateTexture(1, 4, {kHaze, kHaze, kNight, kNight});
        dusk.SetFilterMode(FilterMode::kBilinear);
        dusk.SetWrapMode(TextureWrapMode::kClamp);
        Material& sky = Material::CreateMaterial(LoadBuiltinShader("skybox.shader"));
        for (const char* face : {"_FrontTex", "_BackTex", "_LeftTex", "_RightTex", "_UpTex", "_DownTex"}) {
            sky.SetTexture(FastPropertyName(face), &dusk);
        }
        GetRenderSettings().SetSettings({.fog = true,
                                         .fogColor = ColorRGBAf::FromColorRGBA32(kHaze),
                                         .fogDensity = 0.04f,
                                         .skyboxMaterial = &sky,
                                         .haloStrength = 0.4f});

        TransformOf(AddLight(engine, {.type = LightType::kDirectional, .intensity = 0.4f}))
            .SetLocalEulerAngles({45, 30, 0});
        Light& lamp = AddLight(engine, {.color = {1, 0.6f, 0.2f, 1}, .intensity = 2, .range = 4, .drawHalo = true},
                               {4, 1.5f, -1});
        // Gives the lamp the same settings without drawHalo. Disabling it would also darken the
        // meshes nearby, and the picture would change even if no halo had been drawn.
        parts.emplace_back("halo",
                           [&lamp] { lamp.SetSettings({.color = {1, 0.6f, 0.2f, 1}, .intensity = 2, .range = 4}); });

        Flare& flare = CreateObject<Flare>();
        flare.SetTexture(&glow, Flare::kGrid);
        flare.GetElements() = {{.m_Size = 8}, {.m_Position = 0.4f, .m_Size = 3, .m_Color = {0.2f, 0.5f, 0.3f, 0}}};
        Light& star = AddLight(engine, {.range = 1, .flare = &flare}, {-6.5f, 5.5f, 2});
        parts.emplace_back("flare", [&star] { star.SetEnabled(false); });
    }

    void AddMeshes() {
        Material& floor = Paint({0.5f, 0.5f, 0.5f, 1});
        floor.SetTexture(kMainTex, &CreateTexture(2, 2, {kWhite, {150, 150, 150, 255}, {150, 150, 150, 255}, kWhite}));
        // Tile centres lie 4 apart, with x from -12 to 12 and z from -4 to 20. Tile 10 has 10 % 7
        // - 3 = 0 and 10 / 7 - 1 = 0, so it lies at the origin. The floor isn't among the parts
        // and is never hidden.
        for (int tile = 0; tile < 49; ++tile) {
            Renderer& slab = AddQuad(floor, Vector3f(tile % 7 - 3, 0, tile / 7 - 1) * 4, Vector3f::kOne * 4);
            TransformOf(slab).SetLocalEulerAngles({90, 0, 0});
        }
        AddPart("mesh", AddMeshRenderer(engine, cube, Paint({1, 0.2f, 0.2f, 1}), {-4.5f, 0.5f, -1}));
        stretched = &AddPart("stretched mesh", AddMeshRenderer(engine, cube, Paint({0.2f, 1, 0.2f, 1}), {3, 0.5f, -2}));

        Transform& root = engine.Spawn<Transform>();
        root.SetPosition({-2, 0.5f, -2});
        AddPart("static batch", AddMeshRenderer(engine, cube, Paint(ColorRGBAf::kWhite), {}))
            .SetStaticBatch({0}, &root);
    }

    /// Its top follows the joint.
    void AddSkinnedColumn() {
        Mesh& mesh = CreateObject<Mesh>();
        mesh.CopyTransformed(cube, Matrix4x4f().SetTRS({0, 1.5f, 0}, {}, {0.7f, 3, 0.7f}));
        std::vector<BoneInfluence> skin;
        // Each vertex hangs on a single bone with full weight. The comparison yields the bone's
        // index: 1, the joint, above a height of 1, otherwise 0, the column itself. This must
        // match the order of the bones given to the renderer below.
        for (const Vector3f& vertex : mesh.GetGeometry().vertices)
            skin.push_back({{1, 0, 0, 0}, {vertex.y > 1, 0, 0, 0}});
        mesh.SetSkin(skin);
        mesh.SetBindPoses(std::vector<Matrix4x4f>(2));

        auto& column = AddPart("skinned mesh", engine.Spawn<SkinnedMeshRenderer>());
        joint = &engine.Spawn<Transform>("Joint", &TransformOf(column));
        column.SetMaterial(&Paint({0.3f, 0.5f, 1, 1}), 0);
        column.SetSkin(&mesh, {&TransformOf(column), joint});
    }

    void AddRibbons() {
        Material& ink = Material::CreateMaterial(LoadBuiltinShader("Particle Alpha Blend.shader"));
        auto& line = AddPart("line", engine.Spawn<LineRenderer>());
        line.SetMaterial(&ink, 0);
        line.SetParameters({0.05f, 0.3f, kGreen, kMagenta});
        line.SetVertexCount(12);
        // The points are written by index, so the vertex count is set first. The cast avoids
        // integer division: x goes from -3 to 2.5 in steps of 0.5.
        for (int i = 0; i < 12; ++i)
            line.SetPosition(i, {static_cast<float>(i) / 2 - 3, 0.2f + std::sin(static_cast<float>(i)) / 8, -4});

        trail = &AddPart("trail", engine.Spawn<TrailRenderer>());
        trail->SetMaterial(&ink, 0);
    }

    void AddFountains() {
        Material& spark = Material::CreateMaterial(LoadBuiltinShader("Particle Add.shader"));
        spark.SetTexture(kMainTex, &glow);
        // Makes a fountain for each mode, which needs the modes to be numbered from 0 with
        // kVertical last. Mode 2 stands at x = 2 * 3 - 7.5 = -1.5.
        for (int mode = 0; mode <= static_cast<int>(ParticleRenderMode::kVertical); ++mode) {
            auto& emitter = engine.Spawn<EllipsoidParticleEmitter>();
            TransformOf(emitter).SetPosition({static_cast<float>(mode) * 3 - 7.5f, 0.3f, 4});
            emitter.SetEllipsoid(Vector3f::kOne / 3);
            emitter.GetSettings() = {.minSize = 0.3f,
                                     .maxSize = 0.6f,
                                     .minEmission = 10,
                                     .maxEmission = 10,
                                     .worldVelocity = {0, 1, 0},
                                     .rndVelocity = {0.3f, 0, 0.3f}};
            AddComponent<ParticleAnimator>(*emitter.GetGameObject());
            auto& renderer = AddPart("particles in mode " + std::to_string(mode),
                                     *AddComponent<ParticleRenderer>(*emitter.GetGameObject()));
            renderer.GetLook().mode = static_cast<ParticleRenderMode>(mode);
            renderer.SetMaterial(&spark, 0);
        }
    }

    void AddTexts() {
        Font& font = CreateTestFont();
        Material& letters = Material::CreateMaterial(LoadBuiltinShader("Font.shader"));
        letters.SetTexture(kMainTex, &glow);
        // The caption is given no material of its own, so the font carries one. The sign is a
        // plain mesh renderer and is given the material directly.
        font.GetData().defaultMaterial = &letters;

        auto& sign = AddPart("text mesh", engine.Spawn<MeshRenderer>());
        TransformOf(sign).SetPosition({2, 6, 4});
        sign.SetMaterial(&letters, 0);
        TextMesh& textMesh = *AddComponent<TextMesh>(*sign.GetGameObject());
        textMesh.GetSettings().font = &font;
        textMesh.GetSettings().characterSize = 0.5f;
        textMesh.GetSettings().text = "in the\nscene";
        textMesh.ApplyToMesh();

        auto& caption = AddPart("screen text", engine.Spawn<GUIText>());
        TransformOf(caption).SetPosition({0.1f, 0.1f, 0});
        caption.GetSettings().font = &font;
        caption.GetSettings().text = "a caption on the screen";

        auto& icon = AddPart("screen picture", engine.Spawn<GUITexture>());
        TransformOf(icon).SetLocalScale({0, 0, 1});
        icon.SetTexture(&CreateTexture(2, 2, {kRed, kGreen, kBlue, kWhite}));
        icon.SetPixelInset({8, 8, 32, 32});
    }

    /// A white spot that fades out in colour and in alpha.
    Texture2D& CreateGlow() {
        constexpr int kSize = 16;
        std::vector<ColorRGBA32> pixels;
        for (int i = 0; i < kSize * kSize; ++i) {
            // Maps the indices 0 to 15 onto -1 to 1 in both axes. The brightness is 1 minus the
            // squared distance: about 0.99 at pixel (7, 7), and below zero along the edges.
            const Vector3f fromCentre = Vector3f(i % kSize, i / kSize, 0) * 2 / (kSize - 1) - Vector3f{1, 1, 0};
            pixels.push_back((ColorRGBAf::kWhite * (1 - SqrMagnitude(fromCentre))).ToColorRGBA32());
        }
        return CreateTexture(kSize, kSize, pixels);
    }

    // Returns the component with its own type so that calls can be chained. The lambda holds a
    // reference, so the component has to live for as long as the list is used.
    template <class T>
    T& AddPart(std::string name, T& component) {
        parts.emplace_back(std::move(name), [&component] { component.SetEnabled(false); });
        return component;
    }

    // Derives the pose from the frame's place in the cycle, so frame 25 repeats frame 5. There the
    // angle is a quarter turn and the cosine 0: the joint isn't tilted, the stretched cube has an
    // x scale of 1.5 and the trail is at (-4, 9, 14).
    void Animate() {
        const float angle = 2 * kPi * static_cast<float>(++frame % kPeriod) / kPeriod;
        joint->SetLocalRotation(AngleAxis(0.4f * std::cos(angle), Vector3f::kZAxis));
        TransformOf(*stretched).SetLocalScale({1.5f + std::cos(angle) / 2, 1, 0.5f});
        TransformOf(*trail).SetPosition({3 * std::cos(angle) - 4, 7 + 2 * std::sin(angle), 14});
        ParticleEmitter::UpdateAllEmitters();
    }

    // These initialisers run in order of declaration, before the constructor's body. CreateGlow
    // therefore runs while parts doesn't exist yet and must not use it.
    Camera& camera = AddCamera(engine, {});
    Shader& diffuse = LoadBuiltinShader("Normal-Diffuse.shader");
    Mesh& cube = CreateCubeMesh();
    Texture2D& glow = CreateGlow();
    Transform* joint = nullptr;
    MeshRenderer* stretched = nullptr;
    TrailRenderer* trail = nullptr;
    int frame = 0;
    /// Each with the way to hide it.
    std::vector<std::pair<std::string, std::function<void()>>> parts;
};

TEST_F(WholeFrame, AllocatesNothingOnceItIsSteady) {
    const auto runPeriod = [&] { engine.RunFrames(kPeriod, kFrameSeconds); };
    // The first cycle has to allocate, which also shows that the counter is at work. Otherwise the
    // zero below could come from a counter that sees nothing.
    EXPECT_GT(CountHeapAllocations(runPeriod), 0u);
    // An uncounted cycle gives buffers time to reach their full size before the last one is
    // measured.
    runPeriod();
    EXPECT_EQ(CountHeapAllocations(runPeriod), 0u);
    EXPECT_EQ(engine.log.Text(), "");
}

TEST_F(WholeFrame, ShowsEveryKindOfRenderer) {
    engine.RunFrames(kPeriod, kFrameSeconds);
    const auto photograph = [&] {
        RenderFrame();
        return ReadTarget();
    };
    std::vector<ColorRGBA32> picture = photograph();
    ASSERT_TRUE(picture == photograph()) << "a frame leaves no state behind that changes the next";
    // Parts stay hidden once their turn has come, so each picture is compared with the one just
    // before it. A part that is covered or out of view at its turn fails here, which matters when
    // placing a new one.
    for (const auto& [name, hide] : parts) {
        hide();
        const std::vector<ColorRGBA32> before = std::exchange(picture, photograph());
        EXPECT_FALSE(picture == before) << name;
    }
}

}  // namespace
}  // namespace vexil
