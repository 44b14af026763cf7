/*
 * Registers the script calls of `Component`, most of which are answered by the game object that
 * owns the component. OwnerOf finds that object, and the call then goes on to the same component
 * queries and tag functions that serve `GameObject`.
 */
#include "engine/scene/Component.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/scene/GameObjectBindings.h"
#include "engine/scripting/objects/ComponentQueries.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {
namespace {

// Raises an exception for a component with no owner, so callers can use the reference without a
// null check.
GameObject& OwnerOf(const Component& component) {
    GameObject* owner = component.GetGameObject();
    if (!owner) RaiseVexilException("The component is not attached to any game object!");
    return *owner;
}

// The class ID is a template argument, so each shortcut below becomes a function of its own that
// takes just the component.
template <ClassID id>
Component* FindSibling(const Component& self) {
    return OwnerOf(self).FindComponentOfClass(id);
}

}  // namespace

void RegisterComponentBindings() {
    InternalCalls calls("Component");
    // Bound directly and not through OwnerOf, so a component without an owner does not raise the
    // exception here.
    calls.Add<&Component::GetGameObject>("get_gameObject");
    calls.Add<FindSibling<ClassID::kTransform>>("get_transform");
    calls.Add<FindSibling<ClassID::kRenderer>>("get_renderer");
    calls.Add<FindSibling<ClassID::kAudioSource>>("get_audio");
    calls.Add<FindSibling<ClassID::kGUIText>>("get_guiText");
    calls.Add<FindSibling<ClassID::kGUITexture>>("get_guiTexture");
    calls.Add<FindSibling<ClassID::kParticleEmitter>>("get_particleEmitter");

    calls.Add("GetComponent", [](Component& self, MonoClass* type) { return GetComponentOfType(OwnerOf(self), type); });
    calls.Add("GetComponents", [](Component& self, MonoClass* type) {
        return GetComponentsOfType(OwnerOf(self), type, GetCommonClasses().component);
    });
    calls.Add("get_tag", [](Component& self) { return GetTagName(OwnerOf(self)); });
    calls.Add("CompareTag", [](Component& self, const std::string& tag) { return HasTagNamed(OwnerOf(self), tag); });
}

}  // namespace vexil
