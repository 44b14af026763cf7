/*
 * Hands pairs of a shape and a triangle mesh to the collision routines that find their contacts.
 * Each handler casts its shapes to the types it serves, gathers their geometry and poses, and
 * passes the pair on with them. The casts are not checked, so the caller must choose the handler
 * by the shapes' types and put the mesh second. Capsules in ray mode and pairs of two meshes have
 * conditions of their own.
 */
#include "physics/scene/meshes/MeshContactHandlers.h"

#include <atomic>

#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/mesh/MeshMeshContacts.h"
#include "physics/collision/terrain/TerrainContacts.h"
#include "physics/foundation/Report.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/pairs/NPhaseContext.h"
#include "physics/scene/pairs/RayContacts.h"
#include "physics/scene/pairs/ShapeInstancePairHL.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

// The shape must be a triangle mesh shape; with another type the cast is undefined behaviour.
const TriangleMesh& meshOf(const Shape& shape) {
    return static_cast<const TriangleMeshShape&>(shape).getCoreMesh();
}

}  // namespace

void contactPlaneMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    ContactPlaneTriangleMesh(static_cast<PlaneShape&>(a).getWorldPlane(), meshOf(b), b.getGlobalPose(), pair, context);
}

void contactSphereMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    // The flag is the mesh shape's, not the sphere's.
    const bool smooth = b.getMeshFlags().has(PhMeshShapeFlag::kSmoothSphereCollisions);
    ContactSphereTriangleMesh(static_cast<SphereShape&>(a).getWorldSphere(), meshOf(b), b.getGlobalPose(), smooth,
                              pair.getRestDepth(), pair, context);
}

void contactBoxMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    ContactBoxHeightFieldMesh(static_cast<BoxShape&>(a).getWorldOBB(), meshOf(b), b.getGlobalPose(),
                              pair.getRestDepth(), pair, context);
}

void contactCapsuleMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    const auto& capsule = static_cast<CapsuleShape&>(a);
    // A capsule in ray mode is cast as its bare segment: the radius plays no part, and the pair
    // gets one contact at most.
    if ((capsule.getCapsuleFlags() & kPhCapsuleRayMode) == 0) {
        ContactCapsuleTriangleMesh(capsule.getWorldCapsule(), meshOf(b), b.getGlobalPose(), pair.getRestDepth(), pair,
                                   context);
    } else if (const std::optional<RayContact> hit = findRayContact(capsule.getWorldCapsule().segment, b)) {
        pair.addContact({.point = hit->point, .normal = hit->normal, .feature1 = kNoFeature});
    }
}

void contactConvexMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    // Unlike the sphere or the box, the hull is not carried into world space first; it goes over
    // in its own frame together with its pose.
    ContactConvexHeightFieldMesh(static_cast<ConvexShape&>(a).getConvexMesh(), a.getGlobalPose(), meshOf(b),
                                 b.getGlobalPose(), pair.getRestDepth(), pair, context);
}

void contactMeshMesh(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    // Shared by all calls, which may come from several threads at once. test_and_set() returns the
    // former value, so just the first caller sees false and reports, and later ones see true.
    static std::atomic_flag warned;
    // A pair in which even one map is missing gets no contacts, and after the first report this
    // happens silently.
    if (meshOf(a).getPenetrationMap() != nullptr && meshOf(b).getPenetrationMap() != nullptr) {
        ContactMeshMesh(meshOf(a), a.getGlobalPose(), meshOf(b), b.getGlobalPose(), pair, context);
    } else if (!warned.test_and_set()) {
        PhFoundationReport(
            PhErrorCode::kWarning,
            "Trying to collide two pmap-less, nonconvex, nonheightfield meshes: this is no longer supported!");
    }
}

}  // namespace ph
