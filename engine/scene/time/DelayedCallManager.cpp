#include "engine/scene/time/DelayedCallManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/memory/FrameVector.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

constexpr int kAnyFrame = -1;
/// Stands in for a delay of zero, so that the call is due even in a fixed step, whose clock lags the frame's.
constexpr float kOverdue = -1;

int GetEarliestFrame(uint32_t modeMask) {
    return modeMask & kCallNotBeforeNextFrame ? GetTimeManager().GetFrameCount() + 1 : kAnyFrame;
}

}  // namespace

DelayedCallManager::~DelayedCallManager() {
    // Cleanups may schedule and cancel.
    while (m_Schedule.begin() != m_Schedule.end()) {
        const DelayedCall call = m_Schedule.begin()->call;
        Erase(m_Schedule.begin());
        call.RunCleanup();
    }
}

void DelayedCallManager::ScheduleCall(Callback callback, PPtr<Object> object, float delay, void* userData,
                                      float repeatRate, Cleanup cleanup, uint32_t modeMask) {
    // A key that is not a number would break the order of the whole schedule.
    if (std::isnan(delay)) delay = 0;
    if (std::isnan(repeatRate)) repeatRate = 0;

    const double now = GetTimeManager().GetTime();
    const auto dueTime = static_cast<float>(now + (delay == 0 ? kOverdue : delay));
    // Repetitions count from the real time, or a second of them would be made up for at once.
    m_Schedule.Add({callback, cleanup, userData, object, dueTime, now + delay, repeatRate, modeMask,
                    GetEarliestFrame(modeMask), m_Pass});
}

void DelayedCallManager::Update(uint32_t modeMask) {
    const auto now = static_cast<float>(GetTimeManager().GetTime());
    const int frame = GetTimeManager().GetFrameCount();
    ++m_Pass;

    m_Next = m_Schedule.begin();
    while (m_Next != m_Schedule.end() && m_Next->call.dueTime <= now) {
        const CallSchedule::Position position = m_Next;
        m_Next = m_Schedule.GetNextCandidate(position, modeMask, frame);
        const DelayedCall& call = position->call;
        if ((call.modeMask & modeMask) && call.barredPass != m_Pass && call.notBeforeFrame <= frame) Run(position);
    }
}

void DelayedCallManager::Run(CallSchedule::Position position) {
    // The callback may cancel this very call, so it runs from a copy.
    const DelayedCall call = position->call;
    Object* object = call.object.Dereference();
    if (object && call.repeatRate != 0) {
        Reschedule(position);
        call.callback(object, call.userData);
        return;
    }
    Erase(position);
    if (object) call.callback(object, call.userData);
    call.RunCleanup();
}

void DelayedCallManager::Reschedule(CallSchedule::Position position) {
    DelayedCall call = position->call;
    const auto oldDueTime = static_cast<float>(call.exactDueTime);
    call.exactDueTime += call.repeatRate;
    if (!std::isnan(call.exactDueTime)) call.dueTime = static_cast<float>(call.exactDueTime);
    call.notBeforeFrame = GetEarliestFrame(call.modeMask);

    // A call that has fallen behind catches up within this pass. One whose time does not advance would never finish.
    const bool advances = call.dueTime > oldDueTime;
    if (!advances) call.barredPass = m_Pass;

    Erase(position);
    const CallSchedule::Position moved = m_Schedule.Add(call);
    if (advances && (m_Next == m_Schedule.end() || call.dueTime < m_Next->call.dueTime)) m_Next = moved;
}

void DelayedCallManager::Erase(CallSchedule::Position position) {
    if (position == m_Next) ++m_Next;
    m_Schedule.Remove(position);
}

template <class Condition>
void DelayedCallManager::CancelIf(PPtr<Object> object, Condition shouldCancel) {
    // Cleanups may schedule and cancel, so they wait until the walk is over.
    FrameVector<DelayedCall> cancelled;
    m_Schedule.ForEachCallOf(object, [&](CallSchedule::Position position) {
        if (!shouldCancel(position->call)) return;
        cancelled.push_back(position->call);
        Erase(position);
    });
    // In the order in which they would have run.
    if (!std::ranges::is_sorted(cancelled, {}, &DelayedCall::dueTime)) {
        std::ranges::stable_sort(cancelled, {}, &DelayedCall::dueTime);
    }
    for (const DelayedCall& call : cancelled) call.RunCleanup();
}

void DelayedCallManager::CancelAllCalls(PPtr<Object> object) {
    CancelIf(object, [](const DelayedCall&) { return true; });
}

void DelayedCallManager::CancelCallsOfCallbacks(PPtr<Object> object, Callback first, Callback second) {
    CancelIf(object, [&](const DelayedCall& call) { return call.callback == first || call.callback == second; });
}

void DelayedCallManager::CancelCalls(PPtr<Object> object, Callback callback, Predicate predicate,
                                     const void* predicateData) {
    CancelIf(object, [&](const DelayedCall& call) {
        return call.callback == callback && (!predicate || predicate(call.userData, predicateData));
    });
}

bool DelayedCallManager::HasCall(PPtr<Object> object, Callback callback) {
    bool found = false;
    m_Schedule.ForEachCallOf(object,
                             [&](CallSchedule::Position position) { found |= position->call.callback == callback; });
    return found;
}

}  // namespace vexil
