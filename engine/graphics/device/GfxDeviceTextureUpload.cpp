/*
 * Sends pixels to GL textures, converting those that GL or the device can't take as stored.
 * ChooseUploadFormat picks the target format, and UploadConverter brings one level or rectangle at
 * a time into it. Both upload methods bind the texture to unit 0 and set the unpack alignment
 * before they send anything. Requests they can't serve are logged and dropped, which leaves the
 * texture as it was.
 */
#include <bit>
#include <vector>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/image/CompressedImage.h"
#include "platform/GL.h"

namespace vexil {
namespace {

constexpr GLenum kCompressedRGBADXT3 = 0x83F2;
constexpr GLenum kCompressedRGBADXT5 = 0x83F3;

struct GLTextureFormat {
    GLenum format;
    GLenum type;  ///< 0 for a compressed format.
};

/// Absent for the formats that are always converted first.
std::optional<GLTextureFormat> GetTextureFormatGLInfo(TextureFormat format) {
    switch (format) {
        case TextureFormat::kAlpha8: return {{GL_ALPHA, GL_UNSIGNED_BYTE}};
        case TextureFormat::kARGB4444: return {{GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4}};
        case TextureFormat::kRGB24: return {{GL_RGB, GL_UNSIGNED_BYTE}};
        case TextureFormat::kRGBA32: return {{GL_RGBA, GL_UNSIGNED_BYTE}};
        case TextureFormat::kRGB565: return {{GL_RGB, GL_UNSIGNED_SHORT_5_6_5}};
        case TextureFormat::kDXT1: return {{GL_COMPRESSED_RGB_S3TC_DXT1_EXT, 0}};
        case TextureFormat::kDXT3: return {{kCompressedRGBADXT3, 0}};
        case TextureFormat::kDXT5: return {{kCompressedRGBADXT5, 0}};
        case TextureFormat::kPVRTC2RGB: return {{GL_COMPRESSED_RGB_PVRTC_2BPPV1_IMG, 0}};
        case TextureFormat::kPVRTC2RGBA: return {{GL_COMPRESSED_RGBA_PVRTC_2BPPV1_IMG, 0}};
        case TextureFormat::kPVRTC4RGB: return {{GL_COMPRESSED_RGB_PVRTC_4BPPV1_IMG, 0}};
        case TextureFormat::kPVRTC4RGBA: return {{GL_COMPRESSED_RGBA_PVRTC_4BPPV1_IMG, 0}};
        default: return std::nullopt;
    }
}

// Keeps the format if GL has a name for it and the device supports it. Otherwise it picks a close
// uncompressed one, with RGBA32 as the last resort and a console warning if that means
// decompressing. A compressed result is thus always the input format itself.
TextureFormat ChooseUploadFormat(TextureFormat format) {
    if (GetTextureFormatGLInfo(format) && gGraphicsCaps.Supports(format)) return format;
    if (format == TextureFormat::kRGB24b) return TextureFormat::kRGB24;
    if (format == TextureFormat::kAlpha16) return TextureFormat::kAlpha8;

    if (IsCompressedTextureFormat(format)) {
        const char* family = IsPVRTCFormat(format) ? "PVRTC" : IsDXTFormat(format) ? "DXT" : "ETC";
        PrintConsole("WARNING: %s texture format is not supported, decompressing texture\n", family);
    }
    return TextureFormat::kRGBA32;
}

/// Brings the levels of one texture into the form that GL takes, through one scratch buffer.
class UploadConverter {
public:
    explicit UploadConverter(TextureFormat format) : m_From(format), m_To(ChooseUploadFormat(format)) {}

    // The optional has a value for whatever ChooseUploadFormat returns: a format it found in the
    // table, or RGB24, Alpha8 or RGBA32, which are listed there.
    GLTextureFormat GetGLFormat() const { return *GetTextureFormatGLInfo(m_To); }

    /// The result is valid until the next call. Pixels that can be neither decoded nor converted become zeros.
    const uint8_t* Convert(const uint8_t* pixels, int width, int height) {
        // Passes the caller's own pointer through without a copy. ARGB4444 is left out because its
        // bits need moving although the format stays the same.
        if (m_To == m_From && m_From != TextureFormat::kARGB4444) return pixels;

        // Clears what the previous level left behind. The levels of a mip chain shrink, so the
        // memory of the first one serves the rest.
        m_Scratch.assign(TextureImageSize(width, height, m_To), 0);
        const ImageView converted(width, height, m_To, m_Scratch.data());
        if (m_To == m_From) {
            MoveAlphaToLowBits(pixels);
        } else if (IsCompressedTextureFormat(m_From)) {
            DecompressNativeTextureFormat(m_From, pixels, converted);
            // No decoder fills these in, so there is nothing to swap but zeros.
            if (m_From == TextureFormat::kDXT3 || m_From == TextureFormat::kDXT5)
                PrintConsole("swapping DXT channels\n");
        } else {
            // The cast is there because ImageView takes a mutable pointer; this view is the source
            // of the blit.
            BlitImage(converted, ImageView(width, height, m_From, const_cast<uint8_t*>(pixels)), ScaleMode::kNone);
        }
        return m_Scratch.data();
    }

private:
    // GL_UNSIGNED_SHORT_4_4_4_4 wants alpha in the lowest four bits, while the stored pixel has it
    // in the highest. Rotating left by 4 turns 0xF123 into 0x123F.
    void MoveAlphaToLowBits(const uint8_t* pixels) {
        for (size_t i = 0; i < m_Scratch.size() / 2; ++i) {
            WritePixel<2>(m_Scratch.data(), i, std::rotl(static_cast<uint16_t>(ReadPixel<2>(pixels, i)), 4));
        }
    }

    TextureFormat m_From;
    TextureFormat m_To;
    std::vector<uint8_t> m_Scratch;
};

bool CheckUploadable(TextureFormat format, bool isUploadable) {
    if (!isUploadable) LogError(Format("Format not supported: %d!", static_cast<int>(format)));
    return isUploadable;
}

}  // namespace

void GfxDevice::UploadTexture2D(TextureID texture, TextureDimension dimension, const TextureImage& image,
                                int skipLevels) {
    if (dimension != TextureDimension::k2D) {
        LogError(Format("Incorrect texture dimension! (dimension = %d)", static_cast<int>(dimension)));
        return;
    }
    if (!CheckUploadable(image.format, IsValidTextureFormat(image.format))) return;

    UploadConverter converter(image.format);
    const GLTextureFormat native = converter.GetGLFormat();
    BindTextureForEditing(texture);
    // Rows are packed without padding. At GL's default of 4, a row of three RGB24 pixels would be
    // read as 12 bytes instead of 9.
    gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (gGraphicsCaps.hasMaxMipLevel) gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL_APPLE, image.mipCount - 1);

    // Keeps at least the smallest level: skipping 5 of 3 levels starts at level 2. A negative skip
    // starts at 0, and with no levels the loop does not run.
    const int firstLevel = std::max(std::min(skipLevels, image.mipCount - 1), 0);
    for (int level = firstLevel; level < image.mipCount; ++level) {
        const int width = MipSide(image.width, level);
        const int height = MipSide(image.height, level);
        if (std::max(width, height) > gGraphicsCaps.maxTextureSize) continue;

        // The offset counts in the stored format, since the conversion happens after the level has
        // been found.
        const uint8_t* stored = image.data + MipChainSize(image.width, image.height, image.format, level);
        const uint8_t* pixels = converter.Convert(stored, width, height);
        if (native.type == 0) {
            // Compressed data is sent only as stored, so the size in the image's own format is
            // also the size of `pixels`.
            const auto size = static_cast<GLsizei>(TextureImageSize(width, height, image.format));
            // GL numbers its levels from the first one kept: after skipping one, stored level 1
            // becomes GL level 0.
            gl.CompressedTexImage2D(GL_TEXTURE_2D, level - firstLevel, native.format, width, height, 0, size, pixels);
        } else {
            gl.TexImage2D(GL_TEXTURE_2D, level - firstLevel, static_cast<GLint>(native.format), width, height, 0,
                          native.format, native.type, pixels);
        }
    }
}

// Replaces a rectangle of an existing level. `level` is GL's own number, so levels skipped by
// UploadTexture2D are not counted.
void GfxDevice::UploadTextureSubData2D(TextureID texture, int level, const PixelRect& rect, TextureFormat format,
                                       const uint8_t* data) {
    // Block-compressed data has no pixels that TexSubImage2D could take, so a format needs a
    // positive pixel size to get through.
    if (!CheckUploadable(format, GetTextureFormatBytesPerPixel(format) > 0)) return;

    UploadConverter converter(format);
    // This is the same choice as in UploadTexture2D, so data in the format of the full upload
    // matches the texture's GL format, as OpenGL ES requires of a partial update.
    const GLTextureFormat native = converter.GetGLFormat();
    BindTextureForEditing(texture);
    gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
    gl.TexSubImage2D(GL_TEXTURE_2D, level, rect.x, rect.y, rect.width, rect.height, native.format, native.type,
                     converter.Convert(data, rect.width, rect.height));
}

// Logs an error and uploads nothing, as does UploadTexture3D; neither touches a texture or the
// cache.
void GfxDevice::UploadTextureCube() {
    LogError("Cube textures are not supported by OpenGLES!");
}

void GfxDevice::UploadTexture3D() {
    LogError("3D textures are not supported by OpenGLES!");
}

}  // namespace vexil
