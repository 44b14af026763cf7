#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "audio/core/mixing/Channel.h"
#include "audio/core/sounds/Sound.h"
#include "engine/object/NamedObject.h"
#include "engine/transfer/ResourceImage.h"

namespace vexil {

class ClipDownload;

/// A piece of encoded audio. When it awakens it becomes a sound, on which it hands out channels.
class AudioClip final : public NamedObject {
    VEXIL_CLASS(AudioClip, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    enum class LoadKind : int32_t {
        kDecompressOnLoad = 0,
        kCompressedInMemory = 1,
        kStreamFromFile = 2,  ///< Without a streaming image beside its data file, the same as the first.
    };

    struct Settings {
        Chime::SoundType type = Chime::SoundType::kUnknown;
        CHIME_SOUND_FORMAT format = CHIME_SOUND_FORMAT::kNone;
        LoadKind loadKind = LoadKind::kDecompressOnLoad;
        bool is3D = true;
        bool useHardware = false;  ///< A stream may then use a hardware decoder, and plays only once at a time.
    };

    ~AudioClip() override;

    void AwakeAfterLoad(AwakeMode mode) override;
    void AwakeAfterThreadedLoad() override { Reload(); }
    size_t GetRuntimeMemorySize() const override;

    // Where the sound comes from. Each releases the present one, and the next `Reload` makes the new one.

    void SetAudioData(const Settings& settings, std::vector<uint8_t> data);
    void SetStreamedResource(const Settings& settings, StreamingInfo resource);
    /// The clip can play once the download is complete.
    void SetDownload(const Settings& settings, std::shared_ptr<ClipDownload> download);
    /// An endless stream of the samples that `QueuePCM` is given.
    void SetUserStream(bool is3D);

    /// Adds mono samples at 22,050 Hz to a user stream. Any thread may call it.
    void QueuePCM(std::span<const int16_t> samples);

    /// Whether the bytes of its sound are in memory. Otherwise they are in a file, or come from a download or a script.
    bool HasAudioData() const { return !m_AudioData.empty(); }
    /// Makes the sound anew. False if there is none.
    bool Reload();
    /// Gives a download or a user stream another chance to make its sound. False only if that fails.
    bool EnsureLoaded();
    /// Reads the clip from its file again if its bytes were given away, and makes its sound.
    void ReloadForReinit();
    void ReleaseSounds();

    /// A paused channel that plays the clip; an empty handle on failure.
    Chime::Channel CreateChannel();

    /// In seconds; 0 without a sound, and for one without end: a user stream or tracker music.
    float GetLength() const;
    /// In hertz. This and the next two are 0 until there has been a sound.
    int GetFrequency() const { return m_Frequency; }
    int GetChannelCount() const { return m_Channels; }
    int GetBitsPerSample() const { return m_Bits; }
    bool Is3D() const { return m_Settings.is3D; }
    bool IsUserStream() const { return m_IsUserStream; }
    /// How the sound engine is to open the clip's own data.
    CHIME_MODE GetMode() const;

private:
    /// A stream plays on one channel at a time, so a streamed clip needs a sound for each simultaneous playing.
    struct Instance {
        std::unique_ptr<Chime::Sound> sound;
        Chime::Channel channel;
    };

    static CHIME_RESULT PCMReadCallback(Chime::Sound& sound, void* buffer, uint32_t bytes);

    template <class TransferFunction>
    bool TransferStreamedResource(TransferFunction& transfer);
    void ClearSource(const Settings& settings);
    bool HasCustomSource() const { return m_Download || m_IsUserStream; }
    /// Its sound may be a stream although the clip did not ask for one: tracker music always is.
    bool IsStreamed() const { return !HasCustomSource() && m_HasMadeStream; }
    CHIME_MODE GetSpaceMode() const { return Is3D() ? Chime::kMode3D : Chime::kMode2D; }

    CHIME_CREATESOUNDEXINFO FillCreateInfo() const;
    std::unique_ptr<Chime::Sound> CreateSound();
    std::unique_ptr<Chime::Sound> CreateSoundWithCallbacks();
    std::unique_ptr<Chime::Sound> CreateUserSound();
    void ReadFormat(const Chime::Sound& sound);
    Chime::Channel AcquireStreamChannel();
    /// Takes nothing unless there is enough to fill `destination`.
    bool PopQueuedPCM(std::span<int16_t> destination);

    Settings m_Settings;
    std::vector<uint8_t> m_AudioData;  ///< Freed once the sound is made, if a file has it and that does not stream.
    StreamingInfo m_Resource;          ///< With a path, the clip streams from there.
    std::shared_ptr<ClipDownload> m_Download;
    bool m_IsUserStream = false;
    std::mutex m_PCMQueueMutex;
    std::deque<int16_t> m_PCMQueue;

    bool m_HasMadeStream = false;
    uint32_t m_StreamFrames = 0;  ///< Spares further instances the counting.
    int m_Frequency = 0;
    int m_Channels = 0;
    int m_Bits = 0;
    std::vector<Instance> m_Instances;  ///< The first holds the clip's own sound.
};

}  // namespace vexil
