/*
 * Decides whether a component may join or leave a game object, and carries out the joining. An
 * addition passes through AddAfterRequirements, which checks it, adds what is missing by way of
 * AddRequiredComponent and so through itself again, and leaves the construction to
 * AddComponentUnchecked. Null with a reason is a refusal. Null without one means that a nested
 * failure has dealt with its own reason, or that a script ended the component or the game object.
 * Removal reads the same requirements from the other side.
 */
#include "engine/scene/ComponentRules.h"

#include <algorithm>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/ScriptComponentPolicy.h"

namespace vexil {
namespace {

// The two tables go by name, and also hold for classes that only a program with more filters or joints registers.

/// Holds for the named class and its subclasses.
struct Requirement {
    std::string_view component;
    ClassID required;
};

constexpr Requirement kRequirements[] = {
    {"AudioListener", ClassID::kTransform},
    {"AudioReverbZone", ClassID::kTransform},
    {"AudioSource", ClassID::kTransform},
    {"Camera", ClassID::kTransform},
    {"Collider", ClassID::kTransform},
    {"EllipsoidParticleEmitter", ClassID::kTransform},
    {"GUIElement", ClassID::kTransform},
    {"Halo", ClassID::kTransform},
    {"Light", ClassID::kTransform},
    {"MeshFilter", ClassID::kTransform},
    {"ParticleAnimator", ClassID::kTransform},
    {"Renderer", ClassID::kTransform},
    {"Rigidbody", ClassID::kTransform},
    {"TextMesh", ClassID::kTransform},
    {"WorldParticleCollider", ClassID::kTransform},
    {"RenderLayer", ClassID::kCamera},
    {"ConstantForce", ClassID::kRigidbody},
    {"Joint", ClassID::kRigidbody},
    {"AudioChorusFilter", ClassID::kAudioBehaviour},
    {"AudioDistortionFilter", ClassID::kAudioBehaviour},
    {"AudioEchoFilter", ClassID::kAudioBehaviour},
    {"AudioHighPassFilter", ClassID::kAudioBehaviour},
    {"AudioLowPassFilter", ClassID::kAudioBehaviour},
    {"AudioReverbFilter", ClassID::kAudioBehaviour},
};
// GetRequiredClasses keeps the order of the rows, so a new row belongs among those with the same
// required class, and not at the end.
static_assert(std::ranges::is_sorted(kRequirements, {}, &Requirement::required),
              "requirements are added in this order");

constexpr std::string_view kRepeatableClasses[] = {"AudioSource", "CharacterJoint", "ConfigurableJoint", "FixedJoint",
                                                   "HingeJoint",  "MonoBehaviour",  "NetworkView",       "Skybox"};

constexpr std::string_view kEngineNamespace = "VexilEngine.";

/// The scripts that wait for a component to be added before them. Those that require each other end their recursion
/// here.
using WaitingScripts = std::vector<const TextAsset*>;

// Declared ahead because it and AddRequiredComponent call each other.
Component* AddAfterRequirements(GameObject& gameObject, ClassID id, TextAsset* script, std::string* error,
                                const WaitingScripts& waiting);

const char* NameOf(ClassID id) {
    return Object::ClassIDToName(id).c_str();
}

bool IsAbstract(ClassID id) {
    return Object::GetClassInfo(id)->isAbstract;
}

// Compares exact names, unlike the requirements: a subclass of a listed class may not repeat
// unless it is listed too.
bool MayRepeat(ClassID id) {
    return std::ranges::count(kRepeatableClasses, Object::ClassIDToName(id)) > 0;
}

/// Null unless this is a script component that has its script.
TextAsset* GetScriptOf(Component& component) {
    // Null also stands for engine components, so two of them compare as having the same script.
    ScriptComponentPolicy* policy = GetScriptComponentPolicy();
    return policy && component.GetClassID() == ClassID::kMonoBehaviour ? policy->GetScript(component) : nullptr;
}

// The return type converts to any pointer, so a caller can refuse in a single return statement.
std::nullptr_t Refuse(std::string* error, std::string reason) {
    if (error) *error = std::move(reason);
    return nullptr;
}

std::nullptr_t RefuseNonComponent(std::string* error, const char* className) {
    return Refuse(error, Format("Can't add component because '%s' is not derived from Component.", className));
}

void AppendToList(std::string& list, const char* separator, const std::string& item) {
    list += (list.empty() ? "" : separator) + item;
}

// An abstract class cannot be created, and which subclass to take is for the user to choose, so
// the error names the candidates, joined as in "'A' or 'B'".
bool CheckRequiredComponentIsConcrete(const GameObject& gameObject, ClassID required, std::string& error) {
    if (!IsAbstract(required)) return true;

    std::string choices;
    for (const ClassID id : Object::FindDerivedClasses(required, true)) {
        AppendToList(choices, " or ", "'" + Object::ClassIDToName(id) + "'");
    }
    error = Format("Adding component failed. Add required component of type %s to the game object '%s' first.",
                   choices.c_str(), gameObject.GetName().c_str());
    return false;
}

// The reason goes to the log here and not to the caller, whose own error stays untouched. It is
// empty if a script ended the new component or if a deeper requirement has already been logged.
bool AddRequiredComponent(GameObject& gameObject, ClassID id, TextAsset* script, const WaitingScripts& waiting) {
    std::string error;
    if (CheckRequiredComponentIsConcrete(gameObject, id, error) &&
        AddAfterRequirements(gameObject, id, script, &error, waiting)) {
        return true;
    }
    if (!error.empty()) LogError(error);
    return false;
}

bool HasComponentOfType(const GameObject& gameObject, ManagedClass* type) {
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        Component* component = gameObject.GetComponentAtIndex(i);
        if (component && IsComponentOfScriptType(*component, type)) return true;
    }
    return false;
}

/// Adds what a script asks to have beside it. A failure does not keep the script itself from being added.
void AddComponentsRequiredByScript(PPtr<GameObject> target, TextAsset& script, WaitingScripts waiting) {
    // The list is a copy, so a script waits only for what is added on its own behalf. If A
    // requires B and B requires A, adding A makes the list {A}. B then extends it to {A, B}, finds
    // A in it and skips it. B is created first, and A after it.
    waiting.push_back(&script);
    for (const RequiredComponentType& required : GetScriptComponentPolicy()->GetRequiredComponents(script)) {
        // Looked up again in each round, because the component added in the round before may have
        // run a script that destroyed the game object.
        GameObject* gameObject = target.GetIfLoaded();
        if (!gameObject) break;
        // A null script matches nothing in the list, which holds only addresses of real scripts.
        if (required.classID == ClassID::kUndefined || std::ranges::count(waiting, required.script) > 0) continue;
        if (!HasComponentOfType(*gameObject, required.type))
            AddRequiredComponent(*gameObject, required.classID, required.script, waiting);
    }
}

Component* AddComponentUnchecked(GameObject& gameObject, ClassID id, TextAsset* script, std::string* error) {
    auto* component = static_cast<Component*>(Object::CreateObjectOfClass(id));
    if (!component) {
        return Refuse(error, Format("Can't add component because the component '%s' can't be produced.", NameOf(id)));
    }

    // Each step that may run a script may also end the component.
    const PPtr<Component> survivor = component;
    // AddComponentInternal wakes the component, so it needs its defaults before it joins.
    component->Reset();
    gameObject.AddComponentInternal(*component);
    if (!survivor.GetIfLoaded()) return nullptr;

    // The script is set only after joining, so the first awakening of a script component happens
    // without it.
    if (id == ClassID::kMonoBehaviour) GetScriptComponentPolicy()->SetScript(*component, script);
    if (!survivor.GetIfLoaded()) return nullptr;

    // Done again now that a script component has its script, which the first Reset had to do
    // without. The awakening with kCreated comes last, when the component is complete.
    component->Reset();
    component->ResetWithContext();
    component->AwakeAfterLoad(AwakeMode::kCreated);
    return survivor.GetIfLoaded();
}

/// The names of the components that need `removed`, or nothing if a twin of it stays behind to serve them.
std::string ListDependants(const GameObject& gameObject, Component& removed) {
    std::string dependants;
    int equivalents = 0;
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        Component* other = gameObject.GetComponentAtIndex(i);
        if (!other) continue;
        // With a ConstantForce beside it, a Rigidbody that is to be removed puts "ConstantForce"
        // on the list.
        if (RequiresComponent(other->GetClassID(), removed.GetClassID())) {
            AppendToList(dependants, ", ", other->GetClassName());
        }

        TextAsset* script = GetScriptOf(*other);
        // The removed component is in the list as well and counts itself. One AudioSource gives 1,
        // and its dependants stand. Two give 2, so either of them can go.
        if (other->GetClassID() == removed.GetClassID() && script == GetScriptOf(removed)) ++equivalents;
        if (!script) continue;
        // A script was found, so there is a policy to ask.
        for (const RequiredComponentType& required : GetScriptComponentPolicy()->GetRequiredComponents(*script)) {
            if (IsComponentOfScriptType(removed, required.type)) {
                AppendToList(dependants, ", ", script->GetScriptClassName() + " (Script)");
            }
        }
    }
    return equivalents > 1 ? "" : dependants;
}

Component* AddAfterRequirements(GameObject& gameObject, ClassID id, TextAsset* script, std::string* error,
                                const WaitingScripts& waiting) {
    if (!Object::IsClassDerivedFrom(id, ClassID::kComponent)) return RefuseNonComponent(error, NameOf(id));
    // Components of a subclass count too, so one of them also blocks a class that may not repeat.
    if (gameObject.CountDerivedComponents(id) > 0 && !MayRepeat(id)) {
        return Refuse(
            error,
            Format("Can't add component '%s' to %s because such a component is already added to the game object!",
                   NameOf(id), gameObject.GetName().c_str()));
    }

    // Requirements are met depth first. ConstantForce on an empty game object asks for Rigidbody,
    // which asks for Transform, so the list becomes Transform, Rigidbody, ConstantForce. If a
    // later requirement fails, those already added stay.
    for (const ClassID required : GetRequiredClasses(id)) {
        if (gameObject.CountDerivedComponents(required) > 0) continue;
        if (!AddRequiredComponent(gameObject, required, nullptr, waiting)) return nullptr;
    }

    if (id == ClassID::kMonoBehaviour) {
        if (!script) return Refuse(error, "Can't add script behaviour because the script couldn't be found.");
        // Asked before the script's own requirements are added, so a script that is refused here
        // does not leave them behind.
        const std::string problem = GetScriptComponentPolicy()->CheckScriptCanBeAdded(*script);
        if (!problem.empty()) return Refuse(error, problem);

        // Awakening the required components may run scripts that destroy the game object, and the
        // reference would then dangle.
        const PPtr<GameObject> survivor = &gameObject;
        AddComponentsRequiredByScript(survivor, *script, waiting);
        if (!survivor.GetIfLoaded()) return nullptr;
    }

    if (IsAbstract(id)) {
        return Refuse(error, Format("Cannot add component of type '%s' because it is abstract. Add component of type "
                                    "that is derived from '%s' instead.",
                                    NameOf(id), NameOf(id)));
    }
    return AddComponentUnchecked(gameObject, id, script, error);
}

}  // namespace

std::vector<ClassID> GetRequiredClasses(ClassID id) {
    std::vector<ClassID> required;
    for (const Requirement& row : kRequirements) {
        // The row holds for the class itself and its subclasses. A required class that is not
        // registered is passed over, because IsAbstract would dereference its missing class info.
        // A class that matches two rows may get the same requirement twice, which does no harm:
        // the second time it is already present.
        if (Object::IsClassDerivedFrom(id, Object::ClassNameToID(row.component)) &&
            Object::GetClassInfo(row.required)) {
            required.push_back(row.required);
        }
    }
    return required;
}

Component* AddComponentWithChecks(GameObject& gameObject, ClassID id, TextAsset* script, std::string* error) {
    return AddAfterRequirements(gameObject, id, script, error, {});
}

Component* AddComponentByName(GameObject& gameObject, std::string_view name, std::string* error) {
    // "VexilEngine.Light" and "Light" thus mean the same class.
    if (name.starts_with(kEngineNamespace)) name.remove_prefix(kEngineNamespace.size());

    const ClassID id = Object::ClassNameToID(name);
    // Engine components come first, so a script whose class has the same name is not found this
    // way.
    if (Object::IsClassDerivedFrom(id, ClassID::kComponent))
        return AddComponentWithChecks(gameObject, id, nullptr, error);

    ScriptComponentPolicy* policy = GetScriptComponentPolicy();
    if (TextAsset* script = policy ? policy->FindScriptByClassName(name) : nullptr) {
        return AddComponentWithChecks(gameObject, ClassID::kMonoBehaviour, script, error);
    }
    // The name belongs to an engine class that is no component, and no script has it either. This
    // gives a more exact reason than saying that the class doesn't exist.
    if (id != ClassID::kUndefined) return RefuseNonComponent(error, NameOf(id));
    return Refuse(error, "Can't add component because class '" + std::string(name) + "' doesn't exist!");
}

bool RequiresComponent(ClassID component, ClassID required) {
    return std::ranges::count(GetRequiredClasses(component), required) > 0;
}

bool CanRemoveComponent(Component& component, std::string* error) {
    const GameObject* gameObject = component.GetGameObject();
    // A component that its game object does not list is refused without a reason, and the caller's
    // error keeps its old text.
    if (!gameObject || gameObject->IndexOfComponent(component) < 0) return false;

    std::string reason;
    if (component.GetClassID() == ClassID::kTransform) {
        reason =
            "Can't destroy Transform component. If you want to destroy the game object please call 'Destroy' on the "
            "game object instead. Destroying the transform component is not allowed.";
    } else if (const std::string dependants = ListDependants(*gameObject, component); !dependants.empty()) {
        reason = "Can't remove " + GetComponentDisplayName(component) + " because " + dependants + " depends on it";
    }
    // On success this empties the caller's error, since there is no reason then.
    if (error) *error = reason;
    return reason.empty();
}

GameObject& CreateGameObjectWithComponents(std::string_view name, std::initializer_list<std::string_view> classNames) {
    GameObject& gameObject = CreateObject<GameObject>();
    gameObject.SetName(name);
    gameObject.AwakeAfterLoad(AwakeMode::kCreated);
    // Activated while still empty, so the components added below are awakened as parts of an
    // active game object right away.
    gameObject.Activate();

    for (const std::string_view className : classNames) {
        std::string error;
        // An empty error means that the reason has already been logged or that a script ended the
        // component.
        if (!AddComponentByName(gameObject, className, &error) && !error.empty()) LogError(error);
    }
    return gameObject;
}

std::string GetComponentDisplayName(Component& component) {
    const TextAsset* script = GetScriptOf(component);
    return script ? script->GetName() + " (Script)" : component.GetClassName();
}

}  // namespace vexil
