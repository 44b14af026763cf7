#include "tests/support/OffscreenGraphics.h"

#include <SDL.h>

#include <stdexcept>

#include "engine/graphics/device/GfxDevice.h"
#include "platform/GL.h"
#include "tests/base/CapturedLog.h"

namespace vexil {

OffscreenGraphics::OffscreenGraphics(int width, int height) : m_Width(width), m_Height(height) {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    m_Context = GLContext::Create("Offscreen", 1, 1, SDL_WINDOW_HIDDEN);
    if (!m_Context) throw std::runtime_error(std::string("No OpenGL ES 1.1 context: ") + SDL_GetError());

    glExt.GenFramebuffers(1, &m_Framebuffer);
    glExt.BindFramebuffer(GL_FRAMEBUFFER_OES, m_Framebuffer);
    glExt.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, GL_COLOR_ATTACHMENT0_OES, GL_RENDERBUFFER_OES,
                                  CreateRenderbuffer(GetColorFormat(), width, height));
    glExt.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, GL_DEPTH_ATTACHMENT_OES, GL_RENDERBUFFER_OES,
                                  CreateRenderbuffer(GL_DEPTH_COMPONENT16_OES, width, height));

    const CapturedLog startUpMessages;
    InitializeGfxDevice(*this);
    GetGfxDevice().SetViewport({0, 0, width, height});
    GetGfxDevice().Clear(kClearAll, ColorRGBAf::kBlack);
}

OffscreenGraphics::~OffscreenGraphics() {
    ShutdownGfxDevice();
}

uint32_t OffscreenGraphics::GetColorFormat() const {
    return GL_RGBA8_OES;
}

void OffscreenGraphics::Present() {
    glFinish();
    if (onPresent) onPresent();
}

}  // namespace vexil
