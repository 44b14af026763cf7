#include "engine/scripting/bindings/AsyncOperationBindings.h"

#include "engine/scripting/CommonClasses.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

MonoObject* CreateManagedOperation(AsyncOperationRef<> operation) {
    if (!operation) return nullptr;
    return NativeRecord<AsyncOperation>::Create(GetCommonClasses().asyncOperation, operation.release()).GetHolder();
}

void RegisterAsyncOperationBindings() {
    InternalCalls("AsyncOperation").Add("InternalDestroy", [](NativeRecord<AsyncOperation> self) {
        self.ReleaseOnMainThread(AsyncOperationReleaser());
    });
}

}  // namespace vexil
