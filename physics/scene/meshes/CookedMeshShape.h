#pragma once

#include "physics/geo/RayTests.h"
#include "physics/scene/shapes/Shape.h"
#include "physics/spatial/Model.h"

namespace ph {

class EdgeList;

/// What the convex and the triangle mesh shape share: both answer queries from the tree over a cooked mesh's
/// triangles. The mesh is used at the size at which it was cooked.
class CookedMeshShape : public Shape {
public:
    PhMeshShapeFlags getMeshFlags() const override { return meshFlags; }
    void setMeshFlags(PhMeshShapeFlags value) { meshFlags = value; }

    virtual const Spatial::BaseModel& getModel() const = 0;
    /// Of the model's triangles. The mesh builds it when it is first asked.
    virtual const EdgeList* getEdgeList() const = 0;

    /// Call when the mesh's data was replaced. The shape's pairs start anew at the next substep.
    void onMeshChanged() override;

    // Whether the volume touches one of the triangles.
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

protected:
    CookedMeshShape(PhShapeType shapeType, RbActor& owner, const CoreShapeDesc& desc, PhMeshShapeFlags initialFlags)
        : Shape(shapeType, owner, desc), meshFlags(initialFlags) {}

    /// `tolerance` widens the triangles, so that no ray slips between two of them.
    std::optional<SurfaceHit> intersectTriangles(const RayCast& cast, TriangleSides sides, float tolerance) const;

    /// If the parameters ask for them.
    void drawVertexNormals(DebugGeometryBuffer& buffer, uint32_t color) const;

private:
    virtual std::span<const PhVec3> getVertexNormals() const = 0;
    LowGeometry getLowGeometry() const override = 0;

    PhVec3 normalAt(const FacePoint& place, bool smooth) const;

    template <typename Volume>
    bool touchesTriangles(const Volume& worldVolume) const;

    PhMeshShapeFlags meshFlags;
};

}  // namespace ph
