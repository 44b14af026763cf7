#pragma once

#include <memory>

#include "engine/physics/colliders/Collider.h"
#include "engine/physics/colliders/PhysicsCooker.h"

namespace vexil {

/// A box along the axes of its transform.
///
/// A solid one without thickness is a sheet of triangles: as a box, it would let small and thin things through. If its
/// body is dynamic, it is a thin box.
class BoxCollider final : public Collider {
    VEXIL_CLASS(BoxCollider, Collider)
    VEXIL_DECLARE_TRANSFER()
public:
    ~BoxCollider() override;

    void CheckConsistency() override;

    /// Full side lengths, before scaling.
    const Vector3f& GetSize() const { return m_Size; }
    void SetSize(const Vector3f& size) { Change(m_Size, size); }

private:
    void FitSize(const Vector3f& extent) override { SetSize(extent * 2); }
    void CreateShapeOfScale(const Vector3f& scale) override;
    bool CanResizeShape(const Vector3f& scale) const override;
    void ResizeShape(ph::PhShape& shape, const Vector3f& scale) const override;
    Vector3f GetHalfExtents(const Vector3f& scale) const;
    bool IsFlat(const Vector3f& halfExtents) const;
    bool IsSheet(const Vector3f& halfExtents) const;
    Vector3f GetBoxExtents(const Vector3f& halfExtents) const;

    Vector3f m_Size = Vector3f::kOne;

    // What the shape was made from. The sheet is null for a box.
    std::unique_ptr<PhysicsMesh> m_Sheet;
    mutable Vector3f m_HalfExtents;
};

}  // namespace vexil
