/*
 * Draws plain colours into window surfaces in a real OpenGL context and reads single pixels back,
 * to see when a picture reaches the colour texture. Creating a surface leaves its framebuffer
 * bound, so `Fill` paints the newest one unless a test binds another. Multisampling is acted out
 * by replacing entries of the `gl` table.
 */
#include "platform/window/WindowSurface.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include "base/math/Color.h"
#include "platform/GL.h"
#include "platform/GLContext.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

using testing::ElementsAre;

constexpr ColorRGBA32 kRed = {255, 0, 0, 255};
constexpr ColorRGBA32 kGreen = {0, 255, 0, 255};

void Fill(ColorRGBA32 color) {
    gl.ClearColor(color.r / 255.0f, color.g / 255.0f, color.b / 255.0f, 1);
    gl.Clear(GL_COLOR_BUFFER_BIT);
}

// One pixel stands for the whole picture, which is enough as long as the picture has one colour.
ColorRGBA32 ReadBoundFramebuffer() {
    ColorRGBA32 pixel;
    gl.ReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &pixel);
    return pixel;
}

ColorRGBA32 ReadTexture(GLuint texture) {
    // The binding is kept and put back, so that a look at a texture does not change where the test
    // draws next.
    const GLuint bound = GetGLInteger(GL_FRAMEBUFFER_BINDING_OES);
    GLFramebufferTarget reader{.colorTexture = texture};
    gl.GenFramebuffers(1, &reader.framebuffer);
    BindFramebufferTarget(reader);
    const ColorRGBA32 pixel = ReadBoundFramebuffer();
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, bound);
    return pixel;
}

/// Mesa has no multisampling in OpenGL ES 1.1. This acts it out for pictures of one colour, and notes the discards.
struct ActedExtensions {
    static void Install() {
        // The driver's function must be kept before its entry is replaced. A second call on the
        // same table would store the replacement here, which would then call itself without end.
        bindInDriver = gl.BindFramebuffer;
        gl.BindFramebuffer = [](GLenum target, GLuint framebuffer) {
            // The driver knows one binding, while the extension has two. A framebuffer bound only
            // for drawing is just noted; one bound for reading, or for both, is really bound.
            if (target != GL_READ_FRAMEBUFFER_APPLE) drawFramebuffer = framebuffer;
            if (target != GL_DRAW_FRAMEBUFFER_APPLE) bindInDriver(GL_FRAMEBUFFER_OES, framebuffer);
        };
        // The number of samples is dropped, and plain storage is made.
        gl.RenderbufferStorageMultisample = [](GLenum target, GLsizei, GLenum format, GLsizei w, GLsizei h) {
            gl.RenderbufferStorage(target, format, w, h);
        };
        // Takes the colour of the framebuffer bound for reading and clears the noted one with it.
        gl.ResolveMultisampleFramebuffer = [] {
            const ColorRGBA32 picture = ReadBoundFramebuffer();
            bindInDriver(GL_FRAMEBUFFER_OES, drawFramebuffer);
            Fill(picture);
        };
        gl.DiscardFramebuffer = [](GLenum, GLsizei count, const GLenum* attachments) {
            discarded.assign(attachments, attachments + count);
        };
    }

    static inline PFNGLBINDFRAMEBUFFEROESPROC bindInDriver;
    static inline GLuint drawFramebuffer;
    static inline std::vector<GLenum> discarded;
};

class WindowSurfaceTest : public testing::Test {
protected:
    void SetUp() override {
        // The driver must be chosen before the context is created, which starts the video.
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
        m_Context = GLContext::Create("Test", 1, 1, SDL_WINDOW_HIDDEN);
        ASSERT_TRUE(m_Context);
    }
    // Anything logged during a test makes it fail.
    void TearDown() override { EXPECT_EQ(m_Log.Text(), ""); }

private:
    CapturedLog m_Log;
    std::unique_ptr<GLContext> m_Context;
};

TEST_F(WindowSurfaceTest, WithoutTheExtensionItIsNeverMultisampled) {
    WindowSurface surface(4, 4, WindowSurface::Extensions::Probe());
    surface.SetSampleCount(4);
    Fill(kRed);
    // Drawing has gone straight into the texture, so the colour is there even before the frame
    // ends.
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kRed);
    surface.FinishFrame();
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kRed);
}

TEST_F(WindowSurfaceTest, AResizeLeavesBoundWhatTheGameDrawsWithAndOn) {
    WindowSurface surface(4, 4, {});
    // Made second, so its framebuffer is the one bound when the other surface is resized.
    const WindowSurface monitor(4, 4, {});
    const GLuint texture = ReserveTextureName();
    gl.BindTexture(GL_TEXTURE_2D, texture);
    surface.Resize(8, 8);
    EXPECT_EQ(static_cast<GLuint>(GetGLInteger(GL_TEXTURE_BINDING_2D)), texture);
    EXPECT_EQ(static_cast<GLuint>(GetGLInteger(GL_FRAMEBUFFER_BINDING_OES)), monitor.GetFramebuffer());
}

TEST_F(WindowSurfaceTest, ARoadTenCentimetresAboveTheGroundHidesItFromFarAway) {
    // What a camera with the default clip planes, 0.3 and 1000, writes for a point at that distance.
    const auto depthAt = [](float distance) { return 1000 / 999.7f * (1 - 0.3f / distance); };
    // Turns a depth of 0 to 1 into the -1 to 1 of clip space. The depths at 99.9 and 100 differ by
    // only 0.000003, which a buffer of 16 bits would round to the same step, and the road would
    // fail the depth test.
    const float road = 2 * depthAt(99.9f) - 1;
    // The corners (3, -1) and (-1, 3) lie so far out that one triangle covers the whole view.
    const float triangle[] = {-1, -1, road, 3, -1, road, -1, 3, road};

    const WindowSurface surface(4, 4, {});
    Fill(kGreen);
    gl.ClearDepthf(depthAt(100));
    gl.Clear(GL_DEPTH_BUFFER_BIT);
    gl.Enable(GL_DEPTH_TEST);
    gl.Color4f(1, 0, 0, 1);
    gl.EnableClientState(GL_VERTEX_ARRAY);
    gl.VertexPointer(3, GL_FLOAT, 0, triangle);
    gl.DrawArrays(GL_TRIANGLES, 0, 3);
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kRed);
}

TEST_F(WindowSurfaceTest, AMultisampledPictureReachesTheTextureWhenTheFrameEnds) {
    ActedExtensions::Install();
    WindowSurface surface(4, 4, {.discard = true, .multisample = true});
    Fill(kRed);
    surface.FinishFrame();
    // Without multisampling the colour is the picture itself, so only depth and stencil are
    // discarded.
    EXPECT_THAT(ActedExtensions::discarded, ElementsAre(GL_DEPTH_ATTACHMENT_OES, GL_STENCIL_ATTACHMENT_OES));

    surface.SetSampleCount(4);
    Fill(kGreen);
    // The green is still in the multisampled buffer; the texture keeps the red of the last frame
    // until a resolve.
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kRed);

    const WindowSurface other(4, 4, {});
    const GLFramebufferTarget copy{other.GetFramebuffer(), other.GetColorTexture()};
    // Creating `other` has bound its framebuffer, so the surface's own is bound again.
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, surface.GetFramebuffer());
    EXPECT_TRUE(surface.ResolveMSAARenderTarget(copy));
    EXPECT_EQ(ReadTexture(copy.colorTexture), kGreen);

    surface.FinishFrame();
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kGreen);
    // Once resolved into the texture, the multisampled colour is no longer needed and is discarded
    // too.
    EXPECT_THAT(ActedExtensions::discarded, testing::Contains(GL_COLOR_ATTACHMENT0_OES));

    surface.SetSampleCount(1);
    Fill(kRed);
    EXPECT_EQ(ReadTexture(surface.GetColorTexture()), kRed);
    // With one sample there is nothing to resolve, and the call says so.
    EXPECT_FALSE(surface.ResolveMSAARenderTarget(copy));
}

}  // namespace
}  // namespace vexil
