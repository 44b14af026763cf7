#pragma once

#include "engine/physics/colliders/Collider.h"

namespace vexil {

/// A box along the axes of its transform.
class BoxCollider final : public Collider {
    VEXIL_CLASS(BoxCollider, Collider)
    VEXIL_DECLARE_TRANSFER()
public:
    void CheckConsistency() override;

    /// Full side lengths, before scaling.
    const Vector3f& GetSize() const { return m_Size; }
    void SetSize(const Vector3f& size) { Change(m_Size, size); }

private:
    void FitSize(const Vector3f& extent) override { SetSize(extent * 2); }
    void CreateShapeOfScale(const Vector3f& scale) override;
    void ResizeShape(ph::PhShape& shape, const Vector3f& scale) const override;
    Vector3f GetHalfExtents(const Vector3f& scale) const;

    Vector3f m_Size = Vector3f::kOne;
};

}  // namespace vexil
