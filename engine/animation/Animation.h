#pragma once

#include "engine/animation/AnimationBlender.h"
#include "engine/animation/AnimationCulling.h"
#include "engine/animation/binding/AnimationBindings.h"
#include "engine/animation/binding/WrittenComponents.h"
#include "engine/scene/Behaviour.h"

namespace vexil {

/// What playing a state does to the others. Scripts use these numbers.
enum class PlayMode : int32_t {
    kStopSameLayer = 0,
    kQueue = 1,  ///< Only for `Play`: waits until nothing else plays in the state's layer.
    kStopAll = 4,
};

/// When the clone of a queued state begins.
enum class QueueStart { kAfterOthers, kAtOnce };

/// Plays clips on a game object and its descendants. Each clip has one `AnimationState`, made on first use.
class Animation final : public Behaviour {
    VEXIL_CLASS(Animation, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    static void CleanupClass();

    /// Plays the default clip when the component is loaded, created or activated.
    void AwakeAfterLoad(AwakeMode mode) override;
    /// Stops playing, except across a level load.
    void Deactivate(DeactivateOperation operation) override;

    // Settings. All but the wrap mode are for a component that has no states yet.

    void SetClips(std::vector<PPtr<AnimationClip>> clips) { m_Animations = std::move(clips); }
    /// It must also be among the clips.
    void SetDefaultClip(PPtr<AnimationClip> clip) { m_Animation = clip; }
    /// Steps in every fixed step instead of once per frame.
    void SetAnimatePhysics(bool animate) { m_AnimatePhysics = animate; }
    /// Rests while no renderer of the hierarchy is seen, and catches up in one step when one is.
    void SetAnimateOnlyIfVisible(bool cull) { m_AnimateOnlyIfVisible = cull; }
    /// Also for clips that have one of their own.
    void SetWrapMode(WrapMode mode);

    // States. Their order changes when they are sampled.

    const AnimationStates& GetStates();
    /// In the order that sampling gives them, whether or not they have been sampled yet.
    AnimationStates GetSortedStates();
    /// Both give the first that matches, or null.
    AnimationState* FindStateByName(std::string_view name);
    AnimationState* FindStateByClip(const AnimationClip& clip);

    // Playing. Fade lengths are in seconds. A name or a state that is not this component's is logged.

    bool IsPlaying() const;
    bool IsPlaying(int layer) const;

    /// False if there is no such state.
    bool Play(std::string_view name, PlayMode mode = PlayMode::kStopSameLayer);
    void Play(AnimationState& state, PlayMode mode = PlayMode::kStopSameLayer);
    bool PlayDefaultClip(PlayMode mode);

    /// Fades the state in, and out again before its end; fades out the others that `mode` stops, and drops those that
    /// are queued.
    void CrossFadeState(AnimationState& state, float fadeLength, PlayMode mode = PlayMode::kStopSameLayer);
    /// False if there is no such state.
    bool CrossFadeByName(std::string_view name, float fadeLength, PlayMode mode = PlayMode::kStopSameLayer);

    /// Cross-fades to a clone of the state, at once or when all that `mode` would stop have ended. Both give the clone,
    /// which goes when it stops, or null.
    AnimationState* QueueState(AnimationState& state, float fadeLength, QueueStart start = QueueStart::kAfterOthers,
                               PlayMode mode = PlayMode::kStopSameLayer);
    AnimationState* QueueByName(std::string_view name, float fadeLength, QueueStart start = QueueStart::kAfterOthers,
                                PlayMode mode = PlayMode::kStopSameLayer);

    /// Stops every state and empties the queue.
    void Stop();

    /// Steps the states to `globalTime` and poses the hierarchy. Scripts may destroy the component meanwhile.
    void UpdateAnimation(double globalTime);
    /// Only poses it, as the states are now. Scripts may destroy the component meanwhile.
    void Sample(const AnimationStates& justStopped = {});

    /// Told by the culling.
    void SetVisible(bool visible);

private:
    struct QueuedAnimation {
        PlayMode mode;
        float fadeLength;
        std::shared_ptr<AnimationState> state;
    };

    void AddToManager() override;
    void RemoveFromManager() override { m_ManagerNode.RemoveFromList(); }

    void BuildStatesIfNeeded();
    void InitializeCulling();
    /// Both log an error when they fail.
    AnimationState* FindStateToPlay(std::string_view name);
    bool CheckIsOwnState(const AnimationState& state);
    void StartState(AnimationState& state, float fadeLength, PlayMode mode);
    void ClearQueue(int layer, PlayMode mode);

    /// Collects the states that a fade stopped. False if an event destroyed the component.
    bool StepStates(double globalTime, AnimationStates& justStopped);
    void StartQueuedStates();
    void SampleStates(const AnimationStates& justStopped);
    void RefreshBindingsAndOrder(Transform& root);
    void AwakenWrittenComponents();

    PPtr<AnimationClip> m_Animation;
    std::vector<PPtr<AnimationClip>> m_Animations;
    WrapMode m_WrapMode = WrapMode::kDefault;
    bool m_PlayAutomatically = true;
    bool m_AnimatePhysics = false;
    bool m_AnimateOnlyIfVisible = false;

    bool m_IsVisible = false;
    bool m_IsKeptThroughLevelLoad = false;  ///< Until it awakes in the new level.
    AnimationStates m_States;
    std::vector<QueuedAnimation> m_Queue;  ///< In order of request.
    AnimationBindings m_Bindings;
    AnimationBlender m_Blender;
    WrittenComponents m_Written;
    AnimationCulling m_Culling{*this};
    ListNode<Animation> m_ManagerNode{this};
};

}  // namespace vexil
