/*
 * Checks what lines, trails, skies, halos and lens flares put on the screen. The first tests call
 * BuildLineStrip directly and measure the vertices it writes to a buffer the caller has sized. The
 * others share a small scene with one camera: they spawn or change a component, let the engine run
 * a frame or more, and then read single pixels. Halos, flares and trails carry state from frame to
 * frame, so the order of the steps within such a test, and the number of frames between them, is
 * part of what is expected.
 */
#include "engine/render/effects/Flare.h"
#include "engine/render/effects/FlareLayer.h"
#include "engine/render/effects/Halo.h"
#include "engine/render/effects/LensFlare.h"
#include "engine/render/effects/Skybox.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/renderers/LineRenderer.h"
#include "engine/render/renderers/TrailRenderer.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

/// A physics manager whose rays hit everything or nothing.
class Fence final : public GlobalGameManager {
    // The class ID of the physics manager is what brings the engine's ray queries here, so a flare
    // asks this class whether its light is hidden.
    VEXIL_CLASS_WITH_ID(Fence, GlobalGameManager, ClassID::kPhysicsManager, false)

    bool RaycastAny(const Vector3f&, const Vector3f&, float, uint32_t) override { return isUp; }

    // This is static and outlives a test, so a test that depends on it sets it before it runs any
    // frames.
    static inline bool isUp = false;
};

class Effects : public RenderFixture {
protected:
    Effects() : RenderFixture(64, 64, UseClass<Skybox, Halo, HaloLayer, Flare, LensFlare, Fence>) {}

    template <class T>
    T& SpawnRenderer() {
        // The material draws both faces and takes its colour from the vertices, so a strip shows
        // whichever way it is wound.
        T& renderer = engine.Spawn<T>();
        renderer.SetMaterial(&CreateMaterial("Cull Off ColorMaterial AmbientAndDiffuse"), 0);
        return renderer;
    }

    // With a field of view of 90 degrees the view is twice as wide as it is distant. At z = 4 that
    // is 8 units over 64 pixels, or 8 pixels to the unit, and pixel (32, 32) lies just above and
    // to the right of the axis. The pixel positions in the tests follow from this.
    Camera& camera = AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack, .fieldOfView = 90});
};

TEST(LineStrip, FacesTheCameraAndSurvivesPointsThatCoincide) {
    std::array<ColoredVertex, 4> strip;
    BuildLineStrip({.startWidth = 2, .endWidth = 4}, {}, std::array{Vector3f{0, 0, -10}, Vector3f{0, 10, -10}},
                   strip.data());
    // The line climbs along y, so its width lies along x. Half of 2 gives 1 and -1 at the first
    // point, and half of 4 gives 2 and -2 at the second.
    for (const auto& [index, x, v] : {std::tuple{0, 1, 1}, {1, -1, 0}, {2, 2, 1}, {3, -2, 0}}) {
        // The integer division is meant: vertices 0 and 1 share the texture coordinate 0 of the
        // first point, and 2 and 3 share the 1 of the last.
        EXPECT_EQ(std::tuple(strip[index].position.x, strip[index].uv.x, strip[index].uv.y),
                  std::tuple(x, index / 2, v));
    }
    // Two equal points give no direction to widen along, so the strip must collapse onto the point
    // instead of filling with NaN.
    BuildLineStrip({}, {}, std::array{Vector3f::kOne, Vector3f::kOne}, strip.data());
    EXPECT_EQ(strip[0].position, Vector3f::kOne);
}

TEST(LineStrip, IsAsWideAsAskedAtRepeatedPointsAndInAnOrthographicView) {
    std::array<ColoredVertex, 10> strip;
    // Goes from the second vertex of a point's pair to the first, so its length is the width of
    // the line there.
    const auto across = [&](int point) { return strip[2 * point].position - strip[2 * point + 1].position; };
    constexpr Vector3f kMiddle = {0, 0, -5};
    BuildLineStrip({}, {}, std::array{Vector3f{-1, 0, -5}, kMiddle, kMiddle, kMiddle, Vector3f{1, 0, -5}},
                   strip.data());
    // The repeated points in the middle must borrow the direction of their neighbours, or the
    // strip would pinch there or twist.
    for (int point = 0; point < 5; ++point) EXPECT_EQ(across(point), across(0)) << point;
    EXPECT_EQ(Magnitude(across(0)), 1);

    // Points that lie behind each other have no direction of their own.
    BuildLineStrip({}, {}, std::array<Vector3f, 5>{{{-1, 0, -5}, {0, 0, -5}, {0, 0, -8}, {0, 0, -11}, {1, 0, -11}}},
                   strip.data());
    for (int point = 0; point < 5; ++point) EXPECT_EQ(Magnitude(across(point)), 1) << point;

    // Seen from the side, a line that climbs towards the camera is as wide as any other.
    BuildLineStrip({}, {}, std::array<Vector3f, 2>{{{0, 40, -90}, {1, 40, -10}}}, strip.data(), true);
    EXPECT_EQ(std::abs(across(0).y), 1);
}

TEST(LineStrip, KeepsItsWidthRoundEveryCorner) {
    std::vector<Vector3f> points = {{0, 0, -10}};
    float heading = 0;
    // These are changes of heading, not headings: the line goes at 0, 20, -70, 31, 151, 1 and
    // twice at 181 degrees. That covers going straight on, blunt and sharp corners to both sides,
    // and a full reversal.
    for (const float turn : {0.0f, 20.0f, -90.0f, 101.0f, 120.0f, -150.0f, 180.0f, 0.0f}) {
        heading += Deg2Rad(turn);
        points.push_back(points.back() + Vector3f{std::cos(heading), std::sin(heading), 0} * 4);
    }
    std::vector<ColoredVertex> strip(kMaxVerticesPerLinePoint * points.size());
    // A corner may take one pair of vertices or more, so the buffer is sized for the worst case
    // and then cut to the count that BuildLineStrip returns.
    strip.resize(BuildLineStrip({}, {}, points, strip.data(), true));

    size_t segment = 0;
    for (size_t i = 0; i + 3 < strip.size(); i += 2) {
        if (strip[i].uv.x == strip[i + 2].uv.x) continue;  // Both pairs are at one point.
        // What is left are two pairs at different points, which bound one segment between them.
        const Vector3f along = Normalize(points[segment + 1] - points[segment]);
        for (int corner = 0; corner < 4; ++corner) {
            const Vector3f offset = strip[i + corner].position - points[segment];
            // As the direction has length 1, the cross product is the signed distance from the
            // segment's line. Even vertices lie half a width to the right of the way the line
            // goes, odd ones half a width to the left, and this holds at both ends of a segment.
            EXPECT_NEAR(Cross(along, offset).z, corner % 2 == 0 ? -0.5f : 0.5f, 1e-4f) << "segment " << segment;
        }
        ++segment;
    }
    EXPECT_EQ(segment, points.size() - 1);
}

TEST(LineStrip, AFrameOrRingHasNoGapWhereItEnds) {
    for (const int sides : {3, 4, 24}) {
        std::vector<Vector3f> points;
        for (int i = 0; i <= sides; ++i) {
            const float angle = 2 * kPi * i / sides;  // The last sine is not quite 0.
            points.emplace_back(5 + std::cos(angle), std::sin(angle), -10);
        }
        // Repeated points at both ends must not hide that the line is closed. The explicit copy is
        // needed because this form of insert must not be given a reference into the vector it
        // changes.
        points.insert(points.begin(), 2, Vector3f(points.front()));
        points.insert(points.end(), 2, Vector3f(points.back()));
        std::vector<ColoredVertex> strip(kMaxVerticesPerLinePoint * points.size());
        strip.resize(BuildLineStrip({0.2f, 0.2f}, {}, points, strip.data(), true));
        for (const size_t edge : {0, 1}) {
            // Compares the first pair with the last, edge by edge. They coincide only if both ends
            // are cut along the same slant, as at an ordinary corner.
            const Vector3f gap = strip[edge].position - strip[strip.size() - 2 + edge].position;
            EXPECT_LT(Magnitude(gap), 1e-4f) << sides << " sides";
        }

        // Ends of two widths have no corner in common, which would stick out.
        BuildLineStrip({0.2f, 0.1f}, {}, points, strip.data(), true);
        // The first pair must then lie straight across its segment. Cut like a corner of the
        // triangle, it would measure 0.2 / sin(30°) = 0.4 instead of 0.2.
        EXPECT_NEAR(Magnitude(strip[0].position - strip[1].position), 0.2f, 1e-4f) << sides << " sides";
    }
}

TEST(LineStrip, IsAsWideAsAskedWhereAFingerHasDrawnItInSmallSteps) {
    // 20 pixels wide: along the diagonal in steps of one pixel and of six, in quick strokes that climb slowly, and with
    // one small step between two long strokes.
    for (const auto& [stroke, climb, count] : {std::tuple{1.0f, 1.0f, 50}, {6, 6, 20}, {8, 1, 20}, {100, 4, 2}}) {
        std::vector<Vector3f> points;
        for (int step = 0; step < 2 * count; ++step) {
            // The two integer divisions take turns, so the points form a staircase: with a stroke
            // of 6 and a climb of 6 they are (0, 0), (6, 0), (6, 6), (12, 6) and so on.
            points.emplace_back(stroke * ((step + 1) / 2), climb * (step / 2), -100);
        }
        // This is at right angles to the staircase as a whole, not to a single step, and points to
        // the left, where the odd vertices are.
        const Vector3f across = Normalize(Vector3f{-climb, stroke, 0});
        for (const bool orthographic : {true, false}) {
            std::vector<ColoredVertex> strip(kMaxVerticesPerLinePoint * points.size());
            strip.resize(BuildLineStrip({20, 20}, {}, points, strip.data(), orthographic));
            for (size_t i = 2; i + 2 < strip.size(); i += 2) {  // An end lies across its own segment.
                const float width = Dot(strip[i + 1].position - strip[i].position, across);
                EXPECT_NEAR(width, 20, 3.5f) << "vertex " << i << " of strokes of " << stroke;
            }
        }
    }
}

TEST_F(Effects, ALineRunsThroughItsPointsInItsColours) {
    LineRenderer& line = SpawnRenderer<LineRenderer>();
    line.SetParameters({1, 1, kRed, kBlue});
    line.SetPosition(0, {-4, 0, 4});
    line.SetPosition(1, {4, 0, 4});
    // The line has two points unless told otherwise, so index 2 is refused with a message and the
    // first two stay as they are.
    line.SetPosition(2, {});
    EXPECT_TRUE(engine.log.Contains("LineRenderer.SetPosition index out of bounds!"));
    line.FindComponent<Transform>()->SetPosition({0, 2, 0});
    // The points are in world space, so raising the object by 2 moves nothing. The centre of pixel
    // 32 lies at x = 0.0625, about 51% of the way from red to blue, which leaves a little less red
    // than blue.
    EXPECT_THAT(RenderCentre(), IsColor(ColorRGBA32{126, 0, 129, 255}));
    // A width of 1 covers 4 pixels above and below the middle, so row 37 is clear of the line.
    EXPECT_EQ(Pixel(32, 37), kBlack);

    line.SetUseWorldSpace(false);
    EXPECT_EQ(RenderCentre(), kBlack);
    // Now the points follow the object, and 2 units up are 16 pixels.
    EXPECT_NE(Pixel(32, 48), kBlack);
    line.SetVertexCount(std::numeric_limits<int>::max());
    EXPECT_TRUE(engine.log.Contains("LineRenderer.SetVertexCount is too large."));
    line.SetVertexCount(-3);
    // A negative count leaves nothing to draw, so the renderer has no node in the scene.
    EXPECT_FALSE(line.HasVisibleNode());
}

TEST_F(Effects, ALineShowsItsFrontAlsoBelowAMirroredObjectAndWhereItTurnsBack) {
    LineRenderer& line = SpawnRenderer<LineRenderer>();
    line.SetMaterial(&CreateMaterial("Cull Back ColorMaterial AmbientAndDiffuse"), 0);
    line.SetUseWorldSpace(false);
    line.SetPosition(0, {-1, 0, 4});
    line.SetPosition(1, {1, 0, 4});
    // A negative scale mirrors the line, which would turn its winding round and let Cull Back
    // remove it.
    for (const float side : {4.0f, -4.0f}) {
        line.FindComponent<Transform>()->SetLocalScale({side, 1, 1});
        EXPECT_EQ(RenderCentre(), kWhite) << side;
        // The centre of this pixel lies at x = 3.56. Unscaled, the line would end at x = 1, so it
        // is white only if the scale of 4 applies.
        EXPECT_EQ(Pixel(60, 32), kWhite) << "it grows with its object";
    }

    line.SetVertexCount(3);
    // The scale is still -4, so the line now runs from x = 4 to -4 and back to 4 while it climbs
    // to y = 2. The way back passes x = 0 at y = 1, which is row 40.
    line.SetPosition(2, {-1, 2, 4});
    EXPECT_EQ(RenderCentre(), kWhite);
    EXPECT_EQ(Pixel(32, 40), kWhite);
}

TEST_F(Effects, ALineIsDrawnOverTheWindowBehindItAlsoInTheSameMaterial) {
    // Neither surface writes depth, so only the drawing order decides which one shows. The nearer
    // line must come last, although both share one material and one queue.
    Material& glass = CreateMaterial("Cull Off ZWrite Off ColorMaterial AmbientAndDiffuse");
    glass.SetRenderQueue(kTransparentQueue);
    AddQuad(glass, {0, 0, 6});
    LineRenderer& line = SpawnRenderer<LineRenderer>();
    line.SetMaterial(&glass, 0);
    line.SetParameters({1, 1, kRed, kRed});
    line.SetPosition(0, {-1, 0, 4});
    line.SetPosition(1, {1, 0, 4});
    EXPECT_EQ(RenderCentre(), kRed);
}

TEST_F(Effects, AWideLineShowsUntilAllOfItIsOutOfSight) {
    // The view is 8 units wide at the line, whose middle lies 1.5 beyond the edge. It reaches back in by half a unit.
    LineRenderer& line = SpawnRenderer<LineRenderer>();
    line.SetPosition(0, {5.5f, -3, 4});
    line.SetPosition(1, {5.5f, 3, 4});
    line.FindComponent<Transform>()->SetLocalScale({0.5f, 2, 1});
    engine.RunFrames();
    // At a width of 1 the line reaches in only to x = 5, and the view ends at 4.
    EXPECT_EQ(Pixel(62, 32), kBlack);
    line.SetParameters({4, 4});
    engine.RunFrames();
    EXPECT_EQ(Pixel(62, 40), kWhite);
    // The bounds are local, so they must undo the scale for the width: 2 / 0.5 = 4 in x, (3 + 2) /
    // 2 = 2.5 in y, and 2 in z. Bounds without this would let a visible line be culled.
    EXPECT_EQ(line.GetLocalAABB().m_Extent, (Vector3f{4, 2.5f, 2})) << "the width does not scale";

    // The two edges of a corner meet farther out than half the width.
    line.SetVertexCount(3);
    line.SetPosition(2, {11.5f, -3, 4});
    const AABB corner = line.GetWorldAABB();
    // The corner at y = 3 has an angle of 45 degrees, and half the width is 2. Bounds padded by 2
    // alone would end at y = 5, but they have to pass 5.83.
    EXPECT_GT(corner.m_Center.y + corner.m_Extent.y, 3 + 2 * std::sqrt(2.0f));
    line.SetVertexCount(2);
    EXPECT_EQ(line.GetWorldAABB().m_Center.x, 5.5f) << "the third point is gone";
    line.SetParameters({1, 1});
    EXPECT_EQ(RenderCentre(), kBlack);
    // Moving the points of a line that was out of sight must renew its bounds, or it would stay
    // culled.
    for (const int end : {0, 1}) line.SetPosition(end, {0, -3.0f + 6 * end, 4});
    EXPECT_EQ(RenderCentre(), kWhite);
}

TEST_F(Effects, ATrailShowsUntilAllOfItsWidthIsOutOfSight) {
    TrailRenderer& trail = SpawnRenderer<TrailRenderer>();
    for (int frame = 0; frame < 20; ++frame) {
        // The trail's middle is 0.3 outside the view, and half its width brings it back to x =
        // 3.8. Pixel 63 lies at 3.94. The wide tolerance there allows for fading with age.
        trail.FindComponent<Transform>()->SetPosition({4.3f, -1 + 0.11f * static_cast<float>(frame), 4});
        engine.RunFrames();
    }
    EXPECT_THAT(Pixel(63, 39), IsColor(kWhite, 60));
}

TEST_F(Effects, ATrailBeginsAtItsObjectAndOutlastsItInTheView) {
    camera.SetSettings(Orthographic(300));
    TrailRenderer& trail = SpawnRenderer<TrailRenderer>();
    for (const float x : {-0.3f, -0.15f, 0.0f, 0.09f}) {  // The last step is too short for a point of its own.
        trail.FindComponent<Transform>()->SetPosition({x, 0, 4});
        engine.RunFrames();
    }
    // No point was recorded at 0.09, so the strip has to run on from the last point to the object
    // itself.
    EXPECT_THAT(Pixel(50, 32), IsColor(kWhite, 60));
    // The object leaves the view at once. What it left behind still shows only if the bounds cover
    // the old points as well as the object.
    trail.FindComponent<Transform>()->SetPosition({90, 0, 4});
    engine.RunFrames();
    EXPECT_THAT(Pixel(50, 32), IsColor(kWhite, 60));
}

TEST_F(Effects, ATrailFollowsItsObjectAgesAndTakesTheObjectAlong) {
    TrailRenderer& trail = SpawnRenderer<TrailRenderer>();
    trail.SetAutodestruct(true);
    trail.SetWidths(1, 0.25f);
    // A PPtr turns null once its object is destroyed, so it can be asked later where a plain
    // reference would dangle.
    const PPtr<GameObject> owner = trail.GetGameObject();
    for (int frame = 0; frame < 40; ++frame) {
        trail.FindComponent<Transform>()->SetPosition({-1.2f + 0.06f * static_cast<float>(frame), 0, 4});
        engine.RunFrames();
    }
    EXPECT_EQ(trail.GetPointCount(), 20u) << "every second step passes the least distance";
    // Both this row and the next check lie 0.31 above the middle. Half the width shrinks from 0.5
    // at the object to 0.125 at the tail, so the row is inside near the head and outside near the
    // tail.
    EXPECT_EQ(Pixel(38, 34), kWhite);
    EXPECT_EQ(Pixel(26, 34), kBlack) << "the tail is thin";
    EXPECT_LT(Pixel(23, 32).a, 100) << "and fades";

    // After four seconds no point has expired yet. The next 1.5 seconds pass with the trail
    // disabled, so it neither drops points nor destroys its owner until it is enabled again.
    engine.RunFrames(16, 0.25);
    EXPECT_EQ(trail.GetPointCount(), 20u);
    trail.SetEnabled(false);
    engine.RunFrames(6, 0.25);
    // This has to stop the test, since the next line uses the trail, which would be gone along
    // with its owner.
    ASSERT_NE(owner.Dereference(), nullptr) << "a disabled trail rests";
    trail.SetEnabled(true);
    engine.RunFrames(2);
    EXPECT_EQ(owner.Dereference(), nullptr);
}

TEST_F(Effects, ABulletThatComesBackFromAPoolBeginsANewTrail) {
    TrailRenderer& trail = SpawnRenderer<TrailRenderer>();
    trail.SetAutodestruct(true);
    const auto fly = [&](float y) {
        for (int frame = 0; frame < 5; ++frame) {
            trail.FindComponent<Transform>()->SetPosition({-2 + 0.5f * static_cast<float>(frame), y, 4});
            engine.RunFrames();
        }
    };
    fly(2);
    EXPECT_EQ(trail.GetPointCount(), 5u);
    // Deactivation must drop the old points, so that the single point after the next frame is the
    // new start. With autodestruct on, the object must also survive being emptied this way.
    trail.GetGameObject()->DeactivateComponents();
    trail.FindComponent<Transform>()->SetPosition({-2, -2, 4});
    trail.GetGameObject()->Activate();
    engine.RunFrames();
    EXPECT_EQ(trail.GetPointCount(), 1u);
    fly(-2);
    EXPECT_EQ(trail.GetPointCount(), 5u);
    // A strip joining the old end (0, 2) to the new start (-2, -2) would pass x = -0.97 at this
    // height, and the pixel lies at -0.94.
    EXPECT_EQ(Pixel(24, 32), kBlack) << "between the two";
}

TEST_F(Effects, TheSkyFillsWhatTheSceneLeavesEmpty) {
    Material& sky = Material::CreateMaterial(LoadBuiltinShader("skybox.shader"));
    GetRenderSettings().SetSettings({.skyboxMaterial = &sky});
    AddQuad(CreatePlainMaterial({0, 1, 0, 1}), {-400, 0, 900}, Vector3f::kOne * 100);
    // The smoke leaves no depth behind, so a sky drawn after it would paint over it. The sky
    // therefore has to come before the transparent queue.
    Material& smoke = CreatePlainMaterial({1, 0, 0, 1}, "ZWrite Off");
    smoke.SetRenderQueue(kTransparentQueue);
    AddQuad(smoke, {400, 0, 900}, Vector3f::kOne * 100);
    engine.RunFrames();
    EXPECT_EQ(Pixel(18, 32), kGreen);
    EXPECT_EQ(Pixel(46, 32), kRed) << "before the sky, though it leaves no depth";

    camera.FindComponent<Transform>()->SetPosition({9000, 9000, 9000});  // The sky goes along.
    const std::pair<const char*, Vector3f> views[] = {{"_FrontTex", {0, 0, 0}},  {"_BackTex", {0, 180, 0}},
                                                      {"_RightTex", {0, 90, 0}}, {"_LeftTex", {0, -90, 0}},
                                                      {"_UpTex", {-90, 0, 0}},   {"_DownTex", {90, 0, 0}}};
    for (const auto& [picture, angles] : views) {
        // Texels go from the bottom row up, so the last one is the upper right. A view of 90
        // degrees shows one face in full, and a face that was mirrored or turned would put the red
        // elsewhere.
        sky.SetTexture(FastPropertyName(picture), &CreateTexture(2, 2, {kWhite, kWhite, kWhite, kRed}));
        camera.FindComponent<Transform>()->SetLocalEulerAngles(angles);
        engine.RunFrames();
        EXPECT_EQ(Pixel(62, 62), kRed) << picture << ", at the upper right";
        // Turns the face white again, so that red can come only from the face under test.
        sky.SetTexture(FastPropertyName(picture), &CreateTexture(1, 1, {kWhite}));
    }
    camera.SetSettings({.orthographic = true});
    RenderCentre();
    EXPECT_EQ(Pixel(2, 2), kWhite);
    // The camera's own Skybox wins over the one in the render settings, and clearing to a solid
    // colour wins over both.
    AddComponent<Skybox>(*camera.GetGameObject())->SetMaterial(&CreateMaterial("Cull Off Color (0, 0, 1, 1)"));
    EXPECT_EQ(RenderCentre(), kBlue);
    camera.SetSettings({.clearFlags = Camera::ClearFlags::kSolidColor, .backgroundColor = ColorRGBAf::kWhite});
    EXPECT_EQ(RenderCentre(), kWhite);
}

TEST_F(Effects, AHaloGlowsAroundItsLightAndFadesCloseUp) {
    LoadBuiltinShader("Internal-Halo.shader");
    GetRenderSettings().SetSettings({.haloStrength = 1});
    Light& light = AddLight(engine, {.color = {1, 0, 0, 1}, .intensity = 0.8f, .range = 4, .drawHalo = true});
    // The values fit a fade of distance / range - 1, held between 0 and 1: at 8 the full 0.8 * 255
    // = 204, at 7 three quarters of it, 153, and inside the range of 4 nothing.
    for (const auto& [distance, red] : {std::pair{8.0f, 204}, {7.0f, 153}, {3.9f, 0}}) {
        light.FindComponent<Transform>()->SetPosition({0, 0, distance});
        EXPECT_NEAR(RenderCentre().r, red, 2) << distance;
    }
    light.FindComponent<Transform>()->SetPosition({0, 0, 8});
    RenderCentre();
    // At a distance of 8 there are 4 pixels to the unit, so these pixels lie 2.6 and 4.4 units
    // from the light, on either side of the halo's rim.
    EXPECT_THAT(std::pair(Pixel(42, 32).r, Pixel(49, 32).r), testing::Pair(testing::Gt(0), 0)) << "four units wide";
    // The black quad stands between the camera and the light, and would cover a glow whose depth
    // was that of the light itself.
    MeshRenderer& bulb = AddQuad(CreatePlainMaterial(ColorRGBAf::kBlack), {0, 0, 7});
    EXPECT_NEAR(RenderCentre().r, 204, 2) << "before the bulb";
    bulb.SetEnabled(false);
    light.SetEnabled(false);
    EXPECT_EQ(RenderCentre(), kBlack);

    GameObject& lantern = engine.CreateGameObject();
    lantern.FindComponent<Transform>()->SetPosition({0, 0, 10});
    Halo& glow = *AddComponent<Halo>(lantern);
    EXPECT_NEAR(RenderCentre().g, 128, 2);
    // The mask leaves out layer 0, which holds both the lantern and the light. The light's halo
    // returns only once its object moves to layer 5.
    camera.SetSettings({.backgroundColor = ColorRGBAf::kBlack, .cullingMask = {~1u}});
    EXPECT_EQ(RenderCentre(), kBlack);
    light.SetEnabled(true);
    for (const auto& [layer, red] : {std::pair{0, 0}, {5, 204}}) {
        light.GetGameObject()->SetLayer(layer);
        EXPECT_NEAR(RenderCentre().r, red, 2) << "on layer " << layer;
    }
    glow.SetEnabled(false);
    glow.SetEnabled(true);
    EXPECT_NEAR(RenderCentre().r, 204, 2) << "whatever other lamps go off and on";
    GetRenderSettings().SetSettings({.haloStrength = 0.5f});
    EXPECT_NEAR(RenderCentre().r, 102, 2) << "in a level with weaker halos";
}

TEST_F(Effects, ALakeOrABackdropDoesNotHideALampsGlow) {
    LoadBuiltinShader("Internal-Halo.shader");
    GameObject& lantern = engine.CreateGameObject();
    lantern.FindComponent<Transform>()->SetPosition({0, 0, 10});
    AddComponent<Halo>(lantern);
    Material& lake = CreatePlainMaterial(ColorRGBAf::kBlack, "ZWrite Off");
    AddQuad(lake, {0, 0, 12});
    // The lake lies behind the lamp but writes no depth, so it hides a glow drawn before it. Halos
    // must thus follow queue 3000 and precede 3001.
    for (const auto& [queue, glow] : {std::pair{2000, 128}, {3000, 128}, {3001, 0}}) {
        lake.SetRenderQueue(queue);
        EXPECT_NEAR(RenderCentre().g, glow, 2) << queue;
    }
}

TEST_F(Effects, AFlareFadesInWhileInSightAndOutAtHalfTheSpeed) {
    LoadBuiltinShader("Internal-Flare.shader");
    AddComponent<FlareLayer>(*camera.GetGameObject());
    Flare& flare = CreateObject<Flare>();
    // Here the texture is a grid of two by two pictures, counted from the upper left: number 3 is
    // the red texel, and number 0, the default, the green one.
    flare.SetTexture(&CreateTexture(2, 2, {kBlack, kRed, kGreen, kBlack}), Flare::kGrid + 1);
    flare.GetElements() = {{.m_ImageIndex = 3, .m_Size = 10, .m_Zoom = false},
                           {.m_Position = 2, .m_Size = 10, .m_Zoom = false}};
    Light& light = AddLight(engine, {.flare = &flare}, {5, 0, 10});

    Fence::isUp = false;
    // Ten frames in sight bring 0.6, or 0.06 a frame. Ten more behind the fence take away only
    // 0.3.
    engine.RunFrames(10);
    EXPECT_THAT(Pixel(48, 32), IsColor(ColorRGBAf{0.6f, 0, 0, 1}));
    EXPECT_THAT(Pixel(16, 32), IsColor(ColorRGBAf{0, 0.6f, 0, 1}))
        << "the second element is mirrored through the centre";
    Fence::isUp = true;
    engine.RunFrames(10);
    EXPECT_THAT(Pixel(48, 32), IsColor(ColorRGBAf{0.3f, 0, 0, 1}));

    Fence::isUp = false;
    light.SetEnabled(false);
    LensFlare& glint = *AddComponent<LensFlare>(*light.GetGameObject());
    glint.SetFlare(&flare);
    glint.AwakeAfterLoad(AwakeMode::kDefault);
    // Twenty frames at 0.06 would make 1.2, so the new flare is at its full strength even if it
    // starts from nothing.
    engine.RunFrames(20);
    EXPECT_THAT(Pixel(48, 32), IsColor(kRed));
}

TEST_F(Effects, AFlaresPicturesLieWhereItsLayoutSays) {
    Flare& flare = CreateObject<Flare>();
    const std::tuple<int, uint32_t, Rectf> cells[] = {
        {Flare::kOneLargeFourSmall, 0, {0, 0, 1, 0.5f}},
        {Flare::kOneLargeFourSmall, 4, {0.5f, 0.75f, 0.5f, 0.25f}},
        {Flare::kOneLargeTwoMediumEightSmall, 2, {0, 0.75f, 0.5f, 0.25f}},
        {Flare::kOneLargeTwoMediumEightSmall, 10, {0.75f, 0.875f, 0.25f, 0.125f}}};
    for (const auto& [layout, index, cell] : cells) {
        // No texture is needed, as the layout alone fixes the cells. The indices include the last
        // picture of each layout: 1 + 4 gives 4, and 1 + 2 + 8 gives 10.
        flare.SetTexture(nullptr, layout);
        EXPECT_EQ(flare.GetCell(index), cell) << layout << ", " << index;
    }
}

TEST_F(Effects, TheFlareOfASunTurnsZoomsAndFadesInFog) {
    LoadBuiltinShader("Internal-Flare.shader");
    AddComponent<FlareLayer>(*camera.GetGameObject());
    Flare& flare = CreateObject<Flare>();
    flare.SetTexture(&CreateTexture(1, 1, {kRed}), Flare::kGrid);
    flare.GetElements() = {{.m_Size = 50, .m_Zoom = true}};
    // A directional light has its flare where the light comes from, not where its object stands.
    // Turned by 180 degrees it shines against the view, so the flare sits in the middle.
    AddLight(engine, {.type = LightType::kDirectional, .flare = &flare}, {-7, 9, 0})
        .FindComponent<Transform>()
        ->SetLocalEulerAngles({0, 180, 0});
    Fence::isUp = false;

    engine.RunFrames(10);
    EXPECT_THAT(std::pair(Pixel(40, 32).r > 0, Pixel(44, 32).r > 0), testing::Pair(true, false)) << "it still grows";
    engine.RunFrames(10);
    // At full size the square must reach the corner pixel, 14.5 away in x and y, but not 19.5 to
    // the side. Turned by 45 degrees it becomes a diamond, and the two pixels change places.
    EXPECT_THAT(std::pair(Pixel(46, 46), Pixel(51, 32)), testing::Pair(kRed, kBlack));
    flare.GetElements()[0].m_Rotate = true;
    engine.RunFrames();
    EXPECT_THAT(std::pair(Pixel(46, 46), Pixel(51, 32)), testing::Pair(kBlack, kRed));
    GetRenderSettings().SetSettings({.fog = true, .fogDensity = 10});
    EXPECT_EQ(RenderCentre(), kBlack);
}

}  // namespace
}  // namespace vexil
