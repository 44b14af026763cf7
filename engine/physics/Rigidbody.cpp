#include "engine/physics/Rigidbody.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/Log.h"
#include "engine/object/DefineTransfer.h"
#include "engine/physics/Joint.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/physics/messages/ContactMessage.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/meshes/PhMeshShape.h"

namespace vexil {
namespace {

constexpr float kMinMass = 1e-7f;
constexpr float kMaxMass = 1e9f;
/// In rad/s, half a turn in a usual step: fast enough for every ball that rolls down a hill, which the library's own
/// limit of 7 would brake.
constexpr float kMaxAngularVelocity = 157;
/// For balls alone: a marble that rolls at 2 m/s turns faster than that.
constexpr float kMaxBallAngularVelocity = 1000;
constexpr int32_t kWholePose = kPositionChanged | kRotationChanged;

/// Its address marks the actors whose user data is a body.
constexpr char kActorName[] = "Rigidbody";

/// One value that is not a number would spread to everything the body touches.
template <class PhysicsValue>
bool CheckFinite(const PhysicsValue& value, const Rigidbody& body) {
    if (!value.isFinite()) LogError("A rigid body was given a value that is not finite.", body.GetInstanceID());
    return value.isFinite();
}

void SetBodyFlag(ph::PhActor& actor, ph::PhBodyFlag flag, bool on) {
    if (on) {
        actor.raiseBodyFlag(flag);
    } else {
        actor.clearBodyFlag(flag);
    }
}

bool IsSolid(const ph::PhShape* shape) {
    return !shape->getFlag(ph::PhShapeFlag::kTrigger).any();
}

bool IsSolidWithoutVolume(const ph::PhShape* shape) {
    const auto* mesh = shape->is<ph::PhTriangleMeshShape>();
    return mesh && IsSolid(shape) && !(mesh->getTriangleMesh().getMassProperties().mass > 0);
}

}  // namespace

void Rigidbody::InitializeClass() {
    RegisterMessageMethod<Rigidbody, &Rigidbody::OnTransformChanged>(messages::kOnTransformChanged);
}

Rigidbody* Rigidbody::FromActor(const ph::PhActor& actor) {
    return actor.getName() == kActorName ? static_cast<Rigidbody*>(actor.userData) : nullptr;
}

Rigidbody::~Rigidbody() {
    ReleaseActor();
}

template <class TransferFunction>
void Rigidbody::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Mass, "m_Mass", kMetaSimple);
    transfer.Transfer(m_Drag, "m_Drag", kMetaSimple);
    transfer.Transfer(m_AngularDrag, "m_AngularDrag", kMetaSimple);
    transfer.Transfer(m_UseGravity, "m_UseGravity", kMetaSimple);
    transfer.Transfer(m_IsKinematic, "m_IsKinematic", kMetaSimple);
    transfer.Transfer(m_Interpolate, "m_Interpolate", kMetaSimple);
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(Rigidbody)

void Rigidbody::CheckConsistency() {
    // Written so that a value that is not a number also ends up in range.
    m_Mass = std::fmin(std::fmax(m_Mass, kMinMass), kMaxMass);
    m_Drag = std::fmax(m_Drag, 0.0f);
    m_AngularDrag = std::fmax(m_AngularDrag, 0.0f);
}

Transform& Rigidbody::GetTransform() const {
    return *FindComponent<Transform>();
}

void Rigidbody::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    if (!IsActive() || !GetOrCreateActor()) return;
    ApplySettings();
    Collider::ReattachSubtree(GetTransform());
}

void Rigidbody::Deactivate(DeactivateOperation operation) {
    m_IsBeingRemoved = operation == DeactivateOperation::kComponentRemoval;
    if (!m_Actor) return;
    // A body that survives a level load moves on after it.
    if (operation == DeactivateOperation::kLevelLoad) {
        HoldMotion();
    } else {
        m_HeldVelocity = m_HeldSpin = {};
    }

    // Not those below the transform: one that was moved elsewhere since the last step is still a part of this body.
    const std::vector<Collider*> orphans = ListColliders();
    for (Joint& joint : m_Joints) joint.Suspend();
    ReleaseActor();
    for (Collider* collider : orphans) collider->Recreate();
}

void Rigidbody::SupportedMessagesDidChange(uint32_t mask) {
    if (m_Actor) m_Actor->setGroup(ContactMessage::GetReportGroup(mask));
}

ph::PhActor* Rigidbody::GetOrCreateActor() {
    if (m_Actor || !FindComponent<Transform>()) return m_Actor;

    NoteTransform(kWholePose);
    ph::BodyDescriptor body{.massSpaceInertia = ph::PhVec3(m_Mass),
                            .mass = m_Mass,
                            .linearVelocity = ToPhysics(m_HeldVelocity),
                            .angularVelocity = ToPhysics(m_HeldSpin),
                            .maxAngularVelocity = kMaxAngularVelocity};
    body.flags.set(ph::PhBodyFlag::kKinematic, m_IsKinematic);
    m_Actor = GetPhysicsManager().GetScene().createActor(
        {.globalPose = GetWorldPose(GetTransform()).toMatrix(),
         .body = &body,
         .group = ContactMessage::GetReportGroup(GetGameObject()->GetSupportedMessages()),
         .userData = this,
         .name = kActorName,
         .type = ph::PhActorDescType::kShapeless});
    for (Joint& joint : m_Joints) joint.QueueRefresh();
    return m_Actor;
}

std::vector<Collider*> Rigidbody::ListColliders() {
    std::vector<Collider*> colliders;
    for (Collider& collider : m_Colliders) colliders.push_back(&collider);
    return colliders;
}

void Rigidbody::ReleaseActor() {
    if (!m_Actor) return;
    for (Joint& joint : m_Joints) joint.ReleasePhysicsJoint();
    while (!m_Colliders.empty()) m_Colliders.front().ForgetShape();
    m_Actor->getScene().releaseActor(*m_Actor);
    m_Actor = nullptr;

    EndJourneys();
    m_PartsToWrite = 0;
    for (ListNode<Rigidbody>* node : {&m_ReadNode, &m_MassNode, &m_WriteNode, &m_InterpolationNode, &m_JourneyNode})
        node->RemoveFromList();
}

void Rigidbody::ApplySettings() {
    const bool wasKinematic = m_Actor->readBodyFlag(ph::PhBodyFlag::kKinematic);
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kKinematic, m_IsKinematic);
    if (m_IsKinematic != wasKinematic) {
        for (Collider* collider : ListColliders()) collider->BodyKindDidChange();
    }
    if (!m_IsKinematic) EndJourneys();
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kDisableGravity, !m_UseGravity);
    HoldInNothing();
    m_Actor->setLinearDamping(m_Drag);
    m_Actor->setAngularDamping(m_AngularDrag);
    CollidersDidChange();

    if (!m_Interpolate) {
        m_InterpolationNode.RemoveFromList();
    } else if (!m_InterpolationNode.IsInList()) {
        RememberPose();
        GetPhysicsManager().AddInterpolatedBody(m_InterpolationNode);
    }
}

void Rigidbody::HoldMotion() {
    if (m_Actor->readBodyFlag(ph::PhBodyFlag::kFrozenPosition)) return;
    m_HeldVelocity = GetVelocity();
    m_HeldSpin = GetAngularVelocity();
}

// A body scaled to nothing must neither tumble about nor push others in its place, as all children of one parent then
// are. With a size again, it goes on as it moved before. One that is only flat, as in a 2D game, still has room.
void Rigidbody::HoldInNothing() {
    constexpr float kNothing = 1e-4f;
    const Vector3f scale = Abs(GetTransform().GetLossyScale());
    const bool isHeld = (scale.x < kNothing) + (scale.y < kNothing) + (scale.z < kNothing) > 1;
    if (isHeld == m_Actor->readBodyFlag(ph::PhBodyFlag::kFrozenPosition)) return;
    if (isHeld) HoldMotion();
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kFrozenPosition, isHeld);
    SetBodyFlag(*m_Actor, ph::PhBodyFlag::kFrozenRotation, isHeld);
    if (isHeld) return;
    SetVelocity(m_HeldVelocity);
    SetAngularVelocity(m_HeldSpin);
}

void Rigidbody::CollidersDidChange() {
    GetPhysicsManager().QueueMassUpdate(m_MassNode);
    WakeUp();
}

void Rigidbody::QueueRiders(const Transform& carrier) {
    for (size_t i = 0; i < carrier.GetChildCount(); ++i) {
        const Transform* child = carrier.GetChild(i);
        if (!child) continue;
        Rigidbody* body = child->FindComponent<Rigidbody>();
        if (body && body->m_Actor && body->m_IsKinematic) GetPhysicsManager().QueueMassUpdate(body->m_MassNode);
        QueueRiders(*child);
    }
}

// A dynamic body would be pushed along for ever by a kinematic one that it carries.
void Rigidbody::LetCarrierBe(ph::PhActor& rider, const Transform* parent, PPtr<Rigidbody>& carrier) {
    // Flags need shapes on both sides. A body that gets some later comes here again.
    if (rider.getNbShapes() == 0) return;
    const auto setFlags = [&rider](Rigidbody* body, ph::PhContactPairFlags flags) {
        if (body && body->m_Actor && body->m_Actor->getNbShapes() != 0)
            GetPhysicsManager().GetScene().setActorPairFlags(rider, *body->m_Actor, flags);
    };
    Rigidbody* found = nullptr;
    for (const Transform* above = parent; above && !found; above = above->GetParent()) {
        Rigidbody* body = above->FindComponent<Rigidbody>();
        if (body && body->IsSimulated()) found = body;
    }
    if (carrier != found) setFlags(carrier.GetIfLoaded(), {});
    carrier = found;
    setFlags(found, ph::PhContactPairFlag::kNoResponse);
}

void Rigidbody::UpdateMass() {
    if (!m_MassNode.IsInList()) return;
    m_MassNode.RemoveFromList();
    LetCarrierBe(*m_Actor, m_IsKinematic ? GetTransform().GetParent() : nullptr, m_Carrier);
    QueueRiders(GetTransform());
    const auto shapes = m_Actor->getShapes();
    const bool isBall = shapes.size() == 1 && shapes[0]->getType() == ph::PhShapeType::kSphere;
    m_Actor->setMaxAngularVelocity(isBall ? kMaxBallAngularVelocity : kMaxAngularVelocity);
    // A body held without a size would be so easy to turn that it flings away others that hang on it.
    const bool hasSize = !m_Actor->readBodyFlag(ph::PhBodyFlag::kFrozenPosition);
    if (hasSize && std::ranges::any_of(shapes, IsSolid) && std::ranges::none_of(shapes, IsSolidWithoutVolume)) {
        m_Actor->updateMassFromShapes(0, m_Mass);
        return;
    }
    // Triggers and flat meshes have no substance to take an inertia from.
    m_Actor->setMass(m_Mass);
    m_Actor->setMassSpaceInertiaTensor(ph::PhVec3(m_Mass));
    m_Actor->setCMassOffsetLocalPose({});
}

bool Rigidbody::IsSleeping() const {
    return !m_Actor || m_Actor->isSleeping();
}

void Rigidbody::WakeUp() {
    if (!m_Actor) return;
    m_Actor->wakeUp();
    // Only a move keeps a kinematic body awake, and triggers are tested only around bodies that are.
    if (m_IsKinematic) m_Actor->moveGlobalPosition(m_Actor->getGlobalPosition());
}

Vector3f Rigidbody::GetPosition() {
    ReadTransform();
    return m_Actor ? FromPhysics(m_Actor->getGlobalPosition()) : GetTransform().GetPosition();
}

Quaternionf Rigidbody::GetRotation() {
    ReadTransform();
    return m_Actor ? FromPhysics(m_Actor->getGlobalOrientationQuat()) : GetTransform().GetRotation();
}

void Rigidbody::SetPosition(const Vector3f& position) {
    ReadTransform();
    if (!CheckFinite(ToPhysics(position), *this)) return;
    if (m_Actor) PlacePosition(position);
    WriteTransform(kPositionChanged, {position, {}});
}

void Rigidbody::SetRotation(const Quaternionf& rotation) {
    ReadTransform();
    if (!CheckFinite(ToPhysics(rotation), *this)) return;
    if (m_Actor) PlaceRotation(rotation);
    WriteTransform(kRotationChanged, {{}, NormalizeQuaternionSafe(rotation)});
}

void Rigidbody::MovePosition(const Vector3f& position) {
    ReadTransform();
    if (!CheckFinite(ToPhysics(position), *this)) return;
    if (!m_Actor || !m_IsKinematic) return GetTransform().SetPosition(position);
    GoTo(position, m_PositionJourney, kPositionChanged);
}

void Rigidbody::MoveRotation(const Quaternionf& rotation) {
    ReadTransform();
    if (!CheckFinite(ToPhysics(rotation), *this)) return;
    const Quaternionf unit = NormalizeQuaternionSafe(rotation);
    if (!m_Actor || !m_IsKinematic) return GetTransform().SetRotation(unit);
    GoTo(unit, m_RotationJourney, kRotationChanged);
}

template <class T>
void Rigidbody::GoTo(const T& goal, Journey<T>& journey, int32_t part) {
    const bool isInStep = GetTimeManager().IsInFixedStep();
    EndJourney(journey, part);
    journey.Start(goal, isInStep);
    (isInStep ? m_PartsToMove : m_PartsToShow) |= part;
    GetPhysicsManager().AddTravellingBody(m_JourneyNode);
}

void Rigidbody::EndJourneys() {
    EndJourney(m_PositionJourney, kPositionChanged);
    EndJourney(m_RotationJourney, kRotationChanged);
}

template <class T>
void Rigidbody::EndJourney(Journey<T>& journey, int32_t part) {
    journey.Stop();
    m_PartsToMove &= ~part;
    m_PartsToShow &= ~part;
}

void Rigidbody::Travel(float stepSeconds) {
    const auto [position, rotation] = GetActorPose();
    if (m_PositionJourney.IsUnderWay())
        m_Actor->moveGlobalPosition(ToPhysics(m_PositionJourney.Advance(position, stepSeconds)));
    if (m_RotationJourney.IsUnderWay())
        m_Actor->moveGlobalOrientationQuat(ToPhysics(m_RotationJourney.Advance(rotation, stepSeconds)));
}

void Rigidbody::PlacePosition(const Vector3f& position) {
    EndJourney(m_PositionJourney, kPositionChanged);
    m_Actor->setGlobalPosition(ToPhysics(position));
    m_PreviousPose.position = position;
    m_WasPut = true;
    WakeUp();
}

void Rigidbody::PlaceRotation(const Quaternionf& rotation) {
    EndJourney(m_RotationJourney, kRotationChanged);
    m_Actor->setGlobalOrientationQuat(ToPhysics(rotation));
    m_PreviousPose.rotation = GetActorPose().rotation;
    WakeUp();
}

Vector3f Rigidbody::GetVelocity() const {
    return m_Actor ? FromPhysics(m_Actor->getLinearVelocity()) : Vector3f::kZero;
}

Vector3f Rigidbody::GetAngularVelocity() const {
    return m_Actor ? FromPhysics(m_Actor->getAngularVelocity()) : Vector3f::kZero;
}

void Rigidbody::SetVelocity(const Vector3f& velocity) {
    if (!IsSimulated() || !CheckFinite(ToPhysics(velocity), *this)) return;
    m_Actor->setLinearVelocity(ToPhysics(velocity));
    m_HeldVelocity = velocity;
}

void Rigidbody::SetAngularVelocity(const Vector3f& velocity) {
    if (!IsSimulated() || !CheckFinite(ToPhysics(velocity), *this)) return;
    m_Actor->setAngularVelocity(ToPhysics(velocity));
    m_HeldSpin = velocity;
}

void Rigidbody::AddForceAndTorque(const Vector3f& force, const Vector3f& torque) {
    GetPhysicsManager().ReadBodies();
    if (!IsSimulated() || !CheckFinite(ToPhysics(force + torque), *this)) return;
    // Adding a zero would keep the body awake.
    if (force != Vector3f::kZero) m_Actor->addForce(ToPhysics(force));
    if (torque != Vector3f::kZero) m_Actor->addTorque(ToPhysics(torque));
}

void Rigidbody::OnTransformChanged(int32_t changes) {
    if (!m_Actor || m_IsWritingTransform) return;
    if (changes & kScaleChanged) {
        HoldInNothing();
        for (Joint& joint : m_Joints) joint.FollowScales();
    }
    PhysicsManager& manager = GetPhysicsManager();
    m_IsMovedInStep = GetTimeManager().IsInFixedStep();
    m_IsMovedByPhysics = manager.IsWritingTransforms();
    // If a body above this one has moved, this one may still have a motion of its own.
    const int32_t ownParts = !manager.IsWritingTransforms() ? 0 : m_IsKinematic ? m_PartsToWrite : kWholePose;
    if (ownParts != 0) {
        m_PartsToWrite = ownParts;
        manager.QueueTransformWrite(m_WriteNode);
    }
    if (ownParts != kWholePose) manager.QueueTransformRead(m_ReadNode);
}

// A kinematic body pushes and carries as the parents that take it along do. If scripts put those elsewhere, it strikes
// nothing on its way, nor if they turn them: a character walks, but looks another way at once.
template <class T>
bool Rigidbody::GoesAlong(const T& goal, Journey<T>& journey, int32_t part) {
    if (!m_IsKinematic) return false;
    if ((m_PartsToMove | m_PartsToShow) & part) return true;  // It was told where to go.
    const CharacterController* walker = nullptr;
    const Transform* parent = part == kPositionChanged ? GetTransform().GetParent() : nullptr;
    for (; parent && !walker; parent = parent->GetParent()) walker = parent->FindComponent<CharacterController>();
    if (!m_IsMovedByPhysics && (!walker || walker->WasPut())) return false;
    journey.Start(goal, m_IsMovedInStep);
    GetPhysicsManager().AddTravellingBody(m_JourneyNode);
    return true;
}

// Only the part that changed is taken: the other may be on its way somewhere, or shown between two steps.
void Rigidbody::ReadTransform() {
    if (!m_ReadNode.IsInList()) return;
    m_ReadNode.RemoveFromList();
    const Pose before = m_TransformPose;
    const Pose localBefore = m_LocalPose;
    NoteTransform(kWholePose);
    const auto [position, rotation] = m_TransformPose;
    if (position != before.position) {
        const bool isCarried = m_LocalPose.position == localBefore.position;
        if (!isCarried || !GoesAlong(position, m_PositionJourney, kPositionChanged)) TakePosition(before.position);
    }
    if (m_Actor && rotation != before.rotation) {
        const bool isCarried = m_LocalPose.rotation == localBefore.rotation;
        if (isCarried && GoesAlong(rotation, m_RotationJourney, kRotationChanged)) return;
        if (CheckFinite(ToPhysics(rotation), *this)) PlaceRotation(rotation);
    }
}

// Between two steps the transform lags behind the body, which must not lose height by that if a script moves it.
void Rigidbody::TakePosition(const Vector3f& before) {
    constexpr float kRounding = 5e-7f;
    const Vector3f now = m_TransformPose.position;
    Vector3f place = m_PositionJourney.IsUnderWay() ? m_PositionJourney.GetGoal() : GetActorPose().position;
    Vector3f previousPlace = m_PreviousPose.position;
    for (int axis = 0; axis < 3; ++axis) {
        if (m_Interpolate && std::abs(now[axis] - before[axis]) <= kRounding * Magnitude(now)) continue;
        place[axis] = previousPlace[axis] = now[axis];
    }
    if (!CheckFinite(ToPhysics(place), *this)) return;
    PlacePosition(place);
    m_PreviousPose.position = previousPlace;
}

void Rigidbody::NoteTransform(int32_t parts) {
    const Transform& transform = GetTransform();
    Pose pose;
    transform.GetPositionAndRotation(pose.position, pose.rotation);
    if (parts & kPositionChanged) {
        m_TransformPose.position = pose.position;
        m_LocalPose.position = transform.GetLocalPosition();
    }
    if (parts & kRotationChanged) {
        m_TransformPose.rotation = pose.rotation;
        m_LocalPose.rotation = transform.GetLocalRotation();
    }
}

Rigidbody::Pose Rigidbody::GetActorPose() const {
    return {FromPhysics(m_Actor->getGlobalPosition()), FromPhysics(m_Actor->getGlobalOrientationQuat())};
}

// The pose that a kinematic body took from its transform is not written back: that would blur the local values.
void Rigidbody::DidSimulate() {
    // A body in a wall is shown outside at once: from halfway out, a script would go on through the wall.
    if (std::exchange(m_WasPut, false))
        m_PreviousPose.position = GetActorPose().position - GetVelocity() * GetTimeManager().GetFixedDeltaTime();
    m_PartsToWrite = m_IsKinematic ? std::exchange(m_PartsToMove, 0) : kWholePose;
    if (m_PartsToWrite != 0) GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::QueueGoals() {
    if (m_PartsToShow == 0) return;
    m_PartsToWrite = std::exchange(m_PartsToShow, 0);
    RememberPose();
    GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::QueueInterpolation() {
    if (m_PartsToWrite != 0 && m_PreviousPose != GetActorPose()) GetPhysicsManager().QueueTransformWrite(m_WriteNode);
}

void Rigidbody::WriteTransform(float fraction) {
    m_WriteNode.RemoveFromList();
    Pose pose = GetActorPose();
    if (m_Interpolate && fraction < 1) {
        pose.position = Lerp(m_PreviousPose.position, pose.position, fraction);
        pose.rotation = Slerp(m_PreviousPose.rotation, pose.rotation, fraction);
    }
    if (m_PositionJourney.IsUnderWay()) pose.position = m_PositionJourney.GetGoal();
    if (m_RotationJourney.IsUnderWay()) pose.rotation = m_RotationJourney.GetGoal();
    WriteTransform(m_PartsToWrite, pose);
}

void Rigidbody::WriteTransform(int32_t parts, const Pose& pose) {
    m_IsWritingTransform = true;
    if (parts == kPositionChanged) {
        GetTransform().SetPosition(pose.position);
    } else if (parts == kRotationChanged) {
        GetTransform().SetRotation(pose.rotation);
    } else {
        GetTransform().SetPositionAndRotation(pose.position, pose.rotation);
    }
    m_IsWritingTransform = false;
    // Changes by a body above are still to be read.
    NoteTransform(parts);
}

}  // namespace vexil
