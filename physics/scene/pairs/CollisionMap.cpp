/*
 * Chooses from the types and state of two shapes how their pair is handled, and runs the contact
 * or continuous test for it. `classifyPair` asks the filter first, then looks for triggers, and
 * only then at the solid shapes; a core pair gets its contacts through the handler table. Callers
 * may pass the shapes in either order, since the functions here swap them where the order matters.
 */
#include "physics/scene/pairs/CollisionMap.h"

#include "physics/scene/Scene.h"
#include "physics/scene/ccd/CCDContext.h"
#include "physics/scene/ccd/SweptMotion.h"
#include "physics/scene/meshes/MeshContactHandlers.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/pairs/ShapePairTable.h"
#include "physics/scene/wheels/WheelContactHandler.h"

namespace ph {
namespace {

using enum PhShapeType;

// Each row names the lower type first, as the lookup does. That is why wheels change columns:
// their type lies between capsule and convex. Of the pairs of a primitive or hull with a mesh,
// `classifySolids` gives the core those in height-field mode.
constexpr ShapePairTable<ContactHandler> kContactHandlers{
    {kPlane, kTriangleMesh, contactPlaneMesh},
    {kSphere, kTriangleMesh, contactSphereMesh},
    {kBox, kTriangleMesh, contactBoxMesh},
    {kCapsule, kTriangleMesh, contactCapsuleMesh},
    {kConvex, kTriangleMesh, contactConvexMesh},
    {kTriangleMesh, kTriangleMesh, contactMeshMesh},
    {kPlane, kWheel, contactWheel},
    {kSphere, kWheel, contactWheel},
    {kBox, kWheel, contactWheel},
    {kCapsule, kWheel, contactWheel},
    {kWheel, kConvex, contactWheel},
    {kWheel, kTriangleMesh, contactWheel},
    {kWheel, kHeightField, contactWheel},
};

/// For two solid shapes. The core keeps wheels, pairs of meshes, and whatever meets a height-field mesh.
InteractionType classifySolids(const Shape& a, const Shape& b) {
    // Swaps at most once, as equal types pass.
    if (a.getType() > b.getType()) return classifySolids(b, a);
    if (a.getType() == kWheel || b.getType() == kWheel) return InteractionType::kCorePair;
    // Lets nothing but a triangle mesh through as `b`, which the cast below depends on.
    if (b.getType() != kTriangleMesh) return InteractionType::kLowLevelPair;

    const auto& mesh = static_cast<const TriangleMeshShape&>(b);
    if (a.getType() == kTriangleMesh || mesh.getCoreMesh().getHeightFieldMode()) return InteractionType::kCorePair;
    return mesh.getPages().empty() ? InteractionType::kLowLevelPair : InteractionType::kPagePair;
}

bool isDynamic(const Shape& shape) {
    return shape.getBody() != nullptr && !shape.getBody()->isKinematic();
}

bool movesWithSkeleton(const Shape& shape) {
    return shape.getBody() != nullptr && shape.getCCDSkeleton() != nullptr;
}

/// The shape must move with a skeleton.
bool isFast(const Shape& shape) {
    return shape.getBody()->getSweptMotion()->isFast();
}

}  // namespace

InteractionType CollisionMap::classifyPair(const Shape& a, const Shape& b) {
    if (!a.getScene().getPairFilter().shouldCollide(a, b)) return InteractionType::kMarker;
    return a.isTrigger() || b.isTrigger() ? InteractionType::kTrigger : classifySolids(a, b);
}

void CollisionMap::generateContacts(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    if (a.getType() > b.getType()) return generateContacts(b, a, pair, context);
    // Types without a row get no contacts.
    if (const auto handler = kContactHandlers.find(a.getType(), b.getType())) handler(a, b, pair, context);
}

void CollisionMap::registerCCDPair(const Shape& a, const Shape& b, CCDContext& context) {
    // Makes `a` the dynamic one. If neither is, there is nothing to test.
    if (!isDynamic(a)) {
        if (isDynamic(b)) registerCCDPair(b, a, context);
        return;
    }
    if (!movesWithSkeleton(a) || a.isTrigger() || b.isTrigger()) return;

    // Asked last, once the cheaper conditions hold.
    const auto mayCollide = [&] { return a.getScene().getPairFilter().shouldCollide(a, b); };
    if (movesWithSkeleton(b)) {
        // The flag on one of the two shapes is enough, and so is one fast shape.
        const bool wanted = (a.getFlags() | b.getFlags()).has(PhShapeFlag::kDynamicDynamicCCD);
        if (wanted && (isFast(a) || isFast(b)) && mayCollide()) context.testSkeletonPair(a, b);
    } else if (!isDynamic(b) && (b.getType() == kTriangleMesh || b.getType() == kConvex)) {
        // Here `b` is static or kinematic, so the speed of `a` alone decides.
        if (isFast(a) && mayCollide()) context.testSkeletonMesh(a, static_cast<const CookedMeshShape&>(b));
    }
}

}  // namespace ph
