#pragma once

#include <cstdint>

namespace vexil {

/// The GL names of a framebuffer and of what is attached to it; 0 means none.
struct GLFramebufferTarget {
    uint32_t framebuffer = 0;
    uint32_t colorTexture = 0;
    uint32_t depthTexture = 0;
    uint32_t depthRenderbuffer = 0;
};

/// What the graphics device calls the screen: an upright framebuffer in the current GL context.
class GLSurface {
public:
    virtual ~GLSurface() = default;

    /// The framebuffer to bind while no render texture is active.
    virtual uint32_t GetFramebuffer() const = 0;
    /// In pixels, whatever the screen orientation.
    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;
    /// The framebuffer has this many pixels along a side of each that is counted above. Only `Present` changes it.
    virtual int GetSharpness() const { return 1; }
    /// The GL internal format of the colour buffer.
    virtual uint32_t GetColorFormat() const = 0;

    /// Shows the finished frame. GL state must be as before when it returns.
    virtual void Present() = 0;
    /// Resolves a multisampled picture into `target`. False, with nothing done, when the surface is not multisampled.
    virtual bool ResolveMSAARenderTarget(const GLFramebufferTarget&) { return false; }
};

}  // namespace vexil
