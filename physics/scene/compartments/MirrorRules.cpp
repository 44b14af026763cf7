/*
 * Decides whether a shape of the main scene may reach a client and which geometry its copy gets.
 * The filters look at compartment types, groups and masks, and do not depend on the shape's type.
 * describeCopy looks at type, body and scene mode instead: it first rules out what the mode does
 * not take, then passes on the shape's own geometry or a substitute.
 */
#include "physics/scene/compartments/MirrorRules.h"

#include "physics/scene/Scene.h"
#include "physics/scene/heightfield/HeightFieldShape.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

using enum SceneMode;

bool isCloth(SceneMode mode) {
    return mode == kDeviceCloth || mode == kCpuCloth;
}

// A cloth scene stands for two kinds at once, cloth and soft body. Whatever is neither rigid body
// nor cloth counts as fluid, so a restricted kCpuFluid scene gives kRestrictedFluid.
PhCompartmentKinds kindsOf(const Scene& scene) {
    using Kind = PhCompartmentKind;
    const bool restricted = scene.isRestricted();
    if (scene.getSceneMode() == kRigidBody) return restricted ? Kind::kRestrictedRigidBody : Kind::kRigidBody;
    if (!isCloth(scene.getSceneMode())) return restricted ? Kind::kRestrictedFluid : Kind::kFluid;
    if (restricted) return {Kind::kRestrictedCloth, Kind::kRestrictedSoftBody};
    return {Kind::kCloth, Kind::kSoftBody};
}

bool isCopiedInto(SceneMode mode, const Shape& source) {
    const bool isStatic = source.getBody() == nullptr;
    // Meshes and height fields go into a rigid body scene with or without a body, but into a
    // kCpuFluid scene only if they are static.
    const bool takesTerrain = mode == kRigidBody || (mode == kCpuFluid && isStatic);
    switch (source.getType()) {
        // Only a static convex in a kDeviceFluid scene is left out.
        case PhShapeType::kConvex: return mode != kDeviceFluid || !isStatic;
        case PhShapeType::kTriangleMesh: return takesTerrain;
        // A kCpuCloth scene takes height fields, even those of bodies, but no triangle meshes.
        case PhShapeType::kHeightField: return takesTerrain || mode == kCpuCloth;
        // Wheels pass here too, and drop out in describeGeometry.
        default: return true;
    }
}

}  // namespace

bool passesCompartmentFilter(const Shape& source, const Scene& clientScene) {
    return !source.getNonInteractingCompartmentTypes().has(kindsOf(clientScene));
}

bool passesGroupFilters(const Shape& source, const ICoreMirrorManagerClient& client) {
    // The rules are those of the scene that the source is in, not of the client's scene. For cloth
    // only the mask counts, and without a mask that test passes.
    const PairFilter& filter = source.getScene().getPairFilter();
    const PhGroupsMask* mask = client.getGroupsMask();
    // The pieces of cloth in one scene have groups of their own.
    return (isCloth(client.getScene().getSceneMode()) ||
            filter.getGroupCollisionFlag(client.getGroup(), source.getGroup())) &&
           (mask == nullptr || filter.filterGroupsMasks(*mask, source.getGroupsMask()));
}

bool isMeshOrHeightField(const Shape& shape) {
    return shape.getType() == PhShapeType::kTriangleMesh || shape.getType() == PhShapeType::kHeightField;
}

// Meshes and height fields are pointed at, not duplicated, so they must live as long as the result
// is used.
std::optional<CoreGeometry> describeGeometry(const Shape& shape) {
    switch (shape.getType()) {
        case PhShapeType::kPlane: return static_cast<const PlaneShape&>(shape).getPlane();
        case PhShapeType::kSphere: return SphereGeometry{static_cast<const SphereShape&>(shape).getRadius()};
        case PhShapeType::kBox: return BoxGeometry{static_cast<const BoxShape&>(shape).getDimensions()};
        case PhShapeType::kCapsule: {
            const auto& capsule = static_cast<const CapsuleShape&>(shape);
            return CapsuleGeometry{capsule.getRadius(), capsule.getHeight(), capsule.getCapsuleFlags()};
        }
        case PhShapeType::kConvex:
            return ConvexGeometry{&static_cast<const ConvexShape&>(shape).getConvexMesh(), shape.getMeshFlags()};
        case PhShapeType::kTriangleMesh: {
            const auto& mesh = static_cast<const TriangleMeshShape&>(shape);
            return TriangleMeshGeometry{&mesh.getCoreMesh(), mesh.getMeshFlags(), mesh.getPages().getMeshPagingMode()};
        }
        case PhShapeType::kHeightField: {
            const auto& field = static_cast<const HeightFieldShape&>(shape);
            return HeightFieldGeometry{
                &field.getHeightField(),          field.getHeightScale(),  field.getRowScale(), field.getColumnScale(),
                field.getMaterialIndexHighBits(), field.getHoleMaterial(), field.getMeshFlags()};
        }
        // Listed by name instead of under a default, so that a compiler can warn when a new shape
        // type is not handled.
        case PhShapeType::kWheel: break;
    }
    return std::nullopt;
}

std::optional<CoreGeometry> describeCopy(const Shape& source, SceneMode mode) {
    if (!isCopiedInto(mode, source)) return std::nullopt;
    const bool takesSpheres = mode == kRigidBody || mode == kCpuFluid;
    // In the other modes a sphere becomes a capsule: one of radius 0.5 gives a capsule of radius
    // 0.5, with the other fields at their defaults.
    if (source.getType() != PhShapeType::kSphere || takesSpheres) return describeGeometry(source);
    return CapsuleGeometry{.radius = static_cast<const SphereShape&>(source).getRadius()};
}

}  // namespace ph
