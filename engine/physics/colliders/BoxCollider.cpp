#include "engine/physics/colliders/BoxCollider.h"

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/meshes/PhMeshShape.h"
#include "physics/cooking/Cooking.h"
#include "physics/mesh/stream/MemoryStream.h"

namespace vexil {
namespace {

/// Both sides of a flat box. They lie a little below its middle: a body that begins half in a floor, with its own
/// middle at the same height, is then on top of it and not between the two.
bool CookSheet(const Vector3f& halfExtents, ph::PhStream& cooked) {
    constexpr float kDepth = 1e-4f;
    ph::PhVec3 corner = ToPhysics(halfExtents);
    const int across = ph::largestAxis(-corner);
    corner[across] = 0;
    ph::PhVec3 next = corner;
    next[(across + 1) % 3] *= -1;
    ph::PhVec3 corners[] = {corner, next, -corner, -next};
    for (ph::PhVec3& place : corners) place[across] = -kDepth;
    constexpr ph::TriangleIndices kTriangles[] = {{0, 1, 2}, {0, 2, 3}, {0, 2, 1}, {0, 3, 2}};
    return ph::CookTriangleMeshToStream({ph::PhSimpleTriangleMesh::of(corners, kTriangles)}, cooked);
}

std::unique_ptr<PhysicsMesh> CreateSheet(const Vector3f& halfExtents) {
    ph::MemoryStream cooked;
    if (!CookSheet(halfExtents, cooked)) return nullptr;
    ph::PhPhysicsSDK& sdk = GetPhysicsManager().GetScene().getPhysicsSDK();
    return std::make_unique<PhysicsMesh>(sdk, sdk.createTriangleMesh(cooked), nullptr);
}

}  // namespace

BoxCollider::~BoxCollider() {
    ReleaseShape();  // Before the sheet that it uses.
}

template <class TransferFunction>
void BoxCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Size, "m_Size", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(BoxCollider)

void BoxCollider::CheckConsistency() {
    Super::CheckConsistency();
    if (!IsFinite(m_Size)) m_Size = Vector3f::kZero;
}

Vector3f BoxCollider::GetHalfExtents(const Vector3f& scale) const {
    return Max(Scale(Abs(m_Size), scale) / 2, Vector3f::kOne * kMinExtent);
}

bool BoxCollider::IsFlat(const Vector3f& halfExtents) const {
    const auto& [x, y, z] = halfExtents;
    return (x == kMinExtent) + (y == kMinExtent) + (z == kMinExtent) == 1 && !IsTrigger();
}

bool BoxCollider::IsSheet(const Vector3f& halfExtents) const {
    const Rigidbody* body = FindBody();
    return IsFlat(halfExtents) && (!body || body->IsKinematic());
}

Vector3f BoxCollider::GetBoxExtents(const Vector3f& halfExtents) const {
    // Bodies rest in each other a little, so one without thickness would vanish in the ground.
    constexpr float kCardExtent = 0.005f;
    return IsFlat(halfExtents) ? Max(halfExtents, Vector3f::kOne * kCardExtent) : halfExtents;
}

void BoxCollider::CreateShapeOfScale(const Vector3f& scale) {
    const std::unique_ptr<PhysicsMesh> former = std::move(m_Sheet);  // Its shape still needs it.
    m_HalfExtents = GetHalfExtents(scale);
    m_Sheet = IsSheet(m_HalfExtents) ? CreateSheet(m_HalfExtents) : nullptr;
    if (m_Sheet) {
        ph::PhTriangleMeshShapeDesc desc(m_Sheet->GetTriangleMesh());
        CreateShape(desc);
    } else {
        ph::PhBoxShapeDesc desc(ToPhysics(GetBoxExtents(m_HalfExtents)));
        CreateShape(desc);
    }
}

bool BoxCollider::CanResizeShape(const Vector3f& scale) const {
    return IsSheet(GetHalfExtents(scale)) == (m_Sheet != nullptr);
}

void BoxCollider::ResizeShape(ph::PhShape& shape, const Vector3f& scale) const {
    const Vector3f halfExtents = GetHalfExtents(scale);
    if (!m_Sheet) return shape.is<ph::PhBoxShape>()->setDimensions(ToPhysics(GetBoxExtents(halfExtents)));
    // A turn alone changes the scale by its rounding, which is no reason to cook.
    constexpr float kRelativeTolerance = 1e-5f;
    if (Magnitude(halfExtents - m_HalfExtents) <= kRelativeTolerance * Magnitude(halfExtents)) return;
    ph::MemoryStream cooked;
    if (CookSheet(halfExtents, cooked) && m_Sheet->GetTriangleMesh()->load(cooked)) m_HalfExtents = halfExtents;
}

}  // namespace vexil
