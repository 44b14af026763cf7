#pragma once

#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "base/containers/List.h"
#include "engine/animation/curves/BasicCurve.h"
#include "engine/object/PPtr.h"

namespace vexil {

class AnimationClip;
class Component;

enum class AnimationBlendMode : int32_t {
    kBlend = 0,
    kAdditive = 1,  ///< Adds how far its transforms have moved from their first keys to what the others made.
};

/// The curve of a clip that drives one bound property, if the clip has one.
using CurveReference =
    std::variant<std::monostate, const BasicCurve<float>*, const AnimationCurveVec3*, const AnimationCurveQuat*>;

/// By binding index.
using CurveTable = std::vector<CurveReference>;

/// The playback of one clip by one `Animation`: its time, speed and weight. All times are in seconds.
class AnimationState {
public:
    /// A state or a share of a blend counts only above this weight.
    static constexpr float kWeightThreshold = 0.0001f;
    /// A fade that is no longer than this is a jump.
    static constexpr double kShortestFade = 0.001;

    /// What the owner has to do before it samples again.
    enum DirtyFlags : uint32_t { kRebind = 1, kResort = 2 };

    /// What follows when a fade reaches its target.
    enum class AfterFade { kKeepPlaying, kStop };

    /// The script runtime's tie to the managed object that stands for a state; it unties that object as it ends.
    struct ScriptWrapper {
        virtual ~ScriptWrapper() = default;
    };

    /// Disabled, at time 0, with speed 1 and weight 0.
    AnimationState(std::string name, AnimationClip* clip, double globalTime, WrapMode wrapMode);

    /// A state that plays the same clip in the same way once, and is then removed.
    std::shared_ptr<AnimationState> MakeQueuedClone(double globalTime) const;

    const std::string& GetName() const { return m_Name; }
    /// Null once the clip is destroyed.
    AnimationClip* GetClip() const { return m_Clip; }

    // Playback.

    bool GetEnabled() const { return m_IsEnabled; }
    /// The state goes on from where it was; the time that it spent disabled does not count.
    void SetEnabled(bool enabled);

    /// Enables. A state that was off at the start of its clip and plays backwards begins at the end.
    void Start();

    /// Disables and rewinds. The weight stays.
    void Stop();

    /// Keeps growing while the clip loops.
    double GetTime() const { return m_Time; }
    /// The time after wrapping, at which the clip is sampled.
    float GetSampleTime() const { return m_SampleTime; }
    /// Jumps; the events on the way do not fire.
    void SetTime(float time);

    float GetSpeed() const { return m_Speed; }
    /// Negative plays backwards. The pose that is shown stays, also where there is nothing left to play.
    void SetSpeed(float speed);
    void SetWrapMode(WrapMode mode);

    /// Advances to `globalTime`, and fires the events on the way to the scripts beside `owner`. Handlers may change
    /// the state and destroy its owner. True if a fade has stopped the state.
    bool Step(double globalTime, PPtr<Component> owner);

    // Blending.

    /// Higher layers take their share of a blend first.
    int GetLayer() const { return m_Layer; }
    void SetLayer(int layer);

    AnimationBlendMode GetBlendMode() const { return m_BlendMode; }
    void SetBlendMode(AnimationBlendMode mode) { m_BlendMode = mode; }

    float GetWeight() const { return m_Weight; }
    /// A running fade goes on from there.
    void SetWeight(float weight) { m_Weight = weight; }
    /// Ends a running fade.
    void SetWeightNow(float weight);

    /// Asking again for the target of a running fade never slows that fade down.
    void FadeTo(float target, float length, AfterFade after);

    /// A state that plays once fades out over this long before its end.
    void SetAutoFadeLength(float length) { m_AutoFadeLength = length; }

    /// Whether it plays a clip with a weight that counts.
    bool IsContributing() const { return m_Clip && m_IsEnabled && m_Weight > kWeightThreshold; }

    // For the owner.

    /// Between these two, a state that has just faded out stands where it stopped, with the least weight that counts.
    /// Alone it then leaves its last pose behind; beside others it is lost in the blend.
    void BeginFinalSample();
    void EndFinalSample();

    const CurveTable& GetCurveTable() const { return *m_Curves; }
    void SetCurveTable(CurveTable curves) { m_Curves = std::make_shared<CurveTable>(std::move(curves)); }

    /// The `DirtyFlags` raised since the last call.
    uint32_t TakeDirtyFlags() { return std::exchange(m_PendingDirty, 0); }

    /// Made for a clip that is queued, and gone once it has stopped.
    bool IsQueuedClone() const { return m_IsQueuedClone; }
    bool IsMarkedForRemoval() const { return m_IsMarkedForRemoval; }
    void MarkForRemoval() { m_IsMarkedForRemoval = true; }

    /// The clip was changed or, for null, is being destroyed.
    void OnClipModified(AnimationClip* clip);

    ScriptWrapper* GetScriptWrapper() const { return m_ScriptWrapper.get(); }
    void SetScriptWrapper(std::unique_ptr<ScriptWrapper> wrapper) { m_ScriptWrapper = std::move(wrapper); }

private:
    /// Values of `m_EventIndex` that are no event.
    static constexpr int kSearchEvent = -10;
    static constexpr int kNoFurtherEvent = -20;

    /// A stretch of the clip that one step runs through in one direction.
    struct EventWindow {
        float endTime;   ///< In the clip's time.
        bool isForward;  ///< Through the clip.
        /// A time of the clip and the unwrapped time at which playback passes it. They tell where the state stands if
        /// a handler turns it round.
        float clipTime;
        double unwrappedTime;
    };

    // Each fires the events up to the new `m_Time`, which lies `delta` after the old, and answers the new sample time.
    float Advance(float delta, PPtr<Component> owner);
    float AdvanceLoop(float delta, PPtr<Component> owner);
    float AdvancePingPong(float delta, PPtr<Component> owner);

    /// False if a handler broke the window off by setting the time or turning the speed round.
    bool FireEvents(const EventWindow& window, PPtr<Component> owner);
    int FindFirstEvent(bool isForward) const;
    int GetEventCount() const;

    /// How often a ping-pong state has turned at `time`.
    int GetCycle(double time) const;

    bool UpdateFading(float deltaTime);
    bool IsDueToFadeOut() const;
    void UpdateStopTime();

    std::shared_ptr<const CurveTable> m_Curves;  ///< A queued clone shares its source's until the next rebinding.
    AnimationClip* m_Clip;
    TimeRange m_ClipRange;

    double m_Time = 0;
    double m_LastGlobalTime;  ///< Of the last step.
    float m_SampleTime = 0;
    float m_Speed = 1;
    float m_StopTime = 0;  ///< Where a state that plays once ends; infinite for the others.
    WrapMode m_WrapMode = WrapMode::kDefault;
    int m_EventIndex = kSearchEvent;    ///< The next event in the direction of play.
    int m_ReachedEvent = kSearchEvent;  ///< The one at which playback stands, as its handler has halted or turned it.
    bool m_IsEnabled = false;

    int m_Layer = 0;
    AnimationBlendMode m_BlendMode = AnimationBlendMode::kBlend;
    float m_Weight = 0;
    float m_FadeTarget = 0;
    float m_FadeSpeed = 0;  ///< Weight per second.
    float m_AutoFadeLength = 0;
    AfterFade m_AfterFade = AfterFade::kKeepPlaying;
    bool m_IsFading = false;
    bool m_IsAutoFading = false;

    float m_SavedSampleTime = 0;  ///< Where the last fade stopped the state.
    float m_SavedWeight = 0;

    uint32_t m_PendingDirty = kRebind | kResort;
    bool m_IsQueuedClone = false;
    bool m_IsMarkedForRemoval = false;

    std::string m_Name;
    ListNode<AnimationState> m_ClipUserNode{this};
    std::unique_ptr<ScriptWrapper> m_ScriptWrapper;
};

/// The states of one `Animation`. They are shared only so that a step can outlive an owner that its event destroys.
using AnimationStates = std::vector<std::shared_ptr<AnimationState>>;

}  // namespace vexil
