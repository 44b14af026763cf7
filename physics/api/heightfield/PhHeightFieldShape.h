#pragma once

#include "physics/api/heightfield/PhHeightField.h"
#include "physics/api/shapes/PhShape.h"

namespace ph {

/// A height field whose first sample lies on the shape's y axis. It is meant for static actors. Its solid goes on
/// below its world bounds, but there only the checks of the shape itself find it, and no overlap query of the scene.
class PhHeightFieldShapeDesc final : public PhShapeDesc {
public:
    explicit PhHeightFieldShapeDesc(PhHeightField* heightField = nullptr)
        : PhShapeDesc(PhShapeType::kHeightField), heightField(heightField) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhHeightFieldShapeDesc(); }

    PhHeightField* heightField;
    float heightScale = 1;  ///< Positive.
    float rowScale = 1;     ///< From one row to the next, along x; not zero.
    float columnScale = 1;  ///< From one column to the next, along z; not zero.
    /// Joins the seven bits of each triangle to make its material index. Its own lowest seven are clear.
    uint16_t materialIndexHighBits = 0;
    /// The triangles that have these seven bits are holes. By default, the highest material.
    uint16_t holeMaterial = PhHeightFieldSample::kMaterialMask;
    PhMeshShapeFlags meshFlags{};  ///< Only `kSmoothSphereCollisions`.
};

/// Triangle 2 * (row * columns + column) is the first of its cell, and the next one the second.
class PhHeightFieldShape : public virtual PhShape {
public:
    virtual PhHeightField& getHeightField() const = 0;
    virtual void saveToDesc(PhHeightFieldShapeDesc& desc) const = 0;

    // A value that the description would not allow is reported, and kept.
    virtual void setHeightScale(float scale) = 0;
    virtual float getHeightScale() const = 0;
    virtual void setRowScale(float scale) = 0;
    virtual float getRowScale() const = 0;
    virtual void setColumnScale(float scale) = 0;
    virtual float getColumnScale() const = 0;
    virtual void setMaterialIndexHighBits(uint16_t bits) = 0;
    virtual uint16_t getMaterialIndexHighBits() const = 0;
    virtual void setHoleMaterial(uint16_t material) = 0;
    virtual uint16_t getHoleMaterial() const = 0;
    virtual void setMeshFlags(PhMeshShapeFlags flags) = 0;
    virtual PhMeshShapeFlags getMeshFlags() const = 0;

    /// Gives a triangle that faces away from the solid, in the world or without the translation or the rotation of the
    /// shape's pose. On request also the flags and normals of its edges. False for a hole, and for no such triangle.
    virtual bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* flags, uint32_t index,
                             bool worldTranslation = true, bool worldRotation = true) const = 0;

    /// The triangles of the cells that touch the bounds, without the holes. The list is the scene's, and lasts until
    /// the next such call on any shape.
    virtual std::span<const uint32_t> overlapAABBTriangles(const PhBounds3& bounds,
                                                           PhTriangleQueryFlags flags) const = 0;
    /// The same, handed to a report in batches of up to 128. Returns whether there were any.
    virtual bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                                      PhUserEntityReport<uint32_t>& report) const = 0;

    // The surface at a point of the shape's frame. Beside the grid, which ends before its last row and column, the
    // answers are 0, 0xFFFF and zero vectors. The normals point away from the solid and are not of length 1.
    virtual bool isShapePointOnHeightField(float x, float z) const = 0;
    virtual float getHeightAtShapePoint(float x, float z) const = 0;
    /// Without the high bits; 0xFFFF over a hole.
    virtual uint16_t getMaterialAtShapePoint(float x, float z) const = 0;
    virtual PhVec3 getNormalAtShapePoint(float x, float z) const = 0;
    virtual PhVec3 getSmoothNormalAtShapePoint(float x, float z) const = 0;
};

}  // namespace ph
