/*
 * Implements the sphere, box, capsule and convex shapes that bound a force field, and the factory
 * that picks among them by descriptor type. Each shape keeps a pose relative to its group, and the
 * group's refresh turns it into the world pose. Bounds, containment and drawing read that world
 * pose, so they show a changed pose only after the next refresh. Setters go through one helper
 * that takes the group's write lock, whereas getters take none.
 */
#include "physics/api/impl/fields/ApiForceFieldShape.h"

#include "physics/api/impl/fields/ApiForceFieldShapeGroup.h"
#include "physics/api/impl/meshes/ApiMeshes.h"
#include "physics/geo/Distance.h"
#include "physics/scene/DebugGeometryBuffer.h"

namespace ph {

ApiForceFieldShape::ApiForceFieldShape(ApiForceFieldShapeGroup& owner, const PhForceFieldShapeDesc& desc)
    : group(owner), type(desc.getType()), pose(desc.pose), name(desc.name) {
    // This member belongs to a base class, so the initializer list above cannot set it.
    userData = desc.userData;
}

PhForceFieldShapeGroup& ApiForceFieldShape::getShapeGroup() const {
    return group;
}

// Null when no field owns the group.
PhForceField* ApiForceFieldShape::getForceField() const {
    return group.getForceField();
}

// Defined in this source file rather than the header, which is why the classes that use it are
// here too.
template <class Value>
void ApiForceFieldShape::change(Operation operation, Value& field, const Value& value) {
    // The guard lives until the end of the if statement, so the assignment happens under the lock.
    // When the lock is refused the field keeps its old value, and the setters, which return void,
    // do not pass that on.
    if (const auto guard = group.lockForWriting(operation)) field = value;
}

void ApiForceFieldShape::setPose(const PhMat34& value) {
    change("setPose", pose, value);
}

// A null name is ignored. Only the pointer is stored, so the string must stay alive as long as the
// shape may return it.
void ApiForceFieldShape::setName(const char* value) {
    if (value) change("setName", name, value);
}

void ApiForceFieldShape::saveCommonFields(PhForceFieldShapeDesc& desc) const {
    desc.pose = pose;
    desc.userData = userData;
    desc.name = name;
}

namespace {

constexpr uint32_t kPrimitiveColor = 0xFF8000FF;
constexpr uint32_t kHullColor = 0xFF8040;

class ApiSphereForceFieldShape final : public PhSphereForceFieldShape, public ApiForceFieldShape {
public:
    ApiSphereForceFieldShape(ApiForceFieldShapeGroup& owner, const PhSphereForceFieldShapeDesc& desc)
        : ApiForceFieldShape(owner, desc), radius(desc.radius) {}

    void setRadius(float value) override { change("setRadius", radius, value); }
    float getRadius() const override { return radius; }

    void saveToDesc(PhSphereForceFieldShapeDesc& desc) const override {
        saveCommonFields(desc);
        desc.radius = radius;
    }

    PhBounds3 getWorldBounds() const override { return inWorld().bounds(); }
    bool contains(const PhVec3& point) const override { return inWorld().contains(point); }
    void visualize(DebugGeometryBuffer& buffer) const override { buffer.addSphere(worldPose, radius, kPrimitiveColor); }

private:
    // A sphere looks the same however it is turned, so the translation is enough.
    PhSphere inWorld() const { return {worldPose.t, radius}; }

    float radius;
};

class ApiBoxForceFieldShape final : public PhBoxForceFieldShape, public ApiForceFieldShape {
public:
    ApiBoxForceFieldShape(ApiForceFieldShapeGroup& owner, const PhBoxForceFieldShapeDesc& desc)
        : ApiForceFieldShape(owner, desc), dimensions(desc.dimensions) {}

    // These are half extents: a value of 2 along x makes a box that is 4 wide.
    void setDimensions(const PhVec3& halfExtents) override { change("setDimensions", dimensions, halfExtents); }
    PhVec3 getDimensions() const override { return dimensions; }

    void saveToDesc(PhBoxForceFieldShapeDesc& desc) const override {
        saveCommonFields(desc);
        desc.dimensions = dimensions;
    }

    PhBounds3 getWorldBounds() const override { return inWorld().bounds(); }
    void visualize(DebugGeometryBuffer& buffer) const override { buffer.addBox(inWorld(), kPrimitiveColor); }

    bool contains(const PhVec3& point) const override {
        // Taking absolute values in the box's own frame lets one comparison per axis cover both
        // opposite faces. With half extents (1, 2, 3), the local point (-0.5, 1, 2.9) is inside,
        // while (1, 0, 0) lies on a face and counts as outside.
        const PhVec3 offset = absolute(worldPose.inverseTransform(point));
        return offset.x < dimensions.x && offset.y < dimensions.y && offset.z < dimensions.z;
    }

private:
    PhBox inWorld() const { return {worldPose.t, dimensions, worldPose.M}; }

    PhVec3 dimensions;
};

class ApiCapsuleForceFieldShape final : public PhCapsuleForceFieldShape, public ApiForceFieldShape {
public:
    ApiCapsuleForceFieldShape(ApiForceFieldShapeGroup& owner, const PhCapsuleForceFieldShapeDesc& desc)
        : ApiForceFieldShape(owner, desc), size{desc.radius, desc.height} {}

    // Both numbers are replaced as one value under a single lock, so a refusal cannot leave a new
    // radius beside an old height.
    void setDimensions(float radius, float height) override { change("setDimensions", size, {radius, height}); }
    void setRadius(float radius) override { change("setRadius", size.radius, radius); }
    float getRadius() const override { return size.radius; }
    void setHeight(float height) override { change("setHeight", size.height, height); }
    float getHeight() const override { return size.height; }

    void saveToDesc(PhCapsuleForceFieldShapeDesc& desc) const override {
        saveCommonFields(desc);
        desc.radius = size.radius;
        desc.height = size.height;
    }

    // With radius 1, height 4 and an identity pose, the axis runs from y = -2 to y = 2 and the
    // bounds from (-1, -3, -1) to (1, 3, 1).
    PhBounds3 getWorldBounds() const override { return axis().bounds().fattened(size.radius); }

    bool contains(const PhVec3& point) const override {
        // Comparing squares avoids a square root. A point exactly on the surface counts as inside,
        // unlike with the box.
        return PhSegmentPointDistSq(axis(), point).distanceSquared <= square(size.radius);
    }

    void visualize(DebugGeometryBuffer& buffer) const override {
        buffer.addCapsule(worldPose, size.radius, size.height / 2, kPrimitiveColor);
    }

private:
    struct Size {
        float radius;
        float height;
    };

    // The height is the distance between the centres of the two caps, so the whole capsule is
    // longer by twice the radius.
    PhSegment axis() const {
        const PhVec3 top = kAxisY * (size.height / 2);
        return PhSegment{-top, top}.transformed(worldPose);
    }

    Size size;
};

class ApiConvexForceFieldShape final : public PhConvexForceFieldShape, public ApiForceFieldShape {
public:
    // The cast is unchecked: meshData must be non-null and point to an ApiConvexMesh. The use
    // added here is given back by the destructor, so the two must stay paired.
    ApiConvexForceFieldShape(ApiForceFieldShapeGroup& owner, const PhConvexForceFieldShapeDesc& desc)
        : ApiForceFieldShape(owner, desc), mesh(static_cast<ApiConvexMesh&>(*desc.meshData)) {
        mesh.addUse();
    }

    ~ApiConvexForceFieldShape() override { mesh.removeUse(); }

    void saveToDesc(PhConvexForceFieldShapeDesc& desc) const override {
        saveCommonFields(desc);
        desc.meshData = &mesh;
    }

    // Transforms the mesh's box rather than its vertices, so a rotated hull may get looser bounds
    // than it needs. The group uses bounds only to reject points early, so this costs extra hull
    // tests but no wrong answers.
    PhBounds3 getWorldBounds() const override { return mesh.getCoreMesh().getBounds().transformed(worldPose); }

    // Moves the point into the mesh's frame, which leaves the shared hull untouched.
    bool contains(const PhVec3& point) const override { return hull().contains(worldPose.inverseTransform(point)); }

    void visualize(DebugGeometryBuffer& buffer) const override {
        const auto corner = [&](uint8_t index) { return worldPose.transform(hull().vertices[index]); };
        for (const HullEdge& edge : hull().edges) {
            buffer.addLine(corner(edge.vertices[0]), corner(edge.vertices[1]), kHullColor);
        }
    }

private:
    const Polyhedron& hull() const { return mesh.getCoreMesh().getHull(); }

    ApiConvexMesh& mesh;
};

// The downcast holds because create chooses Desc by the type that the descriptor itself reports.
template <class Kind, class Desc>
std::unique_ptr<ApiForceFieldShape> make(ApiForceFieldShapeGroup& group, const PhForceFieldShapeDesc& desc) {
    return std::make_unique<Kind>(group, static_cast<const Desc&>(desc));
}

}  // namespace

std::unique_ptr<ApiForceFieldShape> ApiForceFieldShape::create(ApiForceFieldShapeGroup& group,
                                                               const PhForceFieldShapeDesc& desc) {
    switch (desc.getType()) {
        case PhShapeType::kSphere: return make<ApiSphereForceFieldShape, PhSphereForceFieldShapeDesc>(group, desc);
        case PhShapeType::kBox: return make<ApiBoxForceFieldShape, PhBoxForceFieldShapeDesc>(group, desc);
        case PhShapeType::kCapsule: return make<ApiCapsuleForceFieldShape, PhCapsuleForceFieldShapeDesc>(group, desc);
        case PhShapeType::kConvex: return make<ApiConvexForceFieldShape, PhConvexForceFieldShapeDesc>(group, desc);
        default: return nullptr;
    }
}

}  // namespace ph
