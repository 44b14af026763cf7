#include "engine/scene/DelayedCallManager.h"

#include <cmath>

#include "engine/scene/TimeManager.h"

namespace vexil {
namespace {

constexpr int kAnyFrame = -1;
/// Stands in for a delay of zero, so that the call is due even in a fixed step, whose clock lags the frame's.
constexpr float kOverdue = -1;

int GetEarliestFrame(uint32_t modeMask) {
    return modeMask & kCallNotBeforeNextFrame ? GetTimeManager().GetFrameCount() + 1 : kAnyFrame;
}

}  // namespace

void DelayedCallManager::DelayedCall::RunCleanup() const {
    if (cleanup && userData) cleanup(userData);
}

DelayedCallManager::~DelayedCallManager() {
    CancelIf([](const DelayedCall&) { return true; });
}

void DelayedCallManager::ScheduleCall(Callback callback, PPtr<Object> object, float delay, void* userData,
                                      float repeatRate, Cleanup cleanup, uint32_t modeMask) {
    // A key that is not a number would break the order of the whole schedule.
    if (delay == 0 || std::isnan(delay)) delay = kOverdue;
    if (std::isnan(repeatRate)) repeatRate = 0;

    const auto dueTime = static_cast<float>(GetTimeManager().GetTime() + delay);
    m_Schedule.emplace(dueTime, DelayedCall{callback, cleanup, userData, object, repeatRate, modeMask,
                                            GetEarliestFrame(modeMask), m_Pass});
}

void DelayedCallManager::Update(uint32_t modeMask) {
    const auto now = static_cast<float>(GetTimeManager().GetTime());
    const int frame = GetTimeManager().GetFrameCount();
    ++m_Pass;

    m_Next = m_Schedule.begin();
    while (m_Next != m_Schedule.end() && m_Next->first <= now) {
        const Schedule::iterator entry = m_Next++;
        const DelayedCall& call = entry->second;
        if ((call.modeMask & modeMask) && call.barredPass != m_Pass && call.notBeforeFrame <= frame) Run(entry);
    }
}

void DelayedCallManager::Run(Schedule::iterator entry) {
    // The callback may cancel this very call, so it runs from a copy.
    const DelayedCall call = entry->second;
    Object* object = call.object.Dereference();
    if (object && call.repeatRate != 0) {
        Reschedule(entry);
        call.callback(object, call.userData);
        return;
    }
    Erase(entry);
    if (object) call.callback(object, call.userData);
    call.RunCleanup();
}

void DelayedCallManager::Reschedule(Schedule::iterator entry) {
    Schedule::node_type node = m_Schedule.extract(entry);
    DelayedCall& call = node.mapped();
    const float oldDueTime = node.key();
    node.key() += call.repeatRate;
    call.notBeforeFrame = GetEarliestFrame(call.modeMask);

    // A call that has fallen behind catches up within this pass. One whose time does not advance would never finish.
    const bool advances = node.key() > oldDueTime;
    if (!advances) call.barredPass = m_Pass;

    const Schedule::iterator moved = m_Schedule.insert(std::move(node));
    if (advances && (m_Next == m_Schedule.end() || moved->first < m_Next->first)) m_Next = moved;
}

DelayedCallManager::Schedule::iterator DelayedCallManager::Erase(Schedule::iterator entry) {
    if (entry == m_Next) ++m_Next;
    return m_Schedule.erase(entry);
}

template <class Condition>
void DelayedCallManager::CancelIf(Condition shouldCancel) {
    // Cleanups may schedule and cancel, so they wait until the walk is over.
    std::vector<DelayedCall> cancelled;
    for (auto entry = m_Schedule.begin(); entry != m_Schedule.end();) {
        if (shouldCancel(entry->second)) {
            cancelled.push_back(entry->second);
            entry = Erase(entry);
        } else {
            ++entry;
        }
    }
    for (const DelayedCall& call : cancelled) call.RunCleanup();
}

void DelayedCallManager::CancelAllCalls(PPtr<Object> object) {
    CancelIf([&](const DelayedCall& call) { return call.object == object; });
}

void DelayedCallManager::CancelCallsOfCallbacks(PPtr<Object> object, Callback first, Callback second) {
    CancelIf([&](const DelayedCall& call) {
        return call.object == object && (call.callback == first || call.callback == second);
    });
}

void DelayedCallManager::CancelCalls(PPtr<Object> object, Callback callback, Predicate predicate,
                                     const void* predicateData) {
    CancelIf([&](const DelayedCall& call) {
        return call.object == object && call.callback == callback &&
               (!predicate || predicate(call.userData, predicateData));
    });
}

}  // namespace vexil
