/*
 * Implements, on top of Mono, the interfaces through which the object model, the scene and the
 * loader reach scripts. Three stateless adapters forward calls about garbage collector handles,
 * heap clean-up and component rules to Mono, to the script manager or to the behaviour passed in.
 * ConnectScriptingHooks hands out a pointer to one static instance of each, together with plain
 * functions for controller hits and background loading.
 */
#include "engine/scripting/ScriptingHooks.h"

#include "base/text/Strings.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/object/ScriptWrapperHandles.h"
#include "engine/scene/ScriptComponentPolicy.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/modules/ScriptAnimation.h"
#include "engine/scripting/modules/ScriptCollision.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/ScriptFields.h"

namespace vexil {
namespace {

// The cast is unchecked, so the component must be a MonoBehaviour; a caller that may get another
// kind tests the class ID first.
MonoBehaviour& AsBehaviour(Component& component) {
    return static_cast<MonoBehaviour&>(component);
}

class WrapperHandles final : public ScriptWrapperHandles {
    uint32_t NewPinnedHandle(MonoObject* wrapper) override { return mono_gchandle_new(wrapper, true); }
    // The second argument makes the handle track resurrection, so it still finds the wrapper while
    // its finalizer has yet to run.
    uint32_t NewWeakHandle(MonoObject* wrapper) override { return mono_gchandle_new_weakref(wrapper, true); }
    MonoObject* GetTarget(uint32_t handle) override { return mono_gchandle_get_target(handle); }
    void FreeHandle(uint32_t handle) override { mono_gchandle_free(handle); }
    void SetNativePointer(MonoObject* wrapper, Object* object) override {
        FieldAt<Object*>(wrapper, gWrapperLayout.nativePointer) = object;
    }
};

class Heap final : public ScriptHeap {
    void CollectGarbage() override { CollectManagedGarbage(); }
    bool PrepareScriptableObjectUnload(Component& script) override {
        return AsBehaviour(script).PrepareScriptableObjectUnload();
    }
    void RecreateScriptInstance(Component& script) override { AsBehaviour(script).CreateScriptInstance(); }
};

// Tests the reasons in order and answers with the first that fits, so an editor script is reported
// as such even if it is also not initialized. Expects a script whose kind is not kBehaviour.
std::string DescribeRefusal(const MonoScript& script) {
    const std::string cannotAdd = "Can't add script behaviour " + script.GetName();
    if (script.GetKind() == ScriptKind::kClassNotFound) {
        return cannotAdd + ". The scripts file name does not match the name of the class defined in the script!";
    }
    if (script.IsEditorScript()) {
        return cannotAdd +
               " because it is an editor script. To attach a script it needs to be outside the 'Editor' folder.";
    }
    if (script.GetKind() == ScriptKind::kNotInitialized) {
        return "Script " + script.GetName() +
               " has not finished compilation yet. Please wait until compilation of the script has finished and try "
               "again.";
    }
    if (script.GetKind() != ScriptKind::kAbstract) {
        return cannotAdd + ". The script needs to derive from MonoBehaviour!";
    }

    // The kind kAbstract covers both cases here, and the class flags tell them apart.
    const bool isInterface = mono_class_get_flags(script.GetClass()) & MONO_TYPE_ATTR_INTERFACE;
    return cannotAdd + (isInterface ? ". The script can't be an interface!" : ". The script class can't be abstract!");
}

RequiredComponentType DescribeRequirement(MonoClass* type) {
    const ClassID id = Object::ClassNameToID(mono_class_get_name(type));
    // The image is compared as well as the name, because a script class may share its name with an
    // engine component.
    if (mono_class_get_image(type) == GetEngineImage() && Object::IsClassDerivedFrom(id, ClassID::kComponent)) {
        return {type, id, nullptr};
    }
    MonoScript* script = GetMonoManager().FindScriptByClass(type);
    // Without a script the ID is kUndefined, so the caller can tell that the requirement has no
    // known component.
    return {type, script ? ClassID::kMonoBehaviour : ClassID::kUndefined, script};
}

class ComponentPolicy final : public ScriptComponentPolicy {
    TextAsset* FindScriptByClassName(std::string_view name) override {
        // The manager is looked up first, so a query made before it exists answers null.
        return GetManagerFromContext(kMonoManagerIndex) ? GetMonoManager().FindScriptByClassName(name) : nullptr;
    }

    std::string CheckScriptCanBeAdded(TextAsset& asset) override {
        const auto& script = static_cast<MonoScript&>(asset);
        // An empty string means that the script can be added.
        return script.GetKind() == ScriptKind::kBehaviour ? "" : DescribeRefusal(script);
    }

    std::vector<RequiredComponentType> GetRequiredComponents(TextAsset& script) override {
        MonoReflectionType* scriptType = MonoTypeFromClass(static_cast<MonoScript&>(script).GetClass());
        MonoObject* types = CallStaticMonoMethod(GetCommonClasses().getRequiredComponents, {scriptType});

        std::vector<RequiredComponentType> required;
        for (MonoReflectionType* type : GetArrayElements<MonoReflectionType*>(reinterpret_cast<MonoArray*>(types))) {
            // Null entries in the managed array are skipped.
            if (type) required.push_back(DescribeRequirement(MonoClassFromType(type)));
        }
        return required;
    }

    TextAsset* GetScript(Component& component) override { return AsBehaviour(component).GetScript(); }

    void SetScript(Component& component, TextAsset* script) override {
        AsBehaviour(component).SetScript(static_cast<MonoScript*>(script));
    }

    bool IsComponentOfScriptType(Component& component, MonoClass* type) override {
        const ClassID id = component.GetClassID();
        // An engine component has no script class, so the managed wrapper class of its ID is
        // compared instead.
        return IsSubclassOf(
            id == ClassID::kMonoBehaviour ? AsBehaviour(component).GetScriptClass() : GetWrapperClass(id), type);
    }
};

std::optional<std::string> DescribeScriptFields(const std::string& className) {
    if (!GetManagerFromContext(kMonoManagerIndex)) return std::nullopt;
    const size_t dot = className.rfind('.');
    const std::string nameSpace = dot == std::string::npos ? "" : className.substr(0, dot);
    // Without a dot, npos + 1 wraps to 0 and the whole name is the class name. "Game.Units.Tank"
    // splits into "Game.Units" and "Tank".
    MonoClass* klass = GetMonoManager().FindClassInImages(nameSpace.c_str(), &className[dot + 1]);
    return klass ? std::optional(DescribeStoredFields(klass)) : std::nullopt;
}

// These live until the process ends, since ConnectScriptingHooks gives out their addresses.
WrapperHandles gWrapperHandles;
Heap gHeap;
ComponentPolicy gComponentPolicy;

}  // namespace

void ConnectScriptingHooks() {
    SetScriptWrapperHandles(&gWrapperHandles);
    ConnectAnimatedScripts();
    gControllerHitConverter = CreateScriptControllerHit;
    SetScriptHeap(&gHeap);
    SetScriptComponentPolicy(&gComponentPolicy);
    GetPreloadHooks().describeScriptFields = DescribeScriptFields;
    GetPreloadHooks().attachLoadingThread = AttachThreadToMonoRuntime;
    GetPreloadHooks().detachLoadingThread = DetachThreadFromMonoRuntime;
}

}  // namespace vexil
