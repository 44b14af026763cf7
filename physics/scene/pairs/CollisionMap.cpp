#include "physics/scene/pairs/CollisionMap.h"

#include "physics/scene/Scene.h"
#include "physics/scene/meshes/MeshContactHandlers.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/pairs/ShapePairTable.h"

namespace ph {
namespace {

using enum PhShapeType;

constexpr ShapePairTable<ContactHandler> kContactHandlers{
    {kPlane, kTriangleMesh, contactPlaneMesh},   {kSphere, kTriangleMesh, contactSphereMesh},
    {kBox, kTriangleMesh, contactBoxMesh},       {kCapsule, kTriangleMesh, contactCapsuleMesh},
    {kConvex, kTriangleMesh, contactConvexMesh}, {kTriangleMesh, kTriangleMesh, contactMeshMesh},
};

/// For two solid shapes. The core keeps wheels, pairs of meshes, and whatever meets a height-field mesh.
InteractionType classifySolids(const Shape& a, const Shape& b) {
    if (a.getType() > b.getType()) return classifySolids(b, a);
    if (a.getType() == kWheel || b.getType() == kWheel) return InteractionType::kCorePair;
    if (b.getType() != kTriangleMesh) return InteractionType::kLowLevelPair;

    const auto& mesh = static_cast<const TriangleMeshShape&>(b);
    if (a.getType() == kTriangleMesh || mesh.getCoreMesh().getHeightFieldMode()) return InteractionType::kCorePair;
    return mesh.getPages().empty() ? InteractionType::kLowLevelPair : InteractionType::kPagePair;
}

}  // namespace

InteractionType CollisionMap::classifyPair(const Shape& a, const Shape& b) {
    if (!a.getScene().getPairFilter().shouldCollide(a, b)) return InteractionType::kMarker;
    return a.isTrigger() || b.isTrigger() ? InteractionType::kTrigger : classifySolids(a, b);
}

void CollisionMap::generateContacts(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context) {
    if (a.getType() > b.getType()) return generateContacts(b, a, pair, context);
    if (const auto handler = kContactHandlers.find(a.getType(), b.getType())) handler(a, b, pair, context);
}

}  // namespace ph
