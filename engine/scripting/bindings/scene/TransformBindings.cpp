/*
 * Registers the script calls of `Transform`: pose properties, conversions between local and world
 * space, rotation, and the parent-child hierarchy. Most names are bound straight to native
 * methods. The small functions above the registration step in where a call needs a bounds check, a
 * fixed extra argument or a loop.
 */
#include "engine/scene/Transform.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/math/QuaternionBindings.h"

namespace vexil {
namespace {

// Gives a signed count, which lets GetChild compare it with the script's int index without a sign
// conversion.
int GetChildCount(const Transform& self) {
    return static_cast<int>(self.GetChildCount());
}

Transform* GetChild(const Transform& self, int index) {
    // With three children the valid indices are 0 to 2, so both -1 and 3 raise the exception.
    if (index < 0 || index >= GetChildCount(self)) RaiseVexilException("Transform child out of bounds");
    return self.GetChild(index);
}

void SetParent(Transform& self, Transform* parent) {
    // Asks to keep the world pose, so a script that changes the parent does not move the object in
    // the world.
    self.SetParent(parent, Transform::Keep::kWorldPose);
}

void DetachChildren(Transform& self) {
    // The index stays put after a success, as the detached child leaves the list and the next one
    // takes its place. It advances only past a null or refusing child, which keeps the loop
    // finite. With children A, B and C where B refuses, A goes at index 0, B is skipped, and C
    // goes at index 1.
    for (size_t i = 0; i < self.GetChildCount();) {
        Transform* child = self.GetChild(i);
        if (!child || !child->SetParent(nullptr)) ++i;
    }
}

void LookAt(Transform& self, const Vector3f& worldPosition, const Vector3f& worldUp) {
    // The look direction runs from this transform to the target: from (1,0,0) to (1,0,5) it is
    // (0,0,5). If no rotation can be found for it, the present rotation stays.
    if (const auto rotation = FindLookRotation(worldPosition - self.GetPosition(), worldUp)) {
        self.SetRotation(*rotation);
    }
}

}  // namespace

void RegisterTransformBindings() {
    InternalCalls calls("Transform");
    calls.AddProperty<&Transform::GetPosition, &Transform::SetPosition>("position");
    calls.AddProperty<&Transform::GetRotation, &Transform::SetRotation>("rotation");
    calls.AddProperty<&Transform::GetLocalPosition, &Transform::SetLocalPosition>("localPosition");
    calls.AddProperty<&Transform::GetLocalRotation, &Transform::SetLocalRotation>("localRotation");
    calls.AddProperty<&Transform::GetLocalEulerAngles, &Transform::SetLocalEulerAngles>("localEulerAngles");
    calls.AddProperty<&Transform::GetLocalScale, &Transform::SetLocalScale>("localScale");
    calls.AddGetter<&Transform::GetLossyScale>("lossyScale");
    calls.AddGetter<&Transform::GetLocalToWorldMatrixCopy>("localToWorldMatrix");
    calls.AddGetter<&Transform::GetWorldToLocalMatrix>("worldToLocalMatrix");

    calls.Add<&Transform::TransformPointByChain>("INTERNAL_CALL_TransformPoint");
    calls.Add<&Transform::InverseTransformPoint>("INTERNAL_CALL_InverseTransformPoint");
    calls.Add<&Transform::TransformDirection>("INTERNAL_CALL_TransformDirection");
    calls.Add<&Transform::InverseTransformDirection>("INTERNAL_CALL_InverseTransformDirection");
    calls.Add<&Transform::RotateAround>("INTERNAL_CALL_RotateAround");
    calls.Add<&Transform::RotateAroundLocal>("INTERNAL_CALL_RotateAroundLocal");
    calls.Add<LookAt>("INTERNAL_CALL_LookAt");

    calls.AddProperty<&Transform::GetParent, SetParent>("parent");
    calls.AddGetter<&Transform::GetRoot>("root");
    calls.AddGetter<GetChildCount>("childCount");
    // The same function is registered twice, as a property getter and under a method name.
    calls.Add<GetChildCount>("GetChildCount");
    calls.Add<GetChild>("GetChild");
    calls.Add<DetachChildren>("DetachChildren");
    calls.Add<&Transform::Find>("Find");
    calls.Add<&Transform::IsChildOf>("IsChildOf");
}

}  // namespace vexil
