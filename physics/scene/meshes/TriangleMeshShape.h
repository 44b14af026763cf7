#pragma once

#include "physics/mesh/triangle/TriangleMesh.h"
#include "physics/scene/meshes/CookedMeshShape.h"
#include "physics/scene/meshes/MeshPages.h"

namespace ph {

/// A cooked triangle mesh: a surface without an inside, unless it was cooked as a height field.
class TriangleMeshShape final : public CookedMeshShape {
public:
    TriangleMeshShape(RbActor& owner, const CoreShapeDesc& desc, const TriangleMeshGeometry& geometry);

    const TriangleMesh& getCoreMesh() const { return *mesh; }
    void setMesh(const TriangleMesh& value);

    /// There are none unless the shape is static, in a hardware scene, and its mesh has some.
    MeshPages& getPages() { return pages; }
    const MeshPages& getPages() const { return pages; }

    /// Gives a triangle, moved and turned as the shape is if asked to. On request also the flags of its edges and, for
    /// the active edge that starts at each vertex, the mean of the normals beside it. False for no such triangle.
    bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* edgeFlags, uint32_t feature,
                     bool translate, bool rotate) const;

    /// Reports all the triangles in one batch.
    bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags queryFlags,
                              PhUserEntityReport<uint32_t>& report) const override;

    /// Appends, in world space, the triangles that touch the bounds.
    void appendWorldTriangles(const PhBounds3& worldBounds, std::vector<PhTriangle>& triangles) const;

    bool hasFeatureMaterials() const override { return mesh->hasMaterials(); }
    uint16_t getFeatureMaterial(uint32_t feature) const override;
    uint32_t getOriginalFeature(uint32_t feature) const override;

    const Spatial::BaseModel& getModel() const override { return mesh->getModel(); }
    const EdgeList* getEdgeList() const override { return mesh->getEdgeList(); }
    PhBounds3 computeLocalBounds() const override { return mesh->getBounds(); }
    PhSphere computeLocalSphere() const override { return checked(mesh->getBoundingSphere()); }

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    void drawDetails(DebugGeometryBuffer& buffer) const override;
    void drawActiveEdges(DebugGeometryBuffer& buffer) const;
    LowGeometry getLowGeometry() const override;
    std::span<const PhVec3> getVertexNormals() const override { return mesh->getVertexNormals(); }

    // A body that has come through the surface in one step must still be noticed.
    bool needsExplicitBounds() const override { return true; }
    PhBounds3 getVolumeBounds() const override;
    void onEnterBroadPhase() override;
    void onLeaveBroadPhase() override { pages.releasePageInstances(); }
    void onLocalPoseChanged() override { pages.followShape(); }

    PhTriangle getPlacedTriangle(uint32_t feature, const PhMat34& pose) const;
    void warnOfMissingPages() const;

    const TriangleMesh* mesh;
    MeshPages pages;
};

}  // namespace ph
