#pragma once

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

class MonoManager;

/// The managed classes and methods that the engine itself refers to. All are null while the scripting API is not
/// loaded, and a missing one stays null.
struct CommonClasses {
    /// Looks them up, and logs those that are missing.
    static CommonClasses Find(const MonoManager& manager);

    MonoClass* object;
    MonoClass* component;
    MonoClass* gameObject;
    MonoClass* monoBehaviour;
    MonoClass* scriptableObject;
    MonoClass* renderTexture;

    MonoClass* vector2;
    MonoClass* vector3;
    MonoClass* vector4;
    MonoClass* rect;
    MonoClass* quaternion;
    MonoClass* matrix4x4;
    MonoClass* color;
    MonoClass* layerMask;
    MonoClass* particle;
    MonoClass* keyframe;

    MonoClass* serializeField;
    MonoClass* serializePrivateVariables;

    MonoClass* enumerator;  ///< `System.Collections.IEnumerator`.
    MonoClass* coroutine;
    MonoClass* waitForSeconds;
    MonoClass* waitForFixedUpdate;
    MonoClass* waitForEndOfFrame;
    MonoClass* asyncOperation;
    MonoClass* keyboard;
    MonoClass* download;

    MonoClass* animationCurve;
    MonoClass* animationEvent;
    MonoClass* animationState;

    MonoClass* event;
    MonoClass* guiStyle;
    MonoClass* idList;

    MonoClass* collision;
    MonoClass* contactPoint;
    MonoClass* controllerColliderHit;

    // The API may lack these.
    MonoClass* rpc;
    MonoClass* bitStream;
    MonoClass* networkPlayer;
    MonoClass* networkViewID;
    MonoClass* networkMessageInfo;

    MonoMethod* bindDirectCall;
    MonoMethod* runDirectCall;
    MonoMethod* stepCoroutine;
    MonoMethod* invokeMember;
    MonoMethod* invokeStatic;
    MonoMethod* getRequiredComponents;
    MonoMethod* extractStringFromException;
    MonoMethod* postprocessStacktrace;
    MonoMethod* callLogCallback;

    MonoMethod* beginGUI;
    MonoMethod* endGUI;
    MonoMethod* endGUIFromException;
    MonoMethod* beginWindows;
    MonoMethod* beginTabControlSearch;
    MonoMethod* endTabControlSearch;
    MonoMethod* setKeyboardControl;
    MonoMethod* setHotControl;
};

/// Written by the `MonoManager` alone, while no loading thread runs.
inline CommonClasses gCommonClasses{};

inline const CommonClasses& GetCommonClasses() {
    return gCommonClasses;
}

/// The assembly of the scripting API, which must be loaded.
inline MonoImage* GetEngineImage() {
    return mono_class_get_image(gCommonClasses.object);
}

}  // namespace vexil
