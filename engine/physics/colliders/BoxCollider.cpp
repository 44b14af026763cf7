#include "engine/physics/colliders/BoxCollider.h"

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "physics/api/shapes/PhShape.h"

namespace vexil {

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

void BoxCollider::CreateShapeOfScale(const Vector3f& scale) {
    ph::PhBoxShapeDesc desc(ToPhysics(GetHalfExtents(scale)));
    CreateShape(desc);
}

void BoxCollider::ResizeShape(ph::PhShape& shape, const Vector3f& scale) const {
    shape.is<ph::PhBoxShape>()->setDimensions(ToPhysics(GetHalfExtents(scale)));
}

}  // namespace vexil
