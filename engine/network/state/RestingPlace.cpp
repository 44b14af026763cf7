#include "engine/network/state/RestingPlace.h"

#include "engine/network/views/NetworkView.h"
#include "engine/physics/ConstantForce.h"
#include "engine/physics/Joint.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/scene/Transform.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// Whoever pushes a ball moves his own copy of it first. Its owner's answer takes the way there and back.
constexpr double kPatience = 1;
/// What several players pile up touches a little on each one's screen, and would push itself apart for ever.
constexpr float kTolerance = 0.2f;  // In metres, and twice as much in radians.
/// What somebody carries gains a little with each step, before he puts it back.
constexpr float kLeastSpeed = 0.5f;  // In metres and in radians per second.
/// What has sunk less between two states, in metres and for its speed, does not fall.
constexpr float kLeastWay = 0.005f;
constexpr float kLeastShare = 0.25f;
/// What falls more slowly may lie on something that gives.
constexpr float kLeastGain = 0.15f;
/// Its owner would have told of any motion by then.
constexpr double kLongestRound = 0.08;

/// Those below it whose own state says where they are in the world, such as a trailer.
void CollectOthers(const Transform& whole, std::vector<Rigidbody*>& others) {
    for (size_t i = 0; i < whole.GetChildCount(); ++i) {
        const Transform* child = whole.GetChild(i);
        if (!child) continue;
        const auto* view = child->FindComponent<NetworkView>();
        auto* body = view && view->IsSynced() ? ObjectCast<Rigidbody>(view->GetObserved().GetIfLoaded()) : nullptr;
        if (body && !body->IsKinematic()) {
            others.push_back(body);
        } else {
            CollectOthers(*child, others);
        }
    }
}

/// Farther than a correction brings it.
bool IsFar(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation) {
    constexpr float kLeastJump = 0.5f;  // In metres and in radians.
    return Magnitude(position - body.GetPosition()) > kLeastJump ||
           std::abs(Dot(rotation, body.GetRotation())) < std::cos(kLeastJump / 2);
}

/// What takes the body along, if any. What physics moves itself, such as a car, leaves others to physics, too.
const Transform* FindFerry(const Rigidbody& body) {
    const Transform* parent = body.FindComponent<Transform>()->GetParent();
    for (const Transform* above = parent; above; above = above->GetParent()) {
        if (FindSimulatedBody(*above)) return nullptr;
    }
    return parent;
}

/// The transform takes along all that is below it.
void PutWithAllBelow(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation) {
    body.FindComponent<Transform>()->SetPositionAndRotation(position, rotation);
    body.SetPosition(position);
    body.SetRotation(rotation);
}

}  // namespace

Rigidbody* FindSimulatedBody(const Component& observed) {
    auto* body = observed.FindComponent<Rigidbody>();
    return body && !body->IsKinematic() ? body : nullptr;
}

void PutWithParts(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation) {
    // Were they to go along with each small correction, a wheel that was lost on the way would wander about.
    if (!IsFar(body, position, rotation)) {
        body.SetPosition(position);
        body.SetRotation(rotation);
        return;
    }
    std::vector<Rigidbody*> others;
    CollectOthers(*body.FindComponent<Transform>(), others);
    std::vector<std::pair<Vector3f, Quaternionf>> places;
    for (Rigidbody* other : others) places.emplace_back(other->GetPosition(), other->GetRotation());
    PutWithAllBelow(body, position, rotation);
    for (size_t i = 0; i < others.size(); ++i) PutWithAllBelow(*others[i], places[i].first, places[i].second);
}

std::pair<Vector3f, Quaternionf> RestingPlace::GetGoal(const Component& observed) const {
    const bool isLocal = ObjectCast<Transform>(&observed);
    const Transform* parent = observed.FindComponent<Transform>()->GetParent();
    if (!parent || (!isLocal && m_Carrier != parent)) return {m_Told->position, m_Told->rotation};
    const BodyMotion& place = isLocal ? *m_Told : m_ToldAboard;
    return {parent->TransformPointByChain(place.position), parent->TransformRotation(place.rotation)};
}

void RestingPlace::Note(Component& observed, double sent, const std::optional<BodyMotion>& told) {
    Forget();
    if (const auto* transform = ObjectCast<Transform>(&observed)) {
        NoteTransform(*transform);
    } else if (Rigidbody* body = FindSimulatedBody(observed); body == &observed) {
        NoteBody(*body, sent, *told);
    }
    m_IsAsleep = false;
    m_ToldTime = m_LastTimeThere = GetTimeManager().GetRealtimeSinceStartup();
}

void RestingPlace::NoteTransform(const Transform& transform) {
    Rigidbody* body = FindSimulatedBody(transform);
    if (!body && !transform.FindComponent<CharacterController>()) return;
    m_Told = {transform.GetLocalPosition(), transform.GetLocalRotation(), {}, {}};
    m_Carrier = transform.GetParent();
    if (!body) return;
    body->SetVelocity(Vector3f::kZero);
    body->SetAngularVelocity(Vector3f::kZero);
    // It is put from place to place, and must not fall in between. A drone's own force would then lift it.
    if (!transform.FindComponent<ConstantForce>()) HoldUp(body);
}

float RestingPlace::GetHeldFall(Rigidbody& body, double sent, const Vector3f& place, const Vector3f& down) {
    // Not that of its middle: a hatch goes on turning about its hinge.
    const float fall = Dot(body.GetPointVelocity(body.GetPosition()), down);
    const float way = Dot(place - std::exchange(m_LastPlace, place), down);
    const float seconds = static_cast<float>(std::min(sent - std::exchange(m_LastSent, sent), kLongestRound)) *
                          GetTimeManager().GetTimeScale();
    // What was still rising may have been as high before.
    const bool wasRising = std::exchange(m_LastFall, fall) < 0;
    return fall > kLeastGain && !wasRising && way < kLeastWay + kLeastShare * fall * seconds ? fall : 0;
}

void RestingPlace::NoteBody(Rigidbody& body, double sent, const BodyMotion& told) {
    m_Lead = body.GetPosition() - told.position;
    const Vector3f down = NormalizeSafe(GetPhysicsManager().GetGravity());
    const float heldFall = GetHeldFall(body, sent, told.position, down);
    const bool isHeldUp = heldFall > 0;
    if (isHeldUp) {
        // It has only sunk: what hovers fast keeps its pace.
        const Vector3f sunk = down * Dot(m_Lead, down);
        m_Lead -= sunk;
        body.SetPosition(body.GetPosition() - sunk);
        body.SetVelocity(body.GetVelocity() - down * heldFall);
    }
    // What is faster flies on from there, however long the next word takes, and a carousel turns on. What turns in
    // somebody's hands would fall.
    const bool isTurning = !isHeldUp && (!body.GetUseGravity() || body.FindComponent<Joint>()) &&
                           Magnitude(body.GetAngularVelocity()) >= kLeastSpeed;
    if (!(Magnitude(body.GetVelocity()) < kLeastSpeed) || isTurning) return;
    m_Told = {body.GetPosition(), body.GetRotation(), body.GetVelocity(), body.GetAngularVelocity()};
    const Transform* carrier = FindFerry(body);
    m_Carrier = carrier;
    if (carrier) {
        m_ToldAboard.position = carrier->InverseTransformPoint(m_Told->position);
        m_ToldAboard.rotation = carrier->InverseTransformRotation(m_Told->rotation);
    }
    if (!isHeldUp) return;
    // By this, those to whom the server passes it on see that, too.
    m_Told->velocity += down * (2 * kLeastGain);
    HoldUp(&body);
}

void RestingPlace::HoldUp(Rigidbody* body) {
    if (Rigidbody* former = m_HeldUp.GetIfLoaded()) former->SetHeldUp(false);
    m_HeldUp = body;
    if (body) body->SetHeldUp(true);
}

void RestingPlace::Forget() {
    HoldUp(nullptr);
    m_Told.reset();
    m_Lead = Vector3f::kZero;
}

void RestingPlace::LetGo(Component& observed) {
    if (Rigidbody* body = m_Told ? FindSimulatedBody(observed) : nullptr) body->WakeUp();
    Forget();
}

void RestingPlace::BringBack(Component& observed) {
    if (!m_Told) return;
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    if (const auto* transform = ObjectCast<Transform>(&observed); transform && m_Carrier != transform->GetParent()) {
        // Of what he has just thrown, its owner soon tells more. If he does not, he has meant this parent before: here,
        // a script may have put it aboard only after its state had come.
        m_Carrier = transform->GetParent();
        m_LastTimeThere = now;
    }
    const auto [position, rotation] = GetGoal(observed);
    if (Rigidbody* body = FindSimulatedBody(observed)) return BringBodyBack(*body, position, rotation, now);
    if (auto* character = observed.FindComponent<CharacterController>()) BringCharacterBack(*character, position, now);
}

void RestingPlace::BringCharacterBack(CharacterController& character, const Vector3f& position, double now) {
    Transform& transform = *character.FindComponent<Transform>();
    const Vector3f way = position - transform.GetPosition();
    const bool isThere = way == Vector3f::kZero;
    if (!isThere && now - m_LastTimeThere < kPatience) return;
    if (character.IsFar(way)) {
        // A passenger is left behind if his vehicle's copy has jumped past something.
        character.Teleport(position);
    } else if (!isThere) {
        // What has stopped it may be gone.
        transform.SetPosition(position);
        character.FollowOwner();
    }
    m_LastTimeThere = now;
}

void RestingPlace::BringBodyBack(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation, double now) {
    if (now - m_ToldTime > kLongestRound) HoldUp(nullptr);
    Vector3f away = body.GetPosition() - position;
    if (!m_IsAsleep) {
        // What is held up here falls until it is put to sleep: far, if a frame takes long or time runs fast.
        const Vector3f gravity = GetPhysicsManager().GetGravity();
        const Vector3f down = NormalizeSafe(gravity);
        const float seconds = static_cast<float>(now - m_ToldTime) * GetTimeManager().GetTimeScale();
        away -= down * std::clamp(Dot(away, down), 0.0f, Magnitude(gravity) * seconds * seconds / 2);
    }
    const bool isThere =
        Magnitude(away) < kTolerance && std::abs(Dot(rotation, body.GetRotation())) > 1 - kTolerance * kTolerance / 2;
    if (!isThere) {
        if (now - m_LastTimeThere < kPatience) return;
        PutWithParts(body, position, rotation);
        body.Sleep();
    } else if (!m_IsAsleep && now - m_ToldTime > kLongestRound) {
        // It has fallen a little since then.
        body.SetPosition(position);
        body.Sleep();
        m_IsAsleep = true;
    }
    m_LastTimeThere = now;
}

}  // namespace vexil
