#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "audio/core/Result.h"
#include "audio/core/sounds/SampleFormat.h"

/// A combination of `Chime::ModeBits`.
using CHIME_MODE = uint32_t;

namespace Chime {

class Sound;

/// How a sound is opened and played. A channel starts with its sound's loop and 2D or 3D bits.
enum ModeBits : CHIME_MODE {
    kModeLoopOff = 0x1,
    kModeLoop = 0x2,
    kModeLoopBidirectional = 0x4,
    kMode2D = 0x8,
    kMode3D = 0x10,
    kModeSoftware = 0x40,           ///< Without effect: this engine mixes every sound itself.
    kModeStream = 0x80,             ///< Decode while playing, from the file.
    kModeSample = 0x100,            ///< Decode at once, even where the codec would rather stream.
    kModeCompressedSample = 0x200,  ///< Keep IMA ADPCM as it is. Other encodings are decoded at once.
    kModeUser = 0x400,              ///< There is no file: the creator supplies the samples.
    kModeMemory = 0x800,            ///< The name is the address of the file's bytes.
    kModeRaw = 0x1000,              ///< The file is PCM without a header.
    kModeOpenOnly = 0x2000,         ///< Leave the samples silent, to be written through `Sample::lock`.
    kModeAccurateLength = 0x4000,
    kModeMpegSearch = 0x8000,      ///< MPEG data need not start with a frame or a tag.
    kModeMemoryPoint = 0x10000,    ///< With `kModeMemory`: a sample plays from those very bytes, without a copy.
    kModeIgnoreTags = 0x02000000,  ///< The sound does not keep the tags of its file.
    kModeRolloffCallback = 0x04000000,

    kLoopModes = kModeLoopOff | kModeLoop | kModeLoopBidirectional,
    kSpaceModes = kMode2D | kMode3D,
};

/// `current` with the loop bits and the 2D or 3D bit of `change`, where it has any.
constexpr CHIME_MODE changeMode(CHIME_MODE current, CHIME_MODE change) {
    for (const CHIME_MODE group : {kLoopModes, kSpaceModes}) {
        if (change & group) current = (current & ~group) | (change & group);
    }
    return current;
}

/// File formats, by the numbers that data files store. Not all have a codec.
enum class SoundType : int32_t {
    kUnknown = 0,
    kAiff = 2,
    kSoundBank = 9,
    kIT = 10,
    kMod = 12,
    kMpeg = 13,
    kOgg = 14,
    kRaw = 16,
    kS3M = 17,
    kUser = 19,
    kWav = 20,
    kXM = 21,
    kConsoleAudio = 22,
    kAudioQueue = 24,  ///< Whatever the host's decoder reads.
};

enum TimeUnit : uint32_t {
    kTimeMilliseconds = 1,
    kTimeFrames = 2,
    kTimePcmBytes = 4,
    kTimeRawBytes = 8,
    // Of tracker music.
    kTimeOrder = 0x100,
    kTimeRow = 0x200,
    kTimePattern = 0x400,
};

constexpr bool isTrackerUnit(TimeUnit unit) {
    return unit == kTimeOrder || unit == kTimeRow || unit == kTimePattern;
}

/// Which of the host's decoders a sound may use.
enum class DecoderPolicy : uint32_t { kHardwareWhenFree = 0, kSoftwareOnly = 1, kHardwareOnly = 2 };

/// A named place in a sound.
struct SyncPoint {
    std::string name;
    uint32_t offset = 0;  ///< In frames.
    uint16_t index = 0;   ///< The file's cue ID, until a sound numbers its points from 0.
};

/// Something that a file says about itself, such as its title.
struct Tag {
    /// Where it comes from.
    enum class Kind : int32_t { kUnknown = 0, kCodec = 9 };

    Kind kind = Kind::kUnknown;
    std::string name;
    std::variant<int32_t, std::string> data;
};

/// Fills `buffer` for a user sound, or answers `kNotReady`. For a stream it runs on a thread of the engine's, or on
/// that of whoever starts it; two streams may be asked at the same time.
///
/// It cannot seek or play its own stream, which is `kNotReady`. It may release it, and must then leave the buffer
/// alone. A system that it closes goes on until the next `System::update` is over.
using PCMReadCallback = CHIME_RESULT (*)(Sound& sound, void* buffer, uint32_t bytes);

}  // namespace Chime

/// Reads a sound's file in place of the engine. `name` is whatever `createSound` was given, and need not be text.
struct CHIME_FILE_CALLBACKS {
    CHIME_RESULT (*open)(const void* name, uint32_t& fileSize, void*& handle, void*& userData) = nullptr;
    CHIME_RESULT (*close)(void* handle, void* userData) = nullptr;
    CHIME_RESULT (*read)(void* handle, void* buffer, uint32_t size, uint32_t& bytesRead, void* userData) = nullptr;
    CHIME_RESULT (*seek)(void* handle, uint32_t position, void* userData) = nullptr;  ///< Null: it cannot seek.
};

/// What `createSound` cannot tell from the name and the mode.
struct CHIME_CREATESOUNDEXINFO {
    uint32_t length = 0;      ///< In bytes. 0: the rest of the disk file, or an endless user stream.
    uint32_t fileOffset = 0;  ///< Where the sound starts within a disk file.

    uint32_t knownFrames = 0;  ///< From an earlier sound of the same file. It spares a codec the counting.

    // The format of raw and user sounds.
    int channels = 0;
    int defaultFrequency = 0;
    CHIME_SOUND_FORMAT format = CHIME_SOUND_FORMAT::kNone;

    uint32_t decodeBufferSize = 0;  ///< Bytes that a stream decodes at a time; 0 for the default.
    Chime::PCMReadCallback pcmRead = nullptr;
    void* userData = nullptr;
    Chime::SoundType suggestedType = Chime::SoundType::kUnknown;  ///< Its codec is asked first.
    CHIME_FILE_CALLBACKS file;
    Chime::DecoderPolicy decoderPolicy = Chime::DecoderPolicy::kHardwareWhenFree;
};

/// What a codec finds out when it opens a file.
struct CHIME_CODEC_WAVE_INFO {
    /// The `lengthInFrames` of a stream that never ends.
    static constexpr uint32_t kEndless = UINT32_MAX;

    uint32_t getBytesPerFrame() const { return Chime::getBytesPerSample(format) * channels; }

    std::string name;
    CHIME_SOUND_FORMAT format = CHIME_SOUND_FORMAT::kNone;  ///< Of what the codec delivers.
    int channels = 0;
    int frequency = 0;           ///< In hertz.
    uint32_t lengthInBytes = 0;  ///< As encoded.
    uint32_t lengthInFrames = 0;
    uint32_t blockAlign = 0;      ///< Bytes of one block of the encoding.
    uint32_t framesPerBlock = 0;  ///< Of IMA ADPCM.
    uint32_t loopStart = 0;
    uint32_t loopEnd = 0;  ///< The last frame of the loop; not above `loopStart` where the file has none.
    CHIME_MODE mode = 0;
    uint32_t channelMask = 0;  ///< The speakers of the channels, if the file tells; see `getStereoFold`.
};
