#include "engine/scripting/bindings/Bindings.h"

namespace vexil {

void RegisterAllInternalCalls() {
    RegisterAnimationBindings();
    RegisterAnimationCurveBindings();
    RegisterAnimationEventBindings();
    RegisterAnimationStateBindings();
    RegisterApplicationBindings();
    RegisterAsyncOperationBindings();
    RegisterAudioClipBindings();
    RegisterAudioSourceBindings();
    RegisterBehaviourBindings();
    RegisterBoxColliderBindings();
    RegisterCameraBindings();
    RegisterComponentBindings();
    RegisterCoroutineBindings();
    RegisterDebugBindings();
    RegisterGUIElementBindings();
    RegisterGUITextBindings();
    RegisterGUITextureBindings();
    RegisterGameObjectBindings();
    RegisterInputBindings();
    RegisterParticleAnimatorBindings();
    RegisterParticleEmitterBindings();
    RegisterParticleRendererBindings();
    RegisterSkinnedMeshRendererBindings();
    RegisterLineRendererBindings();
    RegisterRenderSettingsBindings();
    RegisterRendererBindings();
    RegisteriPhoneKeyboardBindings();
    RegisteriPhoneSettingsBindings();
    RegisterMaterialBindings();
    RegisterMatrix4x4Bindings();
    RegisterMeshBindings();
    RegisterMeshFilterBindings();
    RegisterMonoBehaviourBindings();
    RegisterObjectBindings();
    RegisterPhysicsBindings();
    RegisterPlayerPrefsBindings();
    RegisterQuaternionBindings();
    RegisterRandomBindings();
    RegisterRenderTextureBindings();
    RegisterResourcesBindings();
    RegisterRigidbodyBindings();
    RegisterScreenBindings();
    RegisterScriptableObjectBindings();
    RegisterSphereColliderBindings();
    RegisterTextAssetBindings();
    RegisterTextureBindings();
    RegisterTimeBindings();
    RegisterTransformBindings();
    RegisterVector3Bindings();
    RegisterVexilLogWriterBindings();
}

}  // namespace vexil
