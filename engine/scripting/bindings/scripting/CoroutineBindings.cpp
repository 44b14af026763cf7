/*
 * Registers the call that releases a managed coroutine's native record. The release goes through
 * ReleaseOnMainThread, whose callback tells the coroutine that its managed object was collected.
 */
#include "engine/scripting/behaviour/Coroutine.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterCoroutineBindings() {
    InternalCalls calls("Coroutine");
    calls.AllowInConstructors();
    calls.Add("ReleaseCoroutine", [](NativeRecord<Coroutine> self) {
        self.ReleaseOnMainThread([](Coroutine* coroutine) { coroutine->ManagedObjectWasCollected(); });
    });
}

}  // namespace vexil
