/*
 * Creates and destroys the surfaces that can be drawn into, and switches drawing between them and
 * the screen. One framebuffer object, made on first use, serves the surfaces, which are attached
 * to it in turn. Null active surfaces mean the screen, and the queries about format, size and
 * sharpness choose their answer by that. The bytes of a surface are added to m_RenderTextureBytes
 * at creation and taken off again at destruction, so both must go through here.
 */
#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/device/RenderSurface.h"
#include "platform/GL.h"

namespace vexil {
namespace {

constexpr GLenum kDepthComponent = 0x1902;

bool CanMakeSurface(const RenderSurfaceDesc& desc) {
    return desc.isPowerOfTwo ? gGraphicsCaps.hasFramebufferObjects : gGraphicsCaps.CanRenderToAnySize();
}

}  // namespace

std::unique_ptr<RenderSurface> GfxDevice::CreateRenderColorSurface(const RenderSurfaceDesc& desc,
                                                                   RenderTextureFormat format) {
    // Null tells the caller that the surface can't be made; nothing has been allocated or counted
    // at this point.
    if (!CanMakeSurface(desc) || desc.isCubemap || !gGraphicsCaps.Supports(format)) return nullptr;

    auto surface = std::make_unique<RenderSurface>(RenderSurface{desc});
    surface->format = format;
    surface->hasMipMaps = desc.hasMipMaps && desc.isPowerOfTwo && gGraphicsCaps.hasRenderTextureMipMaps;
    // A depth format has no colour to store, so the surface is returned without allocating or
    // counting anything.
    if (IsDepthRTFormat(format)) return surface;

    BindTextureForEditing(desc.texture);
    const auto allocate = [&] { surface->bytes = AllocateColorTexture(format, desc.width, desc.height); };
    if (!SucceedsInGL(allocate)) return nullptr;
    if (surface->hasMipMaps) {
        gl.GenerateMipmap(GL_TEXTURE_2D);
        // The smaller levels add 1/4 + 1/16 + ..., about a third: 262144 bytes become 349525.
        surface->bytes += surface->bytes / 3;
    }
    m_RenderTextureBytes += surface->bytes;
    return surface;
}

std::unique_ptr<RenderSurface> GfxDevice::CreateRenderDepthSurface(const RenderSurfaceDesc& desc,
                                                                   DepthBufferFormat format) {
    if (!CanMakeSurface(desc)) return nullptr;

    auto surface = std::make_unique<RenderSurface>(RenderSurface{desc});
    // Widened before multiplying, so that the product is not computed in int.
    const size_t pixels = static_cast<size_t>(desc.width) * desc.height;
    const bool hasStorage = SucceedsInGL([&] {
        // A texture makes the depth readable by later drawing and is 16 bits whatever `format`
        // says. Without one a renderbuffer is made, or no storage at all for other formats, which
        // still counts as success.
        if (desc.texture != 0) {
            BindTextureForEditing(desc.texture);
            gl.TexImage2D(GL_TEXTURE_2D, 0, kDepthComponent, desc.width, desc.height, 0, kDepthComponent,
                          GL_UNSIGNED_SHORT, nullptr);
            surface->bytes = pixels * 2;
        } else if (format == DepthBufferFormat::kDepth16) {
            surface->renderbuffer = CreateRenderbuffer(GL_DEPTH_COMPONENT16_OES, desc.width, desc.height);
            surface->bytes = pixels * 2;
        } else if (format == DepthBufferFormat::kDepth24) {
            surface->renderbuffer = CreateRenderbuffer(GL_DEPTH_COMPONENT24_OES, desc.width, desc.height);
            surface->bytes = pixels * 4;
        }
    });
    if (!hasStorage) {
        // The renderbuffer was made here and has no other owner yet. A texture from `desc` is left
        // to the caller on failure, whereas DestroyRenderSurface deletes it once a surface exists.
        if (surface->renderbuffer != 0) gl.DeleteRenderbuffers(1, &surface->renderbuffer);
        return nullptr;
    }
    m_RenderTextureBytes += surface->bytes;
    return surface;
}

void GfxDevice::DestroyRenderSurface(std::unique_ptr<RenderSurface> surface) {
    if (!surface) return;

    // Must come before the deletions: SetRenderTargets still reads the active surface, to detach
    // it and to build its mipmaps, and the active pointers would otherwise dangle.
    if (surface.get() == m_ActiveColor || surface.get() == m_ActiveDepth) {
        LogError("RenderTexture warning: Destroying active render texture. Switching to main context.");
        SetRenderTargets(nullptr, nullptr);
    }
    if (surface->texture != 0) DeleteTexture(surface->texture);
    if (surface->renderbuffer != 0) gl.DeleteRenderbuffers(1, &surface->renderbuffer);
    m_RenderTextureBytes -= surface->bytes;

    // A script may do this in the middle of a camera, which has placed its picture already.
    const Placement placement = GetPlacement();
    InvalidateState();
    SetPlacement(placement);
}

// Returns whether anything changed. A colour surface must come with a depth surface, which is
// dereferenced unchecked; a null colour selects the screen.
bool GfxDevice::SetRenderTargets(const RenderSurface* color, const RenderSurface* depth) {
    if (color == m_ActiveColor && depth == m_ActiveDepth) return false;

    if (color) {
        BindFramebufferTarget(DescribeTarget(GetFramebuffer(), *color, *depth));
    } else {
        BindFramebufferTarget({.framebuffer = GetFramebuffer()});  // Lets go of the last surfaces.
        gl.BindFramebuffer(GL_FRAMEBUFFER_OES, m_Screen.GetFramebuffer());
    }
    // m_ActiveColor is still the previous target here. Its smaller levels are rebuilt now that
    // drawing into it has ended, which leaves its texture bound to unit 0.
    if (m_ActiveColor && m_ActiveColor->hasMipMaps) {
        BindTextureForEditing(m_ActiveColor->texture);
        gl.GenerateMipmap(GL_TEXTURE_2D);
    }

    // Has to be read before m_ActiveColor changes, because the answer depends on it;
    // FollowSharpness is given the old value.
    const int sharpness = GetTargetSharpness();
    m_ActiveColor = color;
    m_ActiveDepth = depth;
    FollowSharpness(sharpness);
    m_Cache.blendState = nullptr;  // Its colour mask depends on whether the target has colour.
    ++m_Stats.renderTargetSwitches;
    return true;
}

RenderTextureFormat GfxDevice::GetCurrentTargetFormat() const {
    if (m_ActiveColor) return m_ActiveColor->format;
    switch (m_Screen.GetColorFormat()) {
        case GL_RGB565_OES: return RenderTextureFormat::kRGB565;
        case GL_RGBA4_OES: return RenderTextureFormat::kARGB4444;
        case GL_RGB5_A1_OES: return RenderTextureFormat::kARGB1555;
        default: return RenderTextureFormat::kARGB32;
    }
}

PixelRect GfxDevice::GetTargetRect() const {
    if (m_ActiveColor) return {0, 0, m_ActiveColor->width, m_ActiveColor->height};
    return {0, 0, m_Screen.GetWidth(), m_Screen.GetHeight()};
}

int GfxDevice::GetTargetSharpness() const {
    return m_ActiveColor ? 1 : m_Screen.GetSharpness();
}

float GfxDevice::SnapToPixel(float place) const {
    const auto sharpness = static_cast<float>(GetTargetSharpness());
    // At sharpness 2 the grid has half steps: 10.3 becomes floor(20.6 + 0.5) / 2 = 10.5.
    return std::floor(place * sharpness + 0.5f) / sharpness;
}

bool GfxDevice::TargetHasColor() const {
    return !m_ActiveColor || !IsDepthRTFormat(m_ActiveColor->format);
}

uint32_t GfxDevice::GetFramebuffer() {
    if (m_Framebuffer == 0) gl.GenFramebuffers(1, &m_Framebuffer);
    return m_Framebuffer;
}

void GfxDevice::DeleteFramebuffer() {
    if (m_Framebuffer != 0) gl.DeleteFramebuffers(1, &m_Framebuffer);
    // Zero makes the next GetFramebuffer generate a new name.
    m_Framebuffer = 0;
}

}  // namespace vexil
