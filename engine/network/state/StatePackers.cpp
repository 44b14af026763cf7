#include "engine/network/state/StatePackers.h"

#include "engine/animation/Animation.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/state/RestingPlace.h"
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

/// Physics may have brought the copy of a body as far as the body itself. It is then left there: each put would shake
/// what it touches, and a tower that several players have built would never come to rest.
bool IsAboutAt(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation) {
    constexpr float kTolerance = 0.005f;  // In metres and in radians.
    const float halfCosine = std::abs(Dot(body.GetRotation(), NormalizeQuaternionSafe(rotation)));
    return Magnitude(position - body.GetPosition()) < kTolerance && halfCosine > 1 - kTolerance * kTolerance / 8;
}

/// States come unevenly, by a frame and a physics step at either end. Put on each of them, a fast car would step back
/// now and then, and a carousel turn back. So a copy makes up little by little for what it is ahead or behind.
std::pair<Vector3f, Quaternionf> KeepPace(Rigidbody& body, const BodyMotion& told) {
    constexpr float kLeastSpeed = 0.5f;  // What is slower hardly shows it, and may be held in the air.
    constexpr float kLeastSpin = 0.2f;
    constexpr float kMostSeconds = 0.1f;
    constexpr float kMostWay = 0.7f;  // Lifts are later, and their load must not sink into them.
    constexpr float kKeptShare = 0.8f;
    // A gate on a hinge goes as far as it turns.
    float seconds = 0;
    float angle = 0;
    const Vector3f axis = NormalizeSafe(told.angularVelocity);
    if (const float spin = Magnitude(told.angularVelocity); spin > kLeastSpin) {
        const Quaternionf turn = body.GetRotation() * Inverse(told.rotation);
        const float angleAhead = 2 * std::atan(Dot({turn.x, turn.y, turn.z}, axis) / turn.w);
        if (std::abs(angleAhead) < kMostSeconds * spin) angle = kKeptShare * angleAhead;
        seconds = angle / spin;
    }
    if (const float speed = Magnitude(told.velocity); speed >= kLeastSpeed) {
        const float wayAhead = Dot(body.GetPosition() - told.position, told.velocity) / speed;
        const bool isNear = std::abs(wayAhead) < std::max(kMostWay, kMostSeconds * speed);
        seconds = isNear ? kKeptShare * wayAhead / speed : 0;
    }
    return {told.position + told.velocity * seconds, AngleAxis(angle, axis) * told.rotation};
}

/// From the world to within its carrier, if any, which is itself only on the way to where its own state has it.
std::pair<Vector3f, Quaternionf> ToLocal(const Transform* carrier, const Vector3f& position,
                                         const Quaternionf& rotation) {
    if (!carrier) return {position, rotation};
    const auto [goal, facing] = GetNetworkManager().GetPlatformGlides().FindGoal(*carrier);
    const Quaternionf turn = carrier->GetRotation() * Inverse(facing);
    const Vector3f arm = RotateVectorByQuat(turn, position - goal);
    return {carrier->InverseTransformPoint(carrier->GetPosition() + arm),
            carrier->InverseTransformRotation(turn * rotation)};
}

struct Playback {
    bool isEnabled;
    float weight;
    float time;
};

/// The clones of queued clips exist only where they were queued. For the others, the clip's own state plays for all of
/// them: as strongly as they do together, and where the strongest of them is.
Playback CombineWithClones(const AnimationState& own, const AnimationStates& all) {
    const AnimationState* strongest = &own;
    float weight = own.GetEnabled() ? own.GetWeight() : 0;
    for (const auto& other : all) {
        if (!other->IsQueuedClone() || !other->GetEnabled() || other->GetClip() != own.GetClip()) continue;
        weight += other->GetWeight();
        if (!strongest->GetEnabled() || other->GetWeight() > strongest->GetWeight()) strongest = other.get();
    }
    const bool isEnabled = strongest->GetEnabled();
    return {isEnabled, isEnabled ? weight : own.GetWeight(), static_cast<float>(strongest->GetTime())};
}

StateSerializer*& SerializerOf(MonoObject* bitStream) {
    return FieldNamed<StateSerializer*>(bitStream, "m_NativePtr");
}

}  // namespace

bool PackTransform(const Transform& transform, StateSerializer& serializer) {
    LocalPose{transform.GetLocalPosition(), transform.GetLocalRotation(), transform.GetLocalScale()}.Serialize(
        serializer);
    return serializer.HasChanged();
}

bool UnpackTransform(Transform& transform, StateSerializer& serializer, double sent) {
    LocalPose pose;
    pose.Serialize(serializer);
    if (serializer.MayApply() && GetNetworkManager().GetPlatformGlides().Includes(transform)) {
        transform.SetLocalScale(pose.scale);
        GetNetworkManager().GetPlatformGlides().Add(transform, pose.position, NormalizeQuaternionSafe(pose.rotation),
                                                    sent);
    } else if (serializer.MayApply()) {
        transform.SetLocalTRS(pose.position, pose.rotation, pose.scale);
        if (auto* character = transform.FindComponent<CharacterController>()) character->FollowOwner();
    }
    return serializer.HasChanged();
}

bool PackRigidbody(Rigidbody& body, StateSerializer& serializer, double sent, std::optional<BodyMotion>& told) {
    if (!told) told = {body.GetPosition(), body.GetRotation(), body.GetVelocity(), body.GetAngularVelocity()};
    auto& [position, rotation, velocity, angularVelocity] = *told;
    serializer.SerializeVector3(position, kVectorEpsilon);
    serializer.SerializeQuaternion(rotation, kRotationEpsilon);
    serializer.SerializeVector3(velocity, kVectorEpsilon);
    serializer.SerializeVector3(angularVelocity, kVectorEpsilon);

    if (serializer.MayApply() && body.IsKinematic()) {
        Transform& transform = *body.FindComponent<Transform>();
        const auto [place, facing] = ToLocal(transform.GetParent(), position, rotation);
        GetNetworkManager().GetPlatformGlides().Add(transform, place, NormalizeQuaternionSafe(facing), sent);
    } else if (serializer.MayApply()) {
        if (!IsAboutAt(body, position, rotation)) {
            const auto [place, facing] =
                KeepPace(body, {position, NormalizeQuaternionSafe(rotation), velocity, angularVelocity});
            PutWithParts(body, place, facing);
        }
        body.SetVelocity(velocity);
        body.SetAngularVelocity(angularVelocity);
    }
    return serializer.HasChanged();
}

bool PackAnimation(Animation& animation, StateSerializer& serializer, double sent) {
    const AnimationStates all = animation.GetSortedStates();
    AnimationStates states;
    std::ranges::copy_if(all, std::back_inserter(states), [](const auto& state) { return !state->IsQueuedClone(); });

    std::vector<Playback> playbacks;
    playbacks.reserve(states.size());
    for (const auto& state : states) {
        playbacks.push_back(CombineWithClones(*state, all));
        serializer.SerializeBool(playbacks.back().isEnabled);
        serializer.SerializeFloat(playbacks.back().weight, kAnimationEpsilon);
        serializer.SerializeFloat(playbacks.back().time, kAnimationEpsilon);
    }

    // What this peer has queued while the object was its own is over.
    if (serializer.MayApply() && all.size() != states.size()) animation.Stop();
    for (size_t i = 0; serializer.MayApply() && i < states.size(); ++i) {
        states[i]->SetEnabled(playbacks[i].isEnabled);
        states[i]->SetWeight(playbacks[i].weight);
        playbacks[i].isEnabled ? states[i]->Follow(playbacks[i].time, sent) : states[i]->SetTime(playbacks[i].time);
    }
    return serializer.HasChanged();
}

bool SerializeScript(MonoBehaviour& script, StateSerializer& serializer, const NetworkMessageInfo& info) {
    const CommonClasses& classes = GetCommonClasses();
    MonoMethod* method = script.IsAwake() ? script.FindMethod(ScriptMethod::kOnSerializeNetworkView) : nullptr;
    if (!method || !classes.bitStream || !classes.networkMessageInfo) return false;

    MonoObject* stream = AllocateObject(classes.bitStream);
    MonoObject* boxedInfo = Box(classes.networkMessageInfo, info);
    void* second = GetParameterCount(method) == 2 ? AsArgument(boxedInfo, GetParameterClass(method, 1)) : nullptr;

    SerializerOf(stream) = &serializer;
    InvokeMethod(method, script.GetInstance(), {stream, second}, script.GetInstanceID());
    // The script may have kept the stream.
    SerializerOf(stream) = nullptr;
    return serializer.HasChanged();
}

StateSerializer* GetBoundSerializer(ManagedObject* bitStream) {
    return SerializerOf(bitStream);
}

bool SerializeComponent(Component& component, StateSerializer& serializer, const NetworkMessageInfo& info,
                        std::optional<BodyMotion>& told) {
    if (auto* transform = ObjectCast<Transform>(&component)) {
        serializer.IsReading() ? UnpackTransform(*transform, serializer, info.timeStamp)
                               : PackTransform(*transform, serializer);
    } else if (auto* body = ObjectCast<Rigidbody>(&component)) {
        PackRigidbody(*body, serializer, info.timeStamp, told);
    } else if (auto* animation = ObjectCast<Animation>(&component)) {
        PackAnimation(*animation, serializer, info.timeStamp);
    } else if (auto* script = ObjectCast<MonoBehaviour>(&component)) {
        SerializeScript(*script, serializer, info);
    } else {
        return false;
    }
    return true;
}

}  // namespace vexil
