#include "engine/scripting/bindings/Bindings.h"

namespace vexil {

void RegisterAllInternalCalls() {
    RegisterApplicationBindings();
    RegisterAsyncOperationBindings();
    RegisterBehaviourBindings();
    RegisterComponentBindings();
    RegisterCoroutineBindings();
    RegisterDebugBindings();
    RegisterGameObjectBindings();
    RegisterMatrix4x4Bindings();
    RegisterMonoBehaviourBindings();
    RegisterObjectBindings();
    RegisterQuaternionBindings();
    RegisterRandomBindings();
    RegisterResourcesBindings();
    RegisterScriptableObjectBindings();
    RegisterTextAssetBindings();
    RegisterTimeBindings();
    RegisterTransformBindings();
    RegisterVector3Bindings();
    RegisterVexilLogWriterBindings();
}

}  // namespace vexil
