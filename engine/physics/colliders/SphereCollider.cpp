/*
 * Turns a radius and the scale of the transform into the one radius that physics gets. New shapes
 * and resized ones take it from the same calculation, so they cannot disagree.
 */
#include "engine/physics/colliders/SphereCollider.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"
#include "physics/api/shapes/PhShape.h"

namespace vexil {
namespace {

float LargestComponent(const Vector3f& v) {
    return std::max({v.x, v.y, v.z});
}

}  // namespace

template <class TransferFunction>
void SphereCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Radius, "m_Radius", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(SphereCollider)

void SphereCollider::CheckConsistency() {
    Super::CheckConsistency();
    // Infinity and NaN become zero, which `GetScaledRadius` then raises to `kMinExtent`.
    if (!std::isfinite(m_Radius)) m_Radius = 0;
}

void SphereCollider::FitSize(const Vector3f& extent) {
    // Half side lengths of (1, 2, 0.5) give a radius of 2: the sphere spans the longest side.
    SetRadius(LargestComponent(extent));
}

float SphereCollider::GetScaledRadius(const Vector3f& scale) const {
    // A radius of 0.5 at a scale of (1, 3, 2) gives 1.5. A negative radius ends up as
    // `kMinExtent`.
    return std::max(m_Radius * LargestComponent(scale), kMinExtent);
}

void SphereCollider::CreateShapeOfScale(const Vector3f& scale) {
    ph::PhSphereShapeDesc desc(GetScaledRadius(scale));
    CreateShape(desc);
}

void SphereCollider::ResizeShape(ph::PhShape& shape, const Vector3f& scale) const {
    shape.is<ph::PhSphereShape>()->setRadius(GetScaledRadius(scale));
}

}  // namespace vexil
