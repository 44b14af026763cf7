#pragma once

#include "engine/network/calls/NetworkMessageInfo.h"
#include "engine/network/state/StateSerializer.h"
#include "engine/object/Object.h"

// The state of each kind of component that a view can observe. Each packer answers `StateSerializer::HasChanged`. One
// that reads sets nothing on an engine component unless the state is complete and all its numbers are finite.

namespace vexil {

class Animation;
class Component;
class MonoBehaviour;
class Rigidbody;
class Transform;

/// The local position, rotation and scale.
bool PackTransform(const Transform& transform, StateSerializer& serializer);
/// Puts a character there, whatever is in its way.
bool UnpackTransform(Transform& transform, StateSerializer& serializer);

/// The world pose and the two velocities, in either direction. Takes the body's children along.
bool PackRigidbody(Rigidbody& body, StateSerializer& serializer);

/// Whether each state is enabled, its weight and its time, in either direction. Both ends must have the same states.
bool PackAnimation(Animation& animation, StateSerializer& serializer);

/// Whatever the script's OnSerializeNetworkView does with its `BitStream`, in either direction.
bool SerializeScript(MonoBehaviour& script, StateSerializer& serializer, const NetworkMessageInfo& info);

/// The serializer behind a script's `BitStream`. Null once the call that it was made for has returned.
StateSerializer* GetBoundSerializer(ManagedObject* bitStream);

/// Runs the packer for the component's class. False if there is none.
bool SerializeComponent(Component& component, StateSerializer& serializer, const NetworkMessageInfo& info);

}  // namespace vexil
