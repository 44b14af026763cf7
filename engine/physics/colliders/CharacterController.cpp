#include "engine/physics/colliders/CharacterController.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/messages/ControllerHitReport.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/controller/PhControllerManager.h"

namespace vexil {
namespace {

constexpr float kWallDegrees = 90;

/// The rest of a motion below this length is dropped.
constexpr float kMinMoveDistance = 1e-5f;

/// A rise this small is the rounding of a transform. Taken for a jump, it would keep the character off every step.
constexpr float kMinRise = 1e-4f;

/// A parent that goes farther than this in a frame was put elsewhere, maybe behind a wall, and takes the character
/// along.
constexpr float kLongestRide = 2;

/// In seconds: so far overdue that it comes before all ordinary calls, but after every `Start`.
constexpr float kSettleDelay = -9;

uint32_t GetLayersCollidingWith(int layer) {
    uint32_t mask = 0;
    for (int other = 0; other < kLayerCount; ++other) {
        if (GetPhysicsManager().GetLayersCollide(layer, other)) mask |= 1u << other;
    }
    return mask;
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
    // A capsule is never lower than it is wide, so one as wide as a long model would reach below its feet. For a model
    // without height it may.
    const float radius = extent.y > 0 ? std::min(width, extent.y) : width;
    SetRadius(radius);
    SetHeight(2 * extent.y);
    // The capsule stands as near to the transform as the model lets it. In the middle of a long model it would swing
    // round as that turns.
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
    // A capsule that is scaled flat does not become a ball as wide as before.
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
    m_Made.position = ph::PhVec3d::fromFloat(ToPhysics(m_HasSettled ? m_SettledCenter : GetWorldCenter()));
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
    if (m_HasSettled) return;
    GetDelayedCallManager().ScheduleCall(SettleCallback, this, kSettleDelay, nullptr, 0, nullptr,
                                         kCallBeforePhysics | kCallInFixedStep | kCallAfterUpdate | kCallAtFrameStart);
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
    if (!m_HasSettled) JumpTo(GetWorldCenter());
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
    m_CollisionFlags = {};
}

void CharacterController::Teleport(const Vector3f& position) {
    if (Transform* transform = FindComponent<Transform>()) transform->SetPosition(position);
    if (m_Controller) JumpTo(GetWorldCenter());
}

void CharacterController::SettleCallback(Object* object, void*) {
    auto& character = static_cast<CharacterController&>(*object);
    if (!character.m_Controller || character.m_HasSettled) return;
    // Bodies that the character bears were put with it, and must strike nothing on their way.
    GetPhysicsManager().ReadBodies();
    character.m_HasSettled = true;
    character.JumpTo(character.GetWorldCenter());
}

void CharacterController::JumpTo(const Vector3f& center) {
    if (!IsFinite(center)) return;
    m_SettledCenter = center;
    NoteSeat();
    m_ActorJourney.Stop();
    // Put there first, the actor does not strike bodies on the way.
    m_Controller->getActor()->setGlobalPosition(ToPhysics(center));
    m_Controller->setPosition(ph::PhVec3d::fromFloat(ToPhysics(center)));
}

void CharacterController::NoteSeat() {
    const Transform* parent = FindComponent<Transform>()->GetParent();
    m_Vehicle = parent;
    if (parent) m_Seat = parent->InverseTransformPoint(m_SettledCenter);
}

Vector3f CharacterController::GetRide() const {
    const Transform* parent = FindComponent<Transform>()->GetParent();
    if (!parent || parent != m_Vehicle.GetIfLoaded()) return {};
    return parent->TransformPointByChain(m_Seat) - m_SettledCenter;
}

bool CharacterController::WasPut() const {
    return !m_HasSettled || Magnitude(GetRide()) > kLongestRide;
}

void CharacterController::Follow() {
    if (!std::exchange(m_IsDue, false)) return;
    for (const Transform* above = FindComponent<Transform>()->GetParent(); above; above = above->GetParent()) {
        if (auto* leader = above->FindComponent<CharacterController>()) leader->Follow();
    }
    if (!m_HasSettled) return;
    const Vector3f ride = GetRide();
    if (Magnitude(ride) > kLongestRide) JumpTo(m_SettledCenter + ride);
    FollowTransform();
    NoteSeat();
}

void CharacterController::FollowTransform() {
    ph::PhVec3 wish = ToPhysics(GetWorldCenter() - m_SettledCenter);
    const bool hasWish = !wish.isZero() && wish.isFinite();
    if (!hasWish) wish = {};
    if (wish.y > 0 && wish.y < kMinRise) wish.y = 0;

    // Even a character that stands still goes where a lift or a door takes it.
    const ph::PhVec3d start = m_Controller->getRawPosition();
    const ph::ControllerCollisionFlags flags =
        m_Controller->move(wish, GetLayersCollidingWith(GetGameObject()->GetLayer()), kMinMoveDistance);
    if (hasWish) m_CollisionFlags = flags;
    if (!hasWish && m_Controller->getRawPosition() == start) return;

    Transform& transform = *FindComponent<Transform>();
    const Vector3f center = FromPhysics(m_Controller->getRawPosition().toFloat());
    m_ActorJourney.Start(center, false);
    m_Pace = Magnitude(center - m_SettledCenter) / GetTimeManager().GetDeltaTime();
    transform.SetPosition(transform.GetPosition() + (center - GetWorldCenter()));
    m_SettledCenter = GetWorldCenter();
}

void CharacterController::AdvanceActor(float seconds) {
    if (!m_ActorJourney.IsUnderWay()) return;
    ph::PhActor& actor = *m_Controller->getActor();
    const ph::PhVec3 place = actor.getGlobalPosition();
    const ph::PhVec3 next = ToPhysics(m_ActorJourney.Advance(FromPhysics(place), seconds));
    // The way of a long frame may be left for a single step. The actor skips the part that it cannot walk in that.
    const float way = (next - place).length();
    const float walk = m_Pace * seconds;
    if (way > walk) actor.setGlobalPosition(next - (next - place) * (walk / way));
    actor.moveGlobalPosition(next);
}

}  // namespace vexil
