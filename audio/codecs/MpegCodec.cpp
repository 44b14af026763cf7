#include "audio/codecs/MpegCodec.h"

#include <mpg123.h>

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "audio/codecs/MpegFrames.h"

namespace Chime {
namespace {

constexpr uint32_t kMaxReadSize = 16384;
constexpr uint32_t kSearchedBytes = 72 * 1024;
/// Enough for a layer III frame to find all the bits that it borrows from those before it: up to 255 bytes, of which
/// the leanest frames hold three each.
constexpr long kFramesDecodedBeforeSeekTarget = 100;

mpg123_ssize_t readFile(void* file, void* buffer, size_t size) {
    uint32_t bytesRead = 0;
    const CHIME_RESULT result = static_cast<File*>(file)->read(buffer, static_cast<uint32_t>(size), bytesRead);
    return result == kOk || result == kEndOfFile ? mpg123_ssize_t{bytesRead} : -1;
}

off_t seekFile(void* handle, off_t offset, int origin) {
    File& file = *static_cast<File*>(handle);
    if (origin == SEEK_CUR) offset += file.tell();
    if (origin == SEEK_END) offset += file.getSize();
    return offset >= 0 && file.seek(offset) == kOk ? off_t{file.tell()} : -1;
}

}  // namespace

CHIME_CODEC_PLUGIN_DESC MpegCodec::getDescription() {
    return {.name = "Chime MPEG Codec", .type = SoundType::kMpeg, .create = create<MpegCodec>};
}

MpegCodec::MpegCodec(File& file) : Codec(file), m_Decoder(nullptr, mpg123_delete) {}

CHIME_RESULT MpegCodec::open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) {
    // A file that is said to be something else is not searched.
    constexpr SoundType kSearchedTypes[] = {SoundType::kUnknown, SoundType::kMpeg, SoundType::kAudioQueue};
    CHIME_TRY(checkSignature((mode & kModeMpegSearch) && std::ranges::count(kSearchedTypes, info.suggestedType) > 0));
    CHIME_TRY(openDecoder());
    return readWaveInfo(info.knownFrames);
}

CHIME_RESULT MpegCodec::checkSignature(bool maySearch) {
    std::vector<uint8_t> start(std::min(m_File.getSize(), kSearchedBytes));
    CHIME_TRY(m_File.seek(0));
    CHIME_TRY(m_File.read(start.data(), static_cast<uint32_t>(start.size())));
    const std::string_view signature(reinterpret_cast<const char*>(start.data()), start.size());

    // These may hold real frames, but are not MPEG files.
    for (const char* container : {"RIFF", "FORM", "OggS", "Extended Module: "}) {
        if (signature.starts_with(container)) return kUnsupportedFormat;
    }
    const bool isMpeg =
        signature.starts_with("ID3") || startsWithMpegFrames(start) || (maySearch && holdsMpegFrames(start));
    return isMpeg ? m_File.seek(0) : kUnsupportedFormat;
}

CHIME_RESULT MpegCodec::openDecoder() {
    m_Decoder.reset(mpg123_new(nullptr, nullptr));
    mpg123_handle* decoder = m_Decoder.get();
    if (!decoder) return kOutOfMemory;

    mpg123_param(decoder, MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_GAPLESS | MPG123_SKIP_ID3V2, 0);
    mpg123_param(decoder, MPG123_PREFRAMES, kFramesDecodedBeforeSeekTarget, 0);
    mpg123_format_none(decoder);
    mpg123_format2(decoder, 0, MPG123_MONO | MPG123_STEREO, MPG123_ENC_SIGNED_16);
    if (mpg123_replace_reader_handle(decoder, readFile, seekFile, nullptr) != MPG123_OK) return kInternalError;
    return mpg123_open_handle(decoder, &m_File) == MPG123_OK ? kOk : kUnsupportedFormat;
}

CHIME_RESULT MpegCodec::readWaveInfo(uint32_t knownFrames) {
    mpg123_handle* decoder = m_Decoder.get();
    long frequency = 0;
    int encoding = 0;
    if (mpg123_getformat(decoder, &frequency, &m_WaveInfo.channels, &encoding) != MPG123_OK) return kUnsupportedFormat;

    // Later frames must come out in the format of the first.
    mpg123_format_none(decoder);
    mpg123_format(decoder, frequency, m_WaveInfo.channels, encoding);

    // A search for the first frame has to give up some time, but behind damage there is more of the song.
    mpg123_param(decoder, MPG123_RESYNC_LIMIT, -1, 0);

    // Only counting the frames gives the exact length, without which a loop would have a gap.
    off_t frames = knownFrames;
    if (frames == 0 && mpg123_scan(decoder) == MPG123_OK) frames = mpg123_length(decoder);
    if (frames <= 0 || frames >= CHIME_CODEC_WAVE_INFO::kEndless) return kUnsupportedFormat;

    m_WaveInfo.format = CHIME_SOUND_FORMAT::kPcm16;
    m_WaveInfo.frequency = static_cast<int>(frequency);
    m_WaveInfo.lengthInBytes = m_File.getSize();
    m_WaveInfo.lengthInFrames = static_cast<uint32_t>(frames);
    m_WaveInfo.blockAlign = kMaxReadSize;
    return kOk;
}

CHIME_RESULT MpegCodec::read(void* buffer, uint32_t size, uint32_t& bytesRead) {
    size_t decoded = 0;
    int status = MPG123_NEW_FORMAT;
    while (status == MPG123_NEW_FORMAT && decoded == 0) {
        status = mpg123_read(m_Decoder.get(), buffer, std::min(size, kMaxReadSize), &decoded);
    }
    bytesRead = static_cast<uint32_t>(decoded);
    return decoded > 0 ? kOk : kEndOfFile;
}

CHIME_RESULT MpegCodec::setPosition(uint32_t frame) {
    return mpg123_seek(m_Decoder.get(), frame, SEEK_SET) >= 0 ? kOk : kCannotSeek;
}

CHIME_CODEC_PLUGIN_DESC AudioQueueCodec::getDescription() {
    return {.name = "Chime Audio Queue Codec",
            .type = SoundType::kAudioQueue,
            .onlyWhenSuggested = true,
            .create = create<AudioQueueCodec>};
}

CHIME_RESULT AudioQueueCodec::open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) {
    // The host takes only well-formed files. Those that need a search are left to the MPEG codec.
    CHIME_TRY(MpegCodec::open(mode & ~kModeMpegSearch, info));
    return info.decoderPolicy == DecoderPolicy::kHardwareOnly ? kNeedsHardware : kOk;
}

}  // namespace Chime
