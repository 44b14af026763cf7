/*
 * Gives a collider its shape in the physics scene and keeps it in step with the transform, layer,
 * settings and body. A shape joins the actor of its body, or gets an actor of its own, in which
 * case `m_Body` is null. `Refresh` updates a shape in place while its body stays the same, and
 * otherwise calls `Recreate`. That asks the derived class through `CreateShapeOfScale`, which
 * comes back with a description for `CreateShape` or a finished shape for `AdoptShape`. Moves of
 * the transform are queued with the manager instead of being applied at once.
 */
#include "engine/physics/colliders/Collider.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/messages/ContactMessage.h"
#include "engine/render/Primitives.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"

namespace vexil {
namespace {

/// Its address marks the shapes whose user data is a collider. Others keep anything there, even a plain number.
constexpr char kShapeName[] = "Collider";
/// The same for the shapes whose actor's user data is one.
constexpr char kAdoptedShapeName[] = "Adopted collider";

}  // namespace

void Collider::InitializeClass() {
    RegisterMessageMethod<Collider, &Collider::OnTransformChanged>(messages::kOnTransformChanged);
    RegisterMessageMethod<Collider, &Collider::OnLayersChanged>(messages::kOnLayersChanged);
    RegisterMessageMethod<Collider, &Collider::Recreate>(messages::kForceRecreateCollider);
}

// Compares addresses, not text, so an equal name from elsewhere does not match. Any other shape
// gives null.
Collider* Collider::FromShape(const ph::PhShape& shape) {
    if (shape.getName() == kAdoptedShapeName) return static_cast<Collider*>(shape.getActor().userData);
    return shape.getName() == kShapeName ? static_cast<Collider*>(shape.userData) : nullptr;
}

// The count tells one activation from the next: a handle holding 3 stays null after a deactivation
// makes the count 4, even if the collider has a new shape by then.
Collider* Collider::Activation::GetIfCurrent() const {
    Collider* collider = m_Collider.GetIfLoaded();
    return collider && collider->m_Shape && collider->m_DeactivationCount == m_Count ? collider : nullptr;
}

// A virtual call from here no longer reaches an override of `ReleaseOwnActor`, so a class that has
// one must release the shape in its own destructor. This call then finds nothing to do.
Collider::~Collider() {
    ReleaseShape();
    for (Collider* other : m_Ignored) std::erase(other->m_Ignored, this);
}

template <class TransferFunction>
void Collider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_IsTrigger, "m_IsTrigger", kMetaSimple);
    transfer.Align();
    transfer.Transfer(m_Center, "m_Center", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(Collider)

void Collider::ResetWithContext() {
    AABB bounds;
    if (GetGameObject() && GetGameObjectLocalAABB(*GetGameObject(), bounds)) FitTo(bounds);
}

void Collider::FitTo(const AABB& bounds) {
    // The centre goes first, because `FitSize` may read and shift it, as that of the character
    // does. The extent is half a side.
    SetCenter(bounds.m_Center);
    FitSize(bounds.m_Extent);
}

void Collider::CheckConsistency() {
    if (!IsFinite(m_Center)) m_Center = Vector3f::kZero;
}

void Collider::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    Refresh();
}

void Collider::Deactivate(DeactivateOperation operation) {
    // Keeps `Recreate` from making a new shape for a component that is on its way out.
    m_IsBeingRemoved = operation == DeactivateOperation::kComponentRemoval;
    ++m_DeactivationCount;
    ReleaseShape();
}

void Collider::SupportedMessagesDidChange(uint32_t mask) {
    // With a body, the actor is not this collider's, and its group is left alone.
    if (m_Shape && !m_Body) m_Shape->getActor().setGroup(ContactMessage::GetReportGroup(mask));
}

void Collider::ReattachSubtree(const Transform& root) {
    const GameObject* owner = root.GetGameObject();
    for (size_t i = 0; owner && i < owner->GetComponentCount(); ++i) {
        if (!IsClassDerivedFrom(owner->GetComponentClassIDAtIndex(i), kClassID)) continue;
        auto* collider = static_cast<Collider*>(owner->GetComponentAtIndex(i));
        // A collider without a shape gets another try here, even if its body is the same.
        if (collider && (!collider->m_Shape || collider->FindBody() != collider->m_Body)) collider->Recreate();
    }
    for (size_t i = 0; i < root.GetChildCount(); ++i) {
        if (const Transform* child = root.GetChild(i)) ReattachSubtree(*child);
    }
}

// The nearest body wins, beginning with the object itself. One that cannot hold colliders is
// passed over, and the search goes on above it.
Rigidbody* Collider::FindBody() const {
    if (!CanJoinBody()) return nullptr;
    for (const Transform* transform = FindComponent<Transform>(); transform; transform = transform->GetParent()) {
        Rigidbody* body = transform->FindComponent<Rigidbody>();
        if (body && body->CanHoldColliders()) return body;
    }
    return nullptr;
}

void Collider::Refresh() {
    m_ReadNode.RemoveFromList();
    if (m_Shape && FindBody() == m_Body) {
        UpdateShape();
    } else {
        Recreate();
    }
}

void Collider::Recreate() {
    const Transform* transform = FindComponent<Transform>();
    const bool canHaveShape = IsActive() && !m_IsBeingRemoved && transform;
    // With an unchanged body the old shape stays, so that `CreateShape` can replace it within its
    // actor. Another body means another actor, so the shape has to go first.
    if (!canHaveShape || FindBody() != m_Body) ReleaseShape();
    if (!canHaveShape) return;
    CreateShapeOfScale(Abs(transform->GetLossyScale()));
    // Set last, since `ReleaseShape` clears it. `OnTransformChanged` uses it to try again.
    m_HasFailed = !m_Shape;
}

void Collider::CreateShape(ph::PhShapeDesc& desc) {
    // Must come before the pose, which depends on the body.
    m_Body = FindBody();
    desc.localPose = GetPoseInActor();
    desc.group = static_cast<uint16_t>(GetGameObject()->GetLayer());
    desc.shapeFlags.set(ph::PhShapeFlag::kTrigger, m_IsTrigger);
    desc.shapeFlags.set(ph::PhShapeFlag::kDisableRaycasting, IsHiddenFromRays());
    desc.userData = this;
    desc.name = kShapeName;

    if (m_Shape) {
        ReplaceShape(desc);
    } else if (m_Body) {
        ph::PhActor* actor = m_Body->GetOrCreateActor();
        m_Shape = actor ? actor->createShape(desc) : nullptr;
    } else {
        const ph::PhActor* actor = GetPhysicsManager().GetScene().createActor(
            {.globalPose = GetWorldPose(*FindComponent<Transform>()).toMatrix(),
             .group = ContactMessage::GetReportGroup(GetGameObject()->GetSupportedMessages()),
             .shapes = {&desc}});
        m_Shape = actor ? actor->getShapes().front() : nullptr;
    }
    // Also clears `m_Body`, which was set above, so that no body is noted without a shape.
    if (!m_Shape) return ForgetShape();

    if (m_Body) m_Body->m_Colliders.push_back(m_BodyNode);
    // The flags belong to a pair of shapes, so a new shape needs them again. If the other has none
    // yet, the pair is set when that one is made.
    for (const Collider* other : m_Ignored) ApplyIgnored(*other, true);
    WakeAffectedBodies();
}

void Collider::ReplaceShape(const ph::PhShapeDesc& desc) {
    ph::PhActor& actor = m_Shape->getActor();
    if (!m_Body) actor.setGlobalPose(GetWorldPose(*FindComponent<Transform>()).toMatrix());
    if (ph::PhShape* shape = actor.replaceShape(*m_Shape, desc)) {
        m_Shape = shape;
    } else {
        // The old shape does not outlive a failed replacement, and `CreateShape` then sees null.
        ReleaseShape();
    }
}

void Collider::AdoptShape(ph::PhShape& shape) {
    m_Shape = &shape;
    shape.setName(kAdoptedShapeName);
    shape.getActor().userData = this;
    SupportedMessagesDidChange(GetGameObject()->GetSupportedMessages());
    for (const Collider* other : m_Ignored) ApplyIgnored(*other, true);
}

void Collider::UpdateShape() {
    const Transform& transform = *FindComponent<Transform>();
    const ph::PhPose worldPose = GetWorldPose(transform);
    const Vector3f scale = Abs(transform.GetLossyScale());
    // A transform that is not finite leaves the shape as it was.
    if (!worldPose.isFinite() || !IsFinite(scale)) return;
    if (!CanResizeShape(scale)) return Recreate();

    if (!m_Body) m_Shape->getActor().setGlobalPose(worldPose.toMatrix());
    m_Shape->setLocalPose(GetPoseInActor());
    ResizeShape(*m_Shape, scale);
    m_Shape->setGroup(static_cast<uint16_t>(GetGameObject()->GetLayer()));
    m_Shape->setFlag(ph::PhShapeFlag::kTrigger, m_IsTrigger);
    m_Shape->setFlag(ph::PhShapeFlag::kDisableRaycasting, IsHiddenFromRays());
    WakeAffectedBodies();
}

void Collider::ReleaseShape() {
    // Comes before the early return, so that a collider without a shape also stops waiting for
    // another try.
    m_HasFailed = false;
    if (!m_Shape) return;
    ph::PhActor& actor = m_Shape->getActor();
    if (!m_Body) {
        ReleaseOwnActor(actor);
    } else {
        actor.releaseShape(*m_Shape);
        // Needs `m_Body`, so `ForgetShape` comes last.
        m_Body->CollidersDidChange();
    }
    ForgetShape();
}

void Collider::ReleaseOwnActor(ph::PhActor& actor) {
    actor.getScene().releaseActor(actor);
}

void Collider::ForgetShape() {
    m_Shape = nullptr;
    m_Body = nullptr;
    m_BodyNode.RemoveFromList();
    m_ReadNode.RemoveFromList();
}

void Collider::WakeAffectedBodies() {
    if (m_Body) {
        m_Body->CollidersDidChange();
    } else {
        GetPhysicsManager().WakeBodiesTouching(m_Shape->getWorldBounds());
    }
}

// A flat box, for example, is a sheet on a kinematic body but a thin box on a dynamic one.
void Collider::BodyKindDidChange() {
    // At once, as the body may be pushed next, and turns by the mass of its shapes.
    if (!CanResizeShape(Abs(FindComponent<Transform>()->GetLossyScale()))) Recreate();
}

ph::PhMat34 Collider::GetPoseInActor() const {
    const Transform& transform = *FindComponent<Transform>();
    // The scale keeps its sign here, unlike for the size: a centre at x = 1 under a scale of -2
    // lies at -2.
    const ph::PhPose centered{.p = ToPhysics(Scale(m_Center, transform.GetLossyScale()))};
    if (!m_Body || m_Body->GetGameObject() == GetGameObject()) return centered.toMatrix();
    // Without rotation or scale, a body at x = 10 and a collider at x = 12 with its centre at 0.5
    // give 2.5.
    return GetWorldPose(m_Body->GetTransform()).inverseTimes(GetWorldPose(transform) * centered).toMatrix();
}

bool Collider::IsHiddenFromRays() const {
    return m_IsTrigger && !GetPhysicsManager().GetRaycastsHitTriggers();
}

void Collider::SetIgnored(Collider& other, bool ignore) {
    // Both lists always name each other, and this check keeps them free of duplicates.
    if (ignore == (std::ranges::find(m_Ignored, &other) != m_Ignored.end())) return;
    if (ignore) {
        m_Ignored.push_back(&other);
        other.m_Ignored.push_back(this);
    } else {
        std::erase(m_Ignored, &other);
        std::erase(other.m_Ignored, this);
    }
    ApplyIgnored(other, ignore);
}

void Collider::ApplyIgnored(const Collider& other, bool ignore) const {
    if (!m_Shape || !other.m_Shape) return;
    const ph::PhContactPairFlags flags = ignore ? ph::PhContactPairFlag::kIgnorePair : ph::PhContactPairFlags();
    GetPhysicsManager().GetScene().setShapePairFlags(*m_Shape, *other.m_Shape, flags);
}

void Collider::OnTransformChanged(int32_t changes) {
    // A move alone cannot mend a failed shape, but a new scale or parent may.
    if (m_HasFailed && (changes & (kScaleChanged | kParentChanged))) GetPhysicsManager().QueueTransformRead(m_ReadNode);
    if (!m_Shape) return;
    // A shape moves with its body by itself.
    const bool movedWithBody =
        m_Body && (m_Body->GetGameObject() == GetGameObject() || GetPhysicsManager().IsWritingTransforms());
    // A child that a script moves against its body is read again, but not one moved while the
    // manager writes transforms. A new scale or parent always counts, as it may change the size or
    // the body.
    if (!movedWithBody || (changes & (kScaleChanged | kParentChanged))) {
        GetPhysicsManager().QueueTransformRead(m_ReadNode);
    }
}

void Collider::OnLayersChanged() {
    // The message also comes for a new tag.
    if (m_Shape && m_Shape->getGroup() != GetGameObject()->GetLayer()) Refresh();
}

}  // namespace vexil
