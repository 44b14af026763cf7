/*
 * Makes a sound in one pass: open the bytes, find a codec that takes them, check the format, then
 * build a stream or a sample. A `Creation` carries the file, the codec and the mode from step to
 * step and lives for a single call. The order matters, because the codec that accepts the file may
 * turn the mode into a streaming one, and the last step goes by that. A stream takes over the file
 * and the codec, whereas for a sample they go away with the `Creation`.
 */
#include "audio/core/sounds/SoundFactory.h"

#include <new>

#include "audio/core/mixing/Mixer.h"
#include "audio/core/sounds/Sample.h"
#include "audio/core/sounds/Stream.h"

namespace Chime {
namespace {

/// The steps from a name to a sound.
class Creation {
public:
    // Keeps references to the factory and the info, so it must not outlive the call that passed
    // them.
    Creation(const SoundFactory& factory, CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info)
        : m_Factory(factory), m_Mode(mode), m_Info(info) {}

    CHIME_RESULT run(const void* nameOrData, std::unique_ptr<Sound>& sound) {
        CHIME_TRY(openFile(nameOrData));
        CHIME_TRY(findCodec());
        CHIME_TRY(checkFormat());

        // `m_Mode` may have gained `kModeStream` in `openCodec`, so it is read only now.
        return m_Mode & kModeStream ? makeStream(sound) : makeSample(sound);
    }

private:
    CHIME_RESULT openFile(const void* nameOrData) {
        // The sources are tried by precedence: a user sound ignores the name, and callbacks win
        // over memory and disk. `m_Memory` stays null for the first two, even if `kModeMemory` is
        // set.
        if (m_Mode & kModeUser) {
            m_File = File::openEmpty(m_Info.length);
            return kOk;
        }
        // The callbacks decide what the name means, so a null one is passed on to them.
        if (m_Info.file.open) {
            return File::openCallbacks(nameOrData, m_Info.file, m_Factory.fileBlockSize, m_File);
        }
        if (!nameOrData) return kInvalidParameter;
        if (!(m_Mode & kModeMemory)) {
            const auto* path = static_cast<const char*>(nameOrData);
            return File::openDisk(path, m_Info.fileOffset, m_Info.length, m_Factory.fileBlockSize, m_File);
        }
        m_Memory = nameOrData;
        m_File = File::openMemory(m_Memory, m_Info.length, false);
        return kOk;
    }

    /// The codecs to ask, in order.
    std::vector<CHIME_CODEC_PLUGIN_DESC> getCandidates() const {
        const bool hasNoHeader = (m_Mode & (kModeUser | kModeRaw)) != 0;
        SoundType suggested = m_Info.suggestedType;
        // Without a header there is nothing to recognise, so just the codec for that kind is
        // asked, whatever the creator suggested. If both bits are set, `kModeUser` wins.
        if (hasNoHeader) suggested = m_Mode & kModeUser ? SoundType::kUser : SoundType::kRaw;

        std::vector<CHIME_CODEC_PLUGIN_DESC> candidates;
        for (const CHIME_CODEC_PLUGIN_DESC& codec : m_Factory.codecs) {
            if (codec.type == suggested) {
                // The suggested codec jumps the queue, and gets in even if it is
                // `onlyWhenSuggested`. With WAV, Ogg and MPEG registered and MPEG suggested, the
                // order is MPEG, WAV, Ogg.
                candidates.insert(candidates.begin(), codec);
            } else if (!hasNoHeader && !codec.onlyWhenSuggested) {
                candidates.push_back(codec);
            }
        }
        return candidates;
    }

    CHIME_RESULT findCodec() {
        for (const CHIME_CODEC_PLUGIN_DESC& candidate : getCandidates()) {
            const CHIME_RESULT result = openCodec(candidate);
            // A file too short for one codec's header may still be another's.
            if (result != kUnsupportedFormat && result != kEndOfFile) return result;
        }
        return kUnsupportedFormat;
    }

    CHIME_RESULT openCodec(const CHIME_CODEC_PLUGIN_DESC& description) {
        const bool insistsOnStream = description.defaultAsStream && !(m_Mode & (kModeSample | kModeStream));
        // The last codec was created on the current file, so it has to go before that file is
        // replaced.
        m_Codec.reset();
        // A creator who did not ask for a stream is free to release the bytes.
        if (m_Memory)
            m_File = File::openMemory(m_Memory, m_Info.length, insistsOnStream && !description.readsAllAtOpen);

        // Kept in a local until the codec has accepted. Otherwise one that prefers streaming, and
        // then declines, would leave the next one with a mode nobody asked for.
        CHIME_MODE mode = m_Mode | (insistsOnStream ? kModeStream : CHIME_MODE{});
        if (mode & kModeStream) mode &= ~kModeCompressedSample;
        m_Codec = description.create(*m_File);
        m_Codec->setOutputRate(m_Factory.mixer->getFormat().rate);
        CHIME_TRY(m_Codec->open(mode, m_Info));
        m_Type = description.type;
        m_Mode = mode;
        return kOk;
    }

    CHIME_RESULT checkFormat() const {
        const CHIME_CODEC_WAVE_INFO& wave = m_Codec->getWaveInfo();
        // Later code relies on this: time conversions divide by the frequency and the channel
        // count, and the stereo fold has room for `kMaxInputChannels`.
        if (wave.channels <= 0 || wave.frequency <= 0) return kUnsupportedFormat;
        return wave.channels > kMaxInputChannels ? kTooManyChannels : kOk;
    }

    Sound::Origin getOrigin() const {
        return {.mixer = m_Factory.mixer,
                .type = m_Type,
                .mode = m_Mode,
                .wave = m_Codec->getWaveInfo(),
                .userData = m_Info.userData,
                .syncPoints = m_Codec->getSyncPoints(),
                .tags = m_Mode & kModeIgnoreTags ? std::vector<Tag>() : m_Codec->getTags()};
    }

    CHIME_RESULT makeStream(std::unique_ptr<Sound>& sound) {
        // Taken while the codec is still here, since it is moved into the stream below.
        Sound::Origin origin = getOrigin();
        if (m_Type == SoundType::kUser && m_Info.length == 0) {
            origin.wave.lengthInFrames = CHIME_CODEC_WAVE_INFO::kEndless;
        }
        sound = std::make_unique<Stream>(std::move(origin), std::move(m_File), std::move(m_Codec), m_Info,
                                         m_Factory.streams);
        return kOk;
    }

    CHIME_RESULT makeSample(std::unique_ptr<Sound>& sound) {
        const bool isCompressed = m_Codec->getWaveInfo().format == CHIME_SOUND_FORMAT::kImaAdpcm;
        std::unique_ptr<Sample> sample =
            isCompressed ? std::make_unique<CompressedSample>(getOrigin()) : std::make_unique<Sample>(getOrigin());
        if (m_Mode & kModeMemoryPoint) {
            // Pointing needs bytes that the creator passed directly, and a codec whose data can be
            // played as it lies there. The sample makes no copy in this branch, so those bytes
            // must stay in place as long as it plays from them.
            CHIME_TRY(m_Memory ? m_Codec->canPointToMemory() : kInvalidParameter);
            sample->pointTo(static_cast<const uint8_t*>(m_Memory) + m_Codec->getDataStart());
        } else if (m_Mode & kModeOpenOnly) {
            // Comes before the user branch, so with `kModeOpenOnly` the creator's callback is not
            // called.
            sample->allocate();
        } else {
            CHIME_TRY(m_Type == SoundType::kUser ? fillFromCreator(*sample) : sample->load(*m_Codec));
        }
        // Handed over last, so a failure above leaves the caller's pointer as it was.
        sound = std::move(sample);
        return kOk;
    }

    CHIME_RESULT fillFromCreator(Sample& sample) const {
        sample.allocate();
        if (!m_Info.pcmRead) return kOk;

        std::span<uint8_t> bytes;
        CHIME_TRY(sample.lock(0, m_Info.length, bytes));
        // The whole sound is asked for in one call. The result is returned after `unlock`, so that
        // a failing callback does not leave the sample locked.
        const CHIME_RESULT result = m_Info.pcmRead(sample, bytes.data(), static_cast<uint32_t>(bytes.size()));
        sample.unlock();
        // A sample has no later turn in which to ask again, so `kNotReady` is accepted with
        // whatever the buffer holds.
        return result == kNotReady ? kOk : result;
    }

    const SoundFactory& m_Factory;
    CHIME_MODE m_Mode;
    const CHIME_CREATESOUNDEXINFO& m_Info;
    const void* m_Memory = nullptr;
    // Declared before the codec, so that it is destroyed after the codec that was created on it.
    std::unique_ptr<File> m_File;
    std::unique_ptr<Codec> m_Codec;
    SoundType m_Type = SoundType::kUnknown;
};

}  // namespace

CHIME_RESULT SoundFactory::create(const void* nameOrData, CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info,
                                  std::unique_ptr<Sound>& sound) const {
    try {
        // Steps allocate freely, and running out of memory in any of them becomes a result code
        // here. Other exceptions pass through.
        return Creation(*this, mode, info).run(nameOrData, sound);
    } catch (const std::bad_alloc&) {
        return kOutOfMemory;
    }
}

}  // namespace Chime
