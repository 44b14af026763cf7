/*
 * Checks copies taken from the current target, both by a direct GrabPixels call and by a GrabPass
 * inside a shader. The direct tests paint noise, read a part of the target, grab the same part and
 * compare the two byte by byte. The shader tests put a pane that shows negatives between two quads
 * and look at three points of the picture. OnEveryScreen repeats a check for each mix of pixel
 * format, sharpness and orientation, because these decide where and how finely the screen's pixels
 * are stored.
 */
#include "base/math/XorshiftRandom.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/render/camera/Viewport.h"
#include "platform/GL.h"
#include "tests/support/Probe.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

class Grabs : public RenderFixture {
protected:
    // The sides differ, so a copy that mixes up width and height cannot pass.
    Grabs() : RenderFixture(32, 48, UseClass<Probe>) {}

    /// In each orientation and at each sharpness, with and without alpha.
    void OnEveryScreen(const std::function<void()>& check) {
        using enum ScreenOrientation;
        for (const GLenum format : {GL_RGBA8_OES, GL_RGB565_OES}) {
            for (int sharpness = 1; sharpness <= 4; ++sharpness) {
                // This makes 2 * 4 * 4 = 32 screens. The check runs on each of them, so it must
                // paint its own picture and undo any device state it sets.
                graphics.Reformat(format, sharpness);
                for (const auto orientation : {kPortrait, kPortraitUpsideDown, kLandscapeLeft, kLandscapeRight}) {
                    SCOPED_TRACE(testing::Message() << "format " << format << ", sharpness " << sharpness
                                                    << ", orientation " << static_cast<int>(orientation));
                    SetOrientation(orientation);
                    check();
                }
            }
        }
    }

    static RenderTexture& CreateTarget(int width, int height,
                                       RenderTextureFormat format = RenderTextureFormat::kARGB32) {
        RenderTexture& texture = CreateObject<RenderTexture>();
        texture.SetWidth(width);
        texture.SetHeight(height);
        texture.SetColorFormat(format);
        return texture;
    }

    /// Gives every pixel of the target, however fine, a colour of its own.
    void PaintNoise() {
        // A camera or an earlier check may have left a smaller viewport, and the noise has to
        // cover the whole target.
        device.SetViewport(device.GetTargetRect());
        DrawQuad(*m_Noise.SetPass(0));
    }

    /// Grabs a part of the target, and gives the largest step by which the copy differs from that part as it is read.
    int GrabAndCompare(const PixelRect& rect) {
        // The target is remembered because reading the copy back needs another one to be active,
        // and the caller goes on with the first.
        RenderTexture* target = RenderTexture::GetActive();
        // The rectangle is given as the viewer sees the screen, so it must be turned to the way
        // the device holds it. It may be at most 24 by 24, the size of m_Copy.
        const ImageBuffer expected = device.ReadPicture(OrientScreenRect(rect));
        m_Copy.GrabPixels(rect);

        RenderTexture::SetActive(&m_Copy);
        const ImageBuffer copy = device.ReadPicture({0, 0, rect.width, rect.height});
        RenderTexture::SetActive(target);
        int worst = 0;
        for (int i = 0; i < copy.GetRowBytes() * copy.GetHeight(); ++i) {
            worst = std::max(worst, std::abs(copy.GetData()[i] - expected.GetData()[i]));
        }
        return worst;
    }

    /// A red quad behind a pane that shows the negative of all behind it, and a green quad that is drawn after both.
    void AddPane(Camera& camera) {
        Shader& negative = CreateShader(R"(Shader "Negative" { SubShader { Tags { Queue = Transparent } GrabPass {}
            Pass { ZWrite Off SetTexture [_GrabTexture] { combine one - texture, texture } } } })");
        AddQuad(CreatePlainMaterial({1, 0, 0, 1}), kBehind);
        AddQuad(Material::CreateMaterial(negative), {0, 0, 5}, Vector3f::kOne * 20);
        AddQuad(CreatePlainMaterial({0, 1, 0, 1}, "Tags { Queue = Overlay }"), kInFront);
        // ExpectPaneInPicture projects its points with this camera, so AddPane has to come first.
        m_Camera = &camera;
    }

    void ExpectPaneInPicture() {
        const ImageBuffer picture = device.ReadPicture(device.GetTargetRect());
        // Red behind the pane turns to cyan, and the empty black background to white. The green
        // quad is drawn after the grab and stays green.
        for (const auto& [point, color] : {std::pair{kBehind, ColorRGBA32{0, 255, 255, 255}},
                                           {kInFront, kGreen},
                                           {Vector3f{-0.7f, 0.7f, 6}, kWhite}}) {
            // Projecting the points keeps the check valid for any orientation, target size and
            // viewport.
            const Vector3f screen = m_Camera->WorldToScreenPoint(point);
            const uint8_t* pixel = picture.GetPixel(static_cast<int>(screen.x), static_cast<int>(screen.y));
            EXPECT_THAT(*reinterpret_cast<const ColorRGBA32*>(pixel), IsColor(color));
        }
    }

    // The view covers only a part of the target, 20 by 30 pixels from (8, 6) on an upright screen.
    // A grab that ignored this offset would show the pane a shifted picture.
    const Camera::Settings kCorner = {.backgroundColor = ColorRGBAf::kBlack,
                                      .viewport = {0.25f, 0.125f, 0.625f, 0.625f},
                                      .orthographic = true,
                                      .orthographicSize = 2};

private:
    static constexpr Vector3f kBehind = {0.7f, 0.7f, 6}, kInFront = {0.7f, -0.7f, 4};

    Material& CreateNoise() {
        constexpr int kSide = 256;
        // The fixed seed gives the same noise in each run, so a failure can be repeated.
        XorshiftRandom random(1);
        std::vector<ColorRGBA32> pixels(kSide * kSide);
        for (ColorRGBA32& pixel : pixels) pixel = std::bit_cast<ColorRGBA32>(random.Next());
        // ZTest Always lets the noise cover the target whatever depth it holds.
        Material& material = CreateMaterial("Cull Off ZTest Always SetTexture [_Noise] { combine texture }");
        material.SetTexture(FastPropertyName("_Noise"), &CreateTexture(kSide, kSide, pixels));
        return material;
    }

    Material& m_Noise = CreateNoise();
    RenderTexture& m_Copy = CreateTarget(24, 24);
    Camera* m_Camera = nullptr;
};

TEST_F(Grabs, ACopyOfTheScreenIsUprightAndTheMeanOfItsFinerPixels) {
    OnEveryScreen([&] {
        PaintNoise();
        EXPECT_LE(GrabAndCompare({3, 5, 20, 11}), 3);
    });
}

TEST_F(Grabs, ARenderTextureIsCopiedAsItIsAndStaysTheTarget) {
    // The screen gets a coarser format, a higher sharpness and a turn, none of which may affect a
    // copy taken from a render texture.
    graphics.Reformat(GL_RGB565_OES, 3);
    SetOrientation(ScreenOrientation::kLandscapeLeft);
    for (const RenderTextureFormat format : {RenderTextureFormat::kARGB32, RenderTextureFormat::kRGB565}) {
        RenderTexture::SetActive(&CreateTarget(40, 30, format));
        PaintNoise();
        EXPECT_LE(GrabAndCompare({3, 5, 20, 11}), 1);

        const auto surfaces = [&] {
            return std::pair(device.GetActiveRenderColorSurface(), device.GetActiveRenderDepthSurface());
        };
        const auto before = surfaces();
        // The rectangle reaches beyond both the source and the copy on all sides. Even so, the
        // grab must leave the same colour and depth surfaces active.
        CreateTarget(8, 8).GrabPixels({-10, -10, 100, 100});
        EXPECT_EQ(surfaces(), before);
    }
    RenderTexture::SetActive(&CreateTarget(8, 8, RenderTextureFormat::kDepth));
    CreateTarget(8, 8).GrabPixels({0, 0, 8, 8});
    EXPECT_EQ(gl.GetError(), GLenum{GL_NO_ERROR}) << "a target without colour has nothing to copy";
}

TEST_F(Grabs, TheScissorNeitherCutsACopyNorIsLost) {
    OnEveryScreen([&] {
        PaintNoise();
        device.SetScissorRect({1, 2, 3, 4});
        device.SetScissorEnabled(true);
        // The scissor covers 3 by 4 pixels, so a grab that obeyed it would miss nearly all of the
        // 24 by 24.
        EXPECT_LE(GrabAndCompare({0, 0, 24, 24}), 3);

        // Clearing obeys the scissor. Exactly 12 white pixels show that the grab left it both
        // enabled and in its old place.
        device.Clear(kClearColor, ColorRGBAf::kWhite);
        device.SetScissorEnabled(false);
        EXPECT_EQ(std::ranges::count(ReadTarget(), kWhite), 3 * 4);
    });
}

TEST_F(Grabs, APassSeesWhatLiesBehindItAndTheSceneGoesOn) {
    Camera& camera = AddCamera(engine, kCorner);
    AddPane(camera);
    // Releasing a render texture makes the device forget what it knows of GL.
    RenderTexture& spare = CreateTarget(4, 4);
    // This runs before the camera renders, so the grab inside that frame meets a device that has
    // to set up its GL state again.
    AddComponent<Probe>(*camera.GetGameObject())->on["OnPreRender"] = [&] { spare.Create(); };
    OnEveryScreen([&] {
        engine.RunFrames();
        ExpectPaneInPicture();
    });
}

TEST_F(Grabs, APassSeesWhatLiesBehindItInAPartOfARenderTexture) {
    RenderTexture& target = CreateTarget(64, 48);
    Camera::Settings settings = kCorner;
    settings.targetTexture = &target;
    AddPane(AddCamera(engine, settings));
    engine.RunFrames();
    // The picture is read from the active target, which after the frame must be set to the
    // camera's texture again.
    RenderTexture::SetActive(&target);
    ExpectPaneInPicture();
}

}  // namespace
}  // namespace vexil
