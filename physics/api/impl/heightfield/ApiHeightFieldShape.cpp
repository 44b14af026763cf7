/*
 * Connects the user's height field shape to the core one. A descriptor is turned into core
 * geometry by findResource and getGeometry, and saveToDesc goes the opposite way through the
 * getters. Setters change the core shape under a write lock, while the getters and point queries
 * read it directly. For mass, the terrain is treated as a solid box.
 */
#include "physics/api/impl/heightfield/ApiHeightFieldShape.h"

#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/heightfield/ApiHeightField.h"
#include "physics/scene/Scene.h"
#include "physics/scene/heightfield/HeightFieldShape.h"

namespace ph {
namespace {

class ApiHeightFieldShape final : public PhHeightFieldShape, public ApiShape {
public:
    explicit ApiHeightFieldShape(Actor& owner) : ApiShape(owner) {}

    // The cast holds because findResource is where this class names its resource, and it yields
    // nothing but height fields. One must have been loaded, as the pointer is dereferenced
    // unchecked.
    ApiHeightField& getHeightField() const override { return static_cast<ApiHeightField&>(*getResource()); }

    void saveToDesc(PhHeightFieldShapeDesc& desc) const override {
        desc.heightField = &getHeightField();
        desc.heightScale = getHeightScale();
        desc.rowScale = getRowScale();
        desc.columnScale = getColumnScale();
        desc.materialIndexHighBits = getMaterialIndexHighBits();
        desc.holeMaterial = getHoleMaterial();
        desc.meshFlags = getMeshFlags();
        // The fields above belong to height fields alone; this adds those that ApiShape keeps for
        // its shapes.
        saveCommonFields(desc);
    }

    // As in the setters below, the guard lives until the end of the if statement, so the lock
    // covers the change. When the lock is refused, the call does nothing.
    void setHeightScale(float scale) override {
        if (const auto guard = lockForWriting("setHeightScale")) terrain().setHeightScale(scale);
    }

    void setRowScale(float scale) override {
        if (const auto guard = lockForWriting("setRowScale")) terrain().setRowScale(scale);
    }

    void setColumnScale(float scale) override {
        if (const auto guard = lockForWriting("setColumnScale")) terrain().setColumnScale(scale);
    }

    void setMaterialIndexHighBits(uint16_t bits) override {
        if (const auto guard = lockForWriting("setMaterialIndexHighBits")) terrain().setMaterialIndexHighBits(bits);
    }

    void setHoleMaterial(uint16_t material) override {
        if (const auto guard = lockForWriting("setHoleMaterial")) terrain().setHoleMaterial(material);
    }

    void setMeshFlags(PhMeshShapeFlags flags) override {
        if (const auto guard = lockForWriting("setMeshFlags")) terrain().setMeshFlags(flags);
    }

    float getHeightScale() const override { return terrain().getHeightScale(); }
    float getRowScale() const override { return terrain().getRowScale(); }
    float getColumnScale() const override { return terrain().getColumnScale(); }
    uint16_t getMaterialIndexHighBits() const override { return terrain().getMaterialIndexHighBits(); }
    uint16_t getHoleMaterial() const override { return terrain().getHoleMaterial(); }
    PhMeshShapeFlags getMeshFlags() const override { return terrain().getMeshFlags(); }

    bool getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* flags, uint32_t index,
                     bool worldTranslation, bool worldRotation) const override {
        // The triangle is read from the shape that the guard yields and not from terrain(), hence
        // the second cast. If the guard yields none, the result is false and the output arguments
        // are not touched.
        const ShapeReadGuard shape(terrain(), "getTriangle");
        return shape && static_cast<const HeightFieldShape&>(*shape).getTriangle(triangle, edgeNormals, flags, index,
                                                                                 worldTranslation, worldRotation);
    }

    std::span<const uint32_t> overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags) const override {
        return emulateOverlapAABBTriangles(bounds, flags);
    }

    bool overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                              PhUserEntityReport<uint32_t>& report) const override {
        return reportAABBTriangles(bounds, flags, report);
    }

    bool isShapePointOnHeightField(float x, float z) const override {
        return terrain().isShapePointOnHeightField(x, z);
    }
    float getHeightAtShapePoint(float x, float z) const override { return terrain().getHeightAtShapePoint(x, z); }
    uint16_t getMaterialAtShapePoint(float x, float z) const override {
        return terrain().getMaterialAtShapePoint(x, z);
    }
    PhVec3 getNormalAtShapePoint(float x, float z) const override { return terrain().getNormalAtShapePoint(x, z); }
    PhVec3 getSmoothNormalAtShapePoint(float x, float z) const override {
        return terrain().getSmoothNormalAtShapePoint(x, z);
    }

private:
    // Relies on getGeometry, which describes a height field and nothing else, for the type of the
    // core shape.
    HeightFieldShape& terrain() const { return static_cast<HeightFieldShape&>(getCoreShape()); }

    // The descriptor must really be one for a height field shape, as neither cast is checked at
    // run time.
    ApiHeightField* findResource(const PhShapeDesc& desc) const override {
        return static_cast<ApiHeightField*>(static_cast<const PhHeightFieldShapeDesc&>(desc).heightField);
    }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        const auto& own = static_cast<const PhHeightFieldShapeDesc&>(desc);
        // The values are matched to the members of the geometry by position, so their order
        // matters. The descriptor must name a height field by now, because the result of
        // findResource is dereferenced. The geometry points to the core field and does not own it.
        return HeightFieldGeometry{&findResource(desc)->getCoreField(), own.heightScale,  own.rowScale, own.columnScale,
                                   own.materialIndexHighBits,           own.holeMaterial, own.meshFlags};
    }

    /// A box that spans all the heights that a sample can have.
    std::optional<MassProperties> getSolid() const override {
        // With a height scale of 0.01 the box reaches 327.675 above and below the zero height.
        constexpr float kHalfHeightRange = 32767.5f;
        // Half the length along rows and columns, so it serves both as the centre and, made
        // positive, as the half size. With 11 rows and a row scale of 2 the middle is at 11 and
        // the box runs from 0 to 22; with a row scale of -2 it runs from -22 to 0.
        const PhVec3 middle{static_cast<float>(getHeightField().getNbRows()) * getRowScale() / 2, 0,
                            static_cast<float>(getHeightField().getNbColumns()) * getColumnScale() / 2};
        MassProperties solid = MassProperties::box(absolute(middle) + kAxisY * (getHeightScale() * kHalfHeightRange));
        // The field starts at the shape's origin and is not centred on it, so the centre has to be
        // moved. Its height stays 0.
        solid.center = middle;
        return solid;
    }
};

}  // namespace

// The class is local to this file, so other code can construct one only through this function.
std::unique_ptr<ApiShape> makeApiHeightFieldShape(Actor& actor) {
    return std::unique_ptr<ApiShape>(new (memoryTag::kApiHeightFieldShape) ApiHeightFieldShape(actor));
}

}  // namespace ph
