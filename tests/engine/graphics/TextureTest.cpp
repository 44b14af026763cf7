/*
 * Draws textures on a 64 by 64 target and compares the pixels read back, or looks at the log and
 * the GL state where a refusal is expected. Most cases build a texture with Upload or
 * CreateTexture and hand one of its device ids to Show. The render texture cases start from
 * Describe, which only sets the wanted size; the device side comes later, with Create or
 * SetActive. Limits such as those in gGraphicsCaps are changed before the call they should
 * influence, and the log is cleared wherever an earlier message could satisfy a later check.
 */
#include "base/math/XorshiftRandom.h"
#include "engine/assets/TransferUtility.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/Cubemap.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/graphics/texture/Texture3D.h"
#include "platform/GL.h"
#include "tests/support/GraphicsFixture.h"

namespace vexil {
namespace {

class Textures : public GraphicsFixture {
protected:
    Textures() : GraphicsFixture(64, 64, UseClass<Texture3D>) {}

    /// Fills the current target with a device texture.
    void Show(TextureID texture, const Rectf& rect = {-1, -1, 2, 2}) {
        // Takes a bare device id, so either of the two copies of an odd-sized texture can be
        // shown. The id is set before SetPass, so that the pass is applied with it. The default
        // rectangle runs from -1 to 1 both ways, which is the whole target as long as the matrices
        // are identity.
        m_Viewer.GetProperties().GetOrCreateTexEnv(mainTex).SetTextureRaw(texture);
        DrawQuad(*m_Viewer.SetPass(0), rect);
    }

    // The bytes are repeated until the image data is full, all mip levels included, so a caller
    // gives just one texel or one compressed block. They must not be empty, as their count is the
    // divisor. Point filtering makes a pixel show one texel unblended.
    Texture2D& Upload(int width, int height, TextureFormat format, const std::vector<uint8_t>& bytes,
                      uint32_t flags = 0) {
        Texture2D& texture = CreateObject<Texture2D>();
        texture.InitTexture(width, height, format, flags);
        for (size_t i = 0; i < texture.GetImageData().size(); ++i) texture.GetImageData()[i] = bytes[i % bytes.size()];
        texture.GetSettings().m_FilterMode = FilterMode::kPoint;
        texture.UpdateImageDataDontTouchMipmap();
        return texture;
    }

    // Creates nothing on the device yet, so a test can still change the description before Create
    // or SetActive.
    RenderTexture& Describe(int width, int height, bool isPowerOfTwo = false) {
        RenderTexture& texture = CreateObject<RenderTexture>();
        texture.SetWidth(width);
        texture.SetHeight(height);
        texture.SetIsPowerOfTwo(isPowerOfTwo);
        return texture;
    }

    const FastPropertyName mainTex{"_MainTex"};

private:
    // Shows the texture untinted. ZTest Always lets a later Show paint over an earlier one at the
    // same depth.
    Material& m_Viewer = CreateMaterial("ZTest Always SetTexture [_MainTex] {}");
};

TEST_F(Textures, EveryFormatReachesTheRightChannels) {
    using enum TextureFormat;
    // Each row holds the bytes of one texel as they lie in memory. For kARGB4444 the bytes 0x23,
    // 0xF1 form the word 0xF123: alpha F, red 1, green 2, blue 3, each doubled to 0xFF, 0x11,
    // 0x22, 0x33. For kRGB565 the word is 0xF800, with only the five red bits set.
    const std::tuple<TextureFormat, std::vector<uint8_t>, ColorRGBA32> cases[] = {
        {kAlpha8, {40}, {0, 0, 0, 40}},
        {kARGB4444, {0x23, 0xF1}, {0x11, 0x22, 0x33, 0xFF}},
        {kRGB24, {10, 20, 30}, {10, 20, 30, 255}},
        {kRGB24b, {10, 20, 30}, {10, 20, 30, 255}},
        {kARGB32, {40, 10, 20, 30}, {10, 20, 30, 40}},
        {kRGB565, {0x00, 0xF8}, kRed},
        {kPVRTC4RGBA, {0xFF}, {0, 0, 0, 0}},
    };
    for (const auto& [format, bytes, expected] : cases) {
        Show(Upload(4, 4, format, bytes, Texture2D::kMipMap).GetTextureID());
        EXPECT_THAT(CentrePixel(), IsColor(expected, 0)) << static_cast<int>(format);
    }
    // Compares the whole log, so the other formats must stay silent and PVRTC must warn once, not
    // once per mip level.
    EXPECT_EQ(engine.log.Text(), "WARNING: PVRTC texture format is not supported, decompressing texture\n");
}

TEST_F(Textures, OnlyADeviceDecodesDXTAndWithoutOneItComesOutEmpty) {
    using enum TextureFormat;
    // The second number is how many channel swaps the log must report. Three matches the levels 4,
    // 2 and 1 of a mipmapped 4 by 4 texture.
    for (const auto& [format, swaps] : {std::pair{kDXT1, 0}, {kDXT3, 3}, {kDXT5, 3}}) {
        if (gGraphicsCaps.Supports(format)) {
            // The pattern works for both block sizes. DXT1 reads the eight bytes as two white end
            // colours and indices of zero; DXT3 and DXT5 read them once as alpha and once more as
            // that same white colour block.
            Show(Upload(4, 4, format, {0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0}, Texture2D::kMipMap).GetTextureID());
            EXPECT_EQ(CentrePixel().r, 255);
        }
        // Switching the format off takes the path without device support on every machine. The log
        // is cleared so that only the swaps of the next upload are counted.
        gGraphicsCaps.textureFormats[static_cast<size_t>(format)] = false;
        engine.log.Clear();
        Show(Upload(4, 4, format, {0xFF}, Texture2D::kMipMap).GetTextureID());
        EXPECT_EQ(CentrePixel().r, 0);
        EXPECT_EQ(engine.log.Count("swapping DXT channels"), swaps);
    }
}

TEST_F(Textures, ACompressedTextureOfAnOddSizeIsStretchedAndPaddedToo) {
    // The block has a full red base and no other base colour, so each texel decodes to nearly pure
    // red.
    Texture2D& texture = Upload(12, 12, TextureFormat::kETC1RGB, {0xFF, 0, 0, 0, 0, 0, 0, 0});
    for (const TextureID copy : {texture.GetMainTextureID(), texture.GetTextureID()}) {
        Show(copy);
        EXPECT_THAT(Pixel(20, 20), IsColor(kRed));
    }
    // Only the stretched copy reaches the far corner. Padded from 12 to 16, the picture covers
    // just 48 of the 64 pixels, which is why the loop above looks at pixel 20.
    Show(texture.GetMainTextureID());
    EXPECT_THAT(Pixel(62, 62), IsColor(kRed));
}

TEST_F(Textures, ATextureThatCannotBeUploadedSaysWhy) {
    // Upload leaves the mip levels as they were filled and so succeeds; UpdateImageData has to
    // rebuild them, which needs uncompressed texels.
    Upload(4, 4, TextureFormat::kETC1RGB, {0}, Texture2D::kMipMap).UpdateImageData();
    EXPECT_TRUE(engine.log.Contains("Rebuilding mipmaps of compressed textures is not supported"));

    Texture2D& forgetful = CreateTexture(1, 1, {kRed});
    forgetful.SetIsReadable(false);
    // The first upload still has the pixels and then drops them, as the texture is not readable.
    // The second finds nothing, hence one message from two calls.
    for (int upload = 0; upload < 2; ++upload) forgetful.UpdateImageData();
    EXPECT_EQ(engine.log.Count("No Texture memory available to upload"), 1);

    device.UploadTexture2D(forgetful.GetTextureID(), TextureDimension::k3D, {&kRed.r, 1, 1, TextureFormat::kRGBA32, 1},
                           0);
    EXPECT_TRUE(engine.log.Contains("Incorrect texture dimension!"));
}

TEST_F(Textures, ETC1DecodesAsTheDriverDoes) {
    if (!IsGLExtensionSupported("GL_OES_compressed_ETC1_RGB8_texture")) GTEST_SKIP();
    XorshiftRandom random(3);
    for (const int side : {64, 2}) {
        std::vector<uint8_t> blocks(TextureImageSize(side, side, TextureFormat::kETC1RGB));
        // The first three bytes of a block run from 32 to 223, so their upper five bits run from 4
        // to 27. With a difference of -4 to 3 the sum stays between 0 and 30. Side 2 covers an
        // image smaller than its one block.
        for (size_t i = 0; i < blocks.size(); ++i) {
            // A base colour plus its difference must stay within five bits.
            blocks[i] = static_cast<uint8_t>(i % 8 < 3 ? 32 + random.Next() % 192 : random.Next());
        }
        const TextureID texture = Upload(side, side, TextureFormat::kETC1RGB, blocks).GetTextureID();
        Show(texture);
        const std::vector<ColorRGBA32> ours = ReadTarget();

        // Show left this texture bound, so the call replaces its own decoded image with the
        // compressed blocks. The second picture then differs only in who decoded them.
        gl.CompressedTexImage2D(GL_TEXTURE_2D, 0, GL_ETC1_RGB8_OES, side, side, 0, static_cast<int>(blocks.size()),
                                blocks.data());
        Show(texture);
        EXPECT_TRUE(ReadTarget() == ours) << side;
    }
}

TEST_F(Textures, AnOddSizeGetsAStretchedAndAPaddedCopy) {
    std::vector<ColorRGBA32> pixels(100 * 60, kRed);
    for (int y = 0; y < 60; ++y) std::fill_n(&pixels[y * 100 + 50], 50, kBlue);
    Texture2D& texture = CreateTexture(100, 60, pixels);

    Show(texture.GetMainTextureID());
    // Stretched to the full width, the edge between the colours falls at 32, where filtering may
    // mix them; hence the look at 30 and 33.
    EXPECT_THAT(std::pair(Pixel(30, 9), Pixel(33, 9)), testing::Pair(kRed, kBlue));
    Show(texture.GetTextureID());
    // Padded to 128 texels, the edge at texel 50 lands on pixel 50 * 64 / 128 = 25, and stays
    // sharp.
    EXPECT_THAT(std::pair(Pixel(24, 9), Pixel(25, 9)), testing::Pair(kRed, kBlue));
    // This pixel lies in the padding, beyond 100 by 60, which must continue the blue border
    // texels.
    EXPECT_EQ(Pixel(63, 63), kBlue);

    ShaderLang::PropertySheet sheet;
    sheet.SetTexture(mainTex, &texture);
    // The texel size follows the padded 128 by 64, not the 100 by 60 that was asked for.
    EXPECT_EQ(*sheet.GetVector(FastPropertyName("_MainTex_TexelSize")), (Vector4f{1 / 128.0f, 1 / 64.0f, 128, 64}));
}

TEST_F(Textures, TheMasterLimitSkipsLevelsAndExtractionPicksOne) {
    Texture2D& texture = Upload(256, 256, TextureFormat::kAlpha8, {0}, Texture2D::kMipMap);
    // Each of the nine levels, from 256 down to 1, is filled with its own number, so the alpha
    // read back names the level that was sampled.
    for (int level = 0; level < 9; ++level) {
        const ImageView image = texture.GetImageView(0, level);
        std::memset(image.GetData(), level, image.GetWidth() * image.GetHeight());
    }
    // The quad is 64 units wide where the screen is 2, thus 2048 pixels for 256 texels. Enlarged
    // that much, the largest level on the device is sampled. A limit of 20 stops at the last
    // level, 8. Zero comes last so that the checks below find all levels.
    for (const auto& [limit, level] : {std::pair{2, 2}, {20, 8}, {0, 0}}) {
        Texture::SetMasterTextureLimit(limit);
        Show(texture.GetTextureID(), {-1, -1, 64, 64});
        EXPECT_EQ(CentrePixel().a, level);
    }
    if (gGraphicsCaps.hasMipBias) {
        // Eightfold enlargement means a level of -3, and the bias of 5 moves it to 2.
        texture.GetSettings().m_MipBias = 5;
        Material& road = CreateMaterial("ZTest Always SetTexture [_MainTex] {}");
        road.SetTexture(mainTex, &texture);
        DrawQuad(*road.SetPass(0), {-1, -1, 64, 64});
        EXPECT_EQ(CentrePixel().a, 2) << "eight times as large as its picture";
    }
    // A side of 64 matches level 2 exactly; 300 exceeds even the largest level, which then has to
    // do.
    for (const auto& [side, level] : {std::pair{64, 2}, {300, 0}}) {
        const ImageBuffer image(side, side, TextureFormat::kAlpha8);
        ASSERT_TRUE(texture.ExtractImage(image));
        EXPECT_EQ(*image.GetData(), level);
    }

    texture.SetIsReadable(false);
    texture.UpdateImageData();
    EXPECT_FALSE(texture.ExtractImage(ImageBuffer(1, 1, TextureFormat::kAlpha8)));
    EXPECT_TRUE(engine.log.Contains("Texture is not accessible."));
}

TEST_F(Textures, SettingsAndPartialUpdatesReachTheDevice) {
    Texture2D& texture = CreateTexture(2, 1, {kRed, kRed});
    // In ARGB order this is alpha 255 and blue 255. It replaces only the right one of the two red
    // texels.
    const uint8_t opaqueBlue[] = {255, 0, 0, 255};
    device.UploadTextureSubData2D(texture.GetTextureID(), 0, {1, 0, 1, 1}, TextureFormat::kARGB32, opaqueBlue);
    texture.SetFilterMode(FilterMode::kTrilinear);
    Show(texture.GetTextureID());
    // The centre of pixel 0 lies at 1/64 of a texel, 0.484 short of the left texel's centre. With
    // repeat, that share comes from the blue texel at the other end: 0.484 * 255 is about 124,
    // leaving 131 for red. Clamping removes the blue.
    EXPECT_THAT(Pixel(0, 0), IsColor(ColorRGBA32{131, 0, 124, 255})) << "the far edge bleeds in";
    texture.SetWrapMode(TextureWrapMode::kClamp);
    Show(texture.GetTextureID());
    EXPECT_THAT(Pixel(0, 0), IsColor(kRed));

    using enum AnisotropicFilteringMode;
    // Requests above 16 are cut to 16. Forcing lifts a 1 to 9, but a texture that asks for 0 keeps
    // out of it and gets 1.
    for (const auto& [mode, asked, effective] :
         {std::tuple{kDisabled, 8, 1}, {kPerTexture, 4, 4}, {kPerTexture, 20, 16}, {kForced, 1, 9}, {kForced, 0, 1}}) {
        EXPECT_EQ(GLTextureSettings{.m_Aniso = asked}.GetEffectiveAnisotropy(AnisotropyLimits::Of(mode)), effective);
    }
    Texture::SetAnisoLimits({0, 17});
    EXPECT_TRUE(engine.log.Contains("gUserMinAniso < 1") && engine.log.Contains("gUserMaxAniso > 16"));
}

TEST_F(Textures, BadShapesAreRefused) {
    // The format is passed as a number so that a value outside the enum can be tried.
    const auto expectRefusal = [&](Texture2D& texture, int width, int height, int format, int count,
                                   const char* message) {
        engine.log.Clear();
        EXPECT_FALSE(texture.InitTexture(width, height, static_cast<TextureFormat>(format), 0, count));
        EXPECT_TRUE(engine.log.Contains(message)) << message;
    };
    expectRefusal(CreateObject<Texture2D>(), 10001, 1, 4, 1, "Texture has out of range widht / height");
    expectRefusal(CreateObject<Texture2D>(), 1, -1, 4, 1, "Texture has out of range widht / height");
    expectRefusal(CreateObject<Texture2D>(), 1, 1, 13, 1, "TextureFormat is invalid!");
    expectRefusal(CreateObject<Cubemap>(), 64, 32, 4, 1, "Cubemap faces must be square");
    // Width and height are fine here; the 12 is what is no power of two.
    expectRefusal(CreateObject<Texture3D>(), 32, 32, 4, 12, "Texture has non-power of two size");
}

TEST_F(Textures, AStoredTextureLoadsAndAMutatedOneDoesNoHarm) {
    std::vector<uint8_t> stored;
    WriteObjectToVector(Upload(6, 6, TextureFormat::kRGB24, {0, 255, 0}, Texture2D::kMipMap), stored);
    const auto load = [&](const std::vector<uint8_t>& bytes) -> Texture2D& {
        Texture2D& texture = CreateObject<Texture2D>();
        ReadObjectFromVector(texture, bytes);
        texture.AwakeAfterThreadedLoad();
        return texture;
    };
    // Deletes a texture between its load and UploadQueuedTextures, which must then get by without
    // it.
    Object::DeleteObject(&load(stored));
    Texture2D& intact = load(stored);
    Texture2D::UploadQueuedTextures();
    Show(intact.GetTextureID());
    EXPECT_EQ(CentrePixel(), kGreen);

    constexpr size_t kHeaderBytes = 56;
    // Replaces one byte at a time, 52 places with four values each. No single result is checked:
    // every load, upload and deletion only has to come through, and at least one must have
    // reported the mismatch in size.
    for (size_t at = 4; at < kHeaderBytes; ++at) {
        for (const uint8_t value : {0, 3, 34, 0xFF}) {
            std::vector<uint8_t> bytes = stored;
            bytes[at] = value;
            Texture2D& texture = load(bytes);
            Texture2D::UploadQueuedTextures();
            Object::DeleteObject(&texture);
        }
    }
    EXPECT_TRUE(engine.log.Contains("Texture data does not hold the images it announces"));
}

TEST_F(Textures, TheGeneratedFalloffsFollowTheirCurves) {
    // Up to 640 the levels fit 255 / (1 + 25 * x / 1024); at 256 that is 255 / 7.25 = 35. Beyond,
    // a fade pulls them down to zero: at 700 the formula alone would give 14 instead of 12.
    for (const auto& [x, level] :
         {std::pair{0, 255}, {1, 249}, {256, 35}, {512, 19}, {640, 15}, {700, 12}, {800, 8}, {1023, 0}}) {
        EXPECT_EQ(*GetAttenuationTexture()->GetImageView().GetPixel(x, 0), level) << x;
    }
    EXPECT_EQ(*GetHaloFalloffTexture()->GetImageView().GetPixel(48, 32), 191);
    EXPECT_EQ(*GetHaloFalloffTexture()->GetImageView().GetPixel(0, 0), 0);
}

TEST_F(Textures, ARenderTextureIsDrawnUprightAndCanBeSampled) {
    const TextureID picture = CreateTexture(2, 1, {kRed, kBlue}).GetTextureID();
    for (const RenderTextureFormat format : {RenderTextureFormat::kARGB32, RenderTextureFormat::kRGB565}) {
        RenderTexture& target = Describe(20, 10);
        target.SetColorFormat(format);
        device.SetScreenOrientation(ScreenOrientation::kLandscapeRight);
        ASSERT_TRUE(RenderTexture::SetActive(&target));
        // The projection is set anew after each switch of target, as the same identity must come
        // out upright on the texture but turned on the screen.
        device.SetProjectionMatrix({});
        Show(picture);
        EXPECT_THAT(std::pair(Pixel(2, 5), Pixel(17, 5)), testing::Pair(kRed, kBlue));

        RenderTexture::SetActive(nullptr);
        device.SetProjectionMatrix({});
        Show(target.GetTextureID());
        // What was left and right on the texture is now bottom and top.
        EXPECT_THAT(std::pair(Pixel(32, 5), Pixel(32, 58)), testing::Pair(kRed, kBlue)) << "the screen is turned";
        EXPECT_NE(Pixel(32, 31), kRed) << "enlarged, it is smooth";
        target.Release();
    }
    EXPECT_EQ(device.GetRenderTextureBytes(), 0u);
}

TEST_F(Textures, AReleasedRenderTextureLeavesNoFramebufferBehind) {
    RenderTexture& target = Describe(8, 8);
    RenderTexture::SetActive(&target);
    const GLuint framebuffer = GetGLInteger(GL_FRAMEBUFFER_BINDING_OES);

    // Forgetting the cached state must not delete a framebuffer in use. It may go only after the
    // texture is no longer active and has been released.
    device.InvalidateState();
    EXPECT_TRUE(gl.IsFramebuffer(framebuffer)) << "it is still being drawn on";
    RenderTexture::SetActive(nullptr);
    target.Release();
    EXPECT_FALSE(gl.IsFramebuffer(framebuffer));
}

TEST_F(Textures, ARenderTextureFitsItselfToTheDeviceOrSaysWhyNot) {
    gGraphicsCaps.maxRenderTextureSize = 64;
    RenderTexture& rounded = Describe(300, 96, true);
    // Comes before Create, and the size gets rounded. The 6 by 8 texture below skips this step and
    // is refused for not being a power of two.
    rounded.AwakeAfterLoad(AwakeMode::kLoaded);
    ASSERT_TRUE(rounded.Create());
    rounded.SetWidth(1);
    // 300 by 96 ends as 64 by 32, so the height shrinks further than the limit of 64 demands, to
    // keep the shape. The late SetWidth changes nothing but the log.
    EXPECT_EQ(std::pair(rounded.GetDataWidth(), rounded.GetDataHeight()), std::pair(64, 32));
    EXPECT_TRUE(engine.log.Contains("Resizing of render texture that is loaded not supported!"));
    RenderTexture& narrow = Describe(2, 512, true);
    ASSERT_TRUE(narrow.Create());
    EXPECT_EQ(std::pair(narrow.GetDataWidth(), narrow.GetDataHeight()), std::pair(2, 64));

    RenderTexture& cube = Describe(8, 8, true);
    cube.SetIsCubemap(true);
    const std::pair<RenderTexture*, const char*> failures[] = {
        {&Describe(8, 65), "requested size is too large."},
        {&Describe(65, 8), "requested size is too large."},
        {&Describe(0, 8), "width & height must be larger than 0"},
        {&Describe(6, 8, true), "is not a power of two"},
        {&cube, "RenderTexture.Create failed"}};
    for (const auto& [texture, message] : failures) {
        engine.log.Clear();
        // SetActive creates the texture on demand; when that fails, no texture may be left active.
        RenderTexture::SetActive(texture);
        EXPECT_EQ(RenderTexture::GetActive(), nullptr);
        EXPECT_TRUE(engine.log.Contains(message)) << message;
    }

    RenderTexture::SetActive(&rounded);
    rounded.Release();
    EXPECT_TRUE(engine.log.Contains("Releasing render texture that is set to be RenderTexture.active!"));
    // The target falls back to the 64 by 64 screen; the released texture was only 32 high.
    EXPECT_EQ(device.GetTargetRect(), (PixelRect{0, 0, 64, 64}));
}

TEST_F(Textures, ATextureThatTheDeviceRefusesAfterAllIsNotCreated) {
    // Raises the engine's own limit out of the way, so that the refusal has to come from the
    // device.
    gGraphicsCaps.maxRenderTextureSize = 1 << 20;
    RenderTexture& target = Describe(1 << 18, 8);
    EXPECT_FALSE(target.Create());
    EXPECT_FALSE(target.IsCreated());
}

TEST_F(Textures, ThePoolKeepsAReturnedBufferForFifteenFrames) {
    RenderBufferManager& pool = GetRenderBufferManager();
    const auto idle = [&](int frames) {
        while (frames-- > 0) pool.GarbageCollect();
    };
    EXPECT_EQ(pool.GetTempBuffer({}), nullptr) << "there is no camera to take the size from";

    // Held by PPtr, since the pool destroys the buffer in the end and Dereference then gives null.
    const PPtr<RenderTexture> first = pool.GetTempBuffer({8, 8});
    first->SetFilterMode(FilterMode::kPoint);
    pool.ReleaseTempBuffer(first.Dereference());
    // A second release finds the buffer no longer handed out, so it is only logged and does not
    // put it in the pool twice.
    pool.ReleaseTempBuffer(first.Dereference());
    EXPECT_EQ(engine.log.Count("Attempting to release RenderTexture that were not gotten as a temp buffer"), 1);
    idle(15);
    // The whole description has to match, so the same size with another flag gets a different
    // buffer. The idle one goes to the first exact match, with its filter mode reset, and not to a
    // second caller while it is in use.
    EXPECT_NE(pool.GetTempBuffer({.width = 8, .height = 8, .isPowerOfTwo = true}), first.Dereference());
    EXPECT_EQ(pool.GetTempBuffer({8, 8}), first.Dereference());
    EXPECT_EQ(first->GetSettings().m_FilterMode, FilterMode::kBilinear) << "as a new one";
    EXPECT_NE(pool.GetTempBuffer({8, 8}), first.Dereference());

    pool.ReleaseTempBuffer(first.Dereference());
    // One frame more than the fifteen it survived above.
    idle(16);
    EXPECT_EQ(first.Dereference(), nullptr);
}

}  // namespace
}  // namespace vexil
