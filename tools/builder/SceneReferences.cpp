/*
 * Turns the text of a reference into the drafts it means. The class asked for decides first: an
 * asset class goes straight to the library. Any other text is split into a path and perhaps a
 * component; FindObjects picks the objects, and PickFrom takes a fitting draft from each. The
 * search starts at the object that refers and widens parent by parent, then turns to the prefabs
 * and last to the assets. Only a path with a wildcard may yield several drafts.
 */
#include "tools/builder/SceneReferences.h"

namespace vexil {
namespace {

constexpr std::string_view kPrefabPrefix = "prefabs/";

bool IsPattern(const std::string& path) {
    return path.find('*') != std::string::npos;
}

bool IsAssetClass(const std::string& className) {
    return Object::IsClassDerivedFrom(Object::ClassNameToID(className), ClassID::kNamedObject);
}

/// `componentName` may be empty.
Draft* PickFrom(const SceneObject& object, const std::string& componentName, const std::string& className) {
    // An exact key goes first, so "Door:AudioSource#2" means the component described under that
    // key. Otherwise the name counts as a class, and without a name the class asked for does. A
    // component of another class than that is dropped at the end.
    Draft* picked = object.FindComponentByKey(componentName);
    if (!picked) picked = object.FindOfClass(componentName.empty() ? className : componentName);
    return picked && picked->IsA(className) ? picked : nullptr;
}

}  // namespace

std::vector<Draft*> SceneReferences::operator()(const SourceNode& name, const std::string& className) const {
    if (IsAssetClass(className)) return assets.Require(name, className);
    const std::string text = name.Text();
    // Here "." is the referring component itself if its class fits; if not, it goes on as the path
    // of its object.
    if (text == "." && component && component->IsA(className)) return {component};

    const size_t colon = text.find(':');
    const std::string path = text.substr(0, colon);
    const std::string componentName = colon == std::string::npos ? "" : text.substr(colon + 1);
    const std::vector<SceneObject*> objects = FindObjects(path, componentName, className);
    if (objects.empty()) return assets.Require(name, className);

    std::vector<Draft*> found;
    for (const SceneObject* object : objects) {
        if (Draft* picked = PickFrom(*object, componentName, className)) found.push_back(picked);
    }
    // An object may share its name with an asset of a script class.
    if (found.empty() && !assets.Find(text, className).empty()) return assets.Require(name, className);
    if (found.empty()) name.Fail("'" + text + "' has no " + className);
    // Counts drafts, not objects: of two objects named "Door" where one has the component, that
    // one is meant and nothing fails.
    if (found.size() > 1 && !IsPattern(path)) {
        name.Fail("several objects are named '" + path + "'; give more of the path");
    }
    return found;
}

std::vector<SceneObject*> SceneReferences::FindObjects(const std::string& path, const std::string& componentName,
                                                       const std::string& className) const {
    if (path == ".") return {&origin};
    if (path == ".." && origin.GetParent()) return {origin.GetParent()};
    // The slash put in front ties the first name to the top: "prefabs/Mite/Leg" becomes
    // "/Mite/Leg" and cannot match deeper inside another prefab.
    if (path.starts_with(kPrefabPrefix)) return prefabs.FindInSubtree("/" + path.substr(kPrefabPrefix.size()));

    // Stops short of the top of the prefabs, where a loose name could match inside any prefab. The
    // last line searches there with a leading slash.
    for (SceneObject* scope = &origin; scope && scope != &prefabs; scope = scope->GetParent()) {
        auto found = scope->FindInSubtree(path);
        if (found.empty()) found = FindByTemplate(*scope, path);
        // A wildcard passes over what does not fit, and an object is not among its own descendants.
        const auto isPassedOver = [&](const SceneObject* object) {
            return object == scope || !PickFrom(*object, componentName, className);
        };
        // Plain names are not filtered, so the nearest namesake ends the search even if it lacks
        // the component.
        if (IsPattern(path)) std::erase_if(found, isPassedOver);
        if (!found.empty()) return found;
    }
    return prefabs.FindInSubtree("/" + path);
}

// While a template is being applied, its object also answers to the template's name. The first
// open template of this object that fits the path decides, even if nothing is found below it.
std::vector<SceneObject*> SceneReferences::FindByTemplate(SceneObject& object, const std::string& path) const {
    for (const OpenTemplate& open : templates) {
        if (open.object != &object) continue;
        // In its own fields, a spawner's name is the prefab to copy.
        if (path == open.name && &object != &origin) return {&object};
        if (!path.starts_with(open.name + "/")) continue;
        const std::string rest = path.substr(open.name.size() + 1);
        auto found = object.FindInSubtree(rest);
        // The rest has to start directly below the object. For "Mite/Arm/Hand" on an object at
        // depth 1, the rest "Arm/Hand" has one slash, so only depth 3 stays; a hand below
        // "Body/Arm" lies at 4 and is dropped.
        const auto depth = object.GetDepth() + 1 + std::ranges::count(rest, '/');
        std::erase_if(found, [&](const SceneObject* inner) { return inner->GetDepth() != depth; });
        return found;
    }
    return {};
}

}  // namespace vexil
