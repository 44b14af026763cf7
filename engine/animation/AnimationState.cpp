/*
 * Moves the playback of one clip through time, fires the events passed on the way and runs the
 * weight fade. Step adds the scaled delta to m_Time, lets Advance or its loop and ping-pong
 * variants fire events and fold the time, and updates the fade last. m_Time runs on unwrapped,
 * while m_SampleTime is the place in the clip and keeps its old value until the events have fired.
 * Handlers can change the state in mid-step, so values from before and after the calls are
 * compared.
 */
#include "engine/animation/AnimationState.h"

#include <algorithm>

#include "engine/animation/AnimationClip.h"
#include "engine/scene/Component.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// The pace of a fade without a length, in weight per second.
constexpr float kInstantFadeSpeed = 1000;
constexpr float kFadeTolerance = 0.0001f;
constexpr float kFinalSampleWeight = AnimationState::kWeightThreshold * 1.001f;

bool PlaysOnce(WrapMode mode) {
    return mode == WrapMode::kDefault || mode == WrapMode::kOnce;
}

/// A speed of zero counts as backward here.
bool HaveSameDirection(float speed, float otherSpeed) {
    return (speed > 0) == (otherSpeed > 0);
}

// Narrows only the result to float, so that a large time keeps its precision. For a range of 1 to
// 3, time 6 gives 1 + Repeat(5, 2) = 2.
float RepeatTime(double time, TimeRange range) {
    return static_cast<float>(range.start + Repeat(time - range.start, double{range.end} - range.start));
}

}  // namespace

AnimationState::AnimationState(std::string name, AnimationClip* clip, double globalTime, WrapMode wrapMode)
    : m_Clip(clip), m_LastGlobalTime(globalTime), m_Name(std::move(name)) {
    if (clip) {
        m_ClipRange = clip->GetRange();
        clip->AddUserState(m_ClipUserNode);
    }
    SetWrapMode(wrapMode);
}

std::shared_ptr<AnimationState> AnimationState::MakeQueuedClone(double globalTime) const {
    auto clone = std::make_shared<AnimationState>(m_Name + " - Queued Clone", m_Clip, globalTime, m_WrapMode);
    clone->SetSpeed(m_Speed);
    clone->m_BlendMode = m_BlendMode;
    clone->m_Layer = m_Layer;
    clone->m_Curves = m_Curves;
    // Replaces the constructor's flags: the clone takes over its source's curve table, so it asks
    // only for a new sort.
    clone->m_PendingDirty = kResort;
    clone->m_IsQueuedClone = true;
    return clone;
}

void AnimationState::OnClipModified(AnimationClip* clip) {
    m_Clip = clip;
    if (clip) m_ClipRange = clip->GetRange();
    UpdateStopTime();
    m_PendingDirty |= kRebind;
}

// Playback.

void AnimationState::Start() {
    if (!m_IsEnabled && m_Speed < 0 && m_Time <= m_ClipRange.start) SetTime(m_ClipRange.end);
    SetEnabled(true);
}

void AnimationState::SetEnabled(bool enabled) {
    // Only a change from off to on resets the clock. Doing it for a running state would drop the
    // time since its last step.
    if (enabled && !m_IsEnabled) m_LastGlobalTime = GetTimeManager().GetTime();
    m_IsEnabled = enabled;
}

void AnimationState::Stop() {
    if (m_IsEnabled && m_IsQueuedClone) MarkForRemoval();
    m_IsEnabled = false;
    m_IsFading = false;
    SetTime(0);
}

void AnimationState::SetTime(float time) {
    m_Time = time;
    m_SampleTime = WrapAnimationTime(time, m_ClipRange, m_WrapMode);
    // Both markers go, so the next search starts from the new sample time, and an event exactly
    // there can fire.
    m_EventIndex = m_ReachedEvent = kSearchEvent;
}

void AnimationState::SetSpeed(float speed) {
    // m_ReachedEvent stays, so that a state halted at an event resumes with that event's neighbour
    // and does not fire it twice.
    if (!HaveSameDirection(speed, m_Speed)) m_EventIndex = kSearchEvent;
    // m_Time runs past the end in this mode. In a clip of 0 to 2 seconds, a state at time 10 that
    // is given speed -1 goes back from 2, not from 10.
    if (m_WrapMode == WrapMode::kClampForever) {
        // The time for which it has held its last pose is no way to go back.
        if (speed < 0 && m_Speed >= 0) m_Time = std::min<double>(m_Time, m_ClipRange.end);
        // Playback begins at 0, also if the first key comes later.
        if (speed > 0 && m_Speed <= 0) m_Time = std::max<double>(m_Time, std::min(m_ClipRange.start, 0.0f));
    }
    m_Speed = speed;
    UpdateStopTime();
}

void AnimationState::SetWrapMode(WrapMode mode) {
    m_WrapMode = mode;
    m_SampleTime = WrapAnimationTime(static_cast<float>(m_Time), m_ClipRange, mode);
    UpdateStopTime();
}

void AnimationState::UpdateStopTime() {
    const TimeRange limits = PlaysOnce(m_WrapMode) ? m_ClipRange : TimeRange{-kInfinity, kInfinity};
    m_StopTime = m_Speed >= 0 ? limits.end : limits.start;
}

bool AnimationState::Step(double globalTime, PPtr<Component> owner) {
    // The clock moves on even at speed 0, so a paused state does not jump when it resumes. The
    // fade below uses this unscaled time and therefore runs during a pause too.
    const auto deltaTime = static_cast<float>(globalTime - std::exchange(m_LastGlobalTime, globalTime));
    if (const float delta = deltaTime * m_Speed; delta != 0) {
        const float oldSampleTime = m_SampleTime;
        const double newTime = m_Time += delta;
        const float newSampleTime = Advance(delta, owner);
        // Where an event handler has put the state, it stays.
        if (m_SampleTime == oldSampleTime && m_Time == newTime) m_SampleTime = newSampleTime;
    }
    return UpdateFading(deltaTime);
}

float AnimationState::Advance(float delta, PPtr<Component> owner) {
    if (m_WrapMode == WrapMode::kLoop) return AdvanceLoop(delta, owner);
    if (!PlaysOnce(m_WrapMode) && m_WrapMode != WrapMode::kClampForever) return AdvancePingPong(delta, owner);

    const float reached = m_WrapMode == WrapMode::kDefault ? m_SampleTime + delta : static_cast<float>(m_Time);
    const float sampleTime = WrapAnimationTime(reached, m_ClipRange, m_WrapMode);
    const bool isForward = m_Speed >= 0;
    // A state that holds its last pose has passed the event there.
    const auto before = static_cast<float>(m_Time - delta);
    // In a clip of 0 to 2 with steps of 0.5, a state now at 2.25 was at 1.75 before, so an event
    // at 2 fires; at 2.75 it was at 2.25, and nothing more does.
    const bool isHolding = isForward ? before > m_ClipRange.end : before < m_ClipRange.start;
    if (!isHolding) FireEvents({reached, isForward, m_ClipRange.start, m_ClipRange.start}, owner);
    return sampleTime;
}

float AnimationState::AdvanceLoop(float delta, PPtr<Component> owner) {
    const auto [start, end] = m_ClipRange;
    const bool isForward = m_Speed >= 0;
    const double time = m_Time;
    const float reached = m_SampleTime + delta;
    if (reached >= start && reached < end) {
        FireEvents({reached, isForward, reached, time}, owner);
        return reached;
    }

    // Each wrap takes the sample time afresh from the precise time, so that rounding cannot add up. But a step that
    // ends on the very seam may have crossed it by one count and not by the other, and must not play a cycle twice.
    const float folded = WrapAnimationTime(reached, m_ClipRange, WrapMode::kLoop);
    const float precise = RepeatTime(time, m_ClipRange);
    // In a clip of 0 to 2, folded 0 and precise 1.9999 are more than 1 apart, so they lie on
    // opposite sides of the seam and folded is taken.
    const float sampleTime = std::abs(precise - folded) < m_ClipRange.GetLength() / 2 ? precise : folded;

    const bool passedEnd = reached >= end;
    const float exit = passedEnd ? end : start;
    const float entry = passedEnd ? start : end;
    // From sample time 1.9 in a clip of 0 to 2, a delta of 0.3 that brings m_Time to 4.2 fires
    // events up to 2, which is passed at time 4.0, and then from 0 up to 0.2.
    if (FireEvents({exit, isForward, exit, time - (sampleTime - entry)}, owner)) {
        m_EventIndex = passedEnd ? 0 : GetEventCount() - 1;
        FireEvents({sampleTime, isForward, sampleTime, time}, owner);
    }
    return sampleTime;
}

int AnimationState::GetCycle(double time) const {
    const float length = m_ClipRange.GetLength();
    return length > 0 ? FloorToInt(static_cast<float>((time - m_ClipRange.start) / length)) : 0;
}

float AnimationState::AdvancePingPong(float delta, PPtr<Component> owner) {
    const double time = m_Time;
    const auto sampleTime =
        static_cast<float>(m_ClipRange.start + PingPong(time - m_ClipRange.start, double{m_ClipRange.GetLength()}));
    const int cycle = GetCycle(time);
    // Odd cycles run the clip the other way. In a clip of 0 to 2 at speed 1, time 2.25 is in cycle
    // 1 and sampled at 1.75 going backward; the turn at 2 was passed at time 2.0.
    const bool isForward = (m_Speed >= 0) == (cycle % 2 == 0);

    if (GetEventCount() > 0 && cycle != GetCycle(time - delta)) {
        const float turn = isForward ? m_ClipRange.start : m_ClipRange.end;
        const double timeAtTurn = time - std::copysign(sampleTime - turn, delta);
        // Handlers may have left the state without a clip or without events, and the index below
        // would then have nothing to point to.
        if (!FireEvents({turn, !isForward, turn, timeAtTurn}, owner) || GetEventCount() == 0) return sampleTime;

        // An event on the turn itself has just fired.
        m_EventIndex = isForward ? 0 : GetEventCount() - 1;
        if (m_Clip->m_Events[m_EventIndex].time == turn) m_EventIndex += isForward ? 1 : -1;
    }
    FireEvents({sampleTime, isForward, sampleTime, time}, owner);
    return sampleTime;
}

// Events.

int AnimationState::GetEventCount() const {
    return m_Clip ? static_cast<int>(m_Clip->m_Events.size()) : 0;
}

// Expects the events in ascending order of time, as does the loop in FireEvents.
int AnimationState::FindFirstEvent(bool isForward) const {
    const int count = GetEventCount();
    for (int i = 0; i < count; ++i) {
        const int index = isForward ? i : count - 1 - i;
        const float time = m_Clip->m_Events[index].time;
        if (isForward ? time >= m_SampleTime : time <= m_SampleTime) return index;
    }
    return kNoFurtherEvent;
}

bool AnimationState::FireEvents(const EventWindow& window, PPtr<Component> owner) {
    const int direction = window.isForward ? 1 : -1;
    const float oldSpeed = m_Speed;
    const float oldSampleTime = m_SampleTime;
    const int reached = std::exchange(m_ReachedEvent, kSearchEvent);
    if (m_EventIndex == kSearchEvent) {
        // Goes on beside the event that stopped playback: after event 2, forward play takes 3 and
        // backward play takes 1.
        m_EventIndex = reached >= 0 ? reached + direction : FindFirstEvent(window.isForward);
    }

    while (m_EventIndex >= 0 && m_EventIndex < GetEventCount()) {
        const int index = m_EventIndex;
        // Copied first, since the handler may destroy the clip.
        const float eventTime = m_Clip->m_Events[index].time;
        if (window.isForward ? eventTime > window.endTime : eventTime < window.endTime) break;

        FireAnimationEvent(m_Clip->m_Events[index], *this, owner);
        // Zero counts as backward, so halting backward play leaves m_EventIndex alone and needs
        // its own test.
        const bool isHalted = m_Speed == 0;
        if (m_EventIndex >= 0 && !isHalted) {
            m_EventIndex += direction;
            continue;
        }
        if ((isHalted || !HaveSameDirection(m_Speed, oldSpeed)) && m_SampleTime == oldSampleTime) {
            // The handler halted playback or turned it round, which therefore got no further than the event.
            const float offset = eventTime - window.clipTime;
            // On the way back of a ping-pong, clip time falls while m_Time grows. With time 2.75
            // at clip time 1.25, an event at 1.5 has offset 0.25 and sets m_Time to 2.5.
            const bool isMirrored = window.isForward != (oldSpeed >= 0);
            m_Time = window.unwrappedTime + (isMirrored ? -offset : offset);
            m_SampleTime = eventTime;
            m_EventIndex = kSearchEvent;
            m_ReachedEvent = index;
        }
        return false;
    }
    return true;
}

// Blending.

void AnimationState::SetLayer(int layer) {
    m_Layer = layer;
    m_PendingDirty |= kResort;
}

void AnimationState::SetWeightNow(float weight) {
    m_Weight = weight;
    m_IsFading = m_IsAutoFading = false;
}

void AnimationState::FadeTo(float target, float length, AfterFade after) {
    const float distance = target - m_Weight;
    const float speed = length > kShortestFade ? distance / length : distance * kInstantFadeSpeed;
    const bool isUnderWay = m_IsFading && CompareApproximately(m_FadeTarget, target, kFadeTolerance);
    // A fade at 2 per second that is asked again for the same target at 0.5 per second keeps its
    // 2.
    if (!isUnderWay || std::abs(m_FadeSpeed) <= std::abs(speed)) m_FadeSpeed = speed;
    // A fade to the present weight has to end too.
    if (std::abs(m_FadeSpeed) < kFadeTolerance) m_FadeSpeed = kInstantFadeSpeed;

    m_FadeTarget = target;
    m_AfterFade = after;
    m_IsFading = true;
    m_IsAutoFading = false;
}

bool AnimationState::IsDueToFadeOut() const {
    if (m_IsAutoFading || !PlaysOnce(m_WrapMode)) return false;
    // With a stop time of 2 and a fade length of 0.3, forward play is due once it is past 1.7.
    return m_Speed >= 0 ? m_Time > m_StopTime - m_AutoFadeLength : m_Time < m_StopTime + m_AutoFadeLength;
}

bool AnimationState::UpdateFading(float deltaTime) {
    if (IsDueToFadeOut()) {
        FadeTo(0, m_AutoFadeLength, AfterFade::kStop);
        // Set after FadeTo, which clears it; while it is set, IsDueToFadeOut does not start the
        // fade again.
        m_IsAutoFading = true;
    }
    if (!m_IsFading) return false;

    m_Weight += deltaTime * m_FadeSpeed;
    if (m_FadeSpeed > 0 ? m_Weight <= m_FadeTarget : m_Weight >= m_FadeTarget) return false;
    SetWeightNow(m_FadeTarget);
    if (m_AfterFade == AfterFade::kKeepPlaying) return false;

    // Saved before Stop rewinds to 0, for BeginFinalSample to swap back in.
    m_SavedSampleTime = m_SampleTime;
    Stop();
    return true;
}

void AnimationState::BeginFinalSample() {
    m_SavedWeight = std::exchange(m_Weight, kFinalSampleWeight);
    std::swap(m_SampleTime, m_SavedSampleTime);
    // Set directly, because SetEnabled would also reset m_LastGlobalTime.
    m_IsEnabled = true;
}

void AnimationState::EndFinalSample() {
    m_Weight = m_SavedWeight;
    std::swap(m_SampleTime, m_SavedSampleTime);
    m_IsEnabled = false;
}

}  // namespace vexil
