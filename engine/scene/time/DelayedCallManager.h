#pragma once

#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "engine/scene/time/CallSchedule.h"

namespace vexil {

/// When, within a frame, a delayed call may run. A call holds any combination.
enum CallMode : uint32_t {
    kCallInFixedStep = 1,
    kCallAfterUpdate = 2,  ///< After the Update queue and again after the LateUpdate queue.
    kCallAtFrameStart = 4,
    kCallNotBeforeNextFrame = 8,  ///< Not a pass: holds the call back, and each repetition, until the next frame.
    kCallAfterLevelLoad = 16,
    kCallAtEndOfFrame = 32,   ///< Only in frames that render.
    kCallBeforePhysics = 64,  ///< In a fixed step, after the FixedUpdate queue.
};

/// Runs functions for objects at a later game time, once or repeatedly. It carries coroutines, timed invocations and
/// delayed destruction. A call whose object is gone is dropped when it falls due.
class DelayedCallManager final : public GlobalGameManager {
    VEXIL_CLASS(DelayedCallManager, GlobalGameManager)

public:
    using Callback = void (*)(Object* object, void* userData);
    /// Releases non-null user data, exactly once, when its call is dropped for good.
    using Cleanup = void (*)(void* userData);
    using Predicate = bool (*)(void* userData, const void* predicateData);

    /// As a repeat rate, keeps a call due: it runs once in every pass that it may run in.
    static constexpr float kRepeatAlways = -1;

    ~DelayedCallManager() override;

    /// `delay` and `repeatRate` are in seconds. A delay of 0 means the next pass that matches `modeMask`, a repeat rate
    /// of 0 a single call. Calls due at the same time run in the order they were scheduled.
    void ScheduleCall(Callback callback, PPtr<Object> object, float delay, void* userData, float repeatRate,
                      Cleanup cleanup, uint32_t modeMask);

    /// Runs the due calls that share a bit with `modeMask`, except those scheduled during this very pass.
    void Update(uint32_t modeMask);

    void CancelAllCalls(PPtr<Object> object);
    void CancelCallsOfCallbacks(PPtr<Object> object, Callback first, Callback second);
    /// With a predicate, cancels only the calls whose user data it accepts.
    void CancelCalls(PPtr<Object> object, Callback callback, Predicate predicate = nullptr,
                     const void* predicateData = nullptr);

    bool HasCall(PPtr<Object> object, Callback callback);
    size_t GetCallCount() const { return m_Schedule.GetCount(); }

private:
    void Run(CallSchedule::Position position);
    void Reschedule(CallSchedule::Position position);
    void Erase(CallSchedule::Position position);
    template <class Condition>
    void CancelIf(PPtr<Object> object, Condition shouldCancel);

    CallSchedule m_Schedule;
    CallSchedule::Position m_Next = m_Schedule.end();  ///< Where the running pass continues; survives removals.
    uint32_t m_Pass = 0;
};

inline DelayedCallManager& GetDelayedCallManager() {
    return GetManager<DelayedCallManager>(kDelayedCallManagerIndex);
}

}  // namespace vexil
