/*
 * Gives the graphics device a framebuffer object in a hidden window's GL context to draw into. The
 * constructor's order matters: the SDL hints come before the context, and the framebuffer and its
 * buffers before the device, which takes this object as its surface and must exist for the first
 * clear. Reformat swaps the buffers but keeps the framebuffer, so its ID stays the same.
 */
#include "tests/support/OffscreenGraphics.h"

#include <SDL.h>

#include <stdexcept>

#include "engine/graphics/device/GfxDevice.h"
#include "platform/GL.h"
#include "tests/base/CapturedLog.h"

namespace vexil {

OffscreenGraphics::OffscreenGraphics(int width, int height)
    : m_Width(width), m_Height(height), m_ColorFormat(GL_RGBA8_OES) {
    // The override priority makes this win over an SDL_VIDEODRIVER variable in the environment.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    m_Context = GLContext::Create("Offscreen", 1, 1, SDL_WINDOW_HIDDEN);
    if (!m_Context) throw std::runtime_error(std::string("No GL context: ") + SDL_GetError());

    gl.GenFramebuffers(1, &m_Framebuffer);
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, m_Framebuffer);
    AttachBuffers();

    const CapturedLog startUpMessages;
    InitializeGfxDevice(*this);
    ClearScreen();
}

OffscreenGraphics::~OffscreenGraphics() {
    // Runs while m_Context still exists, because members are destroyed after this body.
    ShutdownGfxDevice();
}

// The buffers go with the context.
void OffscreenGraphics::AttachBuffers() {
    for (const auto& [attachment, format] : {std::pair<GLenum, GLenum>{GL_COLOR_ATTACHMENT0_OES, m_ColorFormat},
                                             {GL_DEPTH_ATTACHMENT_OES, GL_DEPTH_COMPONENT24_OES}}) {
        gl.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, attachment, GL_RENDERBUFFER_OES,
                                   CreateRenderbuffer(format, m_Width * m_Sharpness, m_Height * m_Sharpness));
    }
}

void OffscreenGraphics::ClearScreen() const {
    GetGfxDevice().SetViewport({0, 0, m_Width, m_Height});
    GetGfxDevice().Clear(kClearAll, ColorRGBAf::kBlack);
}

void OffscreenGraphics::Reformat(uint32_t colorFormat, int sharpness) {
    m_ColorFormat = colorFormat;
    m_Sharpness = sharpness;
    AttachBuffers();
    ClearScreen();
}

void OffscreenGraphics::Present() {
    gl.Finish();
    if (onPresent) onPresent();
}

}  // namespace vexil
