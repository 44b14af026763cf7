/*
 * Stops the build at the source node of a slip that the game would not report. CheckComponent
 * looks at one component: the requirements in every case, then the checks that fit its class.
 * CheckViewIDs compares the network views of a whole list with one another. Limits and view IDs
 * are read from the engine object behind a draft, so these checks commit the draft first. The two
 * functions on source nodes need no drafts and can run while a description is still being applied.
 */
#include "tools/builder/SceneChecks.h"

#include <algorithm>
#include <map>

#include "engine/network/views/NetworkView.h"
#include "engine/physics/HingeJoint.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/ScriptComponentPolicy.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/runtime/GCHandle.h"
#include "engine/scripting/scripts/MonoScript.h"
#include "engine/scripting/scripts/ScriptFields.h"

namespace vexil {
namespace {

// All scripts share the class ID kMonoBehaviour, which says nothing of what one of them needs. So
// the policy is asked about the script itself, while an engine class is looked up by its ID.
std::vector<std::string> ListRequiredComponents(const Draft& component) {
    std::vector<std::string> names;
    const Object& object = component.GetObject();
    if (object.GetClassID() != ClassID::kMonoBehaviour) {
        for (const ClassID required : GetRequiredClasses(object.GetClassID())) {
            names.push_back(Object::ClassIDToName(required));
        }
        return names;
    }
    MonoScript& script = *static_cast<const MonoBehaviour&>(object).GetScript();
    for (const RequiredComponentType& required : GetScriptComponentPolicy()->GetRequiredComponents(script)) {
        // The engine cannot add an interface either.
        const bool isInterface = mono_class_get_flags(required.type) & MONO_TYPE_ATTR_INTERFACE;
        // Mono gives the class name without its namespace, and FindOfClass is then asked for that
        // short name.
        if (!isInterface) names.emplace_back(mono_class_get_name(required.type));
    }
    return names;
}

/// The engine adds what a component requires only when a script adds that; a level has to name it.
void CheckRequirements(const DescribedComponent& component) {
    for (const std::string& name : ListRequiredComponents(component.draft)) {
        // The search covers the object's whole component list, so the order in which a level names
        // the components does not matter.
        if (component.object.FindOfClass(name)) continue;
        component.place.Fail("'" + component.draft.GetClassName() + "' requires the component '" + name +
                             "' beside it");
    }
}

/// The joint would lift `max` to `min`, and so hold fast a door that is to open the other way.
void RefuseSwappedLimits(const DescribedComponent& joint) {
    // The limits come from the engine object, so the fields of the draft have to reach it first.
    joint.draft.Commit();
    const JointLimits& limits = static_cast<const HingeJoint&>(joint.draft.GetObject()).GetLimits();
    // Equal limits pass. With only 'max: -90' given, min is 0 and the check fails; 'min: -90' with
    // 'max: 0' passes.
    if (limits.max >= limits.min) return;
    joint.place.Fail("the 'max' of the limits lies below their 'min', which is 0 if not given");
}

/// The stored name of a script shows nowhere: in the game it has that of its object.
void RefuseName(const DescribedComponent& script) {
    const auto stored = std::ranges::find(script.draft.GetFields().GetMembers(), "m_Name",
                                          [](const Field& field) { return field.GetType().name; });
    for (const auto& [key, value] : script.place.Entries()) {
        // Compares the field that a key leads to, not its spelling, so whatever Find takes for the
        // stored name is refused.
        if (script.draft.GetFields().Find(key) != &*stored) continue;
        value.Fail("'" + script.draft.GetClassName() + "' has no field '" + key +
                   "' of its own, only the name of its object");
    }
}

/// A level stores the object for each component, and the game would read all of them into the same one.
void RefuseSharedDefault(const DescribedComponent& script) {
    // Compares two instances of the same script: a field that holds the same object in both was
    // not made anew for each. The handle keeps hold of the first instance while the behaviour gets
    // its second. The former one is not put back afterwards.
    auto& behaviour = static_cast<MonoBehaviour&>(script.draft.GetObject());
    const GCHandle former(behaviour.GetInstance());
    behaviour.CreateScriptInstance();
    const char* field = FindSharedField(former.Get(), behaviour.GetInstance());
    if (!field) return;
    script.place.Fail("all '" + script.draft.GetClassName() + "' share what '" + field +
                      "' holds at first; give each its own by 'new'");
}

}  // namespace

// One mention by one user is enough for an argument. Without users, the first argument already
// fails; without arguments, nothing does.
void RefuseUnusedArguments(const SourceNode& with, const std::vector<SourceNode>& users) {
    for (const auto& [name, value] : with.Entries()) {
        const auto uses = [&](const SourceNode& user) { return user.Mentions(name); };
        if (std::ranges::none_of(users, uses)) value.Fail("nothing uses the variable '" + name + "'");
    }
}

void RefuseStrayComponent(const std::string& name, const SourceNode& description, const AssetLibrary& assets) {
    if (!description.IsNull()) return;
    // The assets are searched only if the engine has no concrete component class of this name.
    const bool isOfEngine = FindConcreteClass(name, ClassID::kComponent) != ClassID::kUndefined;
    if (!isOfEngine && assets.Find(name, "MonoScript").empty()) return;
    description.Fail("'" + name + "' is a component: indent it below its object, or write '" + name +
                     ": {}' for an empty object");
}

void CheckComponent(const DescribedComponent& component) {
    CheckRequirements(component);
    // The functions called from here on cast the engine object to its class, so these tests of the
    // class have to come first.
    if (component.draft.IsA("HingeJoint")) RefuseSwappedLimits(component);
    if (!component.draft.IsA("MonoBehaviour")) return;
    RefuseName(component);
    RefuseSharedDefault(component);
}

void CheckViewIDs(const std::vector<DescribedComponent>& components) {
    std::map<uint32_t, const DescribedComponent*> owners;
    for (const DescribedComponent& component : components) {
        const auto& [object, draft, place] = component;
        if (!draft.IsA("NetworkView")) continue;
        draft.Commit();
        const NetworkViewID id = static_cast<const NetworkView&>(draft.GetObject()).GetViewID();
        // Views with the number 0 are left out of both tests below, so several of them may stand
        // in one level.
        if (id.number == 0) continue;
        if (!id.IsSceneID()) place.Fail("the view ID of '" + object.GetName() + "' needs 'type: 1'");
        // emplace keeps an entry that is there already, so the first view with a number stays its
        // owner. If a second view also has 7, it gets the entry of the first and fails, naming
        // both objects.
        const DescribedComponent& owner = *owners.emplace(id.number, &component).first->second;
        // A view that was just entered meets itself here, as does a draft that the list holds
        // twice.
        if (&owner.draft == &draft) continue;
        place.Fail("'" + object.GetName() + "' has the view ID " + std::to_string(id.number) + " of '" +
                   owner.object.GetName() + "'; each needs its own");
    }
}

}  // namespace vexil
