/*
 * Keeps a list of animation states, one for each clip plus clones made for queueing, and blends
 * them into a pose. Starting, fading and queueing only change states; UpdateAnimation then steps
 * them, starts queued ones whose turn has come and writes the result. The list is built on first
 * use, and AddToManager decides from it, the enabled state and visibility whether the component is
 * updated. Event handlers and scripts may destroy the component in the middle of an update, so the
 * code checks a PPtr to itself before it touches members again.
 */
#include "engine/animation/Animation.h"

#include <functional>
#include <tuple>
#include <utility>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/animation/AnimationManager.h"
#include "engine/animation/binding/AnimationBindingCache.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

using AfterFade = AnimationState::AfterFade;

bool StopsAllLayers(PlayMode mode) {
    return (static_cast<int32_t>(mode) & static_cast<int32_t>(PlayMode::kStopAll)) != 0;
}

/// Whether playing in `layer` concerns `other`.
bool IsAffected(const AnimationState& other, int layer, PlayMode mode) {
    return StopsAllLayers(mode) || other.GetLayer() == layer;
}

// Returns the first match, or null. The pointer does not own the state and is good only while a
// list still holds it.
template <class Predicate>
AnimationState* FindState(const AnimationStates& states, Predicate matches) {
    for (const auto& state : states) {
        if (matches(*state)) return state.get();
    }
    return nullptr;
}

/// By descending layer, then by descending name.
void SortStates(AnimationStates& states) {
    // Stable, so states that agree in layer and name keep their order.
    std::ranges::stable_sort(states, std::greater(), [](const auto& state) {
        return std::tuple<int, std::string_view>(state->GetLayer(), state->GetName());
    });
}

}  // namespace

template <class TransferFunction>
void Animation::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Animation, "m_Animation", kMetaSimple);
    transfer.Transfer(m_Animations, "m_Animations", kMetaSimple);
    transfer.Transfer(m_WrapMode, "m_WrapMode");
    transfer.Transfer(m_PlayAutomatically, "m_PlayAutomatically", kMetaSimple);
    transfer.Transfer(m_AnimatePhysics, "m_AnimatePhysics");
    transfer.Transfer(m_AnimateOnlyIfVisible, "m_AnimateOnlyIfVisible");
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(Animation)

void Animation::CleanupClass() {
    AnimationBindingCache::Get().Clear();
}

// Life cycle.

void Animation::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // Deactivation does not count as leaving the manager, yet states that were built meanwhile have not joined it.
    if (!m_ManagerNode.IsInList()) AddToManager();
    // An object that is kept through a level change goes on as before, playing or not.
    const bool wasKept = std::exchange(m_IsKeptThroughLevelLoad, false);
    // The exchange above has already cleared the flag, so being kept excuses a single awakening
    // from starting the default clip.
    const bool startsAnew = mode != AwakeMode::kDefault && IsActive() && !IsPlaying() && !wasKept;
    if (m_PlayAutomatically && startsAnew) PlayDefaultClip(PlayMode::kStopAll);
    if (!m_States.empty()) InitializeCulling();
}

void Animation::Deactivate(DeactivateOperation operation) {
    // A level load leaves states and bindings as they are, and the flag tells the next
    // AwakeAfterLoad about it. Any other deactivation stops everything and drops the bindings.
    m_IsKeptThroughLevelLoad = operation == DeactivateOperation::kLevelLoad;
    if (m_IsKeptThroughLevelLoad) return;
    Stop();
    m_Bindings.ClearBindings();
}

void Animation::AddToManager() {
    // Removing first allows repeated calls and makes this a refresh: a component that no longer
    // meets the conditions stays out. Whatever changes one of them can simply call this again.
    RemoveFromManager();
    const bool isCulled = m_AnimateOnlyIfVisible && !m_IsVisible;
    if (GetEnabled() && IsActive() && !isCulled && !m_States.empty()) {
        GetAnimationManager().AddAnimation(m_ManagerNode, m_AnimatePhysics);
    }
}

void Animation::InitializeCulling() {
    m_Culling.ClearCullingRenderers();
    Transform* root = FindComponent<Transform>();
    // Returns without touching the manager, so callers that need the membership refreshed call
    // AddToManager themselves.
    if (!m_AnimateOnlyIfVisible || !root) return;
    if (m_Culling.CollectCullingRenderers(*root)) {
        m_IsVisible = m_Culling.IsAnyRendererVisible();
    } else {
        // Has to be off before AddToManager below, which then ignores visibility and keeps the
        // component running.
        m_AnimateOnlyIfVisible = false;
        m_Culling.ClearCullingRenderers();
        LogInfo(Format("Multiple visibility culling animations in the same hierarchy, animation culling for animation "
                       "component in %s will be turned off.",
                       GetName().c_str()),
                GetInstanceID());
    }
    AddToManager();
}

// For a component that culls, becoming invisible takes it out of the manager and becoming visible
// puts it back. One that was out and comes back is updated at once.
void Animation::SetVisible(bool visible) {
    const bool wasRunning = m_ManagerNode.IsInList();
    m_IsVisible = visible;
    if (visible && wasRunning) return;
    AddToManager();
    // This frame's pass is over, and the pose is about to be drawn.
    if (!wasRunning && m_ManagerNode.IsInList()) UpdateAnimation(GetTimeManager().GetTime());
}

// States.

void Animation::BuildStatesIfNeeded() {
    // Builds only while the list is empty. If none of the references leads to a clip it stays
    // empty, and the next call tries again.
    if (!m_States.empty() || m_Animations.empty()) return;
    for (const PPtr<AnimationClip> reference : m_Animations) {
        AnimationClip* clip = reference.Dereference();
        if (!clip) continue;
        // The clip's own wrap mode wins, and the component's fills in for kDefault.
        const WrapMode wrapMode = clip->m_WrapMode != WrapMode::kDefault ? clip->m_WrapMode : m_WrapMode;
        m_States.push_back(
            std::make_shared<AnimationState>(clip->GetName(), clip, GetTimeManager().GetTime(), wrapMode));
    }
    InitializeCulling();
    AddToManager();
}

const AnimationStates& Animation::GetStates() {
    BuildStatesIfNeeded();
    return m_States;
}

AnimationStates Animation::GetSortedStates() {
    // Copies the pointers, so the component's own order is untouched, while the states themselves
    // are shared with it.
    AnimationStates sorted = GetStates();
    SortStates(sorted);
    return sorted;
}

AnimationState* Animation::FindStateByName(std::string_view name) {
    return FindState(GetStates(), [name](const AnimationState& state) { return state.GetName() == name; });
}

AnimationState* Animation::FindStateByClip(const AnimationClip& clip) {
    // Not a queued clone, which is gone once it has stopped.
    return FindState(GetStates(), [&clip](const AnimationState& state) {
        return state.GetClip() == &clip && !state.IsQueuedClone();
    });
}

AnimationState* Animation::FindStateToPlay(std::string_view name) {
    if (AnimationState* state = FindStateByName(name)) return state;
    // A string_view need not end in a null character, which %s relies on.
    const std::string text(name);
    LogError(Format("The animation state %s could not be played because it couldn't be found!\nPlease attach an "
                    "animation clip with the name '%s' or call this function only for existing animations.",
                    text.c_str(), text.c_str()),
             GetInstanceID());
    return nullptr;
}

bool Animation::CheckIsOwnState(const AnimationState& state) {
    // Compares addresses, so a state of another component fails even if it has the same name.
    if (FindState(GetStates(), [&state](const AnimationState& own) { return &own == &state; })) return true;
    LogError(Format("The animation state %s could not be played because it is not attached to the animation "
                    "component!\nYou have to provide an animation state that is attached to the same animation "
                    "component.",
                    state.GetName().c_str()),
             GetInstanceID());
    return false;
}

void Animation::SetWrapMode(WrapMode mode) {
    m_WrapMode = mode;
    // Replaces the modes that clips brought along as well. GetStates builds the list first if need
    // be, so states made by this very call are covered.
    for (const auto& state : GetStates()) state->SetWrapMode(mode);
}

// Playing.

bool Animation::IsPlaying() const {
    // Looks at the list as it is and does not build it, since states that do not exist yet cannot
    // be playing.
    return FindState(m_States, [](const AnimationState& state) { return state.GetEnabled(); });
}

bool Animation::IsPlaying(int layer) const {
    return FindState(m_States,
                     [layer](const AnimationState& state) { return state.GetEnabled() && state.GetLayer() == layer; });
}

bool Animation::Play(std::string_view name, PlayMode mode) {
    AnimationState* state = FindStateToPlay(name);
    if (state) Play(*state, mode);
    return state;
}

void Animation::Play(AnimationState& state, PlayMode mode) {
    if (mode == PlayMode::kQueue) {
        QueueState(state, 0);
    } else {
        // A length of 0 makes StartState switch over without a fade.
        CrossFadeState(state, 0, mode);
    }
}

bool Animation::PlayDefaultClip(PlayMode mode) {
    const AnimationClip* clip = m_Animation.Dereference();
    if (!clip) return false;
    AnimationState* state = FindStateByClip(*clip);
    if (!state) {
        LogInfo("Default clip could not be found in attached animations list.", GetInstanceID());
        return false;
    }
    Play(*state, mode);
    return true;
}

// Also drops what was waiting in the layers concerned, so a direct start overrides earlier
// queueing. StartQueuedStates calls StartState instead, which lets the entries further back keep
// their place.
void Animation::CrossFadeState(AnimationState& state, float fadeLength, PlayMode mode) {
    StartState(state, fadeLength, mode);
    ClearQueue(state.GetLayer(), mode);
    CheckIsOwnState(state);
}

bool Animation::CrossFadeByName(std::string_view name, float fadeLength, PlayMode mode) {
    AnimationState* state = FindStateToPlay(name);
    if (state) CrossFadeState(*state, fadeLength, mode);
    return state;
}

// Finds `state` by address in the list and starts it, while the others that `mode` and the layer
// concern go silent. With a fade of 0.3 s they sink to weight 0 over that time and then stop; with
// one too short to count they stop at once. States in layers that are not affected play on.
void Animation::StartState(AnimationState& state, float fadeLength, PlayMode mode) {
    const bool fades = fadeLength > AnimationState::kShortestFade;
    for (const auto& other : m_States) {
        if (other.get() == &state) {
            state.Start();
            fades ? state.FadeTo(1, fadeLength, AfterFade::kKeepPlaying) : state.SetWeightNow(1);
            state.SetAutoFadeLength(fadeLength);
        } else if (IsAffected(*other, state.GetLayer(), mode) && fades) {
            // A state that is off has nothing to fade, and may go on later from where it was paused.
            other->GetEnabled() ? other->FadeTo(0, fadeLength, AfterFade::kStop) : other->SetWeightNow(0);
        } else if (IsAffected(*other, state.GetLayer(), mode)) {
            other->Stop();
            other->SetWeight(0);
        }
    }
}

AnimationState* Animation::QueueState(AnimationState& state, float fadeLength, QueueStart start, PlayMode mode) {
    if (!CheckIsOwnState(state)) return nullptr;
    // A clone lets a state follow itself: the original can play on with its own time and weight
    // while the clone waits.
    const std::shared_ptr<AnimationState> clone = state.MakeQueuedClone(GetTimeManager().GetTime());
    // Must come before CrossFadeState, since StartState only starts a state that it finds in this
    // list.
    m_States.push_back(clone);
    if (start == QueueStart::kAtOnce) {
        CrossFadeState(*clone, fadeLength, mode);
    } else {
        m_Queue.push_back({mode, fadeLength, clone});
    }
    return clone.get();
}

AnimationState* Animation::QueueByName(std::string_view name, float fadeLength, QueueStart start, PlayMode mode) {
    AnimationState* state = FindStateToPlay(name);
    return state ? QueueState(*state, fadeLength, start, mode) : nullptr;
}

void Animation::ClearQueue(int layer, PlayMode mode) {
    // Entries leave the queue here, but their clones are only marked and stay in m_States until
    // StepStates erases them. The list therefore does not shrink under a loop that is running an
    // event handler.
    std::erase_if(m_Queue, [&](const QueuedAnimation& entry) {
        if (!IsAffected(*entry.state, layer, mode)) return false;
        entry.state->Stop();
        entry.state->MarkForRemoval();
        return true;
    });
}

void Animation::Stop() {
    for (const auto& state : m_States) state->Stop();
    // kStopAll concerns all layers, so the 0 plays no part.
    ClearQueue(0, PlayMode::kStopAll);
}

// Updating.

void Animation::UpdateAnimation(double globalTime) {
    // States that end in this step are switched off already, yet their last pose still has to be
    // sampled, so they are carried along separately. Queued states start after the stepping, which
    // lets a successor begin in the update that ends its predecessor. When StepStates returns
    // false the component is gone, and no member may be used.
    AnimationStates justStopped;
    if (!StepStates(globalTime, justStopped)) return;
    StartQueuedStates();
    Sample(justStopped);
}

void Animation::Sample(const AnimationStates& justStopped) {
    // With nothing to show, the scene is left as it is and no component is woken.
    if (justStopped.empty() && !FindState(m_States, std::mem_fn(&AnimationState::IsContributing))) return;
    SampleStates(justStopped);
    AwakenWrittenComponents();
}

bool Animation::StepStates(double globalTime, AnimationStates& justStopped) {
    const PPtr<Component> self = this;
    // A queued clone outlives its end by one update, which shows its last pose.
    std::erase_if(m_States, std::mem_fn(&AnimationState::IsMarkedForRemoval));
    // An event handler may queue a state, which adds to the list.
    for (size_t i = 0; i < m_States.size(); ++i) {
        if (!m_States[i]->GetEnabled()) continue;
        // Holds the state while its handlers run, even if the list reallocates or the component is
        // destroyed.
        const std::shared_ptr<AnimationState> state = m_States[i];
        const bool hasStopped = state->Step(globalTime, self);
        // Has to be tested before the loop reads m_States again, as a handler may have destroyed
        // this component.
        if (!self.GetIfLoaded()) return false;
        if (hasStopped) justStopped.push_back(state);
    }
    // A later handler may also have played a stopped state again.
    std::erase_if(justStopped, std::mem_fn(&AnimationState::GetEnabled));
    return true;
}

void Animation::StartQueuedStates() {
    for (auto entry = m_Queue.begin(); entry != m_Queue.end();) {
        // An entry waits while its layer is busy, or any layer if its mode stops all. Starting one
        // makes its layer busy again: with B and C queued behind A in one layer, the end of A
        // starts B, and C goes on waiting.
        if (StopsAllLayers(entry->mode) ? IsPlaying() : IsPlaying(entry->state->GetLayer())) {
            ++entry;
        } else {
            StartState(*entry->state, entry->fadeLength, entry->mode);
            entry = m_Queue.erase(entry);
        }
    }
}

void Animation::SampleStates(const AnimationStates& justStopped) {
    Transform* root = FindComponent<Transform>();
    if (!root) return;
    m_Bindings.CheckPlaces();
    // Must precede the refresh below, which may rebuild the bindings: the additions of the last
    // sample can only be taken out of the curves they went into.
    m_Blender.TakeBackAdditions(m_Bindings.GetBoundCurves());
    RefreshBindingsAndOrder(*root);

    // Stopped states are disabled, so these two loops bracket the blend to let them count in it
    // one last time.
    for (const auto& state : justStopped) state->BeginFinalSample();
    m_Blender.Blend(m_States, m_Bindings.GetBoundCurves(), m_Written);
    for (const auto& state : justStopped) state->EndFinalSample();

    m_Bindings.NotifyAnimatedTransforms(m_AnimatePhysics ? int32_t{kAnimatedWithPhysics} : 0);
}

void Animation::RefreshBindingsAndOrder(Transform& root) {
    uint32_t dirty = m_Bindings.NeedRebuilding() ? uint32_t{AnimationState::kRebind} : 0;
    // Takes the flags of all states before acting, so several changes lead to one rebuild or sort
    // at most.
    for (const auto& state : m_States) dirty |= state->TakeDirtyFlags();

    if (dirty & AnimationState::kRebind) m_Bindings.RebuildBindings(m_States, root);
    if (dirty & AnimationState::kResort) SortStates(m_States);
    // Any flag outdates the blend list, even one that asks for neither rebinding nor sorting.
    if (dirty) m_Blender.InvalidateBlendList();
}

void Animation::AwakenWrittenComponents() {
    // The list must outlive this component, should a script destroy that. Handing it back keeps its capacity.
    const PPtr<Animation> self = this;
    WrittenComponents written = std::move(m_Written);
    written.AwakenAll();
    // Waking the components can run scripts, so the member is written only if this component still
    // exists.
    if (self.GetIfLoaded()) m_Written = std::move(written);
}

}  // namespace vexil
