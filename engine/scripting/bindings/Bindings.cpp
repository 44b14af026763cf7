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
    RegisterGameObjectBindings();
    RegisterGraphicsBindings();
    RegisterGUIBindings();
    RegisterGUIClipBindings();
    RegisterGUIElementBindings();
    RegisterGUISettingsBindings();
    RegisterGUIStyleBindings();
    RegisterGUITextBindings();
    RegisterGUITextureBindings();
    RegisterGUIUtilityBindings();
    RegisterIDListBindings();
    RegisterInputBindings();
    RegisteriPhoneKeyboardBindings();
    RegisteriPhoneSettingsBindings();
    RegisterLineRendererBindings();
    RegisterMaterialBindings();
    RegisterMatrix4x4Bindings();
    RegisterMeshBindings();
    RegisterMeshFilterBindings();
    RegisterMonoBehaviourBindings();
    RegisterObjectBindings();
    RegisterParticleAnimatorBindings();
    RegisterParticleEmitterBindings();
    RegisterParticleRendererBindings();
    RegisterPhysicsBindings();
    RegisterPlayerPrefsBindings();
    RegisterQuaternionBindings();
    RegisterRandomBindings();
    RegisterRendererBindings();
    RegisterRenderSettingsBindings();
    RegisterRenderTextureBindings();
    RegisterResourcesBindings();
    RegisterRigidbodyBindings();
    RegisterScreenBindings();
    RegisterScriptableObjectBindings();
    RegisterSkinnedMeshRendererBindings();
    RegisterSphereColliderBindings();
    RegisterTextAssetBindings();
    RegisterTextureBindings();
    RegisterTimeBindings();
    RegisterTransformBindings();
    RegisterVector3Bindings();
    RegisterVexilLogWriterBindings();
}

}  // namespace vexil
