#include "engine/physics/colliders/CharacterController.h"

#include <algorithm>
#include <span>

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/messages/ControllerHitReport.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/controller/PhControllerManager.h"

namespace vexil {
namespace {

constexpr float kWallDegrees = 90;

/// What is left of a motion below this length is dropped.
constexpr float kMinMoveDistance = 1e-5f;

/// A rise this small is the rounding of a transform. Taken for a jump, it would keep the character off every step.
constexpr float kMinRise = 1e-4f;

/// In lengths of the character, and in a frame.
constexpr float kLongestWay = 2;

/// Frames and fixed steps do not fit, so the actor falls behind at times and has to catch up.
constexpr float kHaste = 1.25f;

uint32_t GetLayersCollidingWith(int layer) {
    uint32_t mask = 0;
    for (int other = 0; other < kLayerCount; ++other) {
        if (GetPhysicsManager().GetLayersCollide(layer, other)) mask |= 1u << other;
    }
    return mask;
}

bool IsCharacter(const Transform* transform) {
    return transform && transform->FindComponent<CharacterController>();
}

}  // namespace

template <class TransferFunction>
void CharacterController::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Height, "m_Height", kMetaSimple);
    transfer.Transfer(m_Radius, "m_Radius", kMetaSimple);
    transfer.Transfer(m_SlopeLimit, "m_SlopeLimit", kMetaSimple);
    transfer.Transfer(m_StepOffset, "m_StepOffset", kMetaSimple);
    transfer.Transfer(m_SkinWidth, "m_SkinWidth", kMetaSimple);
    transfer.Transfer(m_DetectCollisions, "m_DetectCollisions", kMetaSimple);
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(CharacterController)

void CharacterController::CheckConsistency() {
    Super::CheckConsistency();
    for (float* amount : {&m_Height, &m_Radius, &m_SlopeLimit, &m_StepOffset, &m_SkinWidth}) {
        if (!std::isfinite(*amount) || *amount < 0) *amount = 0;
    }
}

void CharacterController::FitSize(const Vector3f& extent) {
    const float width = std::max(extent.x, extent.z);
    // A ball as wide as a horse is long would reach below its hooves. What is quite flat is a picture, and may stand.
    const float radius = extent.y > 0 ? std::min(width, extent.y) : width;
    SetRadius(radius);
    SetHeight(2 * extent.y);
    // What it leaves out is a dragon's tail, not its body. Round the middle of both it would swing as the dragon turns.
    const auto getNearer = [radius](float center, float halfLength) {
        const float spare = std::max(halfLength - radius, 0.0f);
        return center - std::clamp(center, -spare, spare);
    };
    const Vector3f center = GetCenter();
    SetCenter({getNearer(center.x, extent.x), center.y, getNearer(center.z, extent.z)});
}

ph::PhCapsuleControllerDesc CharacterController::Describe(const Vector3f& scale) const {
    const float height = m_Height * scale.y;
    float radius = m_Radius * std::max(scale.x, scale.z);
    // Who is trodden flat becomes no such ball, either.
    if (2 * m_Radius <= m_Height) radius = std::min(radius, height / 2);
    radius = std::max(radius, kMinExtent);
    ph::PhCapsuleControllerDesc desc(radius, std::max(height - 2 * radius, kMinExtent));
    desc.slopeLimit = m_SlopeLimit < kWallDegrees ? std::cos(m_SlopeLimit * ph::kPi / 180) : 0;
    desc.skinWidth = m_SkinWidth;
    desc.stepOffset = m_StepOffset;
    desc.interaction = ph::PhControllerInteraction::kUseFilter;
    return desc;
}

Vector3f CharacterController::GetWorldCenter() const {
    return FindComponent<Transform>()->TransformPointByChain(GetCenter());
}

void CharacterController::CreateShapeOfScale(const Vector3f& scale) {
    ReleaseShape();
    PhysicsManager& manager = GetPhysicsManager();
    m_Made = Describe(scale);
    m_FirstCenter = GetWorldCenter();
    m_Made.position = ph::PhVec3d::fromFloat(ToPhysics(m_HasSettled ? m_SettledCenter : m_FirstCenter));
    m_Made.callback = &manager.GetControllerHitReport();
    m_Made.userData = this;

    ph::PhController* controller = manager.GetControllerManager().createController(manager.GetScene(), m_Made);
    if (!controller) return;
    if (!controller->getActor()) return manager.GetControllerManager().releaseController(*controller);
    m_Controller = controller->is<ph::PhCapsuleController>();
    manager.AddCharacter(m_CharacterNode);
    ph::PhShape& shape = *controller->getActor()->getShapes().front();
    AdoptShape(shape);
    ResizeShape(shape, scale);
    LetCarrierBe();
}

void CharacterController::ResizeShape(ph::PhShape& shape, const Vector3f& scale) const {
    const ph::PhCapsuleControllerDesc desc = Describe(scale);
    m_Controller->setRadius(desc.radius);
    m_Controller->setHeight(desc.height);
    m_Controller->setStepOffset(desc.stepOffset);
    m_Controller->setCollision(m_DetectCollisions);
    m_Controller->setInteraction(m_DetectCollisions ? desc.interaction : ph::PhControllerInteraction::kExclude);
    shape.setGroup(static_cast<uint16_t>(GetGameObject()->GetLayer()));
}

void CharacterController::UpdateShape() {
    const Vector3f scale = Abs(FindComponent<Transform>()->GetLossyScale());
    const ph::PhCapsuleControllerDesc desc = Describe(scale);
    if (!desc.isValid()) return;
    // A controller keeps these two for life.
    if (desc.slopeLimit != m_Made.slopeLimit || desc.skinWidth != m_Made.skinWidth) return Recreate();
    ResizeShape(*m_Controller->getActor()->getShapes().front(), scale);
    LetCarrierBe();
    if (!m_HasSettled) JumpToTransform();
}

void CharacterController::LetCarrierBe() {
    if (!m_Controller) return;
    Rigidbody::LetCarrierBe(*m_Controller->getActor(), FindComponent<Transform>()->GetParent(), m_Carrier);
}

void CharacterController::ReleaseOwnActor(ph::PhActor&) {
    GetPhysicsManager().GetControllerManager().releaseController(*std::exchange(m_Controller, nullptr));
    m_CharacterNode.RemoveFromList();
}

void CharacterController::Deactivate(DeactivateOperation operation) {
    Super::Deactivate(operation);
    m_HasSettled = false;
    m_Seats.clear();
    m_CollisionFlags = {};
}

void CharacterController::Teleport(const Vector3f& position) {
    if (Transform* transform = FindComponent<Transform>()) transform->SetPosition(position);
    if (!m_Controller) return;
    m_FirstCenter = GetWorldCenter();
    JumpToTransform();
}

void CharacterController::NoteFirstPlace() {
    if (!m_HasSettled) m_FirstCenter = GetWorldCenter();
}

/// A script moves it in its first frame already, and may still have the speed of the fall from which it was saved. Put
/// that far below the floor, it would be lost again.
float CharacterController::GetFirstFall() const {
    const Vector3f way = GetWorldCenter() - m_FirstCenter;
    return IsJump(way) ? 0 : std::max(0.0f, -way.y);  // In this order, NaN gives 0.
}

void CharacterController::JumpToTransform(float lift) {
    JumpTo(GetWorldCenter() + Vector3f(0, lift, 0));
}

void CharacterController::JumpTo(const Vector3f& center) {
    if (!IsFinite(center)) return;
    m_SettledCenter = center;
    NoteSeats();
    m_ActorLag = {};
    // Put there first, the actor does not strike what lies between.
    m_Controller->getActor()->setGlobalPosition(ToPhysics(center));
    m_Controller->setPosition(ph::PhVec3d::fromFloat(ToPhysics(center)));
}

bool CharacterController::IsFar(const Vector3f& way) const {
    return std::hypot(way.x, way.z) > m_Made.radius || way.y > m_Made.radius || way.y < -GetLength();
}

bool CharacterController::IsJump(const Vector3f& way) const {
    if (!(Magnitude(way) > kLongestWay * GetLength())) return false;
    // As far as its leader walks in a frame, a small follower does, too.
    const CharacterController* bearer = FindBearer();
    return !bearer || bearer->IsJump(way);
}

Vector3f CharacterController::GetRide(size_t seat) const {
    const Transform* vehicle = seat < m_Seats.size() ? m_Seats[seat].vehicle.GetIfLoaded() : nullptr;
    if (!vehicle) return {};
    const Vector3f ride = vehicle->TransformPointByChain(m_Seats[seat].center) - m_SettledCenter;
    if (FindComponent<Transform>()->IsChildOf(*vehicle)) return ride;
    // Who got off before it moved on stays where he is.
    const Vector3f wish = GetWorldCenter() - m_SettledCenter;
    return Magnitude(wish - ride) > Magnitude(wish) ? Vector3f() : ride;
}

size_t CharacterController::FindVehicle() const {
    size_t seat = 0;
    while (seat < m_Seats.size() && IsCharacter(m_Seats[seat].vehicle.GetIfLoaded())) ++seat;
    return seat;
}

const Transform& CharacterController::FindWholeVehicle(size_t seat, const Vector3f& ride) const {
    const Transform* whole = m_Seats[seat].vehicle.GetIfLoaded();
    for (const auto& [vehicle, center, place] : std::span(m_Seats).subspan(seat)) {
        const Transform* above = vehicle.GetIfLoaded();
        if (!above) break;
        const Vector3f itsWay = above->TransformPointByChain(center) - m_SettledCenter;
        if (Magnitude(itsWay - ride) > Magnitude(ride) / 2) break;
        whole = above;
    }
    return *whole;
}

CharacterController* CharacterController::FindBearer() const {
    for (const Transform* above = FindComponent<Transform>()->GetParent(); above; above = above->GetParent()) {
        auto* bearer = above->FindComponent<CharacterController>();
        if (bearer && bearer->m_Controller) return bearer;
    }
    return nullptr;
}

void CharacterController::RideAlong() {
    m_IsDue = true;
    const size_t seat = FindVehicle();
    const Vector3f way = GetRide(seat);
    if (!(Magnitude(way) > kMinMoveDistance)) return;
    if (IsJump(way)) {
        if (!FindBearer()) JumpTo(m_SettledCenter + way);
        return;
    }
    const Transform& vehicle = FindWholeVehicle(seat, way);
    const auto isAboard = [&vehicle](const ph::PhShape& shape) {
        const Collider* collider = FromShape(shape);
        return collider && collider->FindComponent<Transform>()->IsChildOf(vehicle);
    };
    const uint32_t layers = GetLayersCollidingWith(GetGameObject()->GetLayer());
    if (m_Controller->rideAlong(ToPhysics(way), isAboard, layers)) {
        m_HasRidden = true;
        m_SettledCenter += way;
        for (Seat& above : m_Seats) above.place += way;
    }
}

void CharacterController::Follow() {
    if (!std::exchange(m_IsDue, false)) return;
    if (CharacterController* bearer = FindBearer()) {
        bearer->Follow();
        FollowBearer(*bearer);
    }
    FollowTransform();
    WriteTransform();
    if (!std::exchange(m_IsBorne, false)) return;
    // At the speed of such a swing, the actor would shoot balls away.
    m_ActorLag = {};
    m_Controller->getActor()->setGlobalPosition(m_Controller->getRawPosition().toFloat());
}

void CharacterController::FollowBearer(const CharacterController& bearer) {
    const Vector3f way = GetRide();
    const auto* leader = bearer.FindComponent<Transform>();
    const auto former = std::ranges::find(m_Seats, leader, [](const Seat& seat) { return seat.vehicle.GetIfLoaded(); });
    const Vector3f itsWay = former != m_Seats.end() ? leader->GetPosition() - former->place : way;
    const Vector3f seat = m_SettledCenter + way - bearer.GetWorldCenter();
    const float levelWithItsFeet = (GetLength() - bearer.GetLength()) / 2;
    const float width = m_Made.radius + bearer.m_Made.radius;
    if (IsJump(itsWay) || std::hypot(way.x - itsWay.x, way.z - itsWay.z) > width) {
        // Its leader was put elsewhere or has turned about. From where he is, it goes to its seat, short of any wall.
        JumpTo(bearer.GetWorldCenter() + Vector3f(0, std::max(seat.y, levelWithItsFeet), 0));
        // If it is wider than he is, it would reach through the wall beside him. So it sets out slim, and grows there.
        // Were it shorter too, it would get over fences and through windows.
        const float radius = m_Controller->getRadius();
        const float height = m_Controller->getHeight();
        const float excess = std::max(radius - bearer.m_Controller->getRadius(), 0.0f);
        m_Controller->setHeight(height + 2 * excess);
        m_Controller->setRadius(radius - excess);
        m_Controller->setRadius(radius);
        m_Controller->setHeight(height);
        m_IsBorne = true;
        return;
    }
    // Who only walks beside it or hangs below is stopped by walls and the floor, and takes steps of his own.
    if (std::hypot(seat.x, seat.z) >= width || seat.y <= levelWithItsFeet) return;
    if (!(Magnitude(way) > kMinMoveDistance)) return;
    // Made in one move with his own fall, it would end within a horse that leaps.
    m_IsBorne = true;
    m_Controller->move(ToPhysics(way), GetLayersCollidingWith(GetGameObject()->GetLayer()), kMinMoveDistance);
    m_IsBorne = false;
    m_SettledCenter += way;
    m_HasRidden = true;
}

void CharacterController::FollowTransform() {
    if (!std::exchange(m_HasSettled, true)) JumpToTransform(GetFirstFall());
    ph::PhVec3 wish = ToPhysics(GetWorldCenter() - m_SettledCenter);
    m_HasWalked = !wish.isZero() && wish.isFinite();
    if (!m_HasWalked) wish = {};
    if (wish.y > 0 && wish.y < kMinRise) wish.y = 0;

    const bool hasRidden = std::exchange(m_HasRidden, false);
    const bool followsOwner = std::exchange(m_FollowsOwner, false);
    if (followsOwner && IsJump(FromPhysics(wish))) {
        m_HasWalked = false;
        return JumpToTransform();
    }
    const Rigidbody* carrier = m_Carrier.GetIfLoaded();
    m_Controller->setAdrift(carrier && carrier->IsSimulated());
    m_Controller->setParting(m_DetectCollisions && !m_IsCopy && !FindBearer());
    // Even one that stands still goes where a lift or a door takes it.
    const ph::PhVec3d start = m_Controller->getRawPosition();
    const ph::ControllerCollisionFlags flags =
        m_Controller->move(wish, GetLayersCollidingWith(GetGameObject()->GetLayer()), kMinMoveDistance);
    const Vector3f wayLeft = GetWorldCenter() - FromPhysics(m_Controller->getRawPosition().toFloat());
    if (followsOwner && IsFar(wayLeft)) {
        m_HasWalked = false;
        return JumpToTransform();
    }
    if (m_HasWalked) m_CollisionFlags = flags;
    m_HasWalked |= hasRidden || m_Controller->getRawPosition() != start;
    const ph::PhVec3 lag = m_Controller->getRawPosition().toFloat() - m_Controller->getActor()->getGlobalPosition();
    float pace = (lag - m_ActorLag).length() / GetTimeManager().GetDeltaTime();
    if (followsOwner && !IsJump(FromPhysics(lag))) {
        // That took its owner longer than this frame. In steps longer than it is wide, it would miss triggers.
        pace = std::min(pace, 2 * m_Made.radius / (kHaste * GetTimeManager().GetFixedDeltaTime()));
    }
    m_ActorPace = std::max(m_ActorPace, pace);
    m_ActorLag = lag;
}

void CharacterController::AdvanceActor(float seconds) {
    // A passenger's actor keeps its place in the vehicle in every step, or it would run into the cargo.
    Vector3f ride = GetRide(FindVehicle());
    // A body's transform follows only after the step.
    const Rigidbody* body = nullptr;
    for (const Transform* above = FindComponent<Transform>()->GetParent(); above && !body; above = above->GetParent()) {
        body = above->FindComponent<Rigidbody>();
    }
    if (body) ride += body->GetPointVelocity(m_SettledCenter + ride) * seconds;
    if (Magnitude(ride) < kMinRise) ride = {};
    if (m_ActorLag.isZero() && ride == Vector3f()) return;

    const float share = kHaste * m_ActorPace * seconds / m_ActorLag.length();
    if (share < 1) {
        m_ActorLag *= 1 - share;
    } else {
        m_ActorLag = {};
        m_ActorPace = 0;
    }
    const ph::PhVec3 goal = m_Controller->getRawPosition().toFloat() + ToPhysics(ride);
    m_Controller->getActor()->moveGlobalPosition(goal - m_ActorLag);
}

void CharacterController::WriteTransform() {
    Transform& transform = *FindComponent<Transform>();
    if (m_HasWalked) {
        const Vector3f center = FromPhysics(m_Controller->getRawPosition().toFloat());
        transform.SetPosition(transform.GetPosition() + (center - GetWorldCenter()));
        m_SettledCenter = GetWorldCenter();
    }
    NoteSeats();
}

void CharacterController::NoteSeats() {
    m_Seats.clear();
    for (const Transform* above = FindComponent<Transform>()->GetParent(); above; above = above->GetParent()) {
        m_Seats.push_back({above, above->InverseTransformPoint(m_SettledCenter), above->GetPosition()});
    }
}

}  // namespace vexil
