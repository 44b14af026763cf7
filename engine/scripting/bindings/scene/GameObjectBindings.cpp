/*
 * Registers the script calls of `GameObject`: creation, lookup, components, tags, messages and
 * animation sampling. RegisterGameObjectBindings hands one InternalCalls object to the helpers for
 * shortcuts, queries and tags, then adds the rest itself. Tag names from scripts pass through
 * GetTagNamed, which turns them into numbers or raises an exception. GetTagName and HasTagNamed
 * stand outside the unnamed namespace because the `Component` bindings use them too.
 */
#include "engine/scripting/bindings/scene/GameObjectBindings.h"

#include "base/Log.h"
#include "engine/animation/AnimationClip.h"
#include "engine/animation/SampleAnimation.h"
#include "engine/render/Primitives.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/Transform.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/messages/ScriptMessages.h"
#include "engine/scripting/objects/ComponentQueries.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {
namespace {

// Stops an unknown name here, so kUndefinedTag is never set on an object, compared or searched for
// by the calls that use this.
int GetTagNamed(const std::string& name) {
    const int tag = StringToTag(name);
    if (tag == kUndefinedTag) RaiseVexilException("Tag: %s is not defined!", name.c_str());
    return tag;
}

// Makes the native object for a managed one that already exists and binds the two. Only a null
// name gets the default; an empty string is kept as the name. The object starts out with a
// Transform.
void Construct(MonoObject* self, MonoString* name) {
    const std::string text = name ? MonoStringToString(name) : "New Game Object";
    BindScriptWrapper(self, CreateGameObjectWithComponents(text, {"Transform"}));
}

// The search yields a Transform, so its game object is fetched, and a failed search gives null
// instead of an exception.
GameObject* Find(const std::string& path) {
    const Transform* transform = GameObject::Find(path);
    return transform ? transform->GetGameObject() : nullptr;
}

MonoArray* FindAllWithTag(const std::string& name) {
    const std::vector<GameObject*> found = FindGameObjectsWithTag(GetTagNamed(name));
    // The pointers are copied because a vector of GameObject* does not convert to a vector of
    // Object*, even though each pointer does.
    return CreateWrapperArray(std::vector<Object*>(found.begin(), found.end()), GetCommonClasses().gameObject);
}

// Joins two separate native methods into the one setter that the `active` property needs;
// switching off goes through DeactivateComponents.
void SetActive(GameObject& self, bool active) {
    if (active) {
        self.Activate();
    } else {
        self.DeactivateComponents();
    }
}

// Fixes the class ID at compile time, so that each shortcut can be registered as a plain function
// of the game object.
template <ClassID id>
Component* FindComponent(const GameObject& self) {
    return self.FindComponentOfClass(id);
}

/// No option has any effect.
template <auto Send>
void SendWithOptions(GameObject& self, const std::string& name, MonoObject* value, int /*options*/) {
    // Send is a template argument, so this one body serves the plain, upward and broadcast
    // messages. Whatever the sender returns is dropped, so a script is not told here that nothing
    // received the message.
    Send(self, name, value);
}

// A new shortcut needs just a line here with its ClassID and the managed getter's name.
void AddComponentShortcuts(InternalCalls& calls) {
    calls.Add<FindComponent<ClassID::kTransform>>("get_transform");
    calls.Add<FindComponent<ClassID::kRigidbody>>("get_rigidbody");
    calls.Add<FindComponent<ClassID::kCamera>>("get_camera");
    calls.Add<FindComponent<ClassID::kLight>>("get_light");
    calls.Add<FindComponent<ClassID::kAnimation>>("get_animation");
    calls.Add<FindComponent<ClassID::kConstantForce>>("get_constantForce");
    calls.Add<FindComponent<ClassID::kRenderer>>("get_renderer");
    calls.Add<FindComponent<ClassID::kAudioSource>>("get_audio");
    calls.Add<FindComponent<ClassID::kGUIText>>("get_guiText");
    calls.Add<FindComponent<ClassID::kNetworkView>>("get_networkView");
    calls.Add<FindComponent<ClassID::kGUIElement>>("get_guiElement");
    calls.Add<FindComponent<ClassID::kGUITexture>>("get_guiTexture");
    calls.Add<FindComponent<ClassID::kCollider>>("get_collider");
    calls.Add<FindComponent<ClassID::kHingeJoint>>("get_hingeJoint");
    calls.Add<FindComponent<ClassID::kParticleEmitter>>("get_particleEmitter");
}

void AddComponentQueries(InternalCalls& calls) {
    calls.Add<AddComponentByClassName>("AddComponent");
    calls.Add<AddComponentWithType>("Internal_AddComponentWithType");
    calls.Add<GetComponentOfType>("GetComponent");
    calls.Add<GetComponentByName>("GetComponentByName");
    // This call and the one after it differ only in the last argument: the common component class
    // here, the requested type itself there.
    calls.Add("GetComponents", [](GameObject& self, MonoClass* type) {
        return GetComponentsOfType(self, type, GetCommonClasses().component);
    });
    calls.Add("GetComponentsWithCorrectReturnType",
              [](GameObject& self, MonoClass* type) { return GetComponentsOfType(self, type, type); });
}

void AddTagCalls(InternalCalls& calls) {
    calls.Add<GetTagName>("get_tag");
    // The name is resolved before SetTag runs, so an undefined tag leaves the object's tag as it
    // was.
    calls.Add("set_tag", [](GameObject& self, const std::string& name) { self.SetTag(GetTagNamed(name)); });
    calls.Add<HasTagNamed>("CompareTag");
    calls.Add("FindGameObjectWithTag",
              [](const std::string& name) { return FindGameObjectWithTag(GetTagNamed(name)); });
    calls.Add<FindAllWithTag>("FindGameObjectsWithTag");
}

}  // namespace

// An empty name from the tag manager means that the object's tag number is not defined.
const std::string& GetTagName(const GameObject& gameObject) {
    const std::string& name = TagManager::TagToString(gameObject.GetTag());
    if (name.empty()) RaiseVexilException("GameObject has undefined tag!");
    return name;
}

// Compares tag numbers, not text. A misspelled name therefore raises an exception where a caller
// might expect false.
bool HasTagNamed(const GameObject& gameObject, const std::string& name) {
    return gameObject.GetTag() == GetTagNamed(name);
}

void RegisterGameObjectBindings() {
    InternalCalls calls("GameObject");
    AddComponentShortcuts(calls);
    AddComponentQueries(calls);
    AddTagCalls(calls);

    calls.Add<Construct>("Internal_CreateGameObject");
    calls.Add<CreatePrimitive>("CreatePrimitive");
    calls.Add<Find>("Find");
    calls.AddProperty<&GameObject::IsActive, SetActive>("active");
    calls.AddProperty<&GameObject::GetLayer, &GameObject::SetLayer>("layer");
    calls.AddProperty<&GameObject::IsStatic, &GameObject::SetStatic>("isStatic");

    calls.Add<SendWithOptions<SendMessageToScripts>>("SendMessage");
    calls.Add<SendWithOptions<SendMessageUpwards>>("SendMessageUpwards");
    calls.Add<SendWithOptions<BroadcastMessage>>("BroadcastMessage");

    calls.Add("SampleAnimation", [](GameObject& self, const AnimationClip& clip, float time) {
        // The clip's own wrap mode is used, since the script passes only the clip and a time.
        SampleAnimation(self, clip, time, clip.m_WrapMode);
    });
    // Kept so that scripts calling the old method get a message naming the replacement; the object
    // itself is not touched. StopAnimation works the same way.
    calls.Add("PlayAnimation", [](GameObject&) {
        LogError("gameObject.PlayAnimation(); is not supported anymore. Use animation.Play();");
    });
    calls.Add("StopAnimation", [](GameObject&) {
        LogError("gameObject.StopAnimation(); is not supported anymore. Use animation.Stop();");
    });
}

}  // namespace vexil
