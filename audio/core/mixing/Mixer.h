#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "audio/core/mixing/Channel.h"
#include "audio/core/mixing/DSP.h"
#include "audio/core/mixing/Limiter.h"
#include "audio/core/mixing/Voice.h"

namespace Chime {

class ChannelGroup;

/// The voices and the tree of groups of one run of a `System`, and the lock that guards them. Sounds, groups, effects
/// and channel handles share its ownership, so they may be released in any order, even after the system has closed.
///
/// The lock is held for a whole block. Nobody waits on a file or runs a callback while holding it.
class Mixer : public std::enable_shared_from_this<Mixer> {
public:
    enum class Destination {
        kSpeakers,
        kNextMixer,  ///< The mix may exceed full scale.
    };

    Mixer(const MixFormat& format, int voiceCount, Destination destination);

    /// The lock is recursive.
    void lock() {
        m_Mutex.lock();
        ++m_LockDepth;
    }
    void unlock() {
        --m_LockDepth;
        m_Mutex.unlock();
    }

    const MixFormat& getFormat() const { return m_Format; }

    /// Fills interleaved frames, any number of them, and advances the clock. Allocates nothing.
    void mix(std::span<float> output);
    /// Frames mixed so far.
    uint64_t getClock();

    /// Starts a sound on a free voice, or else on the least important one, unless all are above the default priority.
    CHIME_RESULT play(Sound& sound, ChannelGroup& group, bool paused, Channel& channel);
    /// Starts a sample, paused, on the voice with the given index, whatever that was playing.
    Channel playOn(int voiceIndex, Sound& sample, ChannelGroup& group);
    void stopVoicesOf(const Sound& sound);
    void stopAllVoices();
    int countPlayingVoices();

    void setListener(const Listener& listener);
    void setSpace(const SpaceSettings& settings, RolloffCallback rolloff);
    /// The effect that all 3D voices are sent to, and whose output is added to the mix; or null. While it `isFed` no
    /// more, what it has heard rings out.
    void setReverb(DSP* reverb, bool isFed);
    /// One for each voice, or none.
    void setVoiceLowpasses(std::span<const std::unique_ptr<DSP>> lowpasses);
    /// Brings all voices up to date with the listener.
    void placeAll();

    // The rest is for callers that hold the lock.

    /// Works out a 3D voice's gain, pan and pitch. It lets go of the lock while the rolloff callback runs, so the
    /// voice may have ended when it returns.
    void place(Voice& voice);
    void mixVoice(Voice& voice, MixTarget target, uint32_t frames);
    const Listener& getListener() const { return m_Listener; }
    vexil::List<ChannelGroup>& getRootGroups() { return m_RootGroups; }
    /// Of what was cut beside the root groups.
    FadeOuts& getFadeOuts() { return m_FadeOuts; }
    /// The effects whose `update` runs before the next block.
    vexil::List<DSP>& getUpdateRequests() { return m_UpdateRequests; }

private:
    Voice* findVoice();
    Channel start(Voice& voice, Sound& sound, ChannelGroup& group);
    /// False if the voice has ended meanwhile.
    bool updateRolloff(Voice& voice);
    bool isReverbRunning() const;
    void addReverb(std::span<float> output, uint32_t frames);
    void processConnectionRequests();
    void mixBlock(std::span<float> output);

    const MixFormat m_Format;
    const Destination m_Destination;

    std::recursive_mutex m_Mutex;
    int m_LockDepth = 0;
    uint64_t m_Clock = 0;
    uint64_t m_LastSerial = 0;
    std::vector<Voice> m_Voices;
    Voice::Scratch m_Scratch;
    vexil::List<ChannelGroup> m_RootGroups;
    FadeOuts m_FadeOuts;
    vexil::List<DSP> m_UpdateRequests;

    Listener m_Listener;
    SpaceSettings m_Space;
    RolloffCallback m_Rolloff = nullptr;
    DSP* m_Reverb = nullptr;
    GainRamp m_ReverbFeed{0};
    std::vector<float> m_ReverbInput;
    std::vector<float> m_ReverbBlock;
    uint32_t m_ReverbSilence = 0;  ///< Frames since its output was last heard.
    bool m_IsSilent = true;        ///< In the last frame.
    Limiter m_Limiter;
};

}  // namespace Chime
