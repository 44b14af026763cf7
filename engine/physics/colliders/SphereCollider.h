#pragma once

#include "engine/physics/colliders/Collider.h"

namespace vexil {

/// A sphere. It stays one under any scale, and grows with the largest of the three factors.
class SphereCollider final : public Collider {
    VEXIL_CLASS(SphereCollider, Collider)
    VEXIL_DECLARE_TRANSFER()
public:
    void CheckConsistency() override;

    /// Before scaling. Zero leaves a point.
    float GetRadius() const { return m_Radius; }
    void SetRadius(float radius) { Change(m_Radius, radius); }

private:
    void FitSize(const Vector3f& extent) override;
    void CreateShapeOfScale(const Vector3f& scale) override;
    void ResizeShape(ph::PhShape& shape, const Vector3f& scale) const override;
    float GetScaledRadius(const Vector3f& scale) const;

    float m_Radius = 0.5f;
};

}  // namespace vexil
