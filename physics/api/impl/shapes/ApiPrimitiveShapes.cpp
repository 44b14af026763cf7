/*
 * Provides the public box, sphere, capsule and plane shapes, and the factory that picks a class
 * for each shape kind. Each class joins a public interface to `ApiShape`, which does the work
 * common to all kinds, and adds only its own sizes, geometry and solid. The sizes are not stored
 * here: they are read from and written to the core shape, which exists only once `loadFromDesc`
 * has succeeded. Setters change it under the lock from `lockForWriting` and do nothing when that
 * is refused, while getters read it without a lock.
 */
#include "physics/api/impl/shapes/ApiPrimitiveShapes.h"

#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/heightfield/ApiHeightFieldShape.h"
#include "physics/api/impl/meshes/ApiMeshShapes.h"
#include "physics/api/impl/wheels/ApiWheelShape.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

class ApiBoxShape final : public PhBoxShape, public ApiShape {
public:
    explicit ApiBoxShape(Actor& owner) : ApiShape(owner) {}

    void setDimensions(const PhVec3& halfExtents) override {
        // The guard lives until the end of the `if` statement, so the lock is still held while the
        // core shape changes.
        if (const auto guard = lockForWriting("setDimensions")) box().setDimensions(halfExtents);
    }

    PhVec3 getDimensions() const override { return box().getDimensions(); }
    // The box is built around the origin of the shape's frame with its half extents, then carried
    // into the world by the shape's pose.
    PhBox getWorldOBB() const override { return PhBox{.extents = getDimensions()}.transformed(getGlobalPose()); }

    void saveToDesc(PhBoxShapeDesc& desc) const override {
        desc.dimensions = getDimensions();
        saveCommonFields(desc);
    }

private:
    // The cast is unchecked. It holds because `loadFromDesc` makes the core shape from the
    // geometry that `getGeometry` of this same class returns, so the two must stay of one kind.
    BoxShape& box() const { return static_cast<BoxShape&>(getCoreShape()); }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        return BoxGeometry{static_cast<const PhBoxShapeDesc&>(desc).dimensions};
    }

    std::optional<MassProperties> getSolid() const override { return MassProperties::box(getDimensions()); }
};

class ApiSphereShape final : public PhSphereShape, public ApiShape {
public:
    explicit ApiSphereShape(Actor& owner) : ApiShape(owner) {}

    void setRadius(float radius) override {
        if (const auto guard = lockForWriting("setRadius")) sphere().setRadius(radius);
    }

    float getRadius() const override { return sphere().getRadius(); }
    PhSphere getWorldSphere() const override { return {getGlobalPosition(), getRadius()}; }

    void saveToDesc(PhSphereShapeDesc& desc) const override {
        desc.radius = getRadius();
        saveCommonFields(desc);
    }

private:
    SphereShape& sphere() const { return static_cast<SphereShape&>(getCoreShape()); }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        return SphereGeometry{static_cast<const PhSphereShapeDesc&>(desc).radius};
    }

    std::optional<MassProperties> getSolid() const override { return MassProperties::sphere(getRadius()); }
};

class ApiCapsuleShape final : public PhCapsuleShape, public ApiShape {
public:
    explicit ApiCapsuleShape(Actor& owner) : ApiShape(owner) {}

    void setDimensions(float radius, float height) override {
        // One guard covers both writes, so a refusal leaves radius and height both as they were.
        if (const auto guard = lockForWriting("setDimensions")) {
            capsule().setRadius(radius);
            capsule().setHeight(height);
        }
    }

    void setRadius(float radius) override {
        if (const auto guard = lockForWriting("setRadius")) capsule().setRadius(radius);
    }

    void setHeight(float height) override {
        if (const auto guard = lockForWriting("setHeight")) capsule().setHeight(height);
    }

    float getRadius() const override { return capsule().getRadius(); }
    float getHeight() const override { return capsule().getHeight(); }

    PhCapsule getWorldCapsule() const override {
        // The height is the distance between the centres of the two round ends, not the full
        // length. With height 2 and radius 0.5 the segment runs from y = -1 to y = 1, and the caps
        // reach to 1.5 on either side.
        const PhVec3 top = kAxisY * (getHeight() / 2);
        return PhCapsule{{-top, top}, getRadius()}.transformed(getGlobalPose());
    }

    void saveToDesc(PhCapsuleShapeDesc& desc) const override {
        desc.radius = getRadius();
        desc.height = getHeight();
        desc.flags = capsule().getCapsuleFlags();
        saveCommonFields(desc);
    }

private:
    CapsuleShape& capsule() const { return static_cast<CapsuleShape&>(getCoreShape()); }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        const auto& own = static_cast<const PhCapsuleShapeDesc&>(desc);
        return CapsuleGeometry{own.radius, own.height, own.flags};
    }

    /// The cylinder around the capsule.
    std::optional<MassProperties> getSolid() const override {
        // The second argument is half the cylinder's length, caps included: radius 0.5 and height
        // 2 give 0.5 + 1 = 1.5. The volume is then about 2.36 where the capsule itself has 2.09,
        // so a mass derived from density comes out somewhat higher.
        return MassProperties::cylinderAlongY(getRadius(), getRadius() + getHeight() / 2);
    }
};

class ApiPlaneShape final : public PhPlaneShape, public ApiShape {
public:
    explicit ApiPlaneShape(Actor& owner) : ApiShape(owner) {}

    void setPlane(const PhVec3& normal, float d) override {
        // The core keeps `d` with the opposite sign: a public `d` of 2 is stored as -2, and
        // `getPlane` turns it back into 2. Every crossing between the two sides has to flip it
        // exactly once.
        if (const auto guard = lockForWriting("setPlane")) plane().setPlane({normal, -d});
    }

    Equation getPlane() const override { return {plane().getPlane().normal, -plane().getPlane().d}; }

    void saveToDesc(PhPlaneShapeDesc& desc) const override {
        // `getPlane` has already flipped the sign, so `d` is copied as it is.
        desc.normal = getPlane().normal;
        desc.d = getPlane().d;
        saveCommonFields(desc);
    }

private:
    PlaneShape& plane() const { return static_cast<PlaneShape&>(getCoreShape()); }

    CoreGeometry getGeometry(const PhShapeDesc& desc) const override {
        const auto& own = static_cast<const PhPlaneShapeDesc&>(desc);
        // Flips the sign as `setPlane` does, so a plane loaded from a description equals one set
        // later.
        return PhPlane{own.normal, -own.d};
    }

    // A plane has no volume, so `computeMassProperties` gives nothing for it, even if the
    // description names a mass.
    std::optional<MassProperties> getSolid() const override { return std::nullopt; }
};

template <class Kind>
std::unique_ptr<ApiShape> make(PhMemoryTag tag, Actor& actor) {
    // `std::make_unique` cannot pass the memory tag to `operator new`, hence the explicit `new`.
    // Deleting through `ApiShape` is fine because its destructor is virtual.
    return std::unique_ptr<ApiShape>(new (tag) Kind(actor));
}

}  // namespace

// The kinds with meshes, fields or wheels come from their own factories. The kind chosen here must
// match the description later given to `loadFromDesc`, whose `getGeometry` casts it without a
// check.
std::unique_ptr<ApiShape> makeApiShape(PhShapeType type, Actor& actor) {
    switch (type) {
        case PhShapeType::kPlane: return make<ApiPlaneShape>(memoryTag::kApiPlaneShape, actor);
        case PhShapeType::kSphere: return make<ApiSphereShape>(memoryTag::kApiSphereShape, actor);
        case PhShapeType::kBox: return make<ApiBoxShape>(memoryTag::kApiBoxShape, actor);
        case PhShapeType::kCapsule: return make<ApiCapsuleShape>(memoryTag::kApiCapsuleShape, actor);
        case PhShapeType::kWheel: return makeApiWheelShape(actor);
        case PhShapeType::kConvex: return makeApiConvexShape(actor);
        case PhShapeType::kTriangleMesh: return makeApiTriangleMeshShape(actor);
        case PhShapeType::kHeightField: return makeApiHeightFieldShape(actor);
        default: return nullptr;
    }
}

}  // namespace ph
