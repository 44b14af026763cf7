#pragma once

namespace vexil {

/// Binds every internal call of the scripting API. The runtime does this as it starts.
void RegisterAllInternalCalls();

// One for each managed class, in the source file of the same name.
void RegisterAnimationBindings();
void RegisterAnimationCurveBindings();
void RegisterAnimationEventBindings();
void RegisterAnimationStateBindings();
void RegisterApplicationBindings();
void RegisterAsyncOperationBindings();
void RegisterAudioClipBindings();
void RegisterAudioSourceBindings();
void RegisterBehaviourBindings();
void RegisterBoxColliderBindings();
void RegisterCameraBindings();
void RegisterComponentBindings();
void RegisterCoroutineBindings();
void RegisterDebugBindings();
void RegisterGameObjectBindings();
void RegisterGraphicsBindings();
void RegisterGUIBindings();
void RegisterGUIClipBindings();
void RegisterGUIElementBindings();
void RegisterGUISettingsBindings();
void RegisterGUIStyleBindings();
void RegisterGUITextBindings();
void RegisterGUITextureBindings();
void RegisterGUIUtilityBindings();
void RegisterIDListBindings();
void RegisterInputBindings();
void RegisteriPhoneKeyboardBindings();
void RegisteriPhoneSettingsBindings();
void RegisterLineRendererBindings();
void RegisterMaterialBindings();
void RegisterMatrix4x4Bindings();
void RegisterMeshBindings();
void RegisterMeshFilterBindings();
void RegisterMonoBehaviourBindings();
void RegisterObjectBindings();
void RegisterParticleAnimatorBindings();
void RegisterParticleEmitterBindings();
void RegisterParticleRendererBindings();
void RegisterPhysicsBindings();
void RegisterPlayerPrefsBindings();
void RegisterQuaternionBindings();
void RegisterRandomBindings();
void RegisterRendererBindings();
void RegisterRenderSettingsBindings();
void RegisterRenderTextureBindings();
void RegisterResourcesBindings();
void RegisterRigidbodyBindings();
void RegisterScreenBindings();
void RegisterScriptableObjectBindings();
void RegisterSkinnedMeshRendererBindings();
void RegisterSphereColliderBindings();
void RegisterTextAssetBindings();
void RegisterTextureBindings();
void RegisterTimeBindings();
void RegisterTransformBindings();
void RegisterVector3Bindings();
void RegisterVexilLogWriterBindings();

}  // namespace vexil
