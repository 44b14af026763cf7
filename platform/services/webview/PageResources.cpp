/*
 * Downloads each address of a page once and turns the bytes into text or pixels when they are
 * asked for. Lookups of web addresses go through Request, which creates the entry at the first
 * call and hands it out only after success, so callers ask again once CountFinished has grown.
 * Sizes come from the head of a file where possible, which puts off decoding until a picture is
 * drawn. Results stay in the maps, failed decoding included.
 */
#include "platform/services/webview/PageResources.h"

#include <png.h>

#include <algorithm>
#include <utility>

#include "platform/services/movie/MovieReader.h"
#include "platform/services/webview/PageStyles.h"

namespace vexil {
namespace {

constexpr size_t kMostResources = 256;
constexpr uint32_t kLongestPictureSide = 4096;
/// Of the shorter side of a photo, which fills any view. Whole ones would take gigabytes on the page of an album.
constexpr float kPhotoSide = 1080;
constexpr long kFirstErrorStatus = 400;

std::optional<Canvas> DecodePNG(std::span<const uint8_t> bytes) {
    png_image image{.version = PNG_IMAGE_VERSION};
    std::optional<Canvas> picture;
    if (png_image_begin_read_from_memory(&image, bytes.data(), bytes.size()) &&
        std::max(image.width, image.height) <= kLongestPictureSide) {
        image.format = PNG_FORMAT_RGBA;
        image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // As browsers read them, and not as linear light.
        picture.emplace(image.width, image.height);
        // A row stride of 0 tells libpng that the rows follow each other without gaps, so the
        // canvas has to store them that way. A failed read gives no picture rather than a part of
        // one.
        if (!png_image_finish_read(&image, nullptr, picture->GetRow(0), 0, nullptr)) picture.reset();
    }
    // This matters where the size check stopped the reading: libpng still holds its state then.
    png_image_free(&image);
    return picture;
}

// The longest side only reaches DecodePicture, which gets whatever DecodePNG turned down. A PNG is
// never scaled here.
std::optional<Canvas> Decode(std::span<const uint8_t> bytes, float longestSide = kLongestPictureSide) {
    std::optional<Canvas> picture = DecodePNG(bytes);
    return picture ? std::move(picture) : DecodePicture(bytes, longestSide);
}

// The caller must make sure of 31 bytes, as the furthest read, of three bytes at 28, ends with
// byte 30. Byte 15 is the last letter of the first chunk's name and tells the three layouts apart.
Vector2f ReadWebPSize(std::span<const uint8_t> file) {
    constexpr uint32_t kLongest = 0x3FFF;
    const auto read = [&](size_t at) { return file[at] | file[at + 1] << 8 | file[at + 2] << 16; };
    const auto toSize = [](uint32_t x, uint32_t y) { return Vector2f{static_cast<float>(x), static_cast<float>(y)}; };
    switch (file[15]) {
        case ' ': return toSize(read(26) & kLongest, read(28) & kLongest);
        // Both sides are stored less one, in 14 bits each, and the height starts at the seventh
        // bit of byte 22. The bytes 7F C2 77 00 from 21 on give 639 + 1 and 479 + 1, so 640 by
        // 480.
        case 'L': return toSize((read(21) & kLongest) + 1, (read(22) >> 6 & kLongest) + 1);
        case 'X': return toSize(read(24) + 1, read(27) + 1);
        default: return {};
    }
}

/// What the head of a JPEG or WebP file says; zero for all others.
Vector2f ReadPhotoSize(std::span<const uint8_t> file) {
    constexpr size_t kWebPHead = 31;
    if (file.size() >= kWebPHead && file[0] == 'R' && file[8] == 'W') return ReadWebPSize(file);
    const auto read = [&](size_t at) { return file[at] << 8 | file[at + 1]; };
    if (file.size() < 2 || read(0) != 0xFFD8) return {};
    // The length of a segment counts its own two bytes but not the two of the mark: one of length
    // 16 at 2 leads to the next at 20. Asking for nine bytes keeps the reads of the frame's size
    // within the file, and even a length of 0 moves on by 2.
    for (size_t at = 2; at + 9 <= file.size() && file[at] == 0xFF; at += 2 + read(at + 2)) {
        const int mark = file[at + 1];
        // The three exceptions lie in the range of frame marks but hold tables or are reserved.
        const bool isFrame = mark >= 0xC0 && mark <= 0xCF && mark != 0xC4 && mark != 0xC8 && mark != 0xCC;
        // The height is stored before the width.
        if (isFrame) return {static_cast<float>(read(at + 7)), static_cast<float>(read(at + 5))};
    }
    return {};
}

std::vector<uint8_t> DecodeBase64(std::string_view text) {
    constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::vector<uint8_t> bytes;
    uint32_t bits = 0;
    int bitCount = 0;
    for (const char character : text) {
        const size_t digit = kDigits.find(character);
        if (digit == std::string_view::npos) continue;  // A line may be broken, and the last be filled up with "=".
        bits = bits << 6 | static_cast<uint32_t>(digit);
        bitCount += 6;
        if (bitCount < 8) continue;
        bitCount -= 8;
        // For "TW" the digits 19 and 22 make 1238 in 12 bits; shifted by the 4 left over, that is
        // 77, or "M". Older bits above the byte are cut off by the cast.
        bytes.push_back(static_cast<uint8_t>(bits >> bitCount));
    }
    return bytes;
}

}  // namespace

PageResources::Resource* PageResources::Request(const std::string& url) {
    // At the limit new addresses are refused, while known ones are still served.
    if (url.empty() || (m_Resources.size() >= kMostResources && !m_Resources.contains(url))) return nullptr;
    // A map does not move its entries, so pointers to them and to their pictures hold while others
    // are added.
    const auto [entry, isNew] = m_Resources.try_emplace(url, url);
    if (isNew) m_Addresses.push_back(url);
    Resource& resource = entry->second;
    const bool hasArrived = resource.received.finished && resource.received.error.empty();
    // An error page from the server arrives like any other file, and only its status tells that it
    // is not what was asked for.
    return hasArrived && resource.connection.GetStatus() < kFirstErrorStatus ? &resource : nullptr;
}

std::string PageResources::GetText(const std::string& url) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    const Resource* resource = Request(url);
    if (!resource) return {};
    std::string text(resource->received.data.begin(), resource->received.data.end());
    if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
    return text;
}

const Canvas* PageResources::GetPicture(const std::string& url) {
    if (url.starts_with(kEmbeddedPicture)) {
        const auto [embedded, isNew] = m_EmbeddedPictures.try_emplace(url);
        // These skip Request, so they count neither towards the limit nor as downloads.
        if (isNew) embedded->second = Decode(DecodeBase64(std::string_view(url).substr(kEmbeddedPicture.size())));
        return embedded->second ? &*embedded->second : nullptr;
    }
    Resource* resource = Request(url);
    if (!resource) return nullptr;
    // The flag is set before decoding, so a broken file is not tried again at each drawing.
    if (!std::exchange(resource->isDecoded, true)) {
        const Vector2f size = ReadPhotoSize(resource->received.data);
        // A photo of 6000 by 4000 is reduced by 4000 / 1080, which makes its longest side 1620.
        // One of 12000 by 2000 would keep 6480 and is held to 4096 below. An unknown size is zero
        // and gives a reduction of 1.
        const float reduction = std::max(std::min(size.x, size.y) / kPhotoSide, 1.0f);
        const float longestSide = reduction > 1 ? std::max(size.x, size.y) / reduction : kLongestPictureSide;
        resource->picture = Decode(resource->received.data, std::min<float>(longestSide, kLongestPictureSide));
    }
    return resource->picture ? &*resource->picture : nullptr;
}

Vector2f PageResources::GetPictureSize(const std::string& url) {
    const Resource* resource = url.starts_with(kEmbeddedPicture) ? nullptr : Request(url);
    const Vector2f size = resource ? ReadPhotoSize(resource->received.data) : Vector2f();
    // This is the size in the file, which may be larger than the canvas that GetPicture returns
    // for it.
    if (size.x > 0 && size.y > 0) return size;
    const Canvas* picture = GetPicture(url);
    return picture ? picture->GetSize() : Vector2f();
}

size_t PageResources::CountFinished() const {
    return std::ranges::count_if(m_Resources, [](const auto& entry) { return entry.second.received.finished; });
}

}  // namespace vexil
