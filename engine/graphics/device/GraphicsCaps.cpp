/*
 * Works out what the current GL context can do, partly from the driver's limits and extension list
 * and partly by trying calls. Probe starts from the defaults in the struct, overwrites what the
 * driver reports, and then fills the two format tables that the Supports overloads read. The
 * trials create short-lived GL objects, so a context has to be current.
 */
#include "engine/graphics/device/GraphicsCaps.h"

#include "base/Log.h"
#include "engine/graphics/device/RenderSurface.h"
#include "platform/GL.h"

namespace vexil {
namespace {

// A null string, as GL gives on an error, is logged as a failure and never reaches the %s; probing
// goes on either way.
void PrintExtensions() {
    if (const auto* extensions = reinterpret_cast<const char*>(gl.GetString(GL_EXTENSIONS))) {
        PrintConsole("%s\n", extensions);
    } else {
        PrintConsole("glGetString(GL_EXTENSIONS) - failure\n");
    }
}

// Mesa lists some extensions in OpenGL ES 1.1 whose calls it then refuses, so those are tried as well.
void TryVertexArrayObjects() {
    gl.BindVertexArray(0);
}

// Uploads a single DXT1 block, which takes 8 bytes. Deleting the texture while it is bound puts
// the binding back to 0.
void TryDXT1() {
    const uint8_t block[8] = {};
    const GLuint texture = ReserveTextureName();
    gl.BindTexture(GL_TEXTURE_2D, texture);
    gl.CompressedTexImage2D(GL_TEXTURE_2D, 0, GL_COMPRESSED_RGB_S3TC_DXT1_EXT, kCompressedBlockSide,
                            kCompressedBlockSide, 0, sizeof block, block);
    gl.DeleteTextures(1, &texture);
}

void ProbeTextureFormats(GraphicsCaps& caps) {
    using enum TextureFormat;
    // Formats that no call names keep the false of the value-initialised table.
    const auto set = [&](std::initializer_list<TextureFormat> formats, bool supported) {
        for (const TextureFormat format : formats) caps.textureFormats[static_cast<size_t>(format)] = supported;
    };
    // This extension covers DXT1, DXT3 and DXT5, so the narrower DXT1 extension and its trial
    // upload only matter without it.
    const bool hasS3TC = IsGLExtensionSupported("GL_EXT_texture_compression_s3tc");
    set({kAlpha8, kARGB4444, kRGB24, kRGBA32, kFloat128, kRGB565}, true);
    set({kDXT1}, hasS3TC || (IsGLExtensionSupported("GL_EXT_texture_compression_dxt1") && SucceedsInGL(TryDXT1)));
    set({kDXT3, kDXT5}, hasS3TC);
    set({kPVRTC2RGB, kPVRTC2RGBA, kPVRTC4RGB, kPVRTC4RGBA}, IsGLExtensionSupported("GL_IMG_texture_compression_pvrtc"));
    set({kETC1RGB}, IsGLExtensionSupported("GL_OES_compressed_ETC1_RGB8_texture"));
}

/// The 16-bit formats are optional, and only a framebuffer that completes shows that one works.
void ProbeRenderTextureFormats(GraphicsCaps& caps) {
    using enum RenderTextureFormat;
    // Colour and depth share one size because OpenGL ES 1.1 framebuffers are incomplete when their
    // attachments differ in size.
    constexpr int kTestSize = 8;
    // These two are set without a trial. kFormat2 and kShadowDepth are not set here and stay
    // false.
    caps.renderTextureFormats[static_cast<size_t>(kARGB32)] = true;
    caps.renderTextureFormats[static_cast<size_t>(kDepth)] = true;

    // Read back instead of assumed to be 0, since any framebuffer may be bound at this point.
    const GLint previousFramebuffer = GetGLInteger(GL_FRAMEBUFFER_BINDING_OES);
    GLFramebufferTarget target{.colorTexture = ReserveTextureName(),
                               .depthRenderbuffer = CreateRenderbuffer(GL_DEPTH_COMPONENT16_OES, kTestSize, kTestSize)};
    gl.GenFramebuffers(1, &target.framebuffer);
    gl.BindTexture(GL_TEXTURE_2D, target.colorTexture);
    // One texture serves all three formats: its level 0 is reallocated before the target is bound
    // and checked again.
    for (const RenderTextureFormat format : {kRGB565, kARGB4444, kARGB1555}) {
        AllocateColorTexture(format, kTestSize, kTestSize);
        BindFramebufferTarget(target);
        caps.renderTextureFormats[static_cast<size_t>(format)] =
            gl.CheckFramebufferStatus(GL_FRAMEBUFFER_OES) == GL_FRAMEBUFFER_COMPLETE_OES;
    }

    // The old framebuffer comes back first, because deleting the bound one would reset the binding
    // to 0.
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, previousFramebuffer);
    gl.DeleteFramebuffers(1, &target.framebuffer);
    gl.DeleteRenderbuffers(1, &target.depthRenderbuffer);
    gl.DeleteTextures(1, &target.colorTexture);
}

// The bounds check matters for values beyond the table: kDefault is 7 and the render texture table
// has 7 entries, so it yields false.
bool IsListed(const auto& table, auto format) {
    const auto index = static_cast<size_t>(format);
    return index < table.size() && table[index];
}

}  // namespace

GraphicsCaps GraphicsCaps::Probe() {
    PrintExtensions();

    GraphicsCaps caps;
    // The clamp keeps unit numbers inside arrays and masks sized by kMaxTextureUnits: a driver
    // reporting 10 units gives 8.
    caps.textureUnitCount = std::clamp(GetGLInteger(GL_MAX_TEXTURE_UNITS, caps.textureUnitCount), 1, kMaxTextureUnits);
    // Needed before the render texture limit, which it caps: 4096 here and 2048 for renderbuffers
    // gives 2048.
    caps.maxTextureSize = GetGLInteger(GL_MAX_TEXTURE_SIZE, caps.maxTextureSize);
    // A render texture keeps its depth in a renderbuffer.
    caps.maxRenderTextureSize =
        std::min(caps.maxTextureSize, GetGLInteger(GL_MAX_RENDERBUFFER_SIZE_OES, caps.maxRenderTextureSize));
    caps.hasAnisotropicFiltering = IsGLExtensionSupported("GL_EXT_texture_filter_anisotropic");
    // GL knows this query only with the extension; otherwise the limit stays 1.
    if (caps.hasAnisotropicFiltering) caps.maxAnisotropy = GetGLInteger(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, 1);
    caps.hasNonPowerOfTwoMipMaps = IsGLExtensionSupported("GL_OES_texture_npot");
    caps.hasMipBias = IsGLExtensionSupported("GL_EXT_texture_lod_bias");
    caps.hasMaxMipLevel = IsGLExtensionSupported("GL_APPLE_texture_max_level");
    caps.hasVertexArrayObjects =
        IsGLExtensionSupported("GL_OES_vertex_array_object") && SucceedsInGL(TryVertexArrayObjects);
    caps.has32BitIndices = IsGLExtensionSupported("GL_OES_element_index_uint");
    ProbeTextureFormats(caps);
    ProbeRenderTextureFormats(caps);
    return caps;
}

bool GraphicsCaps::Supports(TextureFormat format) const {
    return IsListed(textureFormats, format);
}

bool GraphicsCaps::Supports(RenderTextureFormat format) const {
    return IsListed(renderTextureFormats, format);
}

// Only 3D and cube textures depend on a flag. Every other value, kNone and kAny included, yields
// true.
bool GraphicsCaps::Supports(TextureDimension dimension) const {
    if (dimension == TextureDimension::k3D) return has3DTextures;
    if (dimension == TextureDimension::kCube) return hasCubeMaps;
    return true;
}

}  // namespace vexil
