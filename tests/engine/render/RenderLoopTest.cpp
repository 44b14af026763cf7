/*
 * Checks the order, number and result of the draws that a camera's render loop makes. Small scenes
 * are rendered, by default through an orthographic camera with 8 pixels to a unit and the origin
 * at pixel 32, and the tests read colours back or take the number of draw calls from the device.
 * Blend states, depth tests and colours are chosen so that a wrong order, a missing depth write or
 * a badly joined batch changes the pixels. Renderers stay in the scene from one frame to the next,
 * so loops over several cases disable theirs at the end of each round.
 */
#include "base/math/XorshiftRandom.h"
#include "engine/graphics/material/MaterialPropertyBlock.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/loop/RenderLoop.h"
#include "engine/render/renderers/IntermediateRenderer.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/QualitySettings.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

constexpr const char* kLit = "Lighting On Material { Diffuse (1, 1, 1) }";

/// Runs a function when a render loop reaches the transparent queue.
class Interlude final : public Renderable {
public:
    // The object is registered for exactly as long as it lives. Declare it after the variables its
    // function captures, so that it is taken out of the render manager before they are destroyed.
    explicit Interlude(std::function<void(const Camera&)> play) : m_Play(std::move(play)) {
        GetRenderManager().AddRenderable(*this, kTransparentQueue);
    }
    ~Interlude() { GetRenderManager().RemoveRenderable(*this); }

    void RenderRenderable(const Camera& camera) override { m_Play(camera); }

private:
    std::function<void(const Camera&)> m_Play;
};

class RenderLoopTest : public RenderFixture {
protected:
    // Each call renders anew and leaves its picture behind, so ReadTarget and Pixel can be used
    // right after it without running another frame.
    int DrawCalls() {
        engine.RunFrames();
        return device.GetFrameStats().draws.calls;
    }

    /// The quad with other indices, and with spare vertices up to the highest of them.
    Mesh& CreateMesh(const std::vector<uint16_t>& indices, bool isStrip = false) {
        Mesh& mesh = CreateQuadMesh();
        std::vector<Vector3f> positions = mesh.GetGeometry().vertices;
        // The indices must not be empty, as their maximum is taken. Added vertices are zero and so
        // lie in the middle of the quad: {0, 1, 899} makes 900 vertices, 896 of them spare.
        positions.resize(std::max<size_t>(4, std::ranges::max(indices) + 1));
        mesh.SetVertices(positions);
        mesh.SetTriangles(std::span(indices), 0, isStrip);
        return mesh;
    }

    Camera& camera = AddCamera(engine, Orthographic(8));
};

TEST_F(RenderLoopTest, OpaqueQueuesDrawNearToFarAndTransparentOnesFarToNear) {
    // Without a depth test, whichever comes last shows: the far quad is turned around, and so unlit.
    AddLight(engine, {.type = LightType::kDirectional});
    Material& material = CreateMaterial(std::string(kLit) + " ZTest Always Cull Off");
    AddQuad(material, {0, 0, 9}).FindComponent<Transform>()->SetLocalEulerAngles({0, 180, 0});
    AddQuad(material, {0, 0, 5});
    // Queue 2500 still counts as opaque, so the near quad comes first and the unlit far one ends
    // on top, which leaves black. At 2501 the order turns round and the near white quad comes
    // last.
    material.SetRenderQueue(2500);
    EXPECT_THAT(RenderCentre(), IsColor(kBlack));
    material.SetRenderQueue(2501);
    EXPECT_THAT(RenderCentre(), IsColor(kWhite));
}

TEST_F(RenderLoopTest, TransparentQuadsBlendInOrderOverTheOpaqueOnes) {
    const std::string glass = "Tags { Queue = Transparent } ZWrite Off ColorMask RGB Blend SrcAlpha OneMinusSrcAlpha";
    // In an orthographic view only the depth counts, and not how far off the middle of a wide picture is.
    AddQuad(CreatePlainMaterial({1, 0, 0, 0.5f}, glass), {4.5f, 0, 3}, {10, 1, 1});
    // Measured in a straight line, the middle of the red quad is sqrt(4.5 * 4.5 + 3 * 3) = 5.4
    // away and would be drawn before this one at 5. By depth it is at 3 and comes after.
    AddQuad(CreatePlainMaterial({0, 1, 0, 0.5f}, glass), {0, 0, 5});
    // This one has full opacity but lies behind the solid blue quad, which has already written its
    // depth, so nothing of it may show.
    AddQuad(CreatePlainMaterial({1, 1, 1, 1}, glass), {0, 0, 9});
    AddQuad(CreatePlainMaterial({0, 0, 1, 1}), {0, 0, 7});
    // Green over blue gives (0, 0.5, 0.5), and red over that gives (0.5, 0.25, 0.25).
    EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{0.5f, 0.25f, 0.25f, 1}));
}

TEST_F(RenderLoopTest, APaperFigureHidesWhatIsDrawnLaterBehindItButNotWhatLiesOnIt) {
    Material& paper = Material::CreateMaterial(LoadBuiltinShader("Alpha-Diffuse.shader"));
    Material& later = CreatePlainMaterial({0, 0, 1, 1});
    later.SetRenderQueue(4000);
    // Seen at a slant, two pictures in one plane differ in depth by their rounding.
    const auto add = [&](Material& material, float roll) -> Transform& {
        auto& transform = *AddQuad(material, {0, 0, 5}, {8, 8, 1}).FindComponent<Transform>();
        // The roll is applied first, within the quad's own plane, and the slant after it. Both
        // quads therefore lie in one plane whatever their roll.
        transform.SetLocalRotation(EulerToQuaternion({0.5f, 0.7f, 0}) * EulerToQuaternion({0, 0, roll}));
        return transform;
    };
    add(paper, 0);
    Transform& picture = add(later, 0.3f);
    const auto countBlue = [&](float opacity, float distance) {
        paper.SetColor(FastPropertyName("_Color"), {1, 1, 1, opacity});
        picture.SetLocalPosition({0, 0, distance});
        engine.RunFrames();
        return std::ranges::count(ReadTarget(), kBlue);
    };
    // In the plane of the paper the picture must show in full, under solid paper as under half
    // transparent one. One unit farther back, solid paper hides it except where it juts out past
    // the rim, hence a quarter and not zero.
    EXPECT_GT(countBlue(0.5f, 5), 1000);
    EXPECT_EQ(countBlue(1, 5), countBlue(0.5f, 5));
    EXPECT_LT(countBlue(1, 6), countBlue(0.5f, 6) / 4);
}

TEST_F(RenderLoopTest, ThePictureOnACardInThePlayersHandStaysWhole) {
    camera.SetSettings({.backgroundColor = ColorRGBAf::kBlack});
    Material& paper = Material::CreateMaterial(LoadBuiltinShader("Alpha-Diffuse.shader"));
    Material& later = CreatePlainMaterial({0, 0, 1, 1});
    later.SetRenderQueue(4000);
    auto& eye = *camera.FindComponent<Transform>();
    const auto hold = [&](Material& material, const Vector3f& position, float size) {
        // The quads are hung on the eye before it moves, so they go along with it and keep their
        // places in the view.
        AddQuad(material, position, {size, size, 1}).FindComponent<Transform>()->SetParent(&eye);
    };
    hold(paper, {0, 0, 0.6f}, 0.5f);
    hold(later, {0.03f, 0.1f, 0.6f}, 0.2f);
    // Far from the middle of the level, their places are rounded to different depths.
    for (int turn = 0; turn < 12; ++turn) {
        // Neighbouring floats are about 0.0000076 apart near 100 but 0.00000006 near 0.6, so card
        // and picture no longer get quite the same depth. Each turn rounds differently, which is
        // why twelve are tried.
        eye.SetLocalTRS({100, 2, 70}, EulerToQuaternion({0.2f, 0.5f * turn, 0}), Vector3f::kOne);
        engine.RunFrames();
        EXPECT_GT(std::ranges::count(ReadTarget(), kBlue), 300) << turn;
    }
}

TEST_F(RenderLoopTest, AHandOfPaperCardsStaysWholeFarFromTheOrigin) {
    camera.SetSettings({.backgroundColor = ColorRGBAf::kBlack});
    Shader& shader = LoadBuiltinShader("Alpha-Diffuse.shader");
    Material* const papers[] = {&Material::CreateMaterial(shader), &Material::CreateMaterial(shader)};
    auto& eye = *camera.FindComponent<Transform>();
    // The cards of one paper hide what is behind them in one draw, but are drawn one by one themselves.
    for (int i = 0; i < 4; ++i) {
        MeshRenderer& card = AddQuad(*papers[i % 2], {0.2f * i - 0.3f, 0, 0.6f + 0.1f * i}, {0.15f, 0.5f, 1});
        card.FindComponent<Transform>()->SetParent(&eye);
    }
    // Black is the background, so the count rises with every pixel that a card loses. The cards
    // move with the eye, so the count taken at the origin has to come out again exactly, wherever
    // the eye stands and however it is turned.
    const auto countDark = [&](const Vector3f& position, float turn) {
        eye.SetLocalTRS(position, EulerToQuaternion({0.2f, turn, 0}), Vector3f::kOne);
        engine.RunFrames();
        return std::ranges::count(ReadTarget(), kBlack);
    };
    const auto expected = countDark(Vector3f::kZero, 0);
    for (int turn = 0; turn < 12; ++turn) EXPECT_EQ(countDark({1000, 2, 700}, 0.5f * turn), expected) << turn;
}

TEST_F(RenderLoopTest, QueuesComeInOrderAndAllFirstPassesOfAQueueBeforeItsLaterOnes) {
    // Each draw halves what is there and adds to one channel, so the picture spells out the order.
    std::vector<MeshRenderer*> quads;
    const auto add = [&](int queue, const std::string& passes) {
        // ZTest Always lets each draw count although all the quads share one depth, and ColorMask
        // RGB keeps the alpha of the target out of the sum.
        const std::string state = "Blend One SrcAlpha ZTest Always ColorMask RGB ";
        Material& material =
            Material::CreateMaterial(CreateShader("Shader \"\" { SubShader { " + state + passes + "} }"));
        material.SetRenderQueue(queue);
        quads.push_back(&AddQuad(material, {0, 0, 5}));
    };
    for (const int queue : {kGeometryQueue, kTransparentQueue}) {
        // This quad is created first but belongs to the later queue, so the order of creation
        // can't pass for the order of queues.
        add(queue + 1, "Pass { Color (0, 0, 0.5, 0.5) }");
        for (int twin = 0; twin < 2; ++twin)
            add(queue, "Pass { Color (0.5, 0, 0, 0.5) } Pass { Color (0, 0.5, 0, 0.5) }");
        // The order is red, red, green, green, blue. The first red is halved four times, from 1 /
        // 2 to 1 / 32, and the second three times, to 1 / 16. The greens end at 1 / 8 and 1 / 4,
        // and the blue keeps its 1 / 2. Finishing one twin before starting the other would leave 1
        // / 32 + 1 / 8 of red instead.
        EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{1 / 32.0f + 1 / 16.0f, 1 / 8.0f + 1 / 4.0f, 1 / 2.0f, 1}))
            << queue;
        for (MeshRenderer* quad : quads) quad->SetEnabled(false);
    }
}

TEST_F(RenderLoopTest, PassesAreFilteredByLightModeAndQuality) {
    AddQuad(Material::CreateMaterial(CreateShader(R"(Shader "Layers" { SubShader { Blend One One
        Pass { Color (0.2, 0, 0) }
        Pass { Color (0.4, 0, 0) Tags { LightMode = Vertex } }
        Pass { Color (0, 0, 1) Tags { LightMode = ForwardBase } }
        Pass { Color (0, 1, 0) Tags { RequireOptions = SoftVegetation } } } })")),
            {0, 0, 5});
    for (const bool softVegetation : {false, true}) {
        // Every level is changed, so the result does not depend on which one is current.
        for (QualitySetting& level : GetQualitySettings().levels) level.softVegetation = softVegetation;
        // The pass without a tag and the Vertex pass add up to 0.2 + 0.4 of red. The ForwardBase
        // pass would show as blue and has to be left out.
        EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{0.6f, softVegetation ? 1.0f : 0.0f, 0, 1}));
    }
}

TEST_F(RenderLoopTest, AnEmptySlotIsMagentaAndOwnPropertiesReachOnlyTheirDraw) {
    const FastPropertyName color("_Color");
    Material& shared = CreateMaterial("Color [_Color]", "_Color (\"\", Color) = (0, 1, 0, 1)");
    for (const float x : {-2.0f, 2.0f}) {
        auto block = std::make_unique<MaterialPropertyBlock>();
        block->Add(color, Vector4f{x < 0 ? 1.0f : 0.0f, 0, x < 0 ? 0.0f : 1.0f, 1});
        AddQuad(shared, {x, 0, 5}).SetPropertyBlock(std::move(block));
    }
    AddQuad(shared, {0, 0, 5}).SetMaterial(nullptr, 0);
    // It is farther away than the others and so drawn after them. A colour left behind by one of
    // their property blocks would show here.
    AddQuad(shared, {0, 1.5f, 6});
    EXPECT_EQ(RenderCentre(), kMagenta);
    EXPECT_EQ(Pixel(32, 44), kGreen) << "it has the material's own colour";
    EXPECT_THAT(std::pair(Pixel(16, 32), Pixel(48, 32)), testing::Pair(kRed, kBlue));
}

TEST_F(RenderLoopTest, AFurtherMaterialIsDrawnOverTheLastPartOfTheMesh) {
    MeshRenderer& square = AddQuad(CreatePlainMaterial({1, 0, 0, 1}), {0, 0, 5});
    square.SetMaterialCount(2);
    // The renderer has more materials than the mesh has parts. The extra one draws the last part
    // once more, and adding green to red gives yellow.
    square.SetMaterial(&CreatePlainMaterial({0, 1, 0, 1}, "Tags { Queue = Transparent } Blend One One"), 1);
    EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{1, 1, 0, 1}));
}

TEST_F(RenderLoopTest, TheGlowOfACrateAmongOthersHasNoSpecks) {
    camera.SetSettings({.backgroundColor = ColorRGBAf::kBlack});
    Material& paint = CreatePlainMaterial({1, 0, 0, 1});
    std::vector<MeshRenderer*> crates;
    for (int i = 0; i < 6; ++i) {
        // The first is drawn first, as it is nearest, and the second one in the midst of the others.
        const Vector3f position = {1.2f * static_cast<float>((i + 1) % 3 - 1), i < 3 ? 0.7f : -0.7f, 4};
        crates.push_back(&AddMeshRenderer(engine, CreateCubeMesh(), paint, position, {0.6f, 0.6f, 0.6f}));
        const float angle = 31 * static_cast<float>(i + 1);
        crates.back()->FindComponent<Transform>()->SetLocalEulerAngles({angle, 2 * angle, 0});
    }
    const std::string state = "Tags { Queue = Transparent } Blend One One ";
    Material& glow = CreatePlainMaterial({0, 1, 0, 1}, state);
    Material& glowThroughAll = CreatePlainMaterial({0, 1, 0, 1}, state + "ZTest Always");
    // Counts yellow pixels, where green glow was added to red paint. With ZTest Always no glow can
    // fail the depth test, so that material gives the full number. The other one reaches it only
    // if paint and glow get the same depths: if one were batched and the other not, their rounding
    // could differ and leave red specks.
    const auto countGlowing = [&](Material& material, size_t count) {
        for (size_t i = 0; i < count; ++i) crates[i]->SetMaterial(&material, 1);
        engine.RunFrames();
        return std::ranges::count(ReadTarget(), ColorRGBA32{255, 255, 0, 255});
    };
    EXPECT_EQ(countGlowing(glow, 2), countGlowing(glowThroughAll, 2)) << "two of many in the same paint";
    // Six different paints can't share a draw, while the glow is still one material for all and
    // could.
    for (MeshRenderer* crate : crates) crate->SetMaterial(&CreatePlainMaterial({1, 0, 0, 1}), 0);
    EXPECT_EQ(countGlowing(glow, 6), countGlowing(glowThroughAll, 6)) << "all, each in a paint of its own";
}

TEST_F(RenderLoopTest, BatchingGivesTheSamePictureInFewerDraws) {
    AddLight(engine, {.type = LightType::kDirectional});
    Material& material =
        CreateMaterial(std::string(kLit) + " SetTexture [grayscaleRamp] { combine texture * primary }");
    // One list of triangles and two strips, with 4 and 5 indices. When strips are joined, one of
    // odd length shifts the winding of what follows, and faces turned the wrong way would be
    // culled.
    const std::array<Mesh*, 3> meshes = {&CreateCubeMesh(), &CreateMesh({1, 2, 0, 3}, true),
                                         &CreateMesh({1, 2, 0, 3, 3}, true)};
    // The scales are plain, evenly shrunk, uneven and mirrored. Mirroring reverses the winding,
    // which a batch has to make up for as a single draw does.
    const Vector3f scales[] = {{1, 1, 1}, {0.5f, 0.5f, 0.5f}, {1.2f, 0.4f, 1}, {-1, 1, 1}};
    XorshiftRandom random(4);
    for (int i = 0; i < 48; ++i) {
        // The steps of 10 in depth make the order from near to far the same as that of i, so the
        // runs of one scale and one kind of mesh stay together.
        const Vector3f position = {static_cast<float>(i % 7) - 3, static_cast<float>(i / 7) - 3,
                                   10 + 10 * static_cast<float>(i)};
        Mesh& mesh = *meshes[i % 12 < 6 ? 0 : 1 + i % 2];
        AddMeshRenderer(engine, mesh, material, position, scales[i / 12])
            .FindComponent<Transform>()
            ->SetLocalEulerAngles(random.InsideUnitSphere() * 40);
    }

    // Each scale covers twelve objects, six cubes and then six strips, which makes 4 * 2 = 8 runs.
    // The two strip meshes alternate within a run and still go into one draw.
    EXPECT_EQ(DrawCalls(), 8);
    const std::vector<ColorRGBA32> batched = ReadTarget();
    GetBuildSettings().enableDynamicBatching = false;
    EXPECT_EQ(DrawCalls(), 48);

    const std::vector<ColorRGBA32> single = ReadTarget();
    int lit = 0, different = 0;
    for (size_t i = 0; i < single.size(); ++i) {
        lit += single[i].r > 30;
        different += std::abs(single[i].r - batched[i].r) > 3;
    }
    // Two empty pictures would agree as well, so enough of the scene has to be visible for the
    // comparison to mean anything.
    EXPECT_GT(lit, 1000);
    EXPECT_LE(different, 4) << "only a pixel exactly on an edge may fall the other way";
}

TEST_F(RenderLoopTest, PaperFiguresAreBatchedAndHideWhatIsDrawnAfterThem) {
    Material& paper = Material::CreateMaterial(LoadBuiltinShader("Alpha-Diffuse.shader"));
    const auto addRow = [&](float depth) {
        for (float x : {-2, 0, 2}) AddQuad(paper, {x, 0, depth});
    };
    addRow(10);
    AddQuad(CreatePlainMaterial({0, 0, 1, 1}, "Tags { Queue = Transparent }"), {0, 0, 9}, {8, 8, 1});
    // Sorted from far to near, the wall at 9 comes between the rows, so their colours take two
    // draws. Their depth takes only one for both, which makes 3 + 1 + 1 = 5.
    addRow(5);
    Material& later = CreatePlainMaterial({0, 1, 0, 1});
    later.SetRenderQueue(4000);
    // This square lies between the rows, so only depth written by the near row can hide it.
    AddQuad(later, {2, 0, 6}, {0.5f, 0.5f, 1});

    EXPECT_EQ(DrawCalls(), 5) << "the far row, the blue wall, the near row; both rows to hide; what they hide";
    EXPECT_EQ(std::ranges::count(ReadTarget(), ColorRGBA32{0, 255, 0, 255}), 0) << "it is behind the near row";
}

TEST_F(RenderLoopTest, LayersOfPaperHideTogether) {
    Shader& shader = LoadBuiltinShader("Alpha-Diffuse.shader");
    Material* const papers[] = {&Material::CreateMaterial(shader), &Material::CreateMaterial(shader)};
    for (int i = 0; i < 6; ++i) {
        // Each layer has the other paper than its neighbours in depth, so no two colour draws can
        // be joined. That gives six, and one more for the depth of each paper.
        MeshRenderer& layer = AddQuad(*papers[i % 2], {0, 0, 15.0f - 2 * i}, {3, 3, 1});
        layer.FindComponent<Transform>()->SetLocalEulerAngles({0, 60, 0});
    }
    EXPECT_EQ(DrawCalls(), 6 + 2);
}

TEST_F(RenderLoopTest, ASolidFigureHidesItsLegsUnderItsCoatAndAFaintOneShowsThem) {
    Material& cloth = Material::CreateMaterial(LoadBuiltinShader("Alpha-Diffuse.shader"));
    cloth.SetTexture(FastPropertyName("_MainTex"), &CreateTexture(2, 1, {kRed, kBlue}));
    // The near quad is listed first and the far one after it. Without depth written in between,
    // the far one would be painted over the near one.
    Mesh& figure = CreateMesh({0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7});
    std::vector<Vector3f> positions = quad.GetGeometry().vertices;
    // With two texels, 0.25 and 0.75 are the middles of the red and the blue one, so the coat is
    // purely red and the legs purely blue.
    std::vector<Vector2f> uv(4, {0.25f, 0});
    for (int corner = 0; corner < 4; ++corner) {
        positions.push_back(positions[corner] + Vector3f{0, 0, 0.2f});
        uv.push_back({0.75f, 0});
    }
    figure.SetVertices(positions);
    figure.SetUV(uv);
    AddMeshRenderer(engine, figure, cloth, {0, 0, 5});
    EXPECT_EQ(RenderCentre().b, 0);
    cloth.SetColor(FastPropertyName("_Color"), {1, 1, 1, 0.5f});
    EXPECT_GT(RenderCentre().b, 0);
}

TEST_F(RenderLoopTest, OnePictureFadesIntoAnotherEvenly) {
    Shader& shader = LoadBuiltinShader("Alpha-Diffuse.shader");
    GetRenderSettings().SetSettings({.ambientLight = ColorRGBAf::kWhite});
    AddQuad(Material::CreateMaterial(shader), {0, 0, 6});
    Material& next = Material::CreateMaterial(shader);
    AddQuad(next, {0, 0, 5});
    // White over white stays white at every opacity, as o + (1 - o) = 1. If the near picture hid
    // the far one before that was drawn, the black background would come through, and an opacity
    // of 0.85 would give about 217 instead of at least 250.
    for (const float opacity : {0.5f, 0.85f, 0.95f, 0.98f, 1.0f}) {
        next.SetColor(FastPropertyName("_Color"), {1, 1, 1, opacity});
        EXPECT_GE(RenderCentre().g, 250) << opacity;
    }
}

TEST_F(RenderLoopTest, APassFindsTheDepthThatTheOneBeforeItHasWritten) {
    // The first pass leaves red and no depth, the second leaves depth and no colour. The Equal
    // test of the third can succeed only after that, and only if both passes round the depth
    // alike, so green proves the order as well as the precision.
    Shader& shader = CreateShader(R"(Shader "Outlined" { SubShader {
        Tags { Queue = Transparent }
        Pass { ZWrite Off Color (1, 0, 0, 1) }
        Pass { ColorMask 0 }
        Pass { ZTest Equal Color (0, 1, 0, 1) }
    } })");
    AddQuad(Material::CreateMaterial(shader), {0, 0, 5});
    EXPECT_EQ(RenderCentre(), kGreen);

    // The first pass needs so little of the meshes that it could draw both at once, which rounds their depths
    // otherwise.
    Material& lit = Material::CreateMaterial(
        CreateShader(std::string("Shader \"\" { SubShader { Pass { Color (1, 0, 0, 1) } Pass { ") + kLit +
                     " SetTexture [white] {} } } }"));
    // The last triangle has no area and only raises the mesh to 401 vertices. With positions alone
    // even 900 can be batched, as a later test shows, but with normals and texture coordinates the
    // limit is 300. So only the first pass of this material could be batched.
    Mesh& mesh = CreateMesh({0, 1, 2, 0, 2, 3, 400, 400, 400});
    for (float x : {-2, 2}) {
        AddMeshRenderer(engine, mesh, lit, {x, 0, 7}, {3, 3, 1})
            .FindComponent<Transform>()
            ->SetLocalEulerAngles({33, 20 * x, 7});
    }
    engine.RunFrames();
    // Red left over would be a pixel where the second pass failed against the depth of the first.
    EXPECT_EQ(std::ranges::count(ReadTarget(), kRed), 0);
}

TEST_F(RenderLoopTest, AnObjectBehindAGhostShowsThroughIt) {
    AddQuad(CreatePlainMaterial({0, 0, 1, 1}, "Tags { Queue = Transparent }"), {0, 0, 6});
    // All three passes write depth and leave the colours alone. The last does so by Blend Zero
    // One, which takes nothing of the new colour and all of the old.
    for (const std::string hidingPass : {"ColorMask 0 Offset 1, 1", "ColorMask 0 AlphaTest Greater 0.1",
                                         "AlphaTest Greater 0.1 Offset 1, 1 Blend Zero One"}) {
        Shader& shader =
            CreateShader("Shader \"Ghost\" { SubShader { Tags { Queue = Transparent } Pass { " + hidingPass +
                         " } Pass { ColorMask RGB Blend SrcAlpha OneMinusSrcAlpha Color (1, 0, 0, 0.5) } } }");
        MeshRenderer& ghost = AddQuad(Material::CreateMaterial(shader), {0, 0, 5});
        // This is half red over blue. If the ghost's depth were written before the blue quad is
        // drawn, black would be left behind it and the result would be (0.5, 0, 0).
        EXPECT_THAT(RenderCentre(), IsColor(ColorRGBAf{0.5f, 0, 0.5f, 1})) << hidingPass;
        ghost.SetEnabled(false);
    }
}

TEST_F(RenderLoopTest, EachPictureOfARowHidesByItsOwnSolidParts) {
    Shader& shader = LoadBuiltinShader("Alpha-Diffuse.shader");
    Material& solid = Material::CreateMaterial(shader);
    Material& faint = Material::CreateMaterial(shader);
    faint.SetColor(FastPropertyName("_Color"), {1, 1, 1, 0.5f});
    Material& shared = Material::CreateMaterial(shader);
    auto fading = std::make_unique<MaterialPropertyBlock>();
    fading->Add(FastPropertyName("_Color"), Vector4f{1, 1, 1, 0.5f});
    // Sprites of a flat game are all equally far away.
    AddQuad(solid, {-3, 0, 5});
    AddQuad(faint, {-1, 0, 5});
    // This quad shares its material with the next one, and only the block makes it faint. Judged
    // by the material alone it would count as solid.
    AddQuad(shared, {1, 0, 5}).SetPropertyBlock(std::move(fading));
    AddQuad(shared, {3, 0, 5});
    Material& behind = CreatePlainMaterial({0, 1, 0, 1});
    behind.SetRenderQueue(4000);
    AddQuad(behind, {0, 0, 6}, {8, 1, 1});
    engine.RunFrames();
    std::vector<bool> isHidden;
    // The quads at -3, -1, 1 and 3 have their middles at these pixels. The green one is drawn
    // last, so it replaces a faint quad completely where that wrote no depth, and the pixel is
    // plain green.
    for (int x : {8, 24, 40, 56}) isHidden.push_back(Pixel(x, 32) != kGreen);
    EXPECT_THAT(isHidden, testing::ElementsAre(true, false, false, true));
}

TEST_F(RenderLoopTest, OnlySmallMeshesAreBatched) {
    Material& material = CreateMaterial(std::string(kLit) + " SetTexture [white] {}");
    // Lighting and a texture need a position, a normal and a texture coordinate for each vertex.
    // Two meshes of 300 vertices then still share a draw, and one more vertex in each parts them.
    for (const auto& [vertexCount, draws] : {std::pair{300, 1}, {301, 2}}) {
        Mesh& mesh = CreateMesh({0, 1, static_cast<uint16_t>(vertexCount - 1)});
        Renderer& first = AddMeshRenderer(engine, mesh, material, {0, 0, 5});
        Renderer& second = AddMeshRenderer(engine, mesh, material, {0, 0, 6});
        EXPECT_EQ(DrawCalls(), draws);
        first.SetEnabled(false);
        second.SetEnabled(false);
    }
}

TEST_F(RenderLoopTest, ABatchHoldsNoMoreVerticesThanItsIndicesReach) {
    // The one triangle of each mesh uses its last vertex, which lies in the middle.
    Mesh& mesh = CreateMesh({0, 1, 899});
    Material& material = CreatePlainMaterial({1, 0, 0, 1}, "Cull Off");
    for (int i = 0; i < 100; ++i) {
        AddMeshRenderer(engine, mesh, material,
                        {static_cast<float>(i % 10) - 4.5f, static_cast<float>(i / 10) - 4.5f, 5});
    }
    // Indices of 16 bits reach 65536 vertices. 72 meshes need 72 * 900 = 64800, and one more would
    // make 65700, so 72 go into the first draw and the other 28 into the second.
    EXPECT_EQ(DrawCalls(), 2);
    const std::vector<ColorRGBA32> batched = ReadTarget();
    GetBuildSettings().enableDynamicBatching = false;
    EXPECT_EQ(DrawCalls(), 100);
    // An index that wrapped round would pull in a vertex of another mesh and change the picture.
    EXPECT_EQ(ReadTarget(), batched);
    EXPECT_THAT(batched, testing::Contains(kRed));
}

TEST_F(RenderLoopTest, ShinyAndPrintedThingsLookTheSameWhateverTheirSize) {
    for (const std::string texGen : {"SphereMap", "ObjectLinear"}) {
        Material& material = CreateMaterial("SetTexture [_Env] { combine texture }",
                                            "_Env (\"\", 2D) = \"white\" { TexGen " + texGen + " }");
        material.SetTexture(FastPropertyName("_Env"), &CreateTexture(4, 1, {kBlue, kRed, kGreen, kWhite}));
        for (const float size : {1.0f, 3.0f}) {
            std::vector<MeshRenderer*> coins;
            for (const float distance : {5.0f, 9.0f}) {
                // The shift grows with the size, so the centre of the picture falls on the same
                // spot of the coin each time, 0.35 / cos 25 = 0.39 from its middle in its own
                // space. For ObjectLinear that is in the second of four texels, the red one.
                // Positions taken in world space would give another texel for the larger coin. The
                // second coin makes a pair that could be batched.
                coins.push_back(&AddQuad(material, {-0.35f * size, 0, distance}, Vector3f::kOne * size));
                coins.back()->FindComponent<Transform>()->SetLocalEulerAngles({0, 25, 0});
            }
            EXPECT_EQ(RenderCentre(), kRed) << texGen << " " << size;
            for (MeshRenderer* coin : coins) coin->SetEnabled(false);
        }
    }
}

TEST_F(RenderLoopTest, AStaticBatchDrawsItsVisiblePartsInOneCall) {
    Mesh& combined = CreateMesh({0, 1, 2});
    combined.SetSubMeshCount(3);
    // Parts 1 and 2 are the same triangle, the other half of the square from part 0.
    for (const size_t subMesh : {1, 2}) combined.SetTriangles(std::span<const uint16_t>({0, 2, 3}), subMesh);
    Transform& root = engine.Spawn<Transform>();
    root.SetLocalTRS({0, 0, 5}, {}, Vector3f::kOne * 8);

    Material& red = CreatePlainMaterial({1, 0, 0, 1});
    std::vector<Renderer*> parts;
    for (const uint32_t subMesh : {0, 1, 2}) {
        // Their own place is far out of view. The parts appear only if they are culled and drawn
        // by the root's transform.
        parts.push_back(&AddMeshRenderer(engine, combined, red, {99, 99, -99}));
        parts.back()->SetStaticBatch({subMesh}, &root);
    }
    // With dynamic batching off, a single call can only come from the static batch.
    GetBuildSettings().enableDynamicBatching = false;
    EXPECT_EQ(DrawCalls(), 1);
    EXPECT_THAT(ReadTarget(), testing::Each(kRed));
    parts[0]->SetEnabled(false);
    EXPECT_EQ(DrawCalls(), 1);
    // Without part 0 its corner at the upper left is empty, while the lower right is still covered
    // by the other two.
    EXPECT_THAT(std::pair(Pixel(5, 58), Pixel(58, 5)), testing::Pair(kBlack, kRed));
}

TEST_F(RenderLoopTest, AStretchedMeshIsACopyThatFollowsItsSourceAndGoesWithTheStretch) {
    Material& red = CreatePlainMaterial({1, 0, 0, 1});
    MeshRenderer& renderer = AddQuad(red, {0, 0, 5}, {6, 1, 1});
    // Taken before the first frame, while there is no stretched copy yet, so the number must be
    // the same again once the stretch is gone.
    const size_t objectCount = Object::GetLoadedObjectCount();
    engine.RunFrames();
    // Scaled by 6, the quad reaches from -3 to 3 across, so pixel 52 at x = 2.5 is inside. It is
    // still only 1 high, and the same distance upwards is outside.
    EXPECT_THAT(std::pair(Pixel(52, 32), Pixel(32, 52)), testing::Pair(kRed, kBlack));

    // The source mesh is changed and not the renderer, so the copy has to notice it by itself.
    // Only the upper left triangle stays, and the pixel checked next lies in the lower right one.
    quad.SetTriangles(std::span<const uint16_t>({0, 1, 2}));
    engine.RunFrames();
    EXPECT_EQ(Pixel(52, 29), kBlack);
    quad.SetSubMeshCount(0);
    EXPECT_EQ(DrawCalls(), 0);

    renderer.FindComponent<Transform>()->SetLocalScale(Vector3f::kOne);
    engine.RunFrames();
    EXPECT_EQ(Object::GetLoadedObjectCount(), objectCount);
    // The renderer still refers to the deleted mesh and must simply draw nothing.
    Object::DeleteObject(&quad);
    EXPECT_EQ(DrawCalls(), 0);
}

TEST_F(RenderLoopTest, AMeshThatTurnsUnderAStretchedParentChangesItsShape) {
    Transform& parent = engine.Spawn<Transform>();
    parent.SetLocalScale({4, 1, 1});
    Transform& plank = *AddQuad(CreatePlainMaterial({1, 0, 0, 1}), {0, 0, 5}, {1, 0.25f, 1}).FindComponent<Transform>();
    // Keeping the local pose lets the parent's scale act on the plank, which becomes 4 wide and
    // 0.25 high. Pixel 46 at x = 1.75 is then inside, and pixel 35 is just above it.
    plank.SetParent(&parent, Transform::Keep::kLocalPose);
    engine.RunFrames();
    EXPECT_THAT(std::pair(Pixel(46, 32), Pixel(32, 35)), testing::Pair(kRed, kBlack));
    // The plank now stands upright before the parent stretches it sideways, so it becomes 4 * 0.25
    // = 1 wide and 1 high. A shape kept from the first frame would miss the pixel at (35, 35).
    plank.SetLocalEulerAngles({0, 0, 90});
    engine.RunFrames();
    EXPECT_THAT(std::pair(Pixel(35, 35), Pixel(32, 46)), testing::Pair(kRed, kBlack));
}

TEST_F(RenderLoopTest, ARequestIsCulledLitAndSortedLikeARendererForOneFrame) {
    AddLight(engine, {.range = 20}, {0, 0, 1});
    AddQuad(CreatePlainMaterial({0, 0, 1, 1}), {2, 0, 4});
    Material& lit = CreateMaterial(kLit);
    constexpr Vector3f kPosition = {0, 0, 5}, kStretchedMirror = {-6, 2, 1};
    Renderer& renderer = AddQuad(lit, kPosition, kStretchedMirror);
    // The renderer's own picture is the measure for the request, which gets the same mesh,
    // material and matrix.
    const ColorRGBA32 expected = RenderCentre();
    ASSERT_GT(expected.r, 50);
    renderer.SetEnabled(false);

    const Matrix4x4f matrix = Matrix4x4f().SetTranslate(kPosition).Scale(kStretchedMirror);
    const auto request = [&](const DrawRequest& what) {
        GetScene().AddIntermediateRenderer(std::make_unique<IntermediateRenderer>(what));
    };
    request({&quad, &lit, matrix});
    // Layers are the bits of a 32-bit mask, so 31 is the last and this request is dropped. The
    // next one lies behind the camera and the last has no mesh, which leaves one request and the
    // blue quad to draw.
    request({.mesh = &quad, .material = &lit, .matrix = matrix, .layer = 32});
    request({&quad, &lit, Matrix4x4f().SetTranslate(-kPosition)});
    request({nullptr, &lit, matrix});
    EXPECT_EQ(DrawCalls(), 2);
    EXPECT_THAT(std::pair(CentrePixel(), Pixel(48, 32)), testing::Pair(IsColor(expected), kBlue));
    // The requests were used up by the frame before, and the renderer is disabled, so the centre
    // is empty again.
    EXPECT_EQ(RenderCentre(), kBlack);
}

TEST_F(RenderLoopTest, ARequestToOneCameraIsDrawnByNoOther) {
    Camera& inset =
        AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack, .viewport = {0, 0, 0.25f, 0.25f}, .depth = 1});
    const DrawRequest wall = {&quad, &CreatePlainMaterial({1, 0, 0, 1}), Matrix4x4f().SetTranslate({0, 0, 1})};
    inset.AddIntermediateRenderer(std::make_unique<IntermediateRenderer>(wall));
    EXPECT_EQ(RenderCentre(), kBlack);
    // The inset covers the lower left quarter of the width and height, 16 by 16 pixels, and only
    // there does the wall appear.
    EXPECT_EQ(Pixel(8, 8), kRed);
    EXPECT_EQ(DrawCalls(), 0);

    inset.AddIntermediateRenderer(std::make_unique<IntermediateRenderer>(wall));
    // Culling by hand takes the request in without drawing it. Switching the camera off must then
    // discard it, or it would turn up in the next frame.
    inset.Cull();
    inset.SetEnabled(false);
    inset.SetEnabled(true);
    EXPECT_EQ(DrawCalls(), 0) << "it does not wait for a camera that was switched off";
}

TEST_F(RenderLoopTest, ATemporaryTextureGoesBackToThePoolWhenItsCameraIsDone) {
    std::vector<RenderTexture*> borrowed;
    const Interlude borrower([&](const Camera& current) {
        for (int i = 0; i < 2; ++i) {
            // Both are held at the same time, so they must be different textures. Three frames
            // borrow six times, and only two distinct ones show that each frame got those of the
            // frame before.
            borrowed.push_back(GetRenderBufferManager().GetTempBuffer({}));
            current.GetRenderLoop().AddTemporaryTexture(*borrowed.back());
        }
    });
    engine.RunFrames(3);
    ASSERT_EQ(borrowed.size(), 6u);
    EXPECT_EQ(std::set(borrowed.begin(), borrowed.end()).size(), 2u);
}

TEST_F(RenderLoopTest, RenderablesCanBeSkippedAndAnotherPathDrawsOnlyTheSky) {
    Renderer& renderer = AddQuad(CreatePlainMaterial({1, 0, 0, 1}), {0, 0, 5});
    Material& sky = CreateMaterial("Cull Off ZWrite Off Color (0, 0, 1, 1)");
    // This frame has to come before the renderer's scene node is read below, and before the
    // counter exists, which would otherwise count it.
    engine.RunFrames();
    int interludes = 0;
    const Interlude counter([&](const Camera&) { ++interludes; });
    // Calls the loop directly for one visible object, without the camera's own frame around it.
    // The target is cleared first, so each result shows only what this call has drawn.
    const auto render = [&](const RenderLoop::Options& options) {
        device.Clear(kClearAll, ColorRGBAf::kBlack);
        camera.GetRenderLoop().Render(camera, {&renderer.GetSceneNode().visibleNode, 1}, options);
        return CentrePixel();
    };
    EXPECT_EQ(render({.skipRenderables = true}), kRed);
    // The red object is in the list but not drawn on this path, so the sky fills the centre.
    // Without a sky, as in the next line, the cleared black remains.
    EXPECT_EQ(render({&sky, RenderingPath::kForward}), kBlue);
    EXPECT_EQ(render({nullptr, RenderingPath::kPrePass}), kBlack);
    EXPECT_EQ(interludes, 0);
    EXPECT_EQ(engine.log.Count("Forward rendering loop should never happen on this platform!"), 3);
    EXPECT_EQ(engine.log.Count("Pre-pass rendering loop should never happen on this platform!"), 1);
}

TEST_F(RenderLoopTest, APartOfAStaticBatchIsWhereItsRootIs) {
    Transform& root = engine.Spawn<Transform>();
    // The quaternion (0, 0, 1, 0) is half a turn about z, which reverses x and y.
    root.SetLocalTRS({1, 2, 5}, {0, 0, 1, 0}, Vector3f::kOne * 2);
    Renderer& part = AddQuad(CreatePlainMaterial({1, 0, 0, 1}), {99, 99, 99});
    part.SetStaticBatch({0}, &root);
    engine.RunFrames();
    ASSERT_TRUE(part.HasVisibleNode());

    EXPECT_EQ(part.GetWorldPositionAndRotation(), std::pair(root.GetPosition(), root.GetRotation()));
    const auto [world, worldToLocal] = part.GetRenderMatrices();
    // Scaled by 2, x = 1 becomes 2, the half turn makes it -2, and the position adds 1, which
    // gives -1.
    EXPECT_EQ(world.MultiplyPoint3({1, 0, 0}), (Vector3f{-1, 2, 5}));
    // The way back undoes position and rotation but not scale, so the result is 2 and not the 1 it
    // started from.
    EXPECT_EQ(worldToLocal.MultiplyPoint3({-1, 2, 5}), (Vector3f{2, 0, 0}));
}

}  // namespace
}  // namespace vexil
