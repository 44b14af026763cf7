/*
 * Draws a bar with two bones through a SkinnedMeshRenderer and checks pixels, bounds and log. The
 * fixture builds mesh, bones and camera; the tests then bend the elbow, move or scale the root or
 * change the mesh, run frames and read single pixels. One unit is 16 pixels and the world's origin
 * lies at (32, 32) with rows counted upwards, so the resting bar spans columns 8 to 56. A new pose
 * shows in the picture once a frame has run, while bounds are also asked for without one.
 */
#include "engine/render/renderers/SkinnedMeshRenderer.h"

#include "engine/scene/lifetime/Destruction.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

/// A bar along x from -1.5 to 1.5 and 0.5 thick, 5 units ahead. Its right half follows the elbow, at its middle.
class SkinnedBar : public RenderFixture {
protected:
    SkinnedBar() {
        AddCamera(engine, Orthographic());
        std::vector<Vector3f> positions;
        std::vector<BoneInfluence> skin;
        std::vector<uint32_t> indices;
        for (const int bone : {0, 1}) {
            for (const int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(4 * bone + corner);
            for (const Vector3f& corner : quad.GetGeometry().vertices) {
                // Shifts the quad, whose corners lie at -0.5 and 0.5, to one side of the elbow: x
                // runs from (-0.5 + 0 - 0.5) * 1.5 = -1.5 to 0 for bone 0, and from 0 to 1.5 for
                // bone 1. The halves share no vertices, so a bend does not stretch a triangle
                // across the joint.
                positions.push_back({(corner.x + bone - 0.5f) * 1.5f, corner.y / 2, 0});
                skin.push_back({{1, 0, 0, 0}, {bone, 0, 0, 0}});
            }
        }
        mesh.SetVertices(positions);
        mesh.SetSkin(skin);
        mesh.SetTriangles(indices);
        // There must be as many poses as bones. Root and elbow both sit at the middle of the bar,
        // so neither pose needs an offset.
        mesh.SetBindPoses(std::vector<Matrix4x4f>(2));

        root.SetPosition({0, 0, 5});
        elbow.SetLocalPosition({});
        renderer.SetMaterial(&CreatePlainMaterial(ColorRGBAf::kWhite), 0);
        renderer.SetSkin(&mesh, {&root, &elbow});
    }

    // A quarter turn carries the point 1.25 units right of the elbow to 1.25 units above it, that
    // is from pixel (52, 32) to (32, 52).
    void BendUp() { elbow.SetLocalRotation(AngleAxis(kPi / 2, Vector3f::kZAxis)); }

    /// Renders a frame and tells which of the points left of, right of and above the middle are covered.
    std::string Look() {
        engine.RunFrames();
        std::string covered;
        if (Pixel(12, 32) == kWhite) covered += "L";
        if (Pixel(52, 32) == kWhite) covered += "R";
        if (Pixel(32, 52) == kWhite) covered += "U";
        return covered;
    }

    // The order of declaration matters: root is taken from the renderer's game object, and the
    // elbow is spawned as a child of root.
    Mesh& mesh = CreateObject<Mesh>();
    SkinnedMeshRenderer& renderer = engine.Spawn<SkinnedMeshRenderer>("Bar");
    Transform& root = *renderer.FindComponent<Transform>();
    Transform& elbow = engine.Spawn<Transform>("Elbow", &root);
};

TEST_F(SkinnedBar, IsDrawnAsItsBonesAreBentAtEveryQuality) {
    // Each vertex hangs on a single bone with full weight, so a limit on the number of bones must
    // not change the picture.
    for (const int quality : {SkinnedMeshRenderer::kAutomaticQuality, 1, 2, 4}) {
        renderer.SetQuality(quality);
        elbow.SetLocalRotation({});
        EXPECT_EQ(Look(), "LR") << quality;
        BendUp();
        EXPECT_EQ(Look(), "LU") << quality;
    }
    // The mirror swaps left and right, but the bent half stands on the mirror's axis and stays
    // where it is.
    root.SetLocalScale({-1, 1, 1});
    EXPECT_EQ(Look(), "RU");
}

TEST_F(SkinnedBar, FollowsAsManyBonesAsItsQualityAllows) {
    std::vector<PPtr<Transform>> bones;
    for (const float height : {-1.5f, 1.5f, 3.0f, 3.0f}) {
        Transform& bone = engine.Spawn<Transform>("Bone", &root);
        bone.SetLocalPosition({0, height, 0});
        bones.push_back(&bone);
    }
    // The first bones up to the quality's limit count, with their weights scaled up to a sum of 1.
    // One bone gives a height of -1.5 and row 32 - 24 = 8, two give (-1.5 + 1.5) / 2 = 0 and row
    // 32, four give (-1.5 + 1.5 + 3 + 3) / 4 = 1.5 and row 56.
    mesh.SetSkin(std::vector(8, BoneInfluence{{0.25f, 0.25f, 0.25f, 0.25f}, {0, 1, 2, 3}}));
    mesh.SetBindPoses(std::vector<Matrix4x4f>(4));
    renderer.SetSkin(&mesh, bones);
    for (const auto& [quality, row] : {std::pair{1, 8}, {2, 32}, {4, 56}}) {
        renderer.SetQuality(quality);
        engine.RunFrames();
        for (const int y : {8, 32, 56}) EXPECT_EQ(Pixel(30, y) == kWhite, y == row) << quality << " bones, row " << y;
    }
}

TEST_F(SkinnedBar, LosesWhatHangsOnABoneThatIsDestroyed) {
    // Seen at the world's origin, too, which is lower than the bar.
    mesh.SetBindPoses(std::vector(2, Matrix4x4f{}.SetTranslate({0, 0, 5})));
    // The bind poses supply the depth of 5, so the bones can stay at depth 0. The height of 1
    // lifts the bar to row 32 + 16 = 48.
    root.SetPosition({0, 1, 0});
    renderer.SetUpdateWhenOffscreen(true);
    for (const bool isAllGone : {false, true}) {
        Transform& bone = engine.Spawn<Transform>("Bone", &root);
        renderer.SetSkin(&mesh, {isAllGone ? &bone : &root, &bone});
        engine.RunFrames();
        EXPECT_EQ(Pixel(12, 48), kWhite);
        EXPECT_EQ(Pixel(52, 48), kWhite);

        DestroyObjectWithChecks(bone.GetGameObject());
        // Look() searches row 32, where a half would turn up if its lost bone were replaced by one
        // at the world's origin.
        EXPECT_EQ(Look(), "");
        EXPECT_EQ(Pixel(12, 48) == kWhite, !isAllGone);
        EXPECT_NE(Pixel(52, 48), kWhite) << isAllGone;
    }
}

TEST_F(SkinnedBar, GainsNormalsAndTextureCoordinatesAfterItWasDrawnPlain) {
    EXPECT_EQ(Look(), "LR");
    mesh.SetNormals(std::vector(8, -Vector3f::kZAxis));
    mesh.SetUV(std::vector(8, Vector2f{0.75f, 0.5f}));
    Material& lit = CreateMaterial(
        "Lighting On Material { Diffuse (1, 1, 1, 1) } SetTexture [_MainTex] { combine texture * primary }",
        "_MainTex (\"\", 2D) = \"white\" {}");
    // With u = 0.75 the bar samples the second of the two texels, so green also proves that the
    // new coordinates arrive.
    lit.SetTexture(FastPropertyName("_MainTex"), &CreateTexture(2, 1, {kRed, kGreen}));
    renderer.SetMaterial(&lit, 0);
    AddLight(engine, {.type = LightType::kDirectional});
    // A normal turned by 60 degrees gets cos 60 = 0.5 of the light. The turned half then spans 1.5
    // * 0.5 = 0.75 units, up to column 44, so column 38 still hits it.
    elbow.SetLocalRotation(AngleAxis(kPi / 3, Vector3f::kYAxis));
    engine.RunFrames();
    EXPECT_THAT(Pixel(12, 32), IsColor(kGreen));
    EXPECT_THAT(Pixel(38, 32), IsColor(ColorRGBAf{0, 0.5f, 0, 1})) << "the turned half gets half the light";
    root.SetLocalScale({1, 1, 0.5f});
    for (const int quality : {1, 4}) {
        renderer.SetQuality(quality);
        engine.RunFrames();
        EXPECT_THAT(Pixel(12, 32), IsColor(kGreen)) << "a scale does not change the light, with bones: " << quality;
    }
}

TEST_F(SkinnedBar, ShowsThePresentPoseInTheFrameThatItComesBackIntoView) {
    EXPECT_EQ(Look(), "LR");
    root.SetPosition({100, 0, 5});
    engine.RunFrames(3);

    // Skinning would now report the missing pose.
    mesh.SetBindPoses(std::vector<Matrix4x4f>(1));
    engine.RunFrames(3);
    // An empty log shows that the bar was not skinned while out of view, since one pose for two
    // bones would have been reported.
    EXPECT_EQ(engine.log.Text(), "");

    mesh.SetBindPoses(std::vector<Matrix4x4f>(2));
    BendUp();
    root.SetPosition({0, 0, 5});
    EXPECT_EQ(Look(), "LU");
}

TEST_F(SkinnedBar, BoundsFollowThePoseOnlyWhenItUpdatesOffScreen) {
    BendUp();
    engine.RunFrames(2);
    // The bent bar really ends at x = 0.25 and y = 1.5, yet the bounds are still those of the
    // straight one.
    EXPECT_TRUE(IsNear(renderer.GetWorldAABB().ToMinMax().m_Max, {1.5f, 0.25f, 5}));

    root.SetPosition({100, 0, 5});
    renderer.SetUpdateWhenOffscreen(true);
    engine.RunFrames(3);
    EXPECT_TRUE(IsNear(renderer.GetWorldAABB().ToMinMax().m_Max, {100.25f, 1.5f, 5}));

    renderer.SetUpdateWhenOffscreen(false);
    // The bounds now join the straight bar, up to x = 101.5, with the last measured pose, up to y
    // = 1.5.
    EXPECT_TRUE(IsNear(renderer.GetWorldAABB().ToMinMax().m_Max, {101.5f, 1.5f, 5})) << "it may straighten again";
}

TEST_F(SkinnedBar, BoundsGrowAndShrinkWithTheFigure) {
    root.SetLocalRotation(AngleAxis(0.3f, Vector3f::kYAxis));
    elbow.SetLocalPosition({0.5f, 0, 0});
    const auto spawn = [&]() -> SkinnedMeshRenderer& {
        SkinnedMeshRenderer& figure = engine.Spawn<SkinnedMeshRenderer>("Figure", &root);
        figure.SetSkin(&mesh, {&root, &elbow});
        return figure;
    };
    for (const Vector3f& first : {Vector3f::kOne, Vector3f::kZero}) {
        root.SetLocalScale(first);
        SkinnedMeshRenderer& figure = spawn();
        // One figure goes through these scales in turn and must match a figure freshly made at
        // each. A start at zero or a pass through it must not lose the size, or the next scale
        // would have nothing to multiply.
        for (const Vector3f& scale : {Vector3f{4, 4, 4}, {0.5f, 2, 1}, {0, 0, 0}, {-2, 1, 1}}) {
            root.SetLocalScale(scale);
            const AABB bounds = figure.GetWorldAABB();
            const AABB measured = spawn().GetWorldAABB();
            EXPECT_TRUE(IsNear(bounds.m_Center, measured.m_Center)) << first.x << " to " << scale.x;
            EXPECT_TRUE(IsNear(bounds.m_Extent, measured.m_Extent)) << first.x << " to " << scale.x;
        }
    }
}

TEST_F(SkinnedBar, ACopyOfAShrunkenFigureHasRoomToGrow) {
    elbow.SetLocalScale(Vector3f::kZero);
    SkinnedMeshRenderer& copy = engine.Spawn<SkinnedMeshRenderer>("Copy", &root);
    // The elbow's zero scale squeezes the right half into a point at x = 0, but the bounds must
    // still reach to 1.5.
    copy.SetSkin(&mesh, {&root, &elbow});
    EXPECT_TRUE(IsNear(copy.GetWorldAABB().ToMinMax().m_Max, {1.5f, 0.25f, 5}));
}

TEST_F(SkinnedBar, IsLitByALampAtTheFarEndOfWhatHasGrown) {
    mesh.SetNormals(std::vector(8, -Vector3f::kZAxis));
    renderer.SetMaterial(&CreateMaterial("Lighting On Material { Diffuse (1, 1, 1, 1) }"), 0);
    root.SetPosition({-5, 0, 5});
    root.SetLocalScale({4, 4, 4});
    // Scaled by 4, the bar ends at x = -5 + 6 = 1, right behind the lamp. Unscaled it would end at
    // -3.5, which is 4.5 units aside and beyond the range of 4, so the lamp would be left out if
    // the bounds had not grown.
    AddLight(engine, {.type = LightType::kPoint, .range = 4}, {1, 0, 4});
    engine.RunFrames();
    EXPECT_GT(Pixel(46, 32).r, 20);
}

TEST_F(SkinnedBar, MirrorsTheSameWhateverItsSize) {
    mesh.SetNormals(std::vector(8, -Vector3f::kZAxis));
    Material& chrome =
        CreateMaterial("SetTexture [_Env] { combine texture }", "_Env (\"\", 2D) = \"white\" { TexGen SphereMap }");
    chrome.SetTexture(FastPropertyName("_Env"), &CreateTexture(4, 1, {kBlue, kRed, kGreen, kWhite}));
    renderer.SetMaterial(&chrome, 0);
    root.SetLocalEulerAngles({0, 25, 0});
    for (const float size : {1.0f, 3.0f, 0.3f}) {
        root.SetLocalScale(Vector3f::kOne * size);
        engine.RunFrames();
        // The turned normal has x = -sin 25 = -0.42, and a sphere map reads near 0.5 - 0.42 / 2 =
        // 0.29, in the red second quarter. A normal whose length followed the scale would read
        // elsewhere.
        EXPECT_THAT(Pixel(33, 32), IsColor(kRed)) << size;
    }
}

TEST_F(SkinnedBar, SurvivesWhateverHappensToItsMeshAndItsGameObject) {
    // Damaged data leaves a renderer without a game object.
    CreateObject<SkinnedMeshRenderer>().SetSkin(&mesh, {&root, &elbow});

    EXPECT_EQ(Look(), "LR");
    // Bone 2 does not exist, as the renderer has bones 0 and 1.
    mesh.SetSkin(std::vector(8, BoneInfluence{{1, 0, 0, 0}, {2, 0, 0, 0}}));
    engine.RunFrames();
    EXPECT_TRUE(engine.log.Contains("has weights for bones that it doesn't have"));

    // Three poses for two bones make the mesh unusable, and the local bounds become empty.
    mesh.SetBindPoses(std::vector<Matrix4x4f>(3));
    engine.RunFrames();
    EXPECT_TRUE(engine.log.Contains("Number of bind poses doesn't match number of bones in skinned mesh."));
    EXPECT_EQ(renderer.GetLocalAABB(), AABB{});

    mesh.Clear();
    mesh.SetVertices(std::vector<Vector3f>(3000));
    // All triangles collapse into the last vertex, so nothing is drawn, though the mesh has grown
    // from 8 vertices to 3000.
    mesh.SetTriangles(std::vector<uint32_t>(3000, 2999));
    EXPECT_EQ(Look(), "");
    // The renderer still refers to the mesh and has to get through the next frame without it.
    Object::DeleteObject(&mesh);
    EXPECT_EQ(Look(), "");
}

}  // namespace
}  // namespace vexil
