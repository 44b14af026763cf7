/*
 * Builds the table of managed classes and methods that native code refers to, by looking them up
 * by name. The manager passed in answers for the scripting API, and the class library for the one
 * entry that comes from outside it. Find does not store the table itself but returns it by value,
 * so after the API is loaded anew the old pointers have to be replaced by a fresh result.
 */
#include "engine/scripting/runtime/CommonClasses.h"

#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {

CommonClasses CommonClasses::Find(const MonoManager& manager) {
    // For classes that the API is expected to have: a missing one is reported, but the search goes
    // on and its entry stays null.
    const auto required = [&](const char* name) { return manager.GetEngineClass(name); };
    const auto optional = [&](const char* name) { return manager.FindEngineClass(name); };
    // Takes no parameter count, so a method is picked by its class and name alone. A property's
    // setter goes by its accessor name, as in set_hotControl.
    const auto method = [&](const char* className, const char* name) {
        return manager.GetEngineMethodOrError(className, name);
    };

    // The engine keeps none of these, but an API without them was not built for this player.
    for (const char* name :
         {"Resolution", "Camera", "HideInInspector", "BoneWeight", "AssetBundleRequest", "CacheIndex"}) {
        // The result is dropped; the lookup is made for the report of a missing class.
        required(name);
    }

    return {
        .object = required("Object"),
        .component = required("Component"),
        .gameObject = required("GameObject"),
        .monoBehaviour = required("MonoBehaviour"),
        .scriptableObject = required("ScriptableObject"),
        .renderTexture = required("RenderTexture"),

        .vector2 = required("Vector2"),
        .vector3 = required("Vector3"),
        .vector4 = required("Vector4"),
        .rect = required("Rect"),
        .quaternion = required("Quaternion"),
        .matrix4x4 = required("Matrix4x4"),
        .color = required("Color"),
        .layerMask = required("LayerMask"),
        .particle = required("Particle"),
        .keyframe = required("Keyframe"),

        .serializeField = required("SerializeField"),
        .serializePrivateVariables = required("SerializePrivateVariables"),

        .enumerator = mono_class_from_name(mono_get_corlib(), "System.Collections", "IEnumerator"),
        .coroutine = required("Coroutine"),
        .waitForSeconds = required("WaitForSeconds"),
        .waitForFixedUpdate = required("WaitForFixedUpdate"),
        .waitForEndOfFrame = required("WaitForEndOfFrame"),
        .asyncOperation = required("AsyncOperation"),
        .keyboard = required("iPhoneKeyboard"),
        .download = required("WWW"),

        .animationCurve = required("AnimationCurve"),
        .animationEvent = required("AnimationEvent"),
        .animationState = required("AnimationState"),

        .event = required("Event"),
        .guiStyle = required("GUIStyle"),
        .idList = required("IDList"),

        .collision = required("Collision"),
        .contactPoint = required("ContactPoint"),
        .controllerColliderHit = required("ControllerColliderHit"),

        .rpc = optional("RPC"),
        .bitStream = optional("BitStream"),
        .networkPlayer = optional("NetworkPlayer"),
        .networkViewID = optional("NetworkViewID"),
        .networkMessageInfo = optional("NetworkMessageInfo"),

        .bindDirectCall = method("DirectCalls", "Bind"),
        .runDirectCall = method("DirectCalls", "Run"),
        .stepCoroutine = method("DirectCalls", "Step"),
        .invokeMember = method("SetupCoroutine", "InvokeMember"),
        .invokeStatic = method("SetupCoroutine", "InvokeStatic"),
        .getRequiredComponents = method("AttributeHelperEngine", "GetRequiredComponents"),
        .extractStringFromException = method("StackTraceUtility", "ExtractStringFromExceptionInternal"),
        .postprocessStacktrace = method("StackTraceUtility", "PostprocessStacktrace"),
        .callLogCallback = method("Application", "CallLogCallback"),

        .beginGUI = method("GUIUtility", "BeginGUI"),
        .endGUI = method("GUIUtility", "EndGUI"),
        .endGUIFromException = method("GUIUtility", "EndGUIFromException"),
        .beginWindows = method("GUI", "BeginWindows"),
        .beginTabControlSearch = method("GUIUtility", "BeginTabControlSearch"),
        .endTabControlSearch = method("GUIUtility", "EndTabControlSearch"),
        .setKeyboardControl = method("GUIUtility", "Internal_SetKeyboardControl"),
        .setHotControl = method("GUIUtility", "set_hotControl"),
    };
}

}  // namespace vexil
