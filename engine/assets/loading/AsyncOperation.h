#pragma once

#include <atomic>
#include <memory>

#include "engine/object/ClassID.h"

namespace vexil {

class Object;

/// Work that goes on in the background while frames run. Reference-counted, because a script may hold it for as
/// long as it likes and let go on the finalizer thread; it starts with its creator's reference.
class AsyncOperation {
public:
    using Callback = void (*)(Object* behaviour, void* userData);
    using Cleanup = void (*)(void* userData);

    AsyncOperation() = default;
    AsyncOperation(const AsyncOperation&) = delete;
    AsyncOperation& operator=(const AsyncOperation&) = delete;

    void Retain() { ++m_References; }
    /// Deletes the operation with its last reference.
    void Release();

    virtual bool IsDone() const = 0;
    /// From 0 to 1.
    virtual float GetProgress() const = 0;
    /// Of the operations still queued, the one with the highest priority runs next.
    virtual int GetPriority() const { return 0; }
    virtual void SetPriority(int) {}

    // The one coroutine that may wait for the operation. Main thread only.

    /// On completion `callback` runs if `behaviour` still exists, then `cleanup` in any case. Nulls detach.
    void SetCoroutineCallback(Callback callback, Object* behaviour, void* userData, Cleanup cleanup);
    bool HasCoroutineCallback() const { return m_Waiter.callback != nullptr; }
    void InvokeCoroutineCallback();
    /// Runs only the cleanup, for an operation that will never complete.
    void DropCoroutineCallback();

protected:
    virtual ~AsyncOperation() = default;

private:
    struct Waiter {
        Callback callback = nullptr;
        InstanceID behaviour = 0;
        void* userData = nullptr;
        Cleanup cleanup = nullptr;
    };

    std::atomic<int> m_References = 1;
    Waiter m_Waiter;
};

struct AsyncOperationReleaser {
    void operator()(AsyncOperation* operation) const { operation->Release(); }
};

/// One reference to an operation.
template <class T = AsyncOperation>
using AsyncOperationRef = std::unique_ptr<T, AsyncOperationReleaser>;

}  // namespace vexil
