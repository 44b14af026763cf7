/*
 * Copies the data of physics contacts into new managed objects for scripts to read. Fields are
 * found by name; vectors and numbers are copied by value, while engine objects are stored as their
 * wrappers. A Collision refers to its colliders by references that may no longer resolve, so each
 * is looked up at the moment of conversion.
 */
#include "engine/scripting/modules/ScriptCollision.h"

#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedArray.h"

namespace vexil {
namespace {

void StoreWrapper(MonoObject* holder, const char* field, Object* object) {
    MonoObject* wrapper = GetOrCreateScriptWrapper(object);
    StoreReference(FieldNamed<MonoObject*>(holder, field), wrapper);
}

MonoArray* CreateContactPoints(std::span<const ContactPoint> contacts) {
    MonoArray* array = AllocateArray(GetCommonClasses().contactPoint, contacts.size());

    // The runtime lays the structure out, so each point is filled in by name in a box and copied from there.
    MonoObject* box = AllocateObject(GetCommonClasses().contactPoint);
    // One box serves all points. Each pass writes the same four fields again, so nothing of the
    // previous contact is left in the copy.
    for (int index = 0; const ContactPoint& contact : contacts) {
        FieldNamed<Vector3f>(box, "point") = contact.point;
        FieldNamed<Vector3f>(box, "normal") = contact.normal;
        StoreWrapper(box, "thisCollider", contact.thisCollider.GetIfLoaded());
        StoreWrapper(box, "otherCollider", contact.otherCollider.GetIfLoaded());
        // Unboxing gives the address of the value behind the object header. The structure holds
        // references, so it is copied by the runtime's own function, which keeps the collector
        // informed, and not as raw bytes.
        mono_value_copy_array(array, index++, mono_object_unbox(box), 1);
    }
    return array;
}

}  // namespace

ManagedObject* CreateScriptCollision(const Collision& collision) {
    MonoArray* contacts = CreateContactPoints(collision.contacts);
    Collider* collider = collision.collider.GetIfLoaded();

    MonoObject* result = AllocateObject(GetCommonClasses().collision);
    StoreWrapper(result, "collider", collider);
    // The body is reached through the collider, so it is null too when the collider is no longer
    // loaded.
    StoreWrapper(result, "rigidbody", collider ? collider->GetAttachedRigidbody() : nullptr);
    FieldNamed<Vector3f>(result, "relativeVelocity") = collision.relativeVelocity;
    StoreReference(FieldNamed<MonoArray*>(result, "contacts"), contacts);
    return result;
}

ManagedObject* CreateScriptControllerHit(const ControllerColliderHit& hit) {
    if (!GetCommonClasses().controllerColliderHit) return nullptr;
    MonoObject* result = AllocateObject(GetCommonClasses().controllerColliderHit);
    StoreWrapper(result, "controller", &hit.controller);
    StoreWrapper(result, "collider", &hit.collider);
    FieldNamed<Vector3f>(result, "point") = hit.point;
    FieldNamed<Vector3f>(result, "normal") = hit.normal;
    FieldNamed<Vector3f>(result, "moveDirection") = hit.moveDirection;
    FieldNamed<float>(result, "moveLength") = hit.moveLength;
    return result;
}

}  // namespace vexil
