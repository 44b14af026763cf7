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
    RegisterInputBindings();
    RegisteriPhoneKeyboardBindings();
    RegisteriPhoneSettingsBindings();
    RegisterMatrix4x4Bindings();
    RegisterMonoBehaviourBindings();
    RegisterObjectBindings();
    RegisterPhysicsBindings();
    RegisterPlayerPrefsBindings();
    RegisterQuaternionBindings();
    RegisterRandomBindings();
    RegisterResourcesBindings();
    RegisterRigidbodyBindings();
    RegisterScreenBindings();
    RegisterScriptableObjectBindings();
    RegisterSphereColliderBindings();
    RegisterTextAssetBindings();
    RegisterTimeBindings();
    RegisterTransformBindings();
    RegisterVector3Bindings();
    RegisterVexilLogWriterBindings();
}

}  // namespace vexil
