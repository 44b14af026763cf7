#pragma once

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/dynamics/DynShape.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

/// A shared height field, at scales and with holes of its own. Its features are the numbers of the grid's triangles.
class HeightFieldShape final : public Shape {
public:
    static constexpr uint16_t kNoMaterial = 0xffff;

    HeightFieldShape(RbActor& owner, const CoreShapeDesc& desc, const HeightFieldGeometry& geometry);

    const HeightField& getHeightField() const { return *field; }
    void setHeightField(const HeightField& value);
    void onMeshChanged() override { setHeightField(*field); }

    /// The field as this shape sees it, in the shape's frame.
    const LowHeightField& getSurface() const { return surface; }

    // The setters report an unusable value, and keep it.

    float getHeightScale() const { return surface.getDesc().heightScale; }
    float getRowScale() const { return surface.getDesc().rowScale; }
    float getColumnScale() const { return surface.getDesc().columnScale; }
    void setHeightScale(float value);
    void setRowScale(float value);
    void setColumnScale(float value);

    /// The nine bits of a material index for which a sample has no room.
    uint16_t getMaterialIndexHighBits() const { return materialIndexHighBits; }
    void setMaterialIndexHighBits(uint16_t bits);
    uint16_t getHoleMaterial() const { return surface.getDesc().holeMaterial; }
    void setHoleMaterial(uint16_t material);
    PhMeshShapeFlags getMeshFlags() const override { return meshFlags; }
    void setMeshFlags(PhMeshShapeFlags value);

    // The surface at a point of the shape's frame. Beside the grid the answers are 0, `kNoMaterial` and zero vectors.

    bool isShapePointOnHeightField(float x, float z) const { return surface.isInsideExtents({x, 0, z}); }
    float getHeightAtShapePoint(float x, float z) const;
    /// Without the high bits; `kNoMaterial` over a hole.
    uint16_t getMaterialAtShapePoint(float x, float z) const;
    PhVec3 getNormalAtShapePoint(float x, float z) const;
    PhVec3 getSmoothNormalAtShapePoint(float x, float z) const;

    /// Gives a triangle wound toward the free side, moved and turned as the shape is if asked to. On request also the
    /// normals and flags of its edges. False for a hole and, with a report, for no such triangle.
    bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* edgeFlags, uint32_t feature,
                     bool translate, bool rotate) const;

    /// Reports the solid triangles of the cells that the bounds touch, in batches.
    bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags queryFlags,
                              PhUserEntityReport<uint32_t>& report) const override;

    bool hasFeatureMaterials() const override { return getEffectiveHoleMaterial() == getHoleMaterial(); }
    uint16_t getFeatureMaterial(uint32_t feature) const override;

    PhBounds3 computeLocalBounds() const override { return surface.getBounds(); }
    PhSphere computeLocalSphere() const override;

    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    void drawDetails(DebugGeometryBuffer& buffer) const override;
    LowGeometry getLowGeometry() const override { return LowGeometry::heights(surface); }
    uint16_t getPairMaterial() const override;

    /// Of a field that has just one material besides the holes, that material; otherwise the hole material.
    uint16_t getEffectiveHoleMaterial() const;

    void changeScale(float LowHeightFieldDesc::* scale, DynShapeFloat property, float value, const char* complaint);
    void updateLowLevelFlags();

    const HeightField* field;
    LowHeightField surface;
    uint16_t materialIndexHighBits;
    PhMeshShapeFlags meshFlags;
};

}  // namespace ph
