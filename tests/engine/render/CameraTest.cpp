#include <png.h>
#include <sys/resource.h>

#include <csignal>

#include "base/FileSystem.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/render/Screenshot.h"
#include "engine/render/camera/RenderLayer.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/time/TimeManager.h"
#include "platform/storage/UserFolders.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/Probe.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;

constexpr ScreenOrientation kOrientations[] = {ScreenOrientation::kPortrait, ScreenOrientation::kPortraitUpsideDown,
                                               ScreenOrientation::kLandscapeLeft, ScreenOrientation::kLandscapeRight};

/// Stands in for the GUI layer, which the camera finds by its class ID.
class NotingGUILayer final : public RenderLayer {
    VEXIL_CLASS_WITH_ID(NotingGUILayer, RenderLayer, ClassID::kGUILayer, false)

    void Render() override { Probe::Note(RenderTexture::GetActive() ? "GUI in a texture" : "GUI"); }
    void AddToManager() override {}
};

class Cameras : public RenderFixture {
protected:
    // The device stands upright at 320 by 480 and is turned on its side, so the tests see a screen
    // of 480 by 320 with its centre at (240, 160).
    Cameras() : RenderFixture(320, 480, UseClass<Probe, NotingGUILayer>) {
        SetOrientation(ScreenOrientation::kLandscapeRight);
    }

    /// A pixel of the picture as the player sees it.
    ColorRGBA32 PicturePixel(float x, float y) {
        const ImageBuffer picture = device.ReadPicture(device.GetTargetRect());
        return *reinterpret_cast<const ColorRGBA32*>(picture.GetPixel(static_cast<int>(x), static_cast<int>(y)));
    }

    Probe& Watch(const Component& component) { return *AddComponent<Probe>(*component.GetGameObject()); }

    std::vector<std::string> JournalOfAFrame() {
        Probe::TakeJournal();
        RenderFrame();
        return Probe::TakeJournal();
    }

    Material& red = CreatePlainMaterial({1, 0, 0, 1});
};

TEST_F(Cameras, AWorldPointIsDrawnAtItsScreenPointInEveryOrientation) {
    Camera& camera = AddCamera(engine, {.viewport = {0.5f, 0.5f, 1, 1}});
    camera.FindComponent<Transform>()->SetLocalTRS({3, 2, 1}, NormalizeQuaternion(Quaternionf{0.02f, 0.05f, 0.1f, 1}),
                                                   Vector3f::kOne * 3);
    // The rectangle starts in the middle and asks for a full screen from there; what sticks out is
    // cut off, which leaves 240 by 160 pixels.
    EXPECT_EQ(camera.GetScreenViewportRect(), (Rectf{240, 160, 240, 160}));

    constexpr Vector3f kPoint = {2, 4, 11};
    AddQuad(red, kPoint, Vector3f::kOne * 0.4f);
    for (const bool orthographic : {false, true}) {
        camera.SetSettings({.backgroundColor = {0, 0, 1, 1},
                            .viewport = {0.5f, 0.25f, 0.4f, 0.7f},
                            .orthographic = orthographic,
                            .orthographicSize = 6});
        for (const ScreenOrientation orientation : kOrientations) {
            camera.SetEnabled(!orthographic);  // One that is off meanwhile fits the turned screen, too.
            SetOrientation(orientation);
            camera.SetEnabled(true);
            device.Clear(kClearAll, ColorRGBAf::kBlack);
            engine.RunFrames();

            const Vector3f screen = camera.WorldToScreenPoint(kPoint);
            const Rectf rect = camera.GetScreenViewportRect();
            EXPECT_EQ(PicturePixel(screen.x, screen.y), kRed);
            EXPECT_EQ(PicturePixel(rect.x + 1, rect.y + 1), kBlue);
            EXPECT_EQ(PicturePixel(rect.x - 2, rect.y - 2), kBlack);
            EXPECT_LT(Magnitude(camera.ScreenToWorldPoint(screen) - kPoint), 1e-3f);

            // The offset is taken along the camera's own axes, so one unit to the right and one
            // unit up must cover equally many pixels, whatever the orientation and the shape of
            // the viewport.
            const auto project = [&](const Vector3f& offset) {
                return camera.WorldToScreenPoint(kPoint +
                                                 camera.FindComponent<Transform>()->TransformDirection(offset));
            };
            EXPECT_NEAR(project(Vector3f::kXAxis).x - screen.x, project(Vector3f::kYAxis).y - screen.y, 0.1f)
                << "a square looks square";
        }
    }
}

TEST_F(Cameras, DrawInOrderOfDepthAndClearOnlyWhatTheyAreToldTo) {
    // The cameras are added out of order. By depth, red fills the screen, green then covers x
    // below 240 and blue x below 120. The last two must leave that as it is: one clears depth
    // only, the other starts at 1.2 times the width and so lies off the screen.
    AddCamera(engine, {.backgroundColor = {0, 0, 1, 1}, .viewport = {0, 0, 0.25f, 1}, .depth = 1, .cullingMask = {0}});
    AddCamera(engine, {.backgroundColor = {1, 0, 0, 1}, .depth = -1, .cullingMask = {0}});
    AddCamera(engine, {.backgroundColor = {0, 1, 0, 1}, .viewport = {0, 0, 0.5f, 1}, .cullingMask = {0}});
    AddCamera(engine, {.clearFlags = Camera::ClearFlags::kDepthOnly, .depth = 2});
    AddCamera(engine, {.viewport = {1.2f, 0, 1, 1}, .depth = 3});
    engine.RunFrames();
    EXPECT_THAT((std::vector{PicturePixel(60, 9), PicturePixel(180, 9), PicturePixel(300, 9)}),
                ElementsAre(kBlue, kGreen, kRed));
}

TEST_F(Cameras, AWeaponsOwnCameraDrawsItOverANearerWall) {
    AddQuad(CreatePlainMaterial({0, 1, 0, 1}), {0, 0, 2}, Vector3f::kOne * 4);
    AddQuad(red, {0, 0, 5}).GetGameObject()->SetLayer(8);
    AddCamera(engine, {.cullingMask = {~(1u << 8)}});
    // Clearing the depth alone keeps the green picture but forgets how near the wall is. Without
    // that, the quad at distance 5 would fail the depth test against the wall at 2.
    AddCamera(engine, {.clearFlags = Camera::ClearFlags::kDepthOnly, .depth = 1, .cullingMask = {1u << 8}});
    engine.RunFrames();
    EXPECT_EQ(PicturePixel(240, 160), kRed);
    EXPECT_EQ(PicturePixel(340, 160), kGreen);
}

TEST_F(Cameras, AnEditedCameraStaysBehindThoseThatCameLater) {
    Camera& view = AddCamera(engine, {.backgroundColor = {1, 0, 0, 1}, .cullingMask = {0}});
    AddCamera(engine, {.backgroundColor = {0, 1, 0, 1}, .cullingMask = {0}});
    // Waking a camera that is already registered must not move it behind others of equal depth in
    // the drawing order, or red would cover green.
    view.AwakeAfterLoad(AwakeMode::kDefault);
    EXPECT_EQ(RenderCentre(), kGreen);

    Camera::Settings settings = view.GetSettings();
    settings.depth = 1;
    view.SetSettings(settings);
    EXPECT_EQ(RenderCentre(), kRed);
}

TEST_F(Cameras, AnOffscreenCameraDrawsBeforeItsTextureIsShown) {
    RenderTexture& target = CreateObject<RenderTexture>();
    Material& monitor = CreateMaterial("SetTexture [_Picture] {}");
    monitor.SetTexture(FastPropertyName("_Picture"), &target);
    AddQuad(monitor, {0, 0, 5});
    AddCamera(engine, Orthographic());
    // Depth 9 would put this camera after the one on the screen, but its target texture brings it
    // forward, so the monitor shows this frame's green.
    AddCamera(engine, {.backgroundColor = {0, 1, 0, 1}, .depth = 9, .cullingMask = {0}, .targetTexture = &target});
    EXPECT_EQ(RenderCentre(), kGreen);
}

TEST_F(Cameras, LetShadersGlowWithTheTime) {
    AddCamera(engine, Orthographic());
    AddQuad(CreateMaterial("Color [_SinTime]"), {0, 0, 5});
    engine.RunFrames(10, 0.2);
    const ColorRGBA32 shown = RenderCentre();
    const auto time = static_cast<float>(GetTimeManager().GetTime());
    const ColorRGBAf sines(std::sin(time / 8), std::sin(time / 4), std::sin(time / 2), std::sin(time));
    EXPECT_THAT(shown, IsColor(sines)) << time;
    // This quad is nearer than the first and hides it. Its red is a twentieth of the time: at 2
    // seconds, 255 * 2 / 20 = 25.5.
    AddQuad(CreateMaterial("Color [_Time]"), {0, 0, 4});
    EXPECT_NEAR(RenderCentre().r, 255 * GetTimeManager().GetTime() / 20, 2);
}

TEST_F(Cameras, RunTheirStepsInOrder) {
    Camera& camera = AddCamera(engine, {});
    AddComponent<NotingGUILayer>(*camera.GetGameObject());
    Probe& script = Watch(camera);
    RenderObjectCall call(script, [](Behaviour&) { Probe::Note("OnRenderObject"); });
    GetRenderManager().AddRenderObjectCall(call);
    camera.GetImageFilters().AddFilter(
        {&script, [](Component&, RenderTexture*, RenderTexture*) { Probe::Note("OnRenderImage"); }});

    Probe& seen = Watch(AddQuad(red, {0, 0, 5}));
    seen.on["OnWillRenderObject"] = [] {};
    seen.GetGameObject()->RefreshSupportedMessages();
    EXPECT_THAT(JournalOfAFrame(),
                ElementsAre("Camera:OnPreCull", "Mesh:OnBecameVisible", "Mesh:OnWillRenderObject", "Camera:OnPreRender",
                            "Camera:OnPostRender", "OnRenderObject", "OnRenderImage", "GUI"));
}

TEST_F(Cameras, ViewerAndSignThatTurnToEachOtherJustBeforeThePictureAreSeenSo) {
    const Quaternionf away = EulerToQuaternion({0, Deg2Rad(180.0f), 0});
    Camera& camera = AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack});
    Transform& eye = *camera.FindComponent<Transform>();
    eye.SetRotation(away);
    Probe& script = Watch(camera);
    // The eye must turn before culling, or the sign would be culled as lying behind the camera. It
    // turns away again after rendering, so that each frame starts from the wrong direction.
    script.on["OnPreCull"] = [&] { eye.SetRotation(Quaternionf::kIdentity); };
    script.on["OnPostRender"] = [&] { eye.SetRotation(away); };
    Renderer& sign = AddQuad(red, {0, 0, 5});
    Transform& place = *sign.FindComponent<Transform>();
    place.SetRotation(away);
    // By now culling is over, so the sign's new rotation counts only if its matrix is read after
    // this message.
    Watch(sign).on["OnWillRenderObject"] = [&] { place.SetRotation(Quaternionf::kIdentity); };
    sign.GetGameObject()->RefreshSupportedMessages();
    EXPECT_EQ(RenderCentre(), kRed);
}

TEST_F(Cameras, ScriptsMayDisableOrDestroyAnythingWhileTheyRender) {
    const std::vector<std::function<void(Behaviour&, Renderer&)>> mischiefs = {
        [](Behaviour&, Renderer& renderer) { renderer.SetEnabled(false); },
        [](Behaviour&, Renderer& renderer) { DestroyObjectWithChecks(renderer.GetGameObject()); },
        [](Behaviour& camera, Renderer&) { camera.SetEnabled(false); },
        [](Behaviour& camera, Renderer&) { DestroyObjectWithChecks(camera.GetGameObject()); }};
    // This camera comes after each victim, so its note proves that the pass went on to the end.
    Watch(AddCamera(engine, {.depth = 1, .cullingMask = {0}}, "Last"));

    for (const char* event : {"OnPreCull", "OnBecameVisible", "OnWillRenderObject", "OnPreRender", "OnPostRender"}) {
        for (const auto& mischief : mischiefs) {
            Camera& camera = AddCamera(engine, {});
            Renderer& first = AddQuad(red, {0, 0, 5});
            Renderer& second = AddQuad(red, {0, 0, 6});
            const std::vector<PPtr<GameObject>> cast = {camera.GetGameObject(), first.GetGameObject(),
                                                        second.GetGameObject()};
            bool isDone = false;
            // All three objects listen, since an event may reach the camera or the renderers, and
            // the flag lets only the first do the mischief. The handlers refer to locals of this
            // round, so the survivors are destroyed before it ends.
            for (const PPtr<GameObject> actor : cast) {
                AddComponent<Probe>(*actor.Dereference())->on[event] = [&] {
                    if (!std::exchange(isDone, true)) mischief(camera, second);
                };
                actor->RefreshSupportedMessages();
            }
            EXPECT_THAT(JournalOfAFrame(), testing::Contains("Last:OnPostRender")) << event;
            EXPECT_TRUE(isDone) << event;
            for (const PPtr<GameObject> actor : cast) {
                if (actor.Dereference()) DestroyObjectWithChecks(actor.Dereference());
            }
        }
    }
    EXPECT_EQ(GetRenderManager().GetOnscreenCameras().size(), 1u);
}

TEST_F(Cameras, TheOnlyCameraMayDisableItselfBeforeItsHalosAreDrawn) {
    LoadBuiltinShader("Internal-Halo.shader");
    AddLight(engine, {.drawHalo = true}, {0, 0, 20});
    Camera& camera = AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack});
    // The camera switches itself off once its frame has begun, and that frame must still be
    // finished. The background is black, so the red in the centre comes from the halo.
    Watch(camera).on["OnPreRender"] = [&] { camera.SetEnabled(false); };
    EXPECT_NEAR(RenderCentre().r, 128, 3);
    EXPECT_EQ(GetRenderManager().GetCurrentCamera(), nullptr);
}

TEST_F(Cameras, ACameraEnabledDuringThePassStartsWithTheNextFrame) {
    Camera& late = AddCamera(engine, {.depth = 1}, "Late");
    Watch(late);
    late.SetEnabled(false);
    // The late camera has the greater depth and would be next in line, yet the pass must keep to
    // the cameras it began with.
    Watch(AddCamera(engine, {})).on["OnPreRender"] = [&] { late.SetEnabled(true); };
    EXPECT_THAT(JournalOfAFrame(), testing::Not(testing::Contains("Late:OnPreCull")));
    EXPECT_THAT(JournalOfAFrame(), testing::Contains("Late:OnPreCull"));

    // Moving while off must not count as motion: the jump to x = 9 gives no velocity, and only the
    // step from 9 to 10 between two rendered frames does.
    late.SetEnabled(false);
    late.FindComponent<Transform>()->SetPosition({9, 0, 0});
    late.SetEnabled(true);
    engine.RunFrames();
    EXPECT_EQ(late.GetVelocity(), Vector3f::kZero) << "it has not flown there";
    late.FindComponent<Transform>()->SetPosition({10, 0, 0});
    engine.RunFrames();
    EXPECT_GT(late.GetVelocity().x, 0);
}

TEST_F(Cameras, FiltersPassThePictureAlongInComponentOrderWhetherRenderedOrGrabbed) {
    // The vector is static so that the filter function can reach it without a capture. It outlives
    // a round and is therefore emptied before each one.
    static std::vector<std::tuple<Component*, RenderTexture*, RenderTexture*>> calls;
    const auto copy = [](Component& filter, RenderTexture* source, RenderTexture* destination) {
        calls.emplace_back(&filter, source, destination);
        ImageFilters::BlitCopy(source, destination);
    };
    LoadBuiltinShader("Internal-BlitCopy.shader");
    AddQuad(red, {5, 3, 5});
    Camera& camera = AddCamera(engine, Orthographic());
    // A braced list is evaluated from left to right, so the components end up in the order camera,
    // layer, probe. The filters are then added as 2, 0, 1 to show that the component order counts,
    // not the order of adding.
    const std::array<Component*, 3> filters = {&camera, AddComponent<NotingGUILayer>(*camera.GetGameObject()),
                                               &Watch(camera)};
    for (const int index : {2, 0, 1}) camera.GetImageFilters().AddFilter({filters[index], copy});

    for (const Camera::ClearFlags flags : {Camera::ClearFlags::kSolidColor, Camera::ClearFlags::kDepthOnly}) {
        Camera::Settings settings = Orthographic();
        settings.clearFlags = flags;
        camera.SetSettings(settings);
        device.Clear(kClearAll, ColorRGBAf::kBlack);
        calls.clear();
        engine.RunFrames();

        // Two textures are enough for three filters: the first goes to the spare, the spare back
        // to the first, and the last filter writes to null, the screen.
        const auto [owner, first, spare] = calls.at(0);
        EXPECT_THAT(calls, ElementsAre(std::tuple(filters[0], first, spare), std::tuple(filters[1], spare, first),
                                       std::tuple(filters[2], first, nullptr)));
        // The view is 20 units high over 320 pixels, 16 pixels a unit, so the quad at (5, 3) lies
        // 80 right of the centre and 48 above it. A picture turned over by the copies would miss
        // it.
        EXPECT_EQ(PicturePixel(240 + 80, 160 + 48), kRed);
    }
    ImageFilters::Blit(nullptr, nullptr, red, 2);
    EXPECT_EQ(engine.log.Count("Invalid pass number for Graphics.Blit"), 1);
}

TEST_F(Cameras, ThePartThatNoCameraCoversIsBlackAndDoesNotShowTheFrameBefore) {
    Camera& camera = AddCamera(engine, {});
    const auto corner = [&] {
        // The white stands for the picture of the frame before. The viewport leaves out the lowest
        // 32 of 320 rows, so pixel (1, 1) lies outside it.
        device.Clear(kClearColor, ColorRGBAf::kWhite);
        engine.RunFrames();
        return PicturePixel(1, 1);
    };
    using enum Camera::ClearFlags;
    for (const auto& [flags, expected] : {std::pair{kSkybox, kBlack}, {kSolidColor, kBlack}, {kNothing, kWhite}}) {
        camera.SetSettings({.clearFlags = flags, .backgroundColor = {0, 0, 1, 1}, .viewport = {0, 0.1f, 1, 0.8f}});
        EXPECT_EQ(corner(), expected) << static_cast<int>(flags);
    }
    camera.SetEnabled(false);
    EXPECT_EQ(corner(), kBlack);
}

TEST_F(Cameras, AFilterThatDrawsNothingChangesNothing) {
    LoadBuiltinShader("Internal-BlitCopy.shader");
    AddQuad(red, {0, 0, 5}, Vector3f::kOne * 100);
    AddCamera(engine, {.backgroundColor = {0, 0, 1, 1}, .depth = -1, .cullingMask = {0}});
    Camera::Settings settings = Orthographic();
    settings.viewport = {0.5f, 0, 0.5f, 0.5f};
    Camera& camera = AddCamera(engine, settings);
    AddComponent<NotingGUILayer>(*camera.GetGameObject());
    const auto ignore = [](Component&, RenderTexture*, RenderTexture*) {};
    // Each round adds another filter: first one that writes straight to the screen, then a pair
    // with a texture in between. As neither draws, the unfiltered picture has to get through the
    // whole chain.
    for (int count = 1; count <= 2; ++count) {
        camera.GetImageFilters().AddFilter({&camera, ignore});
        for (const ScreenOrientation orientation : kOrientations) {
            SetOrientation(orientation);
            device.Clear(kClearAll, ColorRGBAf::kBlack);
            EXPECT_THAT(JournalOfAFrame(), ElementsAre("GUI"));
            const Rectf rect = camera.GetScreenViewportRect();
            EXPECT_EQ(PicturePixel(rect.x + 1, rect.y + 1), kRed);
            EXPECT_EQ(PicturePixel(rect.GetXMax() - 2, rect.GetYMax() - 2), kRed);
            EXPECT_EQ(PicturePixel(rect.x - 2, rect.y + 1), kBlue);
            EXPECT_EQ(PicturePixel(rect.x + 1, rect.GetYMax() + 2), kBlue);
        }
    }
    // The camera dies after rendering but before the turn of its filters, so nobody but the render
    // pass can make the screen active again.
    Watch(camera).on["OnPostRender"] = [&] { DestroyObjectWithChecks(camera.GetGameObject()); };
    engine.RunFrames();
    EXPECT_EQ(RenderTexture::GetActive(), nullptr) << "whatever follows the cameras is drawn on the screen";
}

TEST_F(Cameras, ATextureThatNobodyClearsBeginsEmptyAndKeepsWhatWasSeen) {
    RenderTexture& target = CreateObject<RenderTexture>();
    AddCamera(engine, {.clearFlags = Camera::ClearFlags::kNothing, .targetTexture = &target});
    Renderer& scout = AddQuad(red, {0, 0, 5});
    // The first frame draws the scout, the second draws nothing and clears nothing, so the centre
    // stays red. The corner was never drawn and must be zero in every channel, alpha too.
    engine.RunFrames();
    DestroyObjectWithChecks(scout.GetGameObject());
    engine.RunFrames();
    RenderTexture::SetActive(&target);
    EXPECT_EQ(CentrePixel(), kRed);
    EXPECT_EQ(Pixel(2, 2), (ColorRGBA32{0, 0, 0, 0}));
}

TEST_F(Cameras, AFilteredCameraMayDrawOverWhatATextureShows) {
    LoadBuiltinShader("Internal-BlitCopy.shader");
    RenderTexture& target = CreateObject<RenderTexture>();
    AddCamera(engine, {.backgroundColor = {0, 1, 0, 1}, .cullingMask = {0}, .targetTexture = &target});
    Camera& camera =
        AddCamera(engine, {.clearFlags = Camera::ClearFlags::kDepthOnly, .depth = 1, .targetTexture = &target});
    // The filter draws nothing and its camera clears no colour, so the green of the camera before
    // it has to survive the detour through the filter.
    camera.GetImageFilters().AddFilter({&camera, [](Component&, RenderTexture*, RenderTexture*) {}});
    engine.RunFrames();
    RenderTexture::SetActive(&target);
    EXPECT_EQ(CentrePixel(), kGreen);
}

TEST_F(Cameras, ABlitTurnsOverASourceThatIsUpsideDown) {
    LoadBuiltinShader("Internal-BlitCopy.shader");
    RenderTexture& source = *GetRenderBufferManager().GetTempBuffer({8, 8});
    RenderTexture::SetActive(&source);
    device.Clear(kClearAll, ColorRGBAf::kBlack);
    // Only the lower half of the source becomes red. It appears near the bottom, at row 20, or
    // near the top, at row 300, once the source is marked as upside down.
    DrawQuad(*red.SetPass(0), {-1, -1, 2, 1});
    for (const bool isUpsideDown : {false, true}) {
        source.SetIsUpsideDown(isUpsideDown);
        ImageFilters::BlitCopy(&source, nullptr);
        EXPECT_EQ(PicturePixel(240, isUpsideDown ? 300 : 20), kRed);
    }
    GetRenderBufferManager().ReleaseTempBuffer(&source);
    // The pool may hand out the same buffer again, so the mark must be gone by then; a leftover
    // one would show as a negative texel height.
    EXPECT_GT(GetRenderBufferManager().GetTempBuffer({8, 8})->GetTexelSize().y, 0);
}

TEST_F(Cameras, ADisabledCameraCullsAndRendersOnDemand) {
    Camera& camera = AddCamera(engine, Orthographic());
    AddComponent<NotingGUILayer>(*camera.GetGameObject());
    AddQuad(red, {0, 0, 5}, Vector3f::kOne * 100);
    camera.SetEnabled(false);
    engine.RunFrames();
    const auto render = [&](const Camera::CullView& view, uint32_t flags) {
        Probe::TakeJournal();
        camera.CullWithParameters(view);
        camera.Render(flags);
        return std::pair(CentrePixel(), Probe::TakeJournal().size());
    };
    const Matrix4x4f ahead = camera.GetWorldToClipMatrix();
    const Matrix4x4f behind = Matrix4x4f(ahead).Scale({1, 1, -1});
    constexpr uint32_t kAll = Camera::kRenderSetsTarget | Camera::kRenderEvenIfDisabled;
    // The camera is off, and neither the flag for that nor the two true values of the view are
    // given: nothing is drawn, not even the GUI layer.
    EXPECT_THAT(render({{}, ahead}, Camera::kRenderSetsTarget), testing::Pair(kBlack, 0));
    EXPECT_THAT(render({{}, behind, true, true}, kAll), testing::Pair(kBlack, 1)) << "the GUI layer is drawn";
    EXPECT_THAT(render({{}, ahead, true, true}, kAll), testing::Pair(kRed, 1));

    RenderTexture& target = CreateObject<RenderTexture>();
    RenderTexture::SetActive(&target);
    // Without the flag that sets the target, the camera draws into the texture that the caller
    // made active and leaves it active.
    EXPECT_EQ(render({{}, ahead, true, true}, 0).first, kRed);
    EXPECT_EQ(RenderTexture::GetActive(), &target);
}

TEST_F(Cameras, ClipSpaceLeadsBackToTheWorldButThePlaneOfTheEyeHasNoPicture) {
    Camera& camera = AddCamera(engine, {.nearClip = 2, .farClip = 10});
    camera.FindComponent<Transform>()->SetPosition({1, 2, 3});
    Vector3f centreOfFarPlane;
    camera.GetClipToWorldMatrix().PerspectiveMultiplyPoint3({0, 0, 1}, centreOfFarPlane);
    EXPECT_LT(Magnitude(centreOfFarPlane - Vector3f{1, 2, 13}), 1e-4f);

    for (const float z : {3.0f, 4.0f}) {
        // The flag starts as the opposite of the expected result, so a call that never writes it
        // fails the test. The point at z = 3 lies in the plane of the eye, where the perspective
        // division has no result.
        bool succeeded = z == 3;
        camera.WorldToScreenPoint({5, 5, z}, &succeeded);
        EXPECT_EQ(succeeded, z != 3);
    }
}

TEST_F(Cameras, AReplacementShaderIsChosenByTag) {
    Camera& camera = AddCamera(engine, Orthographic());
    AddQuad(CreatePlainMaterial({1, 0, 0, 1}, "Tags { Kind = Leaf }"), {0, 0, 6});
    // This quad is nearer but has no Kind tag, so the replacement by that tag skips it and the
    // leaf behind it shows in green. With an empty tag no such choice is made and the first
    // subshader is used, which is blue.
    AddQuad(red, {0, 0, 5});
    Shader& shader = CreateShader(R"(Shader "R" { SubShader { Tags { Kind = Rock } Pass { Color (0, 0, 1) } }
                                                  SubShader { Tags { Kind = Leaf } Pass { Color (0, 1, 0) } } })");
    camera.SetReplacementShader(&shader, "Kind");
    EXPECT_EQ(RenderCentre(), kGreen);
    camera.Cull();
    camera.RenderWithShader(shader, "");
    EXPECT_EQ(CentrePixel(), kBlue);
}

TEST_F(Cameras, RepairTheirStoredSettings) {
    using enum Camera::ClearFlags;
    for (const auto& [stored, flags] :
         {std::pair{0x4100u, kSolidColor}, {0x100u, kDepthOnly}, {0u, kNothing}, {77u, kSkybox}}) {
        EXPECT_EQ(AddCamera(engine, {.clearFlags = Camera::ClearFlags{stored}}).GetSettings().clearFlags, flags);
    }
    // The clear flags are repaired by the time the camera has been added, the clip planes only by
    // the consistency check. Until then a view without any depth counts as not fit to render.
    Camera& flat = AddCamera(engine, {.nearClip = 0, .farClip = 0});
    EXPECT_FALSE(flat.IsValidToRender());
    flat.CheckConsistency();
    EXPECT_FLOAT_EQ(flat.GetSettings().farClip, 0.02f);
}

TEST_F(Cameras, AScreenshotIsTheUprightPicture) {
    const TemporaryFolder home;
    setenv("XDG_DATA_HOME", home.Path().c_str(), 1);
    AddCamera(engine, Orthographic());
    // The view is 30 by 20 units, so the quad's centre lies exactly on its top left corner. A
    // quarter of its 16 by 16 pixels remains: 8 by 8, counted below by their red bytes, as no
    // other byte is 255.
    AddQuad(red, {-15, 10, 5});
    engine.RunFrames();
    QueueScreenshot("overwritten.png");
    QueueScreenshot("shot.png");
    RenderTexture::SetActive(&CreateObject<RenderTexture>());  // As a script may leave it that takes a small picture.
    CaptureQueuedScreenshot();

    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&png, (GetDocumentsPath() + "/shot.png").c_str()));
    ASSERT_EQ(std::tuple(png.width, png.height, png.format), std::tuple(480u, 320u, uint32_t{PNG_FORMAT_RGB}));
    std::vector<uint8_t> rgb(PNG_IMAGE_SIZE(png));
    png_image_finish_read(&png, nullptr, rgb.data(), 0, nullptr);
    EXPECT_EQ(rgb[0], 255) << "the quad covers the top left corner";
    EXPECT_EQ(std::ranges::count(rgb, 255), 8 * 8);

    QueueScreenshot(GetDocumentsPath() + "/background.png");  // In full, as scripts write their own files.
    // The pixels are taken before the call returns, so clearing the screen to white cannot reach
    // the file. Stopping the thread waits for the write, which makes the file complete for the
    // comparison.
    CaptureQueuedScreenshot(ScreenshotWriter::kThread);
    device.Clear(kClearAll, ColorRGBAf::kWhite);
    StopScreenshotThread();
    std::string direct, background;
    ASSERT_TRUE(ReadStringFromFile(direct, GetDocumentsPath() + "/shot.png"));
    ASSERT_TRUE(ReadStringFromFile(background, GetDocumentsPath() + "/background.png"));
    EXPECT_EQ(background, direct);

    // The disk takes only the start of a file.
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered. The hard limit stays, because an ordinary process could not
    // raise it again afterwards.
    const rlimit full{100, limit.rlim_max};
    // By default this signal ends the process when a file grows past the limit; ignored, it lets
    // the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    QueueScreenshot("shot.png");
    CaptureQueuedScreenshot();
    setrlimit(RLIMIT_FSIZE, &limit);
    ASSERT_TRUE(ReadStringFromFile(background, GetDocumentsPath() + "/shot.png"));
    EXPECT_EQ(background, direct) << "the one from before stays";

    // The failed write above may have logged the same message, which would satisfy the check
    // below.
    engine.log.Clear();
    QueueScreenshot("no/such/folder.png");
    CaptureQueuedScreenshot();
    EXPECT_TRUE(engine.log.Contains("Failed to store screen shot"));
}

}  // namespace
}  // namespace vexil
