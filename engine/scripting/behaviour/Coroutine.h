#pragma once

#include <string_view>

#include "base/containers/List.h"
#include "engine/assets/loading/AsyncOperation.h"
#include "engine/scripting/runtime/GCHandle.h"

namespace vexil {

class MonoBehaviour;

/// Steps a script's enumerator over several frames. What a step yields decides when the next one runs.
///
/// Everything that will step it holds a reference: a delayed call, the coroutine or load that it waits for, or the step
/// under way. It is finished when none is left, and deleted once its managed `Coroutine` object is gone too.
class Coroutine {
public:
    /// Runs the first step. Null if the coroutine ended in it. With a `startingMethod` it can be stopped by name.
    static Coroutine* Start(MonoBehaviour& owner, MonoObject* enumerator, MonoMethod* startingMethod = nullptr);

    /// Starts the `result` of a method, if that is declared to return an enumerator.
    static Coroutine* StartIfReturnedBy(MonoMethod* method, MonoBehaviour& owner, MonoObject* result);

    /// Stops those that the named method started, the caller included. What they wait for goes on.
    static void StopByName(MonoBehaviour& owner, std::string_view methodName);
    static void StopAll(MonoBehaviour& owner);

    /// The managed `Coroutine` object, for a coroutine that was just started.
    MonoObject* CreateManagedObject();
    void ManagedObjectWasCollected();

private:
    Coroutine(MonoBehaviour& owner, MonoObject* enumerator, MonoMethod* startingMethod);
    ~Coroutine() = default;

    static void StepCallback(Object* owner, void* coroutine);
    static void OperationCallback(Object* owner, void* coroutine);
    static void PollCallback(Object* owner, void* coroutine);
    static void CleanupCallback(void* coroutine);

    void Retain() { ++m_References; }
    void Release();
    void Stop();

    void Step();
    /// If this step was the last, answers as `Finish` does.
    Coroutine* StepAlone();
    /// Answers the coroutine that waits for this one, if any, and hands over a reference to it. The caller steps it:
    /// many thousands may wait for each other, and calls as deep as that would fill the stack.
    Coroutine* Finish();

    /// False if there is nothing to wait for, and the next step is due at once.
    bool WaitFor(MonoObject* yielded);
    bool WaitForCoroutine(Coroutine& other);
    void WaitForOperation(AsyncOperation& operation);
    void Schedule(float delay, uint32_t modeMask, void (*callback)(Object*, void*) = StepCallback);

    GCHandle m_Enumerator;
    MonoMethod* m_StartingMethod;

    MonoBehaviour* m_Owner;  ///< Null once stopped.
    const InstanceID m_OwnerID;
    ListNode<Coroutine> m_Node{this};

    int m_References = 1;
    bool m_HasManagedObject = false;
    GCHandle m_Polled;              ///< The download or keyboard that it waits for, and asks once in each frame.
    Coroutine* m_Waiter = nullptr;  ///< Resumes when this one ends. The link holds a reference to it.
    Coroutine* m_WaitingFor = nullptr;
    AsyncOperationRef<> m_Operation;
};

}  // namespace vexil
