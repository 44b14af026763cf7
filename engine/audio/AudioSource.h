#pragma once

#include <memory>
#include <vector>

#include "audio/core/mixing/Channel.h"
#include "base/containers/List.h"
#include "engine/animation/curves/AnimationCurve.h"
#include "engine/audio/AudioBehaviour.h"
#include "engine/object/PPtr.h"

namespace vexil {

class AudioClip;

/// How the volume of a 3D sound falls with its distance from the listener.
enum class RolloffMode : int32_t {
    kLogarithmic = 0,  ///< Halves whenever the distance doubles, from the minimum distance on.
    kLinear = 1,       ///< Full at the minimum distance and silent at the maximum.
    kCustom = 2,       ///< Follows the rolloff curve.
};

/// Plays clips from the position of its game object: its own clip on its own channel, and any number of one-shots
/// beside it. Every setting but the loop reaches all of them.
class AudioSource final : public AudioBehaviour {
    VEXIL_CLASS(AudioSource, AudioBehaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();
    /// The source that is playing on a channel, or null.
    static AudioSource* FromChannel(const Chime::Channel& channel);

    AudioSource();
    ~AudioSource() override;

    void Reset() override;
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    void Deactivate(DeactivateOperation operation) override;

    /// Resumes the clip if it is paused. Otherwise starts it anew, `delay` output frames after the next audio update.
    void Play(uint64_t delay = 0);
    /// Starts at once, never loops, and ends early only with `Stop`.
    void PlayOneShot(AudioClip& clip, float volumeScale = 1);
    void Pause();
    void Stop();
    /// True also while waiting for the start. One-shots do not count.
    bool IsPlaying() const;

    AudioClip* GetAudioClip() const;
    /// Another clip stops the present one.
    void SetAudioClip(AudioClip* clip);

    /// From 0 to 1.
    float GetVolume() const { return m_Settings.volume; }
    void SetVolume(float volume);
    /// A factor on the clip's frequency; negative plays backwards.
    float GetPitch() const { return m_Settings.pitch; }
    void SetPitch(float pitch);
    bool GetLoop() const { return m_Settings.loop; }
    void SetLoop(bool loop);
    void SetMute(bool mute);
    /// From 0, the most important, to 255.
    void SetPriority(int priority);
    /// From -1 to 1, for as far as the sound is 2D.
    void SetPan(float pan);
    void SetDopplerLevel(float level);
    void SetCone(const Chime::Cone& cone);
    float GetMinDistance() const { return m_Settings.minDistance; }
    float GetMaxDistance() const { return m_Settings.maxDistance; }
    void SetDistances(float minDistance, float maxDistance);
    /// Leaves out the filters of both the source and the listener.
    void SetBypassEffects(bool bypass);
    /// Whether it plays by itself whenever it becomes active. A script may choose its clip as it awakens.
    void SetPlayOnAwake(bool playOnAwake) { m_Settings.playOnAwake = playOnAwake; }

    RolloffMode GetRolloffMode() const { return m_Settings.rolloffMode; }
    void SetRolloffMode(RolloffMode mode) { m_Settings.rolloffMode = mode; }
    /// Not clamped. `rolloffScale` stretches the logarithmic mode's distances beyond the minimum.
    float GetRolloffGain(float distance, float rolloffScale) const;

    // Curves over the distance from the listener.
    AnimationCurve& GetCustomRolloffCurve() { return m_RolloffCurve; }
    /// 1 is wholly 3D, 0 wholly 2D.
    AnimationCurve& GetPanLevelCurve() { return m_PanLevelCurve; }
    /// In full turns.
    AnimationCurve& GetSpreadCurve() { return m_SpreadCurve; }

    // For the audio manager.

    /// Lets a channel that `Play` has prepared run, counting its delay from `clock`.
    void StartScheduled(uint64_t clock);
    /// Lets a new pitch be heard.
    void Retune();
    /// False if nothing sounds that would need resuming.
    bool PauseWithPlayer();
    void ResumeWithPlayer();
    /// Gives up all that it holds of the sound engine.
    void Cleanup();

private:
    enum class State : uint8_t {
        kWaiting,  ///< Plays by itself once it is active, unless a script plays or stops it before.
        kPlaying,  ///< Also while it waits for its scheduled start, and when its clip has ended.
        kHeld,     ///< By `Pause`.
        kStopped,
    };

    struct Settings {
        float volume = 1;
        float pitch = 1;
        float pan = 0;
        int32_t priority = 128;
        float dopplerLevel = 1;
        float minDistance = 1;
        float maxDistance = 500;
        RolloffMode rolloffMode = RolloffMode::kLogarithmic;
        Chime::Cone cone;  ///< Not stored in files.
        bool playOnAwake = true;
        bool loop = false;
        bool mute = false;
        bool bypassEffects = false;
    };

    struct OneShot {
        Chime::Channel channel;
        PPtr<AudioClip> clip;  ///< Keeps it from being unloaded as unused.
        float frequency;       ///< The clip's, which may be destroyed first.
        float volumeScale;
    };

    static void PlayOnAwakeCallback(Object* object, void* userData);

    void AddToManager() override;
    void RemoveFromManager() override;
    void UpdateInSpace() override { UpdateChannels(); }

    template <class Action>
    void ForEachChannel(Action action);
    /// Makes a new channel this source's, and gives it the source's settings and place. `frequency` is its clip's.
    void Adopt(const Chime::Channel& channel, float frequency, float volumeScale);
    void ResumeOneShots();
    void HoldChannels();
    void EndChannel();
    void ReleaseChannels();
    void ApplyParameters();
    /// Makes the two groups if need be; `SetBypassEffects` decides which of them the channels go to.
    void AssignChannelGroups();
    void ApplyFilters();
    /// Forgets the channels that have ended, and moves the others.
    void UpdateChannels();
    void Place(const Chime::Channel& channel);

    Settings m_Settings;
    PPtr<AudioClip> m_AudioClip;
    AnimationCurve m_RolloffCurve;
    AnimationCurve m_PanLevelCurve;
    AnimationCurve m_SpreadCurve;

    Chime::Channel m_Channel;
    std::vector<OneShot> m_OneShots;
    std::unique_ptr<Chime::ChannelGroup> m_DryGroup;  ///< Both exist from the first playing until `Stop`.
    std::unique_ptr<Chime::ChannelGroup> m_WetGroup;
    uint64_t m_ScheduledDelay = 0;  ///< In output frames.
    State m_State = State::kWaiting;
    bool m_IsRetuned = false;  ///< Its channels still have another pitch.
    ListNode<AudioSource> m_PlayingNode{this};
    ListNode<AudioSource> m_ScheduledNode{this};
};

}  // namespace vexil
