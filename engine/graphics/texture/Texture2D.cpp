/*
 * Holds a picture's pixels in memory, moves them to the graphics device and drops or restores them
 * as needed. Pixels arrive either zeroed from InitTexture or through Transfer, which checks them
 * against the announced shape. Textures read on the loading thread pass through a mutex-guarded
 * queue that UploadQueuedTextures empties; others upload in AwakeAfterLoad. UploadTexture sends
 * the picture directly or builds a stretched and a padded copy. Two flags record which device
 * textures exist, and settings, reloads and deletion all depend on them.
 */
#include "engine/graphics/texture/Texture2D.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <mutex>

#include "base/Log.h"
#include "base/threads/Thread.h"
#include "engine/assets/PersistentManager.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/image/CompressedImage.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

/// A larger batch of uploads holds the loading thread back until it is through, so that pixels do not pile up.
constexpr size_t kMaxUnlockedUploadBytes = 512 * 1024;
/// Gives the main thread a chance to take the queue.
constexpr double kQueueYieldSeconds = 0.001;

// Guards gUploadQueue, which the loading thread fills while another thread takes it over.
std::mutex gUploadMutex;
// Plain pointers without ownership; the destructor takes a texture out that is still waiting.
std::vector<Texture2D*> gUploadQueue;

// 100 gives 128, 128 stays 128, and 0 gives 1, so the device size is never zero.
int NextPowerOfTwo(int side) {
    return static_cast<int>(std::bit_ceil(static_cast<uint32_t>(side)));
}

/// How many halvings lie between two sides, once both are rounded up to powers of two.
int LevelsBetween(int larger, int smaller) {
    // Negative if the second side is the larger one: 100 and 300 round to 128 and 512, which gives
    // 7 - 9 = -2. Callers have to clamp.
    return HighestSetBit(NextPowerOfTwo(larger)) - HighestSetBit(NextPowerOfTwo(smaller));
}

}  // namespace

Texture2D::Texture2D() : m_PaddedTextureID(GfxDevice::CreateTextureID()) {}

// Frees the device copies and removes the pointer from the queue, so that a later
// UploadQueuedTextures does not find it.
Texture2D::~Texture2D() {
    DeleteDeviceTextures();
    const std::lock_guard lock(gUploadMutex);
    std::erase(gUploadQueue, this);
}

template <class Pass>
void Texture2D::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Width, "m_Width", kMetaNotEditable);
    transfer.Transfer(m_Height, "m_Height", kMetaNotEditable);
    transfer.Transfer(m_CompleteImageSize, "m_CompleteImageSize", kMetaNotEditable);
    transfer.Transfer(m_TextureFormat, "m_TextureFormat", kMetaHidden);
    transfer.Transfer(m_MipMap, "m_MipMap", kMetaNotEditable);
    transfer.Transfer(m_IsReadable, "m_IsReadable");
    transfer.Transfer(m_ReadAllowed, "m_ReadAllowed", kMetaNotEditable);
    // Realigns the stream after the three bools, before the next integer.
    transfer.Align();
    transfer.Transfer(m_ImageCount, "m_ImageCount", kMetaNotEditable);
    transfer.Transfer(m_TextureDimension, "m_TextureDimension", kMetaHidden);
    transfer.Transfer(m_TextureSettings, "m_TextureSettings");
    transfer.Transfer(m_LightmapFormat, "m_LightmapFormat");
    transfer.TransferTypelessData(m_ImageData, "image data", kMetaHidden);
    // The device copies belong to the picture that was just overwritten. Deleting them also clears
    // m_IsUploaded, without which AwakeAfterLoad could take the new pixels for uploaded ones.
    if constexpr (Pass::kIsReading) {
        DeleteDeviceTextures();
        ValidateLoadedData();
    }
}
VEXIL_DEFINE_TRANSFER(Texture2D)

void Texture2D::ValidateLoadedData() {
    // A bad shape becomes an empty 0 x 0 texture, so that later size computations start from valid
    // values.
    if (!CheckShape(m_Width, m_Height, m_TextureFormat)) {
        m_Width = m_Height = 0;
        m_TextureFormat = TextureFormat::kARGB32;
    } else if (!m_ImageData.empty()) {
        // A negative size from the file becomes 0 instead of wrapping to a huge unsigned stride.
        const auto stride = static_cast<size_t>(std::max(m_CompleteImageSize, 0));
        const bool hasPixels = m_Width > 0 && m_Height > 0 && m_ImageCount > 0;
        // The stride may exceed the computed size but not fall below it. Two 4 x 4 ARGB32 images
        // without mip levels need a stride of at least 64 and 128 bytes in all. Data that passes
        // is kept; anything else falls through and is dropped.
        if (hasPixels && stride >= ComputeImageSize() && stride * m_ImageCount <= m_ImageData.size()) return;
        LogError("Texture data does not hold the images it announces", GetInstanceID());
    }
    m_ImageData.clear();
    m_CompleteImageSize = 0;
}

// Puts back the settings only; size, format and pixels stay.
void Texture2D::Reset() {
    m_TextureSettings = {};
    m_LightmapFormat = 0;
}

void Texture2D::AwakeAfterThreadedLoad() {
    {
        const std::lock_guard lock(gUploadMutex);
        gUploadQueue.push_back(this);
    }
    // Sleeps after the lock is released, as the other thread could not take the queue otherwise.
    Thread::Sleep(kQueueYieldSeconds);
}

void Texture2D::AwakeAfterLoad(AwakeMode mode) {
    // An object that was not read from a file may rightly have no pixels yet, so it leaves without
    // the error that UploadTexture would log.
    if (!IsLoadedFromFile(mode) && m_ImageData.empty()) return;
    // UploadQueuedTextures has already dealt with this one, and its pixels may be gone by now.
    if (mode == AwakeMode::kLoadedOnThread && m_IsUploaded) return;
    UploadTexture();
}

void Texture2D::UploadQueuedTextures() {
    std::unique_lock lock(gUploadMutex);
    // Takes the whole queue at once and leaves an empty one for the loading thread.
    const std::vector<Texture2D*> textures = std::exchange(gUploadQueue, {});

    size_t bytes = 0;
    for (const Texture2D* texture : textures) bytes += texture->m_CompleteImageSize;
    // For a larger batch the lock stays held through the uploads, so the loading thread waits in
    // AwakeAfterThreadedLoad when it tries to add its next texture.
    if (bytes <= kMaxUnlockedUploadBytes) lock.unlock();

    for (Texture2D* texture : textures) {
        texture->CheckConsistency();
        if (!texture->m_ImageData.empty()) texture->UploadTexture();
    }
}

bool Texture2D::CheckShape(int width, int height, TextureFormat format) const {
    if (std::min(width, height) < 0 || std::max(width, height) > kMaxSide) {
        LogError("Texture has out of range widht / height", GetInstanceID());
        return false;
    }
    if (!IsValidTextureFormat(format)) {
        LogError("TextureFormat is invalid!", GetInstanceID());
        return false;
    }
    return true;
}

bool Texture2D::CheckPowerOfTwo(std::initializer_list<int> sides) const {
    // Zero has no bit set and is therefore reported too.
    if (std::ranges::all_of(sides, std::has_single_bit<uint32_t>)) return true;
    LogError("Texture has non-power of two size", GetInstanceID());
    return false;
}

bool Texture2D::InitTexture(int width, int height, TextureFormat format, uint32_t flags, int imageCount) {
    if (!CheckShape(width, height, format)) return false;
    const size_t imageSize =
        flags & kMipMap ? FullMipChainSize(width, height, format) : TextureImageSize(width, height, format);
    // The byte total must fit the signed 32-bit size field. Counting at least one image keeps
    // m_CompleteImageSize in range even when imageCount is 0. This refusal logs nothing.
    if (imageCount < 0 || imageSize * std::max(imageCount, 1) > std::numeric_limits<int32_t>::max()) return false;

    if (!(flags & kKeepDeviceTextures)) DeleteDeviceTextures();
    m_TextureDimension = TextureDimension::k2D;
    m_Width = width;
    m_Height = height;
    m_TextureFormat = format;
    m_MipMap = flags & kMipMap;
    m_ImageCount = imageCount;
    // With a side of 0 there is no storage, and m_ImageData ends up empty.
    m_CompleteImageSize = width > 0 && height > 0 ? static_cast<int32_t>(imageSize) : 0;
    m_ImageData.assign(static_cast<size_t>(m_CompleteImageSize) * imageCount, 0);
    return true;
}

int Texture2D::GetGLWidth() const {
    return NextPowerOfTwo(m_Width);
}

int Texture2D::GetGLHeight() const {
    return NextPowerOfTwo(m_Height);
}

// Works from the shape alone, not from the stored m_CompleteImageSize, so that ValidateLoadedData
// can test one against the other.
size_t Texture2D::ComputeImageSize() const {
    return MipChainSize(m_Width, m_Height, m_TextureFormat, GetMipCount(m_Width, m_Height));
}

// Skips whole images, then the larger levels of the chosen one. For 4 x 4 RGBA32 with mip levels
// an image takes 64 + 16 + 4 = 84 bytes, so level 1 of image 1 starts at 84 + 64 = 148.
size_t Texture2D::GetLevelOffset(int imageIndex, int level) const {
    return static_cast<size_t>(imageIndex) * m_CompleteImageSize +
           MipChainSize(m_Width, m_Height, m_TextureFormat, level);
}

ImageView Texture2D::GetImageView(int imageIndex, int level) {
    const bool exists =
        imageIndex >= 0 && imageIndex < m_ImageCount && level >= 0 && level < GetMipCount(m_Width, m_Height);
    if (!exists || m_ImageData.empty()) return {};
    return {MipSide(m_Width, level), MipSide(m_Height, level), m_TextureFormat,
            &m_ImageData[GetLevelOffset(imageIndex, level)]};
}

void Texture2D::RebuildMipMap() {
    if (m_ImageData.empty() || !m_MipMap) return;
    // Levels are filtered from plain pixels, so compressed data keeps the levels it has.
    if (IsCompressedTextureFormat(m_TextureFormat)) {
        LogError("Rebuilding mipmaps of compressed textures is not supported", GetInstanceID());
        return;
    }
    for (int image = 0; image < m_ImageCount; ++image) {
        BuildMipLevels(&m_ImageData[GetLevelOffset(image, 0)], m_Width, m_Height, m_TextureFormat);
    }
}

void Texture2D::UpdateImageData() {
    RebuildMipMap();
    UploadTexture();
}

bool Texture2D::ExtractImage(const ImageView& destination, int imageIndex) const {
    return ExtractImageInternal(destination, true, imageIndex);
}

bool Texture2D::ExtractImageInternal(const ImageView& destination, bool scale, int imageIndex) const {
    if (m_ImageData.empty() || imageIndex < 0 || imageIndex >= m_ImageCount) {
        LogError("Texture is not accessible.", GetInstanceID());
        return false;
    }
    if (!destination.GetData()) return false;

    // The axis that shrinks more decides. From 100 x 60 to 32 x 32 the rounded sides are 128 and
    // 64, giving 2 and 1 halvings, so level 2 is read.
    const int closestLevel =
        std::max(LevelsBetween(m_Width, destination.GetWidth()), LevelsBetween(m_Height, destination.GetHeight()));
    // A destination larger than the picture gives a negative number and reads level 0; a very
    // small one reads the last level there is.
    const int level = std::clamp(closestLevel, 0, GetMipCount(m_Width, m_Height) - 1);
    // The view takes a mutable pointer, but these pixels are only read.
    auto* pixels = const_cast<uint8_t*>(&m_ImageData[GetLevelOffset(imageIndex, level)]);
    ImageView source(MipSide(m_Width, level), MipSide(m_Height, level), m_TextureFormat, pixels);

    // Declared outside the branch because the source view still needs the decoded pixels during
    // the blit.
    std::optional<ImageBuffer> decoded;
    if (IsCompressedTextureFormat(m_TextureFormat)) {
        source = decoded.emplace(source.GetWidth(), source.GetHeight(), TextureFormat::kRGBA32);
        DecompressNativeTextureFormat(m_TextureFormat, pixels, source);
    }
    BlitImage(destination, source, scale ? ScaleMode::kBilinear : ScaleMode::kNone);
    if (!scale) ExtendImageEdges(destination, source.GetWidth(), source.GetHeight());
    return true;
}

void Texture2D::UploadTexture() {
    if (m_ImageData.empty()) {
        LogError("No Texture memory available to upload", GetInstanceID());
        return;
    }
    if (!gGfxDevice) return;
    if (m_TextureDimension == TextureDimension::k1D) m_TextureDimension = TextureDimension::k2D;

    // A picture without mip levels, or a compressed one, goes up directly only if its sides are
    // already powers of two.
    const bool fitsAsItIs =
        m_MipMap && gGraphicsCaps.hasNonPowerOfTwoMipMaps && !IsCompressedTextureFormat(m_TextureFormat);
    if (fitsAsItIs || (m_Width == GetGLWidth() && m_Height == GetGLHeight())) {
        const TextureImage image{m_ImageData.data(), m_Width, m_Height, m_TextureFormat,
                                 GetMipCount(m_Width, m_Height)};
        gGfxDevice->UploadTexture2D(GetMainTextureID(), m_TextureDimension, image, GetMasterTextureLimit());
        // A padded copy left from an earlier picture would otherwise still be returned by
        // GetTextureID.
        if (std::exchange(m_IsPaddedUploaded, false)) gGfxDevice->DeleteTexture(m_PaddedTextureID);
    } else {
        UploadResized(GetMainTextureID(), true);
        UploadResized(m_PaddedTextureID, false);
        // Must be set before ApplySettings, which skips the padded copy without it.
        m_IsPaddedUploaded = true;
    }
    m_IsUploaded = true;
    ApplySettings();

    if (!m_IsReadable) {
        // Assigning a fresh vector gives the memory back, whereas clear() would keep the capacity.
        m_ImageData = std::vector<uint8_t>();
        m_CompleteImageSize = 0;
    }
}

// Builds a full set of levels at the device size from the first image. A 100 x 60 picture is
// stretched over 128 x 64, or keeps its 100 x 60 pixels there and has the rest filled from its
// edges.
void Texture2D::UploadResized(TextureID texture, bool scale) {
    // Compressed blocks can be padded as they are, but must be decoded to be stretched.
    const bool isCompressed = IsCompressedTextureFormat(m_TextureFormat);
    const TextureFormat format = isCompressed && scale ? TextureFormat::kRGBA32 : m_TextureFormat;
    const int width = GetGLWidth();
    const int height = GetGLHeight();
    const int mipCount = GetMipCount(width, height);

    std::vector<uint8_t> pixels(MipChainSize(width, height, format, mipCount));
    for (int level = 0; level < mipCount; ++level) {
        uint8_t* destination = &pixels[MipChainSize(width, height, format, level)];
        if (isCompressed && !scale) {
            // The device-sized chain can be longer than the picture's own, so levels past its end
            // reuse the smallest one.
            const int from = std::min(level, GetMipCount(m_Width, m_Height) - 1);
            CopyCompressedBlocks(format, &m_ImageData[GetLevelOffset(0, from)], MipSide(m_Width, from),
                                 MipSide(m_Height, from), destination, MipSide(width, level), MipSide(height, level),
                                 true);
        } else {
            ExtractImageInternal({MipSide(width, level), MipSide(height, level), format, destination}, scale, 0);
        }
    }
    gGfxDevice->UploadTexture2D(texture, m_TextureDimension, {pixels.data(), width, height, format, mipCount},
                                GetMasterTextureLimit());
}

void Texture2D::ApplySettingsToDevice() {
    ApplySettingsTo(GetMainTextureID());
    if (m_IsPaddedUploaded) ApplySettingsTo(m_PaddedTextureID);
}

void Texture2D::ReloadToGfxDevice() {
    // Without a device copy there is nothing to replace; a later upload reads the current limit
    // anyway.
    if (m_IsUnreloadable || !m_IsUploaded) return;
    if (!m_ImageData.empty()) {
        DeleteDeviceTextures();
        UploadTexture();
        return;
    }
    PersistentManager& files = AccessPersistentManager();
    if (files.GetPathNameOfObject(GetInstanceID()).empty()) return;  // A copy stays as it is.
    // The pixels come from the file again, but the settings may have been changed since.
    const GLTextureSettings settings = m_TextureSettings;
    // Reading runs Transfer again, which deletes the device copies and overwrites the settings.
    files.ReloadFromDisk(*this);
    m_TextureSettings = settings;
    // An upload during the reload used the settings from the file, so the restored ones have to be
    // sent again.
    ApplySettings();
}

// Clearing each flag as it is tested makes repeated calls harmless, and the device is not asked
// for when nothing was uploaded.
void Texture2D::DeleteDeviceTextures() {
    if (std::exchange(m_IsUploaded, false)) GetGfxDevice().DeleteTexture(GetMainTextureID());
    if (std::exchange(m_IsPaddedUploaded, false)) GetGfxDevice().DeleteTexture(m_PaddedTextureID);
}

}  // namespace vexil
