/*
 * Wraps a native operation in a managed object, which holds the reference until `InternalDestroy`
 * has it released on the main thread.
 */
#include "engine/scripting/bindings/assets/AsyncOperationBindings.h"

#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {

MonoObject* CreateManagedOperation(AsyncOperationRef<> operation) {
    if (!operation) return nullptr;
    // `release()` gives up the reference without dropping it, so the managed object now owes the
    // release.
    return NativeRecord<AsyncOperation>::Create(GetCommonClasses().asyncOperation, operation.release()).GetHolder();
}

void RegisterAsyncOperationBindings() {
    InternalCalls calls("AsyncOperation");
    calls.AllowInConstructors();
    calls.Add("InternalDestroy",
              [](NativeRecord<AsyncOperation> self) { self.ReleaseOnMainThread(AsyncOperationReleaser()); });
}

}  // namespace vexil
