#pragma once

#include <array>

#include "audio/core/mixing/EffectChain.h"
#include "audio/core/mixing/Fade.h"
#include "audio/core/mixing/Spatializer.h"
#include "audio/core/sounds/Sound.h"
#include "base/containers/List.h"

namespace Chime {

/// Where the voices of a group add themselves: a block of frames for the speakers, and one for the reverb.
struct MixTarget {
    float* speakers = nullptr;
    float* reverb = nullptr;  ///< Stereo. Null without a reverb.
    bool isPaused = false;    ///< Whether one of the groups above the voice is.
};

/// The voices that were cut in a group, on their way to silence.
struct FadeOuts {
    void mixInto(MixTarget target, uint32_t frames, int speakerCount) {
        speakers.mixInto(target.speakers, frames, speakerCount);
        if (target.reverb) {
            reverb.mixInto(target.reverb, frames, kMixChannels);
        } else {
            reverb = {};
        }
    }

    FadeOut speakers;
    FadeOut reverb;
};

/// What is behind a `Channel`: resamples one sound and adds it to the mix. Guarded by the mixer's lock.
class Voice {
public:
    static constexpr int kDefaultPriority = 128;
    /// The most frames of a sound that go into one frame of output.
    static constexpr uint32_t kMaxStep = 16;

    /// What the player of a sound can set.
    struct Settings {
        float volume = 1;
        float pan = 0;
        float frequency = 0;              ///< In hertz; negative plays backwards.
        int priority = kDefaultPriority;  ///< 0 is the most important.
        bool isMuted = false;
        bool isPaused = false;
        uint64_t startClock = 0;  ///< It is silent and stands still until the mixer's clock is here.
        uintptr_t userData = 0;
        Emitter emitter;
    };

    /// Working memory that all voices of a mixer share.
    struct Scratch {
        static constexpr uint32_t kFrames = 256;  ///< Of output.

        std::array<float, (kFrames * kMaxStep + 3) * kMixChannels> input;
        std::array<float, kFrames * kMixChannels> resampled;
        std::array<float, kFrames * kMixChannels> speakerPair;
    };

    /// It begins paused, and sounds as it was made from its first frame on. `serial` tells this playing from all others
    /// of the mixer, and is not 0.
    void start(Sound& sound, uint64_t serial);
    /// Frees the voice, but no memory: the mixer's thread calls it too.
    void stop();
    /// See `Channel::setEnd`.
    void endAt(uint64_t clock);
    bool isLeaving() const { return m_EndClock != UINT64_MAX; }
    /// The sound so far fades out. The next frame to sound comes up from silence.
    void fallSilent();
    /// Keeps it silent and in its place, while its sound gets ready to go on elsewhere.
    void holdForJump(bool holds) { m_IsHeld = holds; }
    void jumpTo(uint32_t frame);
    void setMode(CHIME_MODE mode);

    /// Null while the voice is free.
    Sound* getSound() const { return m_Sound; }
    /// 0 while the voice is free.
    uint64_t getSerial() const { return m_Serial; }
    CHIME_MODE getMode() const { return m_Playhead.mode; }
    bool is3D() const { return (m_Playhead.mode & kMode3D) != 0; }
    uint32_t getPosition() const;
    const MusicPosition& getMusicPosition() const { return m_Playhead.music; }
    /// From 0 to 1, before its groups.
    float getAudibility() const;
    /// What it gave to the speakers in its last frame; 0 while it is silent.
    const SpeakerFrame& getLastOutput() const { return m_LastOutput; }
    /// The same for the reverb.
    SpeakerFrame getLastReverbInput() const;

    /// Scales what is heard now. The gain then moves back to where it should be.
    void scaleGains(float factor);
    /// Adds `frames` frames, the first of which is heard at `clock`. Only a 3D voice goes to the reverb. Stops at the
    /// end of the sound.
    void mix(MixTarget target, uint32_t frames, uint64_t clock, const MixFormat& format, Scratch& scratch);

    Settings settings;
    Placement placement;     ///< Follows from the emitter; used only in 3D.
    float rolloff = 0;       ///< The gain that its distance was last given.
    EffectChain effects;     ///< Between resampling and panning, for as long as this sound plays.
    DSP* lowpass = nullptr;  ///< Its own, if the system gives each voice one. It is the first of `effects`.
    vexil::ListNode<Voice> groupNode{this};
    FadeOuts* fadeOuts = nullptr;  ///< Its group's, which take over when the voice is cut.

private:
    /// For a sound that does not go on where it was.
    void cut();

    /// What each channel of the sound gives to a pair of speakers: left to left, left to right, right to left, right to
    /// right. A mono sound uses the first two.
    using PairGains = std::array<float, 4>;
    using Gains = std::array<PairGains, kMaxSpeakers / kMixChannels>;

    Gains getTargetGains(const MixFormat& format) const;
    /// The gains after `frames` more frames of the present ramp.
    Gains getGainsAfter(uint32_t frames) const;
    /// In frames of the sound, as 32.32 fixed point.
    uint64_t getStep(int outputRate) const;
    /// Fills `scratch.resampled`. False if the sound ended within those frames.
    bool resample(uint32_t frames, uint64_t step, Scratch& scratch);
    /// Adds resampled frames to those of `output`, while the gains move from `m_Gains` to `gains`.
    void addToSpeakers(const float* input, uint32_t frames, const Gains& gains, float* output, int speakers,
                       Scratch& scratch) const;

    Sound* m_Sound = nullptr;
    uint64_t m_Serial = 0;
    Playhead m_Playhead;

    // Linear interpolation needs the frames on both sides of the position, so reading runs a little ahead.
    std::array<float, 2 * kMixChannels> m_Ahead{};
    uint32_t m_AheadFrames = 0;
    uint32_t m_Fraction = 0;  ///< How far the position is beyond the first frame in `m_Ahead`.

    // Changes of gain are ramped, but for the first.
    Gains m_Gains{};
    Gains m_TargetGains{};
    uint32_t m_RampFrames = 0;         ///< Until the gains are at their target.
    uint64_t m_Step = 0;               ///< Of the last block; see `getStep`.
    uint64_t m_EndClock = UINT64_MAX;  ///< From here on it fades out.
    bool m_IsFresh = true;             ///< Nothing of the sound has been heard or passed over.
    bool m_IsHeld = false;
    bool m_IsCut = false;  ///< The sound has jumped since the last block, and its effects have yet to be told.
    SpeakerFrame m_LastOutput{};
};

}  // namespace Chime
