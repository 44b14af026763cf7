/*
 * Carries the state of transforms, rigidbodies, animations and scripts to and from the network
 * through a serializer that either writes or reads. SerializeComponent picks the function by the
 * component's type. For bodies and animations one function serves both directions: it takes the
 * current values, passes them through the serializer, and puts them back only if MayApply agrees.
 * Nothing here labels the values, so the order of the Serialize calls is the layout of the state,
 * and both peers must keep to it.
 */
#include "engine/network/state/StatePackers.h"

#include "engine/animation/Animation.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/scene/Transform.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"

namespace vexil {
namespace {

// The least changes that are worth sending.
constexpr float kVectorEpsilon = 0.00001f;
constexpr float kRotationEpsilon = 0.0001f;
constexpr float kAnimationEpsilon = 0.01f;

// Shared by PackTransform, which fills it first, and UnpackTransform, which lets the serializer
// fill it, so that the order of the fields cannot differ between them.
struct LocalPose {
    void Serialize(StateSerializer& serializer) {
        serializer.SerializeVector3(position, kVectorEpsilon);
        serializer.SerializeQuaternion(rotation, kRotationEpsilon);
        serializer.SerializeVector3(scale, kVectorEpsilon);
    }

    Vector3f position;
    Quaternionf rotation;
    Vector3f scale;
};

struct Playback {
    bool isEnabled;
    float weight;
    float time;
};

/// The clones of queued clips exist only where they were queued. For the others, the clip's own state plays for all of
/// them: as strongly as they do together, and where the strongest of them is.
Playback CombineWithClones(const AnimationState& own, const AnimationStates& all) {
    // With its own state disabled and two clones enabled at weights 0.3 and 0.5, the clip is told
    // as enabled at 0.8, with the time of the second clone.
    const AnimationState* strongest = &own;
    float weight = own.GetEnabled() ? own.GetWeight() : 0;
    for (const auto& other : all) {
        if (!other->IsQueuedClone() || !other->GetEnabled() || other->GetClip() != own.GetClip()) continue;
        weight += other->GetWeight();
        // The first enabled clone replaces a disabled own state whatever its weight. At equal
        // weights, the one found earlier stays.
        if (!strongest->GetEnabled() || other->GetWeight() > strongest->GetWeight()) strongest = other.get();
    }
    const bool isEnabled = strongest->GetEnabled();
    // If nothing plays the clip, its own weight and time are told, not a weight of 0.
    return {isEnabled, isEnabled ? weight : own.GetWeight(), static_cast<float>(strongest->GetTime())};
}

// A reference into the managed object, so that assigning to it binds or unbinds the stream.
StateSerializer*& SerializerOf(MonoObject* bitStream) {
    return FieldNamed<StateSerializer*>(bitStream, "m_NativePtr");
}

}  // namespace

bool PackTransform(const Transform& transform, StateSerializer& serializer) {
    LocalPose{transform.GetLocalPosition(), transform.GetLocalRotation(), transform.GetLocalScale()}.Serialize(
        serializer);
    return serializer.HasChanged();
}

bool UnpackTransform(Transform& transform, StateSerializer& serializer) {
    LocalPose pose;
    pose.Serialize(serializer);
    if (serializer.MayApply()) {
        transform.SetLocalTRS(pose.position, pose.rotation, pose.scale);
        if (auto* character = transform.FindComponent<CharacterController>()) {
            // The pose is local, but a character is placed in the world, so its position is read
            // back once the transform has been set.
            character->Teleport(transform.GetPosition());
        }
    }
    return serializer.HasChanged();
}

bool PackRigidbody(Rigidbody& body, StateSerializer& serializer) {
    Vector3f position = body.GetPosition();
    Quaternionf rotation = body.GetRotation();
    Vector3f velocity = body.GetVelocity();
    Vector3f angularVelocity = body.GetAngularVelocity();
    serializer.SerializeVector3(position, kVectorEpsilon);
    serializer.SerializeQuaternion(rotation, kRotationEpsilon);
    serializer.SerializeVector3(velocity, kVectorEpsilon);
    serializer.SerializeVector3(angularVelocity, kVectorEpsilon);

    if (serializer.MayApply()) {
        // The body follows its transform, which also takes its children along.
        body.FindComponent<Transform>()->SetPositionAndRotation(position, NormalizeQuaternionSafe(rotation));
        body.SetVelocity(velocity);
        body.SetAngularVelocity(angularVelocity);
    }
    return serializer.HasChanged();
}

bool PackAnimation(Animation& animation, StateSerializer& serializer) {
    const AnimationStates all = animation.GetSortedStates();
    AnimationStates states;
    std::ranges::copy_if(all, std::back_inserter(states), [](const auto& state) { return !state->IsQueuedClone(); });

    // Neither a count nor names are sent: a reader matches the clips by their position among the
    // states that are no clones.
    std::vector<Playback> playbacks;
    playbacks.reserve(states.size());
    for (const auto& state : states) {
        playbacks.push_back(CombineWithClones(*state, all));
        serializer.SerializeBool(playbacks.back().isEnabled);
        serializer.SerializeFloat(playbacks.back().weight, kAnimationEpsilon);
        serializer.SerializeFloat(playbacks.back().time, kAnimationEpsilon);
    }

    // Clips that this peer has queued while the object was its own are over.
    if (serializer.MayApply() && all.size() != states.size()) animation.Stop();
    // Only after Stop, which would end what is enabled here.
    for (size_t i = 0; serializer.MayApply() && i < states.size(); ++i) {
        states[i]->SetEnabled(playbacks[i].isEnabled);
        states[i]->SetWeight(playbacks[i].weight);
        states[i]->SetTime(playbacks[i].time);
    }
    // The places of objects that it carries are told next, and count from where the clips have it.
    if (serializer.MayApply()) animation.Sample();
    return serializer.HasChanged();
}

bool SerializeScript(MonoBehaviour& script, StateSerializer& serializer, const NetworkMessageInfo& info) {
    const CommonClasses& classes = GetCommonClasses();
    // A script that is not awake yet, or lacks the method, leaves the serializer untouched.
    MonoMethod* method = script.IsAwake() ? script.FindMethod(ScriptMethod::kOnSerializeNetworkView) : nullptr;
    if (!method || !classes.bitStream || !classes.networkMessageInfo) return false;

    MonoObject* stream = AllocateObject(classes.bitStream);
    MonoObject* boxedInfo = Box(classes.networkMessageInfo, info);
    // The method may do without the info as its second parameter.
    void* second = GetParameterCount(method) == 2 ? AsArgument(boxedInfo, GetParameterClass(method, 1)) : nullptr;

    SerializerOf(stream) = &serializer;
    InvokeMethod(method, script.GetInstance(), {stream, second}, script.GetInstanceID());
    // The script may have kept the stream.
    SerializerOf(stream) = nullptr;
    return serializer.HasChanged();
}

// Null once SerializeScript has returned, even if a script has kept the stream.
StateSerializer* GetBoundSerializer(ManagedObject* bitStream) {
    return SerializerOf(bitStream);
}

// Tells whether the type is one that can be sent, not whether anything has changed: for that, ask
// the serializer. A script without the method also gives true.
bool SerializeComponent(Component& component, StateSerializer& serializer, const NetworkMessageInfo& info) {
    if (auto* transform = ObjectCast<Transform>(&component)) {
        serializer.IsReading() ? UnpackTransform(*transform, serializer) : PackTransform(*transform, serializer);
    } else if (auto* body = ObjectCast<Rigidbody>(&component)) {
        PackRigidbody(*body, serializer);
    } else if (auto* animation = ObjectCast<Animation>(&component)) {
        PackAnimation(*animation, serializer);
    } else if (auto* script = ObjectCast<MonoBehaviour>(&component)) {
        SerializeScript(*script, serializer, info);
    } else {
        return false;
    }
    return true;
}

}  // namespace vexil
