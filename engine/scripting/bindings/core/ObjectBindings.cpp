/*
 * Gives scripts the calls to name, compare, clone and destroy engine objects. A plain destroy
 * first switches off the behaviours that go with the object and then passes the object on for
 * delayed destruction; an immediate one acts at once unless a hold is in force. During the
 * switching off, objects are held by `PPtr` and looked up again before use, because one step may
 * make others vanish.
 */
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/lifetime/DoomedBehaviours.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/DestructionHold.h"
#include "engine/scripting/runtime/StackGuard.h"

namespace vexil {
namespace {

/// Also on the loading thread.
Object* FindObject(MonoObject* wrapper) {
    Object* cached = GetCachedNativePointer(wrapper);
    const InstanceID id = GetWrapperInstanceID(wrapper);
    // A wrapper without a cached pointer is resolved by its ID; the ID 0 gives null without a
    // lookup.
    return cached || id == 0 ? cached : Object::ResolveInstanceID(id);
}

bool CompareBaseObjects(MonoObject* a, MonoObject* b) {
    // Two wrappers that both lead to no object count as equal.
    return FindObject(a) == FindObject(b);
}

Object* Instantiate(Object& source) {
    // A named local, so that it lasts until the clone is finished; a temporary would end on this
    // line.
    const InstantiationGuard guard;
    return CloneObjectNamed(source);
}

Object* InstantiateAt(Object& source, const Vector3f& position, const Quaternionf& rotation) {
    const InstantiationGuard guard;
    return CloneObjectAt(source, position, rotation);
}

void CollectBehaviours(const GameObject& gameObject, std::vector<PPtr<Behaviour>>& behaviours) {
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        if (auto* behaviour = ObjectCast<Behaviour>(gameObject.GetComponentAtIndex(i))) {
            behaviours.emplace_back(behaviour);
        }
    }
}

/// The object itself, or the behaviours of a game object and of its direct children.
std::vector<PPtr<Behaviour>> ListDoomedBehaviours(Object& object) {
    if (auto* behaviour = ObjectCast<Behaviour>(&object)) return {behaviour};

    std::vector<PPtr<Behaviour>> behaviours;
    if (const auto* gameObject = ObjectCast<GameObject>(&object)) {
        CollectBehaviours(*gameObject, behaviours);
        for (const PPtr<GameObject> child : ListChildObjects(*gameObject)) {
            CollectBehaviours(*child.GetIfLoaded(), behaviours);
        }
    }
    // Empty for an object of another kind, which is then destroyed with nothing switched off.
    return behaviours;
}

void DestroyFromScript(Object* object, float delay) {
    if (!object) return;
    // With a positive delay nothing is switched off here; 0 or less goes on below.
    if (delay > 0) return DestroyObjectDelayed(object, delay);

    const PPtr<Object> doomed = object;
    for (const PPtr<Behaviour> reference : ListDoomedBehaviours(*object)) {
        Behaviour* behaviour = reference.GetIfLoaded();
        // The sound of a source that is saved would start again.
        if (behaviour && behaviour->GetClassID() != ClassID::kAudioSource) SwitchOffDoomed(*behaviour);
    }
    // Switching off a behaviour may have removed the object already, so the raw pointer is used
    // only after this check.
    if (doomed.GetIfLoaded()) DestroyObjectDelayed(object);
}

void DestroyImmediateFromScript(Object* object, bool /*allowDestroyingAssets*/) {
    if (!object) return;
    if (DestructionHold::IsInForce()) return DestroyObjectDelayed(object);
    DestroyObjectWithChecks(object);
}

}  // namespace

void RegisterObjectBindings() {
    InternalCalls calls("Object");
    calls.AddProperty<&Object::GetName, &Object::SetName>("name");
    calls.Add<Object::ToDisplayString>("ToString");
    calls.Add<Instantiate>("Internal_CloneSingle");
    calls.Add<InstantiateAt>("INTERNAL_CALL_Internal_InstantiateSingle");
    calls.Add<DestroyFromScript>("Destroy");
    calls.Add<DestroyImmediateFromScript>("DestroyImmediate");
    calls.Add("DontDestroyOnLoad", [](Object* target) {
        if (target) DontDestroyOnLoad(*target);
    });

    calls.AllowInConstructors();
    calls.Add<CompareBaseObjects>("CompareBaseObjects");
}

}  // namespace vexil
