#pragma once

#include <memory>

#include "base/math/Matrix4x4.h"
#include "engine/mesh/MeshLink.h"
#include "engine/physics/colliders/Collider.h"

namespace vexil {

class CollisionMesh;

/// The triangles of a mesh, which collide from the front only and never with other triangles, or their convex hull.
///
/// Unscaled colliders share the mesh's cooked form. A scaled one cooks its own, and again whenever the scale changes.
/// Changes to the mesh are picked up when the collider is given the mesh again.
class MeshCollider final : public Collider {
    VEXIL_CLASS(MeshCollider, Collider)
    VEXIL_DECLARE_TRANSFER()
public:
    static void InitializeClass();

    ~MeshCollider() override;

    /// Takes the mesh of the `MeshFilter` beside it, unless it has one.
    void ResetWithContext() override;

    PPtr<Mesh> GetSharedMesh() const { return m_Mesh; }
    void SetSharedMesh(PPtr<Mesh> mesh);

    void SetConvex(bool convex) { Change(m_Convex, convex); }

private:
    void CreateShapeOfScale(const Vector3f& scale) override;
    bool CanResizeShape(const Vector3f& scale) const override;
    void ResizeShape(ph::PhShape&, const Vector3f&) const override {}

    std::shared_ptr<CollisionMesh> Cook(Mesh& mesh, uint32_t scaleKind) const;
    void OnMeshDeleted();

    PPtr<Mesh> m_Mesh;
    bool m_Convex = false;

    // What the shape was made from.
    MeshLink m_Link{*this};
    std::shared_ptr<CollisionMesh> m_Cooked;
    Matrix4x4f m_CookedScale;
};

}  // namespace vexil
