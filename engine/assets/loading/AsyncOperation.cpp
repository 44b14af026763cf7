/*
 * Handles the reference count and the single waiting coroutine of a background operation;
 * completing and dropping the wait both end in `InvokeCoroutineCallback`.
 */
#include "engine/assets/loading/AsyncOperation.h"

#include <utility>

#include "engine/object/Object.h"

namespace vexil {

void AsyncOperation::Release() {
    if (--m_References == 0) delete this;
}

void AsyncOperation::SetCoroutineCallback(Callback callback, Object* behaviour, void* userData, Cleanup cleanup) {
    m_Waiter = {callback, behaviour ? behaviour->GetInstanceID() : 0, userData, cleanup};
}

void AsyncOperation::InvokeCoroutineCallback() {
    // Detached before it runs, so the callback can register a new wait and none runs twice.
    const Waiter waiter = std::exchange(m_Waiter, {});
    if (!waiter.callback) return;
    if (Object* behaviour = Object::FindOrLoadObject(waiter.behaviour)) waiter.callback(behaviour, waiter.userData);
    if (waiter.cleanup) waiter.cleanup(waiter.userData);
}

void AsyncOperation::DropCoroutineCallback() {
    m_Waiter.behaviour = 0;
    InvokeCoroutineCallback();
}

}  // namespace vexil
