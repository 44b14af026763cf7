#pragma once

#include <functional>

#include "platform/GLContext.h"
#include "platform/GLSurface.h"

namespace vexil {

/// The graphics device on a real GL context that needs no display. Its screen has 8 bits per channel, with
/// alpha, so that pixels can be compared with computed colours. At most one may exist.
class OffscreenGraphics final : public GLSurface {
public:
    OffscreenGraphics(int width, int height);
    ~OffscreenGraphics() override;

    uint32_t GetFramebuffer() const override { return m_Framebuffer; }
    int GetWidth() const override { return m_Width; }
    int GetHeight() const override { return m_Height; }
    int GetSharpness() const override { return m_Sharpness; }
    uint32_t GetColorFormat() const override { return m_ColorFormat; }
    /// Waits until the frame is drawn.
    void Present() override;

    /// Gives the screen, which must be the target, another GL format and sharpness, and clears all of it to black.
    void Reformat(uint32_t colorFormat, int sharpness);

    std::function<void()> onPresent;

private:
    void AttachBuffers();
    void ClearScreen() const;

    std::unique_ptr<GLContext> m_Context;
    int m_Width;
    int m_Height;
    int m_Sharpness = 1;
    uint32_t m_ColorFormat;
    uint32_t m_Framebuffer = 0;
};

}  // namespace vexil
