/*
 * Drives script enumerators step by step and turns each yielded value into a wait. Start runs the
 * first step at once; WaitFor then leaves a reference with a delayed call, an async operation or
 * another coroutine, and when that comes due it leads back to a step. Finish detaches an ended
 * coroutine and hands over its waiter, which Step resumes and Release ends. Stopping clears
 * m_Owner and unlinks the coroutine from its owner, while the references decide when it is
 * deleted.
 */
#include "engine/scripting/behaviour/Coroutine.h"

#include <memory>
#include <vector>

#include "base/Log.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scripting/behaviour/DirectCalls.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/modules/ScriptDownload.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/StackGuard.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

// kCallAfterUpdate matches two passes in a frame, so without the second bit a coroutine stepped
// after Update would run again after LateUpdate.
constexpr uint32_t kInNextFrame = kCallAfterUpdate | kCallNotBeforeNextFrame;

bool IsWaitOver(MonoObject* polled) {
    if (mono_object_get_class(polled) != GetCommonClasses().keyboard) return ScriptDownload::IsDone(polled);
    const auto* keyboard = NativeRecord<std::shared_ptr<const KeyboardOnScreen>>(polled).Find();
    return !keyboard || (*keyboard)->done;
}

}  // namespace

Coroutine::Coroutine(MonoBehaviour& owner, MonoObject* enumerator, MonoMethod* startingMethod)
    : m_Enumerator(enumerator), m_StartingMethod(startingMethod), m_Owner(&owner), m_OwnerID(owner.GetInstanceID()) {
    owner.GetCoroutines().push_back(m_Node);
}

Coroutine* Coroutine::Start(MonoBehaviour& owner, MonoObject* enumerator, MonoMethod* startingMethod) {
    auto* coroutine = new Coroutine(owner, enumerator, startingMethod);
    coroutine->Step();
    // One reference is Start's own. A count of 2 means that something will step the coroutine
    // again, while 1 means that it ended. Read before Release, which may delete it.
    Coroutine* running = coroutine->m_References > 1 ? coroutine : nullptr;
    coroutine->Release();
    return running;
}

Coroutine* Coroutine::StartIfReturnedBy(MonoMethod* method, MonoBehaviour& owner, MonoObject* result) {
    return result && IsCoroutineMethod(method) ? Start(owner, result, method) : nullptr;
}

void Coroutine::StopByName(MonoBehaviour& owner, std::string_view methodName) {
    const auto startedByName = [](void* coroutine, const void* name) {
        MonoMethod* method = static_cast<Coroutine*>(coroutine)->m_StartingMethod;
        return method && *static_cast<const std::string_view*>(name) == mono_method_get_name(method);
    };
    // Dropping a call runs CleanupCallback, so these coroutines may finish and leave the owner's
    // list before the loop below.
    GetDelayedCallManager().CancelCalls(&owner, StepCallback, startedByName, &methodName);
    GetDelayedCallManager().CancelCalls(&owner, PollCallback, startedByName, &methodName);

    // The coroutines that are left wait otherwise, or are in the middle of a step, as the caller may be. One that
    // waited for another ends with it.
    std::vector<Coroutine*> left;
    for (Coroutine& coroutine : owner.GetCoroutines()) {
        if (!startedByName(&coroutine, &methodName)) continue;
        // Holds each one until its turn, because stopping one can release another in the vector,
        // such as its waiter.
        coroutine.Retain();
        left.push_back(&coroutine);
    }
    for (Coroutine* coroutine : left) {
        coroutine->Stop();
        coroutine->Release();
    }
}

void Coroutine::StopAll(MonoBehaviour& owner) {
    if (owner.GetCoroutines().empty()) return;
    while (!owner.GetCoroutines().empty()) owner.GetCoroutines().front().Stop();
    // One search for all of them.
    GetDelayedCallManager().CancelCallsOfCallbacks(&owner, StepCallback, PollCallback);
}

/// Takes back the reference of whatever was going to step the coroutine, which may delete it. A delayed call is left to
/// the caller.
void Coroutine::Stop() {
    // A null owner ends StepAlone after the step under way, and makes StepCallback refuse a late
    // call.
    m_Owner = nullptr;
    m_Node.RemoveFromList();
    if (m_WaitingFor) {
        std::exchange(m_WaitingFor, nullptr)->m_Waiter = nullptr;
        Release();
    } else if (const AsyncOperationRef<> operation = std::move(m_Operation)) {
        // m_Operation was emptied first, since dropping the callback may give back the last
        // reference and delete this coroutine; the local keeps the operation alive meanwhile.
        operation->DropCoroutineCallback();
    }
}

MonoObject* Coroutine::CreateManagedObject() {
    m_HasManagedObject = true;
    return NativeRecord<Coroutine>::Create(GetCommonClasses().coroutine, this).GetHolder();
}

void Coroutine::ManagedObjectWasCollected() {
    m_HasManagedObject = false;
    if (m_References == 0) delete this;
}

void Coroutine::Release() {
    Coroutine* released = this;
    // If C waits for B and B for A, and the links hold their last references, dropping A's last
    // one finishes A, then B, then C, without recursion.
    while (released && --released->m_References == 0) {
        // A waiter that is still linked waited for a coroutine that was stopped or threw, and ends with it.
        Coroutine* waiter = released->Finish();
        if (!released->m_HasManagedObject) delete released;
        released = waiter;
    }
}

// Runs twice for a coroutine that ends normally, from StepAlone and again from Release; the second
// call finds no waiter and changes nothing.
Coroutine* Coroutine::Finish() {
    // From here on, yielding this coroutine no longer waits.
    m_Enumerator = {};
    m_Node.RemoveFromList();
    m_Polled = {};
    m_Operation.reset();
    if (m_Waiter) m_Waiter->m_WaitingFor = nullptr;
    return std::exchange(m_Waiter, nullptr);
}

void Coroutine::StepCallback(Object* owner, void* coroutine) {
    auto& self = *static_cast<Coroutine*>(coroutine);
    if (self.m_Owner != owner) {
        LogError("Coroutine continue failure");
        return;
    }
    self.Step();
}

/// Not a step yet: the scripts of a level that has come awaken in the frame's next pass, and before this call.
void Coroutine::OperationCallback(Object*, void* coroutine) {
    auto& self = *static_cast<Coroutine*>(coroutine);
    self.m_Operation.reset();
    self.Schedule(0, kCallAtFrameStart);
}

void Coroutine::PollCallback(Object* owner, void* coroutine) {
    auto& self = *static_cast<Coroutine*>(coroutine);
    // Calls are scheduled without repetition, so each unsuccessful poll schedules the next.
    if (!IsWaitOver(self.m_Polled.Get())) return self.Schedule(0, kInNextFrame, PollCallback);
    self.m_Polled = {};
    StepCallback(owner, coroutine);
}

void Coroutine::CleanupCallback(void* coroutine) {
    static_cast<Coroutine*>(coroutine)->Release();
}

/// The caller holds a reference. A loop, because one that ends may resume many thousands that wait for each other.
void Coroutine::Step() {
    Coroutine* waiter = StepAlone();
    while (waiter) {
        Coroutine* next = waiter->StepAlone();
        // Gives back the reference that the link held; if the waiter waits again, it has taken
        // another.
        waiter->Release();
        waiter = next;
    }
}

Coroutine* Coroutine::StepAlone() {
    const ScriptCallGuard mayCall(m_OwnerID);
    if (!mayCall) return nullptr;

    MonoObject* yielded = nullptr;
    do {
        const auto [exception, current, goesOn] = StepEnumerator(m_Enumerator.Get());
        yielded = current;
        if (exception) {
            LogMonoException(exception, m_OwnerID);
            // No Finish here: a waiter stays linked, and Release ends it with this coroutine
            // instead of resuming it.
            return nullptr;
        }
        if (!goesOn) return Finish();
        // The script may have stopped this coroutine during the step; what it yielded is then
        // ignored.
        if (!m_Owner) return nullptr;
    } while (!WaitFor(yielded));
    return nullptr;
}

bool Coroutine::WaitFor(MonoObject* yielded) {
    const CommonClasses& common = GetCommonClasses();
    MonoClass* klass = yielded ? mono_object_get_class(yielded) : nullptr;
    if (klass == common.coroutine) return WaitForCoroutine(*NativeRecord<Coroutine>(yielded).Find());

    if (klass == common.waitForSeconds) {
        static const uint32_t kSecondsOffset = GetMonoFieldOffset(klass, "m_Seconds");
        Schedule(FieldAt<float>(yielded, kSecondsOffset), kInNextFrame);
    } else if (klass == common.waitForFixedUpdate) {
        Schedule(0, kCallInFixedStep);
    } else if (klass == common.waitForEndOfFrame) {
        Schedule(0, kCallAtEndOfFrame);
    } else if (IsSubclassOf(klass, common.asyncOperation)) {
        WaitForOperation(*NativeRecord<AsyncOperation>(yielded).Find());
    } else if (klass == common.download || klass == common.keyboard) {
        m_Polled = GCHandle(yielded);
        Schedule(0, kInNextFrame, PollCallback);
    } else {
        // Values of other classes, such as a number, wait for one frame.
        Schedule(0, kInNextFrame);
    }
    return true;
}

bool Coroutine::WaitForCoroutine(Coroutine& other) {
    // An ended coroutine has no enumerator. False makes StepAlone take the next value at once, in
    // the same frame.
    if (!other.m_Enumerator.Get()) return false;

    if (other.m_Waiter) {
        LogInfo(
            "Another coroutine is already waiting for this coroutine!\n"
            "Currently only one coroutine can wait for another coroutine!",
            m_OwnerID);
        return true;
    }
    Retain();
    other.m_Waiter = this;
    m_WaitingFor = &other;
    return true;
}

void Coroutine::WaitForOperation(AsyncOperation& operation) {
    if (operation.IsDone()) return Schedule(0, kInNextFrame);
    if (operation.HasCoroutineCallback()) {
        // First, because a log callback may stop this coroutine.
        Schedule(0, kInNextFrame);
        LogError(
            "This asynchronous operation is already being yielded from another coroutine. "
            "An asynchronous operation can only be yielded once.");
        return;
    }
    // Two references: one to this coroutine for the callback, returned by CleanupCallback, and one
    // to the operation, owned by m_Operation.
    Retain();
    operation.Retain();
    m_Operation.reset(&operation);
    operation.SetCoroutineCallback(OperationCallback, m_Owner, this, CleanupCallback);
}

void Coroutine::Schedule(float delay, uint32_t modeMask, void (*callback)(Object*, void*)) {
    Retain();
    // Passes the owner's ID, not m_Owner, so that a call whose owner is gone is dropped.
    // CleanupCallback then returns the reference taken above.
    GetDelayedCallManager().ScheduleCall(callback, PPtr<Object>(m_OwnerID), delay, this, 0, CleanupCallback, modeMask);
}

}  // namespace vexil
