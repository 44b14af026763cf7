#pragma once

#include <bitset>

#include "audio/core/mixing/ChannelGroup.h"
#include "audio/core/sounds/Codec.h"
#include "audio/core/sounds/Music.h"
#include "audio/tracker/MusicChannel.h"

namespace Chime {

class TrackerSongChannel;

/// What the commands of a row may change about the whole song.
struct SongState {
    int order = 0;
    int row = 0;
    int tick = 0;
    std::optional<int> nextOrder;
    std::optional<int> nextRow;
    bool hasJumped = false;  ///< A command of this row has chosen the next order.

    int speed = 0;  ///< Ticks to a row; 0 ends the song.
    int patternDelayTicks = 0;
    int globalVolume = kFullVolume;
    int globalVolumeSlide = 0;
    bool isFinished = false;
    uint32_t randomSeed = 0;
};

/// Plays a `TrackerModule` on a mixer of its own, and delivers that mix as a codec delivers samples. A subclass loads a
/// format and knows its commands.
class TrackerSong : public Codec, public Music {
public:
    using Codec::Codec;
    ~TrackerSong() override;

    CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) final;
    /// Always fills the buffer; with silence once the song has stopped.
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) final;
    void getMemoryUsed(MemoryTracker& tracker) const final;
    Music* getMusic() final { return this; }

    MusicPosition getTrackerLength() const final;
    MusicPosition getTrackerPosition() const final;
    CHIME_RESULT setOrder(uint32_t order) final;
    int getChannelCount() const final { return module.channelCount; }
    CHIME_RESULT setChannelVolume(int index, float volume) final;
    CHIME_RESULT getChannelVolume(int index, float& volume) const final;
    void setTempoScale(float scale) final;
    float getTempoScale() const final { return m_TempoScale; }

    TrackerSongChannel getSongChannel();
    /// In hertz: the rate at which a sample with a four-bit finetune plays middle C.
    static int finetuneToRate(uint8_t finetune);

    // For the commands of a format.

    void setTempo(int bpm);
    /// Each channel has room for one. If that is in use, it is the one answered.
    VirtualChannel& allocateVoice(int channel);
    /// Starts a sample on a channel that has a voice, whose last note fades. A null one is silent. `addsEffect` passes
    /// it through the channel's effect, and a `group` takes the place of the song's own.
    void playVoice(int channel, Sample* sample, bool addsEffect = false, ChannelGroup* group = nullptr);
    /// Does nothing while its sample still plays.
    void releaseVoice(int channel);
    /// Rows that a pattern loop plays again are not the song repeating itself.
    void forgetVisits(int firstRow, int lastRow);

    TrackerModule module;
    std::vector<MusicChannel> channels;
    std::vector<std::unique_ptr<DSP>> channelEffects;  ///< One for each channel, or none.
    SongState state;

protected:
    /// Fills in `module`, and `channelEffects` if the format has any. Samples and effects belong to `mixer`.
    virtual CHIME_RESULT load(const std::shared_ptr<Mixer>& mixer) = 0;
    /// The first tick of a row. Unless it `isHeard`, only the course of the song matters.
    virtual void processRow(bool isHeard) = 0;
    /// Each further tick.
    virtual void processTick() = 0;

private:
    friend TrackerSongChannel;

    CHIME_RESULT setPosition(uint32_t frame) final;
    void describeOutput(CHIME_MODE mode, CHIME_SOUND_FORMAT wantedFormat);
    uint32_t calculateLength();

    void restart();
    void stopAllVoices();
    /// At once, and with nothing left that would fade out at another place of the song.
    void fallSilent();
    void tick(bool isHeard);
    /// False if the song has stopped instead.
    bool beginRow();
    void chooseFollowingRow();
    void render(std::span<float> samples);

    std::shared_ptr<Mixer> m_Mixer;
    std::unique_ptr<ChannelGroup> m_Group;

    bool m_IsPlaying = false;
    bool m_KeepsPlaying = false;  ///< Past its end.
    /// The rows of each order that have been played. Only a song whose length is wanted has them, and ends when it
    /// comes back to one.
    std::vector<std::bitset<kMaxRows>> m_Visited;

    int m_BPM = 0;
    float m_TempoScale = 1;
    double m_FramesPerTick = 1;
    double m_FramesDue = 0;  ///< Less than one, left by the ticks so far.
    uint32_t m_FramesLeftInTick = 0;
    uint64_t m_EndOfTick = 0;  ///< In frames from the start.
};

/// Controls a whole song as if it were one channel. It must not outlive the song.
class TrackerSongChannel {
public:
    explicit TrackerSongChannel(TrackerSong& song) : m_Song(song) {}

    void start() const { m_Song.restart(); }
    void stop() const { m_Song.stopAllVoices(); }
    /// One tick, unless the song is paused.
    void update() const {
        if (!m_Song.m_Group->getPaused()) m_Song.tick(true);
    }
    void setPaused(bool paused) const { m_Song.m_Group->setPaused(paused); }
    CHIME_RESULT setVolume(float volume) const { return m_Song.m_Group->setVolume(volume); }

private:
    TrackerSong& m_Song;
};

}  // namespace Chime
