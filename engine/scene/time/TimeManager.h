#pragma once

#include "engine/object/ManagerTable.h"

namespace vexil {

struct TimeRecord {
    double time = 0;
    double lastTime = 0;
    float delta = 0;
    float smoothedDelta = 0;
    float inverseDelta = 0;
};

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

    // Scripts' own threads may call the static functions until the process ends, when the manager is gone.

    static double GetTime() { return s_Active.time; }
    static float GetDeltaTime() { return s_Active.delta; }
    static double GetRealtimeSinceStartup();
    /// Updates since the last reset. Caches age their entries by it.
    static int GetFrameCount() { return s_FrameCount; }

    double GetLastTime() const { return s_Active.lastTime; }
    float GetSmoothDeltaTime() const { return s_Active.smoothedDelta; }
    float GetInverseDeltaTime() const { return s_Active.inverseDelta; }
    double GetTimeSinceLevelLoad() const { return s_Active.time + m_LevelLoadOffset; }

    double GetFrameTime() const { return m_Frame.time; }
    double GetFixedTime() const { return m_Fixed.time; }
    bool IsInFixedStep() const { return m_IsInFixedStep; }

    /// What the frame time would have been at the last update, unscaled and unclamped.
    double GetFrameRealTime() const { return m_FrameRealTime; }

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
    void AdvanceFrameClock(double time);
    /// Advances the frame clock to a time that real time did not give, and lets real time continue from there.
    void JumpFrameClock(double time);

    static inline TimeRecord s_Active;
    static inline double s_StartupTime = 0;  ///< The real time of the last reset.
    static inline int s_FrameCount = 0;

    TimeRecord m_Fixed;
    TimeRecord m_Frame;
    double m_ZeroTime = 0;  ///< The real time that corresponds to frame time 0.
    double m_LevelLoadOffset = 0;
    double m_FrameRealTime = 0;

    float m_TimeScale = 1;
    float m_MaximumTimestep = 1.0f / 3;

    bool m_IsFirstUpdate = true;
    bool m_TakeFixedDelta = true;
    bool m_IsFirstFixedStep = true;
    bool m_IsInFixedStep = false;
};

inline TimeManager& GetTimeManager() {
    return GetManager<TimeManager>(kTimeManagerIndex);
}

}  // namespace vexil
