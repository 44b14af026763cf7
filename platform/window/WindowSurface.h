#pragma once

#include <cstdint>

#include "platform/GLSurface.h"

namespace vexil {

/// The upright framebuffer that the engine draws on: a texture with a 24-bit depth buffer. With 16 bits, the ground
/// would show in stripes through a road that lies 10 cm above it. Scripts are told that the texture is RGB565, but it
/// has eight bits for each colour, since a soft glow shows rings with fewer. While it is multisampled, the engine draws
/// on a second framebuffer, which is resolved into the texture at the end of each frame.
///
/// The GL context that it was made in must be current for every call, and for its destruction.
class WindowSurface {
public:
    /// The optional abilities of the driver that the surface makes use of.
    struct Extensions {
        static Extensions Probe();

        bool discard = false;
        bool multisample = false;
    };

    /// The size is in pixels. It starts black, bound and without multisampling.
    WindowSurface(int width, int height, Extensions extensions);
    ~WindowSurface();
    WindowSurface(const WindowSurface&) = delete;
    WindowSurface& operator=(const WindowSurface&) = delete;

    /// False if the driver cannot draw to it.
    bool IsComplete() const { return m_IsComplete; }

    int GetWidth() const { return m_Width; }
    int GetHeight() const { return m_Height; }
    uint32_t GetColorTexture() const { return m_ColorTexture; }
    /// The framebuffer to draw on.
    uint32_t GetFramebuffer() const { return IsMultisampled() ? m_MultisampleFramebuffer : m_Framebuffer; }

    /// Loses what has been drawn since `FinishFrame`. Below two samples, or without the extension, there is no
    /// multisampling.
    void SetSampleCount(int count);
    /// A new size loses the picture.
    void Resize(int width, int height);

    /// Brings the picture into the colour texture, and tells the driver that all else need not be kept.
    void FinishFrame();
    /// See `GLSurface`.
    bool ResolveMSAARenderTarget(const GLFramebufferTarget& target);

private:
    bool IsMultisampled() const { return m_SampleCount > 0; }
    void AllocateColorTexture() const;
    void RebuildBuffers(int sampleCount);
    void CreateMultisampleAndDepthBuffers();
    void DestroyMultisampleAndDepthBuffers();
    uint32_t CreateMultisampleRenderbuffer(uint32_t format) const;
    void ResolveInto(uint32_t framebuffer) const;
    void Discard() const;

    int m_Width;
    int m_Height;
    Extensions m_Extensions;
    bool m_IsComplete = false;
    int m_SampleCount = 0;  ///< 0, or at least 2.

    uint32_t m_Framebuffer = 0;
    uint32_t m_ColorTexture;
    uint32_t m_DepthRenderbuffer = 0;  ///< Belongs to the framebuffer that is drawn on.
    uint32_t m_MultisampleFramebuffer = 0;
    uint32_t m_MultisampleColorRenderbuffer = 0;
};

}  // namespace vexil
