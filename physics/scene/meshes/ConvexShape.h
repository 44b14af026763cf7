/*
 * Joins a convex mesh to the query code that shapes over cooked meshes share. The overrides hand
 * the base class the mesh's tree, bounds and vertex normals, and the overlap tests extend its test
 * of the surface to the solid within. The shape refers to its mesh without owning it.
 */
#pragma once

#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/scene/meshes/CookedMeshShape.h"

namespace ph {

/// The solid inside a cooked convex hull.
class ConvexShape final : public CookedMeshShape {
public:
    ConvexShape(RbActor& owner, const CoreShapeDesc& desc, const ConvexGeometry& convex)
        : CookedMeshShape(PhShapeType::kConvex, owner, desc, convex.flags), mesh(convex.mesh) {}

    const ConvexMesh& getConvexMesh() const { return *mesh; }
    void setConvexMesh(const ConvexMesh& value);

    const Spatial::BaseModel& getModel() const override { return mesh->getModel(); }
    const EdgeList* getEdgeList() const override { return mesh->getEdgeList(); }
    PhBounds3 computeLocalBounds() const override { return mesh->getBounds(); }
    PhSphere computeLocalSphere() const override { return checked(mesh->getBoundingSphere()); }

    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    void drawDetails(DebugGeometryBuffer& buffer) const override;
    LowGeometry getLowGeometry() const override;
    // Has to run parallel to the vertices of the model's mesh, since the base class uses one index
    // for both.
    std::span<const PhVec3> getVertexNormals() const override { return mesh->getHull().getVertexNormals(); }

    bool contains(const PhVec3& worldPoint) const;

    // Used without a check, so it must not be null, and the mesh must stay alive until the shape
    // is gone or has been given another.
    const ConvexMesh* mesh;
};

}  // namespace ph
