/*
 * Keeps the game's frame clock and fixed-step clock and publishes one of them to readers. Update
 * moves the frame clock once per frame; StepFixedTime is then called until it answers false, and
 * each true answer is one fixed step towards the frame time. The clock in force is copied into
 * s_Active, which the getters read. m_ZeroTime ties real time to frame time and shifts whenever
 * the two part.
 */
#include "engine/scene/time/TimeManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/Clock.h"
#include "base/Log.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr float kDefaultFixedTimestep = 0.02f;
constexpr float kMinFixedTimestep = 0.0001f;
constexpr float kMaxFixedTimestep = 10;

constexpr float kStartupDelta = 0.02f;  ///< Stands in where no real delta exists yet.
constexpr float kMinDelta = 0.00001f;
constexpr float kTimeScaleLimit = 100;
constexpr float kUnitScaleTolerance = 0.000001f;
constexpr float kSmoothingWeight = 0.2f;

float InvertDelta(float delta) {
    return delta > kMinDelta ? 1 / delta : 1;
}

}  // namespace

TimeManager::TimeManager() {
    m_Fixed.delta = kDefaultFixedTimestep;
    // Needs the fixed delta already set, since it divides by it.
    ResetTime();
}

template <class TransferFunction>
void TimeManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Fixed.delta, "Fixed Timestep", kMetaSimple);
    transfer.Transfer(m_MaximumTimestep, "Maximum Allowed Timestep", kMetaSimple);
    transfer.Transfer(m_TimeScale, "m_TimeScale", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(TimeManager)

void TimeManager::CheckConsistency() {
    // Written so that a value that is not a number also ends up in range.
    m_Fixed.delta = std::fmin(std::fmax(m_Fixed.delta, kMinFixedTimestep), kMaxFixedTimestep);
    m_MaximumTimestep = std::fmax(m_MaximumTimestep, m_Fixed.delta);
    // A scale of 100 or more falls back to 1; it is not clamped to the limit.
    if (!(m_TimeScale < kTimeScaleLimit)) m_TimeScale = 1;
}

void TimeManager::AwakeAfterLoad(AwakeMode) {
    m_Fixed.smoothedDelta = m_Fixed.delta;
    m_Fixed.inverseDelta = 1 / m_Fixed.delta;
}

double TimeManager::GetRealtimeSinceStartup() {
    return TimeSinceLaunch() - s_StartupTime;
}

void TimeManager::SetTimeScale(float scale) {
    if (std::isfinite(scale) && scale < kTimeScaleLimit) {
        m_TimeScale = scale;
    } else {
        LogError("Time.timeScale is out of range. Needs to be between 0.01 and 100.");
    }
}

void TimeManager::SetFixedDeltaTime(float timestep) {
    m_Fixed.delta = timestep;
    CheckConsistency();
    AwakeAfterLoad(AwakeMode::kDefault);
}

void TimeManager::ResetTime() {
    m_Fixed.time = m_Fixed.lastTime = 0;
    m_Fixed.inverseDelta = 1 / m_Fixed.delta;
    // The smoothed delta stays 0, which tells AdvanceFrameClock to take the next delta unblended.
    m_Frame = {.delta = kStartupDelta, .inverseDelta = 1 / kStartupDelta};
    s_Active = m_Frame;
    s_FrameCount = 0;

    m_IsFirstUpdate = m_TakeFixedDelta = m_IsFirstFixedStep = true;
    m_LevelLoadOffset = m_FrameRealTime = 0;
    m_ZeroTime = s_StartupTime = TimeSinceLaunch();
}

void TimeManager::AdvanceFrameClock(double time) {
    m_Frame.lastTime = m_Frame.time;
    m_Frame.time = time;
    m_Frame.delta = static_cast<float>(time - m_Frame.lastTime);
    m_Frame.inverseDelta = InvertDelta(m_Frame.delta);

    // With 0.02 smoothed so far and a new delta of 0.03, this gives 0.8 * 0.02 + 0.2 * 0.03 =
    // 0.022.
    const float blended = (1 - kSmoothingWeight) * m_Frame.smoothedDelta + kSmoothingWeight * m_Frame.delta;
    m_Frame.smoothedDelta = m_Frame.smoothedDelta == 0 ? m_Frame.delta : blended;
    s_Active = m_Frame;
}

void TimeManager::JumpFrameClock(double time) {
    AdvanceFrameClock(time);
    m_ZeroTime = TimeSinceLaunch() - time;
}

void TimeManager::Update() {
    ++s_FrameCount;
    // Leaves m_TakeFixedDelta set, so the second update is the one that uses it.
    if (std::exchange(m_IsFirstUpdate, false)) return;
    if (std::exchange(m_TakeFixedDelta, false)) {
        JumpFrameClock(m_Frame.time + m_TimeScale * kStartupDelta);
        return;
    }

    m_FrameRealTime = TimeSinceLaunch() - m_ZeroTime;
    const double elapsed = m_FrameRealTime - m_Frame.time;
    if (elapsed > m_MaximumTimestep) {
        // The limit applies to real time, before scaling: a stall of 1 s at scale 0.5 with a limit
        // of 1/3 advances by 1/6 s.
        JumpFrameClock(m_Frame.time + m_MaximumTimestep * m_TimeScale);
    } else if (elapsed < kMinDelta) {
        JumpFrameClock(m_Frame.time + kMinDelta);
    } else if (std::abs(m_TimeScale - 1) <= kUnitScaleTolerance) {
        // No jump here: m_ZeroTime stays put, so frame time follows real time without losing what
        // passes between two clock readings.
        AdvanceFrameClock(m_FrameRealTime);
    } else {
        JumpFrameClock(m_Frame.time + m_TimeScale * elapsed);
    }
}

bool TimeManager::StepFixedTime() {
    // The first step runs without advancing the fixed time. From 0, with a step of 0.02 and a
    // frame time of 0.05, steps run at 0, 0.02 and 0.04; 0.06 is not due yet.
    m_IsInFixedStep = m_IsFirstFixedStep || m_Fixed.time + m_Fixed.delta <= m_Frame.time;
    if (m_IsInFixedStep) {
        m_Fixed.lastTime = m_Fixed.time;
        if (!std::exchange(m_IsFirstFixedStep, false)) m_Fixed.time += m_Fixed.delta;
    }
    s_Active = m_IsInFixedStep ? m_Fixed : m_Frame;
    return m_IsInFixedStep;
}

}  // namespace vexil
