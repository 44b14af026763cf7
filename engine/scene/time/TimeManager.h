#pragma once

#include "engine/object/ManagerTable.h"

namespace vexil {

/// The game clock. It keeps a frame clock, which follows real time times the time scale, and a fixed-step clock, which
/// follows the frame clock in equal steps. Readers see the fixed clock during a fixed step and the frame clock
/// otherwise. All times are in seconds.
class TimeManager final : public GlobalGameManager {
    VEXIL_CLASS(TimeManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    TimeManager();

    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    double GetTime() const { return m_Active.time; }
    double GetLastTime() const { return m_Active.lastTime; }
    float GetDeltaTime() const { return m_Active.delta; }
    float GetSmoothDeltaTime() const { return m_Active.smoothedDelta; }
    float GetInverseDeltaTime() const { return m_Active.inverseDelta; }
    double GetTimeSinceLevelLoad() const { return m_Active.time + m_LevelLoadOffset; }

    double GetFrameTime() const { return m_Frame.time; }
    double GetFixedTime() const { return m_Fixed.time; }
    bool IsInFixedStep() const { return m_IsInFixedStep; }

    /// What the frame time would have been at the last update, unscaled and unclamped.
    double GetFrameRealTime() const { return m_FrameRealTime; }
    double GetRealtimeSinceStartup() const;

    /// Updates since the last reset. Caches age their entries by it.
    int GetFrameCount() const { return m_FrameCount; }

    float GetTimeScale() const { return m_TimeScale; }
    /// Refuses 100 and more.
    void SetTimeScale(float scale);
    float GetFixedDeltaTime() const { return m_Fixed.delta; }
    void SetFixedDeltaTime(float timestep);
    /// The most real time that one frame may cover.
    float GetMaximumTimestep() const { return m_MaximumTimestep; }

    /// Starts a frame.
    void Update();
    /// Enters the next fixed step if one is due; otherwise returns to the frame clock and answers false.
    bool StepFixedTime();
    /// Sets both clocks to zero. The next frame has time 0 and the one after it advances by 0.02 s times the scale.
    void ResetTime();
    /// Makes the next frame advance by 0.02 s times the scale, however much real time passes.
    void TakeFixedDeltaNextUpdate() { m_TakeFixedDelta = true; }
    void DidLoadLevel() { m_LevelLoadOffset = -m_Frame.time; }

private:
    struct TimeRecord {
        double time = 0;
        double lastTime = 0;
        float delta = 0;
        float smoothedDelta = 0;
        float inverseDelta = 0;
    };

    void AdvanceFrameClock(double time);
    /// Advances the frame clock to a time that real time did not give, and lets real time continue from there.
    void JumpFrameClock(double time);

    TimeRecord m_Fixed;
    TimeRecord m_Frame;
    TimeRecord m_Active;

    double m_ZeroTime = 0;     ///< The real time that corresponds to frame time 0.
    double m_StartupTime = 0;  ///< The real time of the last reset.
    double m_LevelLoadOffset = 0;
    double m_FrameRealTime = 0;

    float m_TimeScale = 1;
    float m_MaximumTimestep = 1.0f / 3;
    int m_FrameCount = 0;

    bool m_IsFirstUpdate = true;
    bool m_TakeFixedDelta = true;
    bool m_IsFirstFixedStep = true;
    bool m_IsInFixedStep = false;
};

inline TimeManager& GetTimeManager() {
    return GetManager<TimeManager>(kTimeManagerIndex);
}

}  // namespace vexil
