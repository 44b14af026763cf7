#pragma once

#include <span>

#include "engine/graphics/image/Image.h"
#include "engine/graphics/texture/Texture.h"

namespace vexil {

/// A picture, with or without mip levels, and its copy in the graphics device.
///
/// The device takes only sides that are powers of two. Any other picture gets two copies of the next such size: one
/// stretched, for materials, and one padded, for pixel-exact drawing. A picture with mip levels, which is seldom
/// small, is spared that where the driver takes it as it is.
class Texture2D : public Texture {
    VEXIL_CLASS(Texture2D, Texture)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr int kMaxSide = 10000;

    enum InitFlags : uint32_t {
        kNoMipMap = 0,
        kMipMap = 1,
        kKeepDeviceTextures = 4,  ///< The old picture stays on show until the next upload.
    };

    Texture2D();
    ~Texture2D() override;

    void Reset() override;
    /// Queues the texture for UploadQueuedTextures.
    void AwakeAfterThreadedLoad() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    /// Makes room for zeroed images. A bad size or format is reported and changes nothing.
    virtual bool InitTexture(int width, int height, TextureFormat format, uint32_t flags = kNoMipMap,
                             int imageCount = 1);
    /// All images back to back, each with its levels from the largest down. Empty once a texture that is not readable
    /// has been uploaded.
    std::span<uint8_t> GetImageData() { return m_ImageData; }
    /// One level of an uncompressed texture, bottom row first; without data if there is none such.
    ImageView GetImageView(int imageIndex = 0, int level = 0);

    /// Filters the smaller levels of every image from its first.
    void RebuildMipMap();
    /// Rebuilds the mip levels and uploads.
    void UpdateImageData();
    void UpdateImageDataDontTouchMipmap() { UploadTexture(); }
    /// Uploads the textures that the loading thread has read.
    static void UploadQueuedTextures();

    bool ExtractImage(const ImageView& destination, int imageIndex = 0) const override;

    TextureDimension GetDimension() const override { return m_TextureDimension; }
    /// The object alone, without its picture.
    size_t GetRuntimeMemorySize() const override { return sizeof(*this); }
    int GetDataWidth() const override { return m_Width; }
    int GetDataHeight() const override { return m_Height; }
    int GetGLWidth() const override;
    int GetGLHeight() const override;
    bool HasMipMap() const override { return m_MipMap; }
    TextureID GetTextureID() const override { return m_IsPaddedUploaded ? m_PaddedTextureID : GetMainTextureID(); }
    TextureFormat GetTextureFormat() const { return m_TextureFormat; }
    int GetImageCount() const { return m_ImageCount; }

    /// A texture that is not readable lets go of its pixels after the upload.
    void SetIsReadable(bool readable) { m_IsReadable = readable; }
    /// For pictures that exist nowhere but in the device: a change of the master texture limit leaves them alone.
    void MarkUnreloadable() { m_IsUnreloadable = true; }

protected:
    virtual void UploadTexture();
    void ApplySettingsToDevice() override;
    void ReloadToGfxDevice() override;

    /// Reports a side that is no power of two.
    bool CheckPowerOfTwo(std::initializer_list<int> sides) const;

private:
    bool CheckShape(int width, int height, TextureFormat format) const;
    void ValidateLoadedData();
    int GetMipCount(int width, int height) const { return m_MipMap ? MipLevelCount(width, height) : 1; }
    size_t ComputeImageSize() const;
    size_t GetLevelOffset(int imageIndex, int level) const;

    /// Without `scale`, the destination is filled up by repeating the last column and row.
    bool ExtractImageInternal(const ImageView& destination, bool scale, int imageIndex) const;
    void UploadResized(TextureID texture, bool scale);
    void DeleteDeviceTextures();

    std::vector<uint8_t> m_ImageData;
    int32_t m_Width = 0;
    int32_t m_Height = 0;
    int32_t m_CompleteImageSize = 0;  ///< Bytes of one image with all its levels.
    TextureFormat m_TextureFormat = TextureFormat::kARGB32;
    int32_t m_ImageCount = 0;
    TextureDimension m_TextureDimension = TextureDimension::kNone;
    int32_t m_LightmapFormat = 0;  ///< Stored only.
    bool m_MipMap = false;
    bool m_IsReadable = true;
    bool m_ReadAllowed = true;  ///< Stored only.

    const TextureID m_PaddedTextureID;
    bool m_IsUploaded = false;
    bool m_IsPaddedUploaded = false;
    bool m_IsUnreloadable = false;
};

}  // namespace vexil
