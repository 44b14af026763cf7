/*
 * Encodes images as PNG in memory and saves the result to disk. The image is first blitted into a
 * tightly defined RGB24 or RGBA32 buffer, which libpng then reads row by row while AppendBytes
 * collects its output in the caller's vector. The libpng calls that may jump on error are kept
 * apart in WriteRows, and the objects that need destructors live in its caller.
 */
#include "engine/graphics/image/ImagePNG.h"

#include <png.h>

#include <csetjmp>

#include "platform/storage/SafeFile.h"

namespace vexil {
namespace {

constexpr int kFastestCompression = 1;
constexpr int kBitsPerChannel = 8;

void AppendBytes(png_structp png, png_bytep bytes, png_size_t count) {
    auto& output = *static_cast<std::vector<uint8_t>*>(png_get_io_ptr(png));
    output.insert(output.end(), bytes, bytes + count);
}

// libpng reports errors by jumping back here, so nothing in this function may need a destructor.
bool WriteRows(png_structp png, png_infop info, const ImageView& image, std::vector<uint8_t>& output) {
    // Returns zero on the first pass; a libpng error later in this function lands here again with
    // a nonzero value.
    if (setjmp(png_jmpbuf(png))) return false;

    png_set_write_fn(png, &output, AppendBytes, [](png_structp) {});
    png_set_compression_level(png, kFastestCompression);
    png_set_IHDR(png, info, image.GetWidth(), image.GetHeight(), kBitsPerChannel,
                 image.GetFormat() == TextureFormat::kRGB24 ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_RGBA,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    // PNG stores the top row first, so the rows are written from last to first.
    for (int y = image.GetHeight() - 1; y >= 0; --y) png_write_row(png, image.GetPixel(0, y));
    png_write_end(png, info);
    return true;
}

}  // namespace

bool EncodeImagePNG(const ImageView& image, std::vector<uint8_t>& output) {
    output.clear();
    // Blit refuses to convert float pixels, which would leave the buffer below all zeros.
    if (!image.GetData() || image.GetFormat() == TextureFormat::kFloat128) return false;

    const bool opaque = image.GetFormat() == TextureFormat::kRGB24 || image.GetFormat() == TextureFormat::kRGB565;
    const ImageBuffer pixels(image.GetWidth(), image.GetHeight(),
                             opaque ? TextureFormat::kRGB24 : TextureFormat::kRGBA32);
    BlitImage(pixels, image, ScaleMode::kNone);

    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    // After a failure part way, output may already hold some bytes, so callers must go by the
    // result.
    const bool written = info && WriteRows(png, info, pixels, output);
    png_destroy_write_struct(&png, &info);
    return written;
}

bool SaveImagePNG(const ImageView& image, const std::string& path) {
    std::vector<uint8_t> bytes;
    return EncodeImagePNG(image, bytes) &&
           WriteFileAtomically(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

}  // namespace vexil
