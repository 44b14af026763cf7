#pragma once

#include <cstddef>

#include "engine/graphics/device/GfxTypes.h"
#include "platform/GLSurface.h"

namespace vexil {

/// What is asked of a colour or depth surface.
struct RenderSurfaceDesc {
    TextureID texture = 0;  ///< The name under which it can be sampled. A depth surface without one is a renderbuffer.
    int width = 0;
    int height = 0;
    bool isPowerOfTwo = false;
    bool isCubemap = false;
    bool hasMipMaps = false;
};

/// The colour or the depth half of a render target. The device makes and destroys it.
struct RenderSurface : RenderSurfaceDesc {
    uint32_t renderbuffer = 0;
    /// Of a colour surface; with a depth format it has no storage, and only its depth surface is drawn to.
    RenderTextureFormat format = RenderTextureFormat::kDepth;
    size_t bytes = 0;
};

GLFramebufferTarget DescribeTarget(uint32_t framebuffer, const RenderSurface& color, const RenderSurface& depth);

/// Gives the bound texture an undefined level 0 that can be drawn to, and returns its size in bytes.
size_t AllocateColorTexture(RenderTextureFormat format, int width, int height);

}  // namespace vexil
