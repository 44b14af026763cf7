#include "engine/scripting/bindings/Bindings.h"

namespace vexil {

void RegisterAllInternalCalls() {
    RegisterApplicationBindings();
    RegisterAsyncOperationBindings();
    RegisterBehaviourBindings();
    RegisterBoxColliderBindings();
    RegisterComponentBindings();
    RegisterCoroutineBindings();
    RegisterDebugBindings();
    RegisterGameObjectBindings();
    RegisterMatrix4x4Bindings();
    RegisterMonoBehaviourBindings();
    RegisterObjectBindings();
    RegisterPhysicsBindings();
    RegisterQuaternionBindings();
    RegisterRandomBindings();
    RegisterResourcesBindings();
    RegisterRigidbodyBindings();
    RegisterScriptableObjectBindings();
    RegisterSphereColliderBindings();
    RegisterTextAssetBindings();
    RegisterTimeBindings();
    RegisterTransformBindings();
    RegisterVector3Bindings();
    RegisterVexilLogWriterBindings();
}

}  // namespace vexil
