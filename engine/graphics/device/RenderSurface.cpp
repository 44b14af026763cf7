/*
 * Turns surface descriptions into what GL needs: the attachments of a framebuffer and the storage
 * of a colour texture.
 */
#include "engine/graphics/device/RenderSurface.h"

#include "platform/GL.h"

namespace vexil {
namespace {

GLenum GetPixelType(RenderTextureFormat format) {
    switch (format) {
        case RenderTextureFormat::kRGB565: return GL_UNSIGNED_SHORT_5_6_5;
        case RenderTextureFormat::kARGB4444: return GL_UNSIGNED_SHORT_4_4_4_4;
        case RenderTextureFormat::kARGB1555: return GL_UNSIGNED_SHORT_5_5_5_1;
        default: return GL_UNSIGNED_BYTE;
    }
}

}  // namespace

GLFramebufferTarget DescribeTarget(uint32_t framebuffer, const RenderSurface& color, const RenderSurface& depth) {
    return {framebuffer, IsDepthRTFormat(color.format) ? 0 : color.texture, depth.texture, depth.renderbuffer};
}

size_t AllocateColorTexture(RenderTextureFormat format, int width, int height) {
    // GL's default minification filter expects mipmaps, and with level 0 alone the texture would
    // be incomplete.
    SampleBoundTexture(GL_NEAREST);

    const GLint channels = format == RenderTextureFormat::kRGB565 ? GL_RGB : GL_RGBA;
    const GLenum type = GetPixelType(format);
    gl.TexImage2D(GL_TEXTURE_2D, 0, channels, width, height, 0, channels, type, nullptr);
    // Widened before multiplying. An 8 by 8 surface takes 256 bytes as kARGB32 and 128 as kRGB565.
    return static_cast<size_t>(width) * height * (type == GL_UNSIGNED_BYTE ? 4 : 2);
}

}  // namespace vexil
