#pragma once

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

#include "audio/core/sounds/Music.h"
#include "audio/core/sounds/SoundTypes.h"

namespace Chime {

class MemoryTracker;
class Mixer;

/// Where one voice is within a sound.
struct Playhead {
    static constexpr uint32_t kNoBlock = UINT32_MAX;

    CHIME_MODE mode = 0;
    int64_t frame = 0;         ///< The next one to be read.
    bool isReversed = false;   ///< The voice's frequency is negative.
    bool isReturning = false;  ///< On the way back through a bidirectional loop.
    MusicPosition music;       ///< In tracker music, to within a chunk of its stream.

    // Each voice has its own decoder for compressed samples.
    std::vector<int16_t> decodedBlock;
    uint32_t decodedBlockIndex = kNoBlock;
};

/// Something that channels can play: a `Sample`, a `CompressedSample` or a `Stream`. Its channels end with it.
class Sound {
public:
    /// What every kind of sound is made from.
    struct Origin {
        std::shared_ptr<Mixer> mixer;
        SoundType type = SoundType::kUnknown;
        CHIME_MODE mode = 0;
        CHIME_CODEC_WAVE_INFO wave;
        void* userData = nullptr;
        std::vector<SyncPoint> syncPoints;  ///< In any order.
        std::vector<Tag> tags;
    };

    Sound(const Sound&) = delete;
    Sound& operator=(const Sound&) = delete;
    virtual ~Sound() = default;

    SoundType getType() const { return m_Type; }
    CHIME_SOUND_FORMAT getFormat() const { return m_Wave.format; }
    int getChannelCount() const { return m_Wave.channels; }
    int getBitsPerSample() const;
    /// In hertz.
    float getDefaultFrequency() const { return static_cast<float>(m_Wave.frequency); }
    /// `UINT32_MAX` for an endless stream, and 0 in a unit that the sound does not have.
    uint32_t getLength(TimeUnit unit) const;
    uint32_t toFrames(uint32_t time, TimeUnit unit) const;
    uint32_t fromFrames(uint32_t frames, TimeUnit unit) const;
    void* getUserData() const { return m_UserData; }
    /// In the order in which the codec found them.
    const std::vector<Tag>& getTags() const { return m_Tags; }
    virtual void getMemoryUsed(MemoryTracker& tracker) const = 0;

    CHIME_MODE getMode() const { return m_Mode; }
    /// Changes the loop bits and the 2D or 3D bit for channels started from now on.
    void setMode(CHIME_MODE mode) { m_Mode = changeMode(m_Mode, mode); }

    /// The first and the last frame of the loop. At first they are those of the file, or else of the whole sound. A
    /// stream in mid-loop has up to 0.7 seconds of the former one ready, which only `Channel::setPosition` drops.
    virtual CHIME_RESULT setLoopPoints(uint32_t start, uint32_t end);
    uint32_t getLoopStart() const { return m_Wave.loopStart; }
    uint32_t getLoopEnd() const { return m_Wave.loopEnd; }

    /// Keeps the points in the order of their offsets, and numbers them so.
    void addSyncPoint(SyncPoint point);
    const std::vector<SyncPoint>& getSyncPoints() const { return m_SyncPoints; }

    // Tracker music; see `Music`. Any other sound answers `kUnsupportedFormat`. A change is heard once what was decoded
    // ahead has played, within about a fifth of a second.

    CHIME_RESULT getMusicChannelCount(int& count) const;
    CHIME_RESULT setMusicChannelVolume(int index, float volume);
    CHIME_RESULT getMusicChannelVolume(int index, float& volume) const;
    CHIME_RESULT setMusicSpeed(float scale);
    CHIME_RESULT getMusicSpeed(float& scale) const;

    // For voices.

    bool belongsTo(const Mixer& mixer) const { return m_Mixer.get() == &mixer; }
    /// Of the frames that `read` delivers: 1 or 2.
    int getMixChannelCount() const { return std::min(m_Wave.channels, kMixChannels); }
    /// Gets ready for a new voice. May allocate.
    virtual void attach(Playhead&) {}
    /// The voice's loop mode has changed.
    virtual void followMode(CHIME_MODE) {}
    /// Sees to it that reading goes on from `frame`. May wait on a file, so the mixer must not be locked.
    virtual CHIME_RESULT prepareSeek(uint32_t /*frame*/) { return kOk; }
    /// The same for an entry of a piece's order list, whose frames count from 0.
    virtual CHIME_RESULT prepareOrder(uint32_t /*order*/) { return kUnsupportedFormat; }
    virtual bool isMusic() const { return false; }
    /// Whether its read callback is running on this thread, so that it cannot be sought or played.
    virtual bool isBusy() const { return false; }
    bool loopsWholly() const { return m_Wave.loopStart == 0 && m_Wave.loopEnd + 1 == m_Wave.lengthInFrames; }
    /// Whether a change has left the playhead beyond its loop, to which `read` will jump back.
    virtual bool hasLeftLoop(const Playhead&) const { return false; }
    /// Delivers the next frames and moves the playhead. Fewer than `frames` means that the sound is over.
    virtual uint32_t read(Playhead& playhead, float* output, uint32_t frames) = 0;

protected:
    struct LockedMusic {
        Music* music = nullptr;
        std::unique_lock<std::mutex> lock{};
    };

    explicit Sound(Origin origin);

    virtual LockedMusic lockMusic() const { return {}; }

    /// A subclass calls this first thing in its destructor, while the mixer can still read from it.
    void stopChannels();
    /// Shortens the sound to what its file really holds.
    void truncate(uint32_t frames);

    std::shared_ptr<Mixer> m_Mixer;
    CHIME_CODEC_WAVE_INFO m_Wave;
    const StereoFold m_Fold;

private:
    void renumberSyncPoints();

    SoundType m_Type;
    CHIME_MODE m_Mode;
    void* m_UserData;
    std::vector<SyncPoint> m_SyncPoints;
    std::vector<Tag> m_Tags;
};

}  // namespace Chime
