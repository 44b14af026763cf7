#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <source_location>
#include <vector>

#include "audio/core/mixing/Channel.h"
#include "base/containers/List.h"
#include "engine/object/ManagerTable.h"
#include "engine/scene/PlayerState.h"

namespace Chime {
class System;
enum class SpeakerMode : int32_t;
enum class SystemEvent;
}  // namespace Chime

namespace vexil {

class AudioListener;
class AudioReverbZone;
class AudioSource;

/// Runs the sound engine, and keeps it in step with the audio components.
///
///     source's dry group ---------------------> dry parent ------------------------+-> master
///     source's wet group (its own filters) ---> wet parent (listener's filters) ---+
///
/// Without a sound device, and whenever a `ManualClock` drives the time, the mixer runs within `Update`.
class AudioManager final : public GlobalGameManager {
    VEXIL_CLASS(AudioManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    /// More than a level has sources, since a loop that loses its voice does not get it back.
    static constexpr int kChannelCount = 1000;

    AudioManager();
    ~AudioManager() override;

    /// Starts the sound engine, or restarts it for another speaker mode, and applies the settings.
    void AwakeAfterLoad(AwakeMode mode) override;

    // The player loop.

    void AfterFixedSteps() override;
    /// After the scripts' `LateUpdate`: starts the sounds played during the frame, all at one reading of the clock.
    void Update();
    /// Pauses the sources that are playing, or resumes exactly those.
    void SetPause(PlayerState state);
    bool IsPaused() const { return m_IsPaused; }

    // The sound engine.

    /// Its calls fail harmlessly if it could not be started.
    Chime::System& GetSystem() const { return *m_System; }
    /// Null if the sound engine could not be started.
    Chime::ChannelGroup* GetDryParentGroup() const { return m_DryParentGroup.get(); }
    Chime::ChannelGroup* GetWetParentGroup() const { return m_WetParentGroup.get(); }

    /// Stops everything and starts afresh. Clips get new sounds; sources stay silent until they are played again.
    void ReinitChime();

    /// Null on failure. The sound does not loop unless its channel is told to. May run on the loading thread.
    std::unique_ptr<Chime::Sound> CreateSound(const void* nameOrData, CHIME_MODE mode,
                                              const CHIME_CREATESOUNDEXINFO& info);
    /// The same for an encoded file. MPEG streams are offered to the host's decoder first.
    std::unique_ptr<Chime::Sound> CreateSound(const void* pathOrData, CHIME_MODE mode, CHIME_CREATESOUNDEXINFO info,
                                              bool useHardware);
    /// A paused channel; an empty handle on failure.
    Chime::Channel PlaySound(Chime::Sound* sound);
    void SetListenerAttributes(const Vector3f& position, const Vector3f& velocity, const Vector3f& up,
                               const Vector3f& forward);

    /// Of the last call into the sound engine that failed; `kOk` and an empty text before any did.
    CHIME_RESULT GetLastResult() const { return m_LastResult; }
    const char* GetLastErrorText() const;

    // All sounds that scripts start, hold or end in a frame do so at one reading of the mixer's clock. So two that are
    // to be one stay together, one that takes another's place joins it, and each keeps the interval at which it is
    // played.

    /// Where the clock will be when a sound that is played now is to be heard, unless the frame takes longer.
    uint64_t GetStartClock();
    /// Where it was when a script first held a source in this frame. A source that has sounded on since then is to go
    /// on that much later than the others.
    uint64_t GetHoldClock();
    /// The channel must not be used any more. Until it ends it sounds as it does now, wherever its source goes on to.
    void EndChannel(const Chime::Channel& channel);
    /// Starts, retunes and ends the sounds that scripts have asked for since the last time. Scripts that run after
    /// `Update` need another.
    void StartScheduledSources();

    // Components join with a node of their own, and leave by unlinking it.

    void AddSource(ListNode<AudioSource>& node) { (m_IsPaused ? m_PausedSources : m_PlayingSources).push_back(node); }
    void ScheduleSourceStart(ListNode<AudioSource>& node) { m_ScheduledSources.push_back(node); }
    void AddListener(ListNode<AudioListener>& node) { m_Listeners.push_back(node); }
    void AddReverbZone(ListNode<AudioReverbZone>& node) { m_ReverbZones.push_back(node); }
    /// The listener that hears: of several, the one that was enabled last. Null without any.
    AudioListener* GetListener() const { return m_Listeners.empty() ? nullptr : &m_Listeners.back(); }
    /// Where the sound engine is told that a source at `position` is. Until the next update it has the ears at their
    /// former place, so the source must lie from there as it now does from the ears.
    Vector3f PlaceBesideEars(const Vector3f& position) const;

private:
    static CHIME_RESULT SystemCallback(Chime::System& system, Chime::SystemEvent event);
    static float RolloffCallback(const Chime::Channel& channel, float distance);

    bool InitChime();
    bool InitOutput();
    bool InitChannelGroups();
    void CloseChime();
    void EndChannelsAt(uint64_t clock);

    /// Remembers a failure. True on success.
    bool Check(CHIME_RESULT result);
    /// Also logs it, after `message`.
    bool Check(CHIME_RESULT result, const char* message, std::source_location where = std::source_location::current());

    float m_Volume = 1;
    float m_SpeedOfSound = 347;  ///< Stored, and not used.
    float m_DopplerFactor = 1;
    Chime::SpeakerMode m_DefaultSpeakerMode;
    float m_RolloffScale = 1;
    int32_t m_DSPBufferSize = 0;  ///< In frames; 0 leaves it to the sound engine.

    const std::unique_ptr<Chime::System> m_System;
    std::unique_ptr<Chime::ChannelGroup> m_DryParentGroup;
    std::unique_ptr<Chime::ChannelGroup> m_WetParentGroup;
    /// The default speaker mode at the last start; absent before the first.
    std::optional<Chime::SpeakerMode> m_StartedSpeakerMode;
    std::atomic<CHIME_RESULT> m_LastResult = CHIME_RESULT::kOk;

    std::optional<uint64_t> m_StartClock;  ///< Once something has been played since the last start.
    std::optional<uint64_t> m_HoldClock;
    std::vector<Chime::Channel> m_EndingChannels;  ///< At the next start.
    bool m_IsPaused = false;                       ///< By the player.
    List<AudioSource> m_PlayingSources;            ///< From their first start on, for as long as they are active.
    List<AudioSource> m_PausedSources;             ///< By `SetPause`.
    List<AudioSource> m_ScheduledSources;
    List<AudioListener> m_Listeners;
    List<AudioReverbZone> m_ReverbZones;
};

inline AudioManager& GetAudioManager() {
    return GetManager<AudioManager>(kAudioManagerIndex);
}

}  // namespace vexil
