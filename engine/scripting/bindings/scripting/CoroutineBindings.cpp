#include "engine/scripting/behaviour/Coroutine.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterCoroutineBindings() {
    InternalCalls("Coroutine").Add("ReleaseCoroutine", [](NativeRecord<Coroutine> self) {
        self.ReleaseOnMainThread([](Coroutine* coroutine) { coroutine->ManagedObjectWasCollected(); });
    });
}

}  // namespace vexil
