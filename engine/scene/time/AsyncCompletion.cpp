/*
 * Waits for an asynchronous operation by polling: a repeating delayed call checks it and, once it
 * is done, cancels itself and runs the function. The user data is disposed of when the last shared
 * reference to the completion goes, which also covers a call that is cancelled or loses its
 * target.
 */
#include "engine/scene/time/AsyncCompletion.h"

#include "engine/scene/time/DelayedCallManager.h"

namespace vexil {
namespace {

struct Completion {
    ~Completion() {
        if (dispose) dispose(userData);
    }

    AsyncOperationRef<> operation;
    AsyncOperation::Callback function;
    void* userData;
    AsyncOperation::Cleanup dispose;
};

/// Shared between the schedule and a running call, whose function may cancel the call by destroying its target.
using CompletionRef = std::shared_ptr<Completion>;

void CallIfDone(Object* target, void* scheduled) {
    // This second reference keeps the completion alive through `CancelCalls`, whose cleanup
    // deletes the scheduled one.
    const CompletionRef completion = *static_cast<CompletionRef*>(scheduled);
    if (completion->operation && !completion->operation->IsDone()) return;

    // Matches this wait by its address, so other waits of the same target go on.
    const auto isThis = [](void* other, const void* self) { return other == self; };
    GetDelayedCallManager().CancelCalls(target, CallIfDone, isThis, scheduled);
    completion->function(target, completion->userData);
}

}  // namespace

void CallWhenAsyncOperationDone(AsyncOperation* operation, AsyncOperation::Callback function, Object* target,
                                void* userData, AsyncOperation::Cleanup dispose) {
    if (operation) operation->Retain();
    auto* completion = new CompletionRef(new Completion{AsyncOperationRef<>(operation), function, userData, dispose});
    const auto release = [](void* scheduled) { delete static_cast<CompletionRef*>(scheduled); };
    // The frame limit is set anew for each repeat, so a frame has at most one check, and even a
    // finished operation waits for the next frame.
    GetDelayedCallManager().ScheduleCall(CallIfDone, target, 0, completion, DelayedCallManager::kRepeatAlways, release,
                                         kCallAfterUpdate | kCallNotBeforeNextFrame);
}

}  // namespace vexil
