/*
 * Turns a managed class or a class name into an engine class ID, and finds or adds components by
 * it. Scripts share the ID kMonoBehaviour, so for them the managed class or the MonoScript goes
 * along to tell one script from another. Searches answer null or an empty array when nothing
 * matches, while a refused addition also logs its reason against the game object.
 */
#include "engine/scripting/objects/ComponentQueries.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/ScriptComponentPolicy.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/MonoScript.h"

namespace vexil {
namespace {

// Any class from outside the engine's image counts as a script class, interfaces included. An
// interface declared by the game is thus looked for among scripts, while Transform is looked up by
// its engine name. The class must not be null.
bool IsScriptClass(MonoClass* klass) {
    return mono_class_get_image(klass) != GetEngineImage() || IsSubclassOf(klass, GetCommonClasses().monoBehaviour);
}

/// The engine class of the components that may match; `kUndefined` if none can.
ClassID GetComponentClassID(MonoClass* klass) {
    if (!klass) return ClassID::kUndefined;
    return IsScriptClass(klass) ? ClassID::kMonoBehaviour : Object::ClassNameToID(mono_class_get_name(klass));
}

Component* LogIfRefused(Component* added, const std::string& error, InstanceID gameObject) {
    // A refusal that comes without a text is passed on silently.
    if (!added && !error.empty()) LogInfo(error, gameObject);
    return added;
}

}  // namespace

Component* GetComponentOfType(const GameObject& gameObject, MonoClass* klass) {
    const ClassID id = GetComponentClassID(klass);
    return id == ClassID::kUndefined ? nullptr : gameObject.FindComponentOfClassOrScript(id, klass);
}

MonoArray* GetComponentsOfType(const GameObject& gameObject, MonoClass* klass, MonoClass* elementClass) {
    const ClassID id = GetComponentClassID(klass);
    std::vector<Object*> matches;
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        // The ID is compared before the component is fetched. For a script class it lets every
        // script through, and IsComponentOfScriptType then picks those of the wanted class.
        if (!Object::IsClassDerivedFrom(gameObject.GetComponentClassIDAtIndex(i), id)) continue;
        Component* component = gameObject.GetComponentAtIndex(i);
        if (component && IsComponentOfScriptType(*component, klass)) matches.push_back(component);
    }
    return CreateWrapperArray(matches, elementClass);
}

Component* GetComponentByName(const GameObject& gameObject, std::string_view name) {
    const ClassID id = Object::ClassNameToID(name);
    // Engine names win: a script class that has the name of an engine component isn't found by
    // that name.
    if (Object::IsClassDerivedFrom(id, ClassID::kComponent)) return gameObject.FindComponentOfClass(id);

    const MonoScript* script = GetMonoManager().FindScriptByClassName(name);
    return script ? GetComponentOfType(gameObject, script->GetClass()) : nullptr;
}

Component* AddComponentWithType(GameObject& gameObject, MonoClass* klass) {
    if (!klass) RaiseNullException();
    if (!IsScriptClass(klass)) return AddComponentByClassName(gameObject, mono_class_get_name(klass));

    std::string error;
    const InstanceID id = gameObject.GetInstanceID();
    // Tested before the lookup below, so that no MonoScript is created for a generic class.
    if (IsGenericClass(klass)) {
        error = Format("Can't add script behaviour %s. The script class can't be generic! Derive a class from it.",
                       mono_class_get_name(klass));
        return LogIfRefused(nullptr, error, id);
    }
    MonoScript& script = MonoScript::FindOrCreateForClass(klass);
    // The error text is passed by reference, so LogIfRefused sees what the addition wrote, in
    // whatever order the arguments are evaluated.
    return LogIfRefused(AddComponentWithChecks(gameObject, ClassID::kMonoBehaviour, &script, &error), error, id);
}

Component* AddComponentByClassName(GameObject& gameObject, std::string_view name) {
    std::string error;
    const InstanceID id = gameObject.GetInstanceID();
    return LogIfRefused(AddComponentByName(gameObject, name, &error), error, id);
}

}  // namespace vexil
