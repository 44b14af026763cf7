#pragma once

#include <memory>

#include "engine/graphics/image/Blitter.h"
#include "engine/graphics/image/TextureFormat.h"

namespace vexil {

/// Whether an image of this shape can hold pixels: at least 1 x 1, in an uncompressed format that has a layout.
bool IsValidImage(int width, int height, TextureFormat format);

/// A rectangle of pixels owned by someone else. Row 0 is the first in memory, which for textures and frame-buffer
/// reads is the bottom row. A view of an invalid shape has no data, and operations on it do nothing.
class ImageView {
public:
    ImageView() = default;
    ImageView(int width, int height, int rowBytes, TextureFormat format, uint8_t* data);
    /// A view of rows that follow each other without padding.
    ImageView(int width, int height, TextureFormat format, uint8_t* data);

    int GetWidth() const { return m_Width; }
    int GetHeight() const { return m_Height; }
    int GetRowBytes() const { return m_RowBytes; }
    TextureFormat GetFormat() const { return m_Format; }
    uint8_t* GetData() const { return m_Data; }
    uint8_t* GetPixel(int x, int y) const;

    bool NeedsReformat(int width, int height, TextureFormat format) const;

private:
    int m_Width = 0;
    int m_Height = 0;
    int m_RowBytes = 0;
    TextureFormat m_Format = TextureFormat::kRGBA32;
    uint8_t* m_Data = nullptr;
};

/// An image that owns its pixels, which start as zeros.
class ImageBuffer : public ImageView {
public:
    ImageBuffer(int width, int height, TextureFormat format);

    /// Becomes a converted and scaled copy of `source`, which may be this buffer itself.
    void Reformat(const ImageView& source, int width, int height, TextureFormat format, ScaleMode mode);
    void ReformatIfNeeded(int width, int height, TextureFormat format, ScaleMode mode);

private:
    std::unique_ptr<uint8_t[]> m_Storage;
};

void BlitImage(const ImageView& destination, const ImageView& source, ScaleMode mode);

/// The part of `source` that a rectangle covers. The origin is clamped into the image first, without shortening the
/// requested size.
ImageView ClipImageView(const ImageView& source, int x, int y, int width, int height);

/// Fills the image beyond its used corner by repeating the corner's last column and last row.
void ExtendImageEdges(const ImageView& image, int usedWidth, int usedHeight);

/// A copy of an image that holds its bottom row first, turned by so many quarters.
ImageBuffer RotateClockwise(const ImageView& image, int quarterTurns);

/// Filters every smaller level of a mip chain from level 0, which starts at `data`.
void BuildMipLevels(uint8_t* data, int width, int height, TextureFormat format);

}  // namespace vexil
