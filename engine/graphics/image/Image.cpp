/*
 * Holds views of pixel rectangles, the buffer that owns its pixels, and the operations built on
 * them. A view whose shape fails IsValidImage gets a null data pointer, and the operations test
 * that pointer, directly or inside Blit, instead of checking the shape again. Conversion and
 * scaling all go through BlitImage, while edge extension and rotation move whole pixels as bytes
 * without looking at their channels.
 */
#include "engine/graphics/image/Image.h"

namespace vexil {
namespace {

BlitSurface ToSurface(const ImageView& image) {
    return {image.GetWidth(), image.GetHeight(), image.GetRowBytes(), TextureFormatToPixelFormat(image.GetFormat()),
            image.GetData()};
}

}  // namespace

// The format test is a range check, so it depends on the order of the enumerators in
// TextureFormat.
bool IsValidImage(int width, int height, TextureFormat format) {
    return width >= 1 && height >= 1 && format >= TextureFormat::kAlpha8 && format <= TextureFormat::kRGB24b;
}

ImageView::ImageView(int width, int height, int rowBytes, TextureFormat format, uint8_t* data)
    : m_Width(width),
      m_Height(height),
      m_RowBytes(rowBytes),
      m_Format(format),
      m_Data(IsValidImage(width, height, format) ? data : nullptr) {}

ImageView::ImageView(int width, int height, TextureFormat format, uint8_t* data)
    : ImageView(width, height, GetRowBytesFromWidthAndFormat(width, format), format, data) {}

uint8_t* ImageView::GetPixel(int x, int y) const {
    return m_Data + static_cast<ptrdiff_t>(y) * m_RowBytes + GetRowBytesFromWidthAndFormat(x, m_Format);
}

bool ImageView::NeedsReformat(int width, int height, TextureFormat format) const {
    return width != m_Width || height != m_Height || format != m_Format;
}

ImageBuffer::ImageBuffer(int width, int height, TextureFormat format) {
    if (IsValidImage(width, height, format)) {
        m_Storage = std::make_unique<uint8_t[]>(TextureImageSize(width, height, format));
    }
    // The base part is constructed before m_Storage exists, so the view can only be pointed at the
    // pixels here. For an invalid shape the pointer is still null.
    ImageView::operator=(ImageView(width, height, format, m_Storage.get()));
}

void ImageBuffer::Reformat(const ImageView& source, int width, int height, TextureFormat format, ScaleMode mode) {
    // The result is built in separate memory because the source may be this buffer, whose pixels
    // must survive until the blit is done. Moving the storage keeps its heap address, so the
    // copied data pointer stays valid.
    ImageBuffer result(width, height, format);
    BlitImage(result, source, mode);
    *this = std::move(result);
}

void ImageBuffer::ReformatIfNeeded(int width, int height, TextureFormat format, ScaleMode mode) {
    if (NeedsReformat(width, height, format)) Reformat(*this, width, height, format, mode);
}

void BlitImage(const ImageView& destination, const ImageView& source, ScaleMode mode) {
    Blit(ToSurface(destination), ToSurface(source), mode);
}

ImageView ClipImageView(const ImageView& source, int x, int y, int width, int height) {
    if (!source.GetData()) return ImageView(0, 0, source.GetFormat(), nullptr);

    x = std::clamp(x, 0, source.GetWidth());
    y = std::clamp(y, 0, source.GetHeight());
    // In an image 10 wide, x = -2 with width 4 gives columns 0 to 3, and x = 8 with width 4 gives
    // columns 8 and 9.
    width = std::clamp(width, 0, source.GetWidth() - x);
    height = std::clamp(height, 0, source.GetHeight() - y);
    uint8_t* origin = width > 0 && height > 0 ? source.GetPixel(x, y) : nullptr;
    return ImageView(width, height, source.GetRowBytes(), source.GetFormat(), origin);
}

void ExtendImageEdges(const ImageView& image, int usedWidth, int usedHeight) {
    if (!image.GetData() || usedWidth < 1 || usedHeight < 1) return;

    const int pixelBytes = GetTextureFormatBytesPerPixel(image.GetFormat());
    // Columns go first, so that the last used row is already complete when the loop below copies
    // it at full width and thereby fills the far corner. A used size at or beyond the image's own
    // leaves that direction untouched.
    for (int y = 0; y < std::min(usedHeight, image.GetHeight()); ++y) {
        for (int x = usedWidth; x < image.GetWidth(); ++x) {
            std::memcpy(image.GetPixel(x, y), image.GetPixel(usedWidth - 1, y), pixelBytes);
        }
    }
    const int rowBytes = image.GetWidth() * pixelBytes;
    for (int y = usedHeight; y < image.GetHeight(); ++y) {
        std::memcpy(image.GetPixel(0, y), image.GetPixel(0, usedHeight - 1), rowBytes);
    }
}

ImageBuffer RotateClockwise(const ImageView& image, int quarterTurns) {
    const bool isSideways = quarterTurns % 2 != 0;
    const int right = image.GetWidth() - 1, top = image.GetHeight() - 1;
    ImageBuffer turned(isSideways ? image.GetHeight() : image.GetWidth(),
                       isSideways ? image.GetWidth() : image.GetHeight(), image.GetFormat());
    const int pixelBytes = GetTextureFormatBytesPerPixel(image.GetFormat());
    for (int y = 0; y <= top && image.GetData(); ++y) {
        for (int x = 0; x <= right; ++x) {
            // Entries are the target for 0, 1, 2 and 3 clockwise quarters, with row 0 at the
            // bottom. In a 4 x 2 image one quarter takes the top right pixel (3, 1) to (1, 0), the
            // bottom right. The mask also accepts negative turns: -1 selects entry 3.
            const std::pair<int, int> places[] = {{x, y}, {y, right - x}, {right - x, top - y}, {top - y, x}};
            const auto [column, row] = places[quarterTurns & 3];
            std::memcpy(turned.GetPixel(column, row), image.GetPixel(x, y), pixelBytes);
        }
    }
    return turned;
}

void BuildMipLevels(uint8_t* data, int width, int height, TextureFormat format) {
    ImageView larger(width, height, format, data);
    for (int level = 1; level < MipLevelCount(width, height); ++level) {
        // Levels lie back to back, so the size of the level just read leads to the next. The
        // memory at data must hold the whole chain.
        data += TextureImageSize(larger.GetWidth(), larger.GetHeight(), format);
        const ImageView smaller(MipSide(width, level), MipSide(height, level), format, data);
        BlitImage(smaller, larger, ScaleMode::kBilinear);
        larger = smaller;
    }
}

}  // namespace vexil
