// The collision map's table of trigger tests.

#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/overlap/ConvexOverlap.h"
#include "physics/collision/overlap/HeightFieldOverlap.h"
#include "physics/geo/Overlap.h"
#include "physics/scene/heightfield/HeightFieldShape.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/pairs/CollisionMap.h"
#include "physics/scene/pairs/NPhaseContext.h"
#include "physics/scene/pairs/ShapePairTable.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

using enum PhShapeType;

/// Two shapes, the one of the lower type first.
struct ShapePair {
    const Shape& first;
    const Shape& second;
    TriggerOverlapCache& cache;
    NPhaseContext& context;
};

PhSphere solidOf(const SphereShape& shape) {
    return shape.getWorldSphere();
}
PhBox solidOf(const BoxShape& shape) {
    const auto [scale, margin] = shape.getTriggerSize();
    PhBox box = shape.getWorldOBB();
    box.extents = box.extents * scale + margin;
    return box;
}
PhCapsule solidOf(const CapsuleShape& shape) {
    const auto [scale, margin] = shape.getTriggerSize();
    const PhMat34& pose = shape.getGlobalPose();
    const PhVec3 halfAxis = pose.M.column(1) * (shape.getHeight() / 2 * scale + margin.y - margin.x);
    return {{pose.t - halfAxis, pose.t + halfAxis}, shape.getRadius() * scale + margin.x};
}

bool checkOverlap(const Shape& shape, const PhSphere& sphere) {
    return shape.checkOverlapSphere(sphere);
}
bool checkOverlap(const Shape& shape, const PhBox& box) {
    return shape.checkOverlapOBB(box);
}
bool checkOverlap(const Shape& shape, const PhCapsule& capsule) {
    return shape.checkOverlapCapsule(capsule);
}

const ConvexMesh& convexMeshOf(const Shape& convex) {
    return static_cast<const ConvexShape&>(convex).getConvexMesh();
}

// Where one of the two is a sphere, box or capsule, the other's scene query is the test.

template <typename Kind>
bool queryWithFirst(const ShapePair& pair) {
    return checkOverlap(pair.second, solidOf(static_cast<const Kind&>(pair.first)));
}

template <typename Kind>
bool queryWithSecond(const ShapePair& pair) {
    return checkOverlap(pair.first, solidOf(static_cast<const Kind&>(pair.second)));
}

bool boxAndBox(const ShapePair& pair) {
    return PhBoxBoxOverlapTest(solidOf(static_cast<const BoxShape&>(pair.first)),
                               solidOf(static_cast<const BoxShape&>(pair.second)));
}

bool boxAndCapsule(const ShapePair& pair) {
    return BoxCapsuleOverlapTest(solidOf(static_cast<const BoxShape&>(pair.first)),
                                 solidOf(static_cast<const CapsuleShape&>(pair.second)));
}

bool capsuleAndCapsule(const ShapePair& pair) {
    return CapsuleCapsuleOverlapTest(solidOf(static_cast<const CapsuleShape&>(pair.first)),
                                     solidOf(static_cast<const CapsuleShape&>(pair.second)));
}

template <typename Kind>
bool solidAndConvex(const ShapePair& pair) {
    const auto solid = solidOf(static_cast<const Kind&>(pair.first)).transformed(pair.second.getGlobalPose().inverse());
    return OverlapSolidConvex(solid, convexMeshOf(pair.second), pair.cache, pair.context.vertexStamps);
}

bool planeAndMesh(const ShapePair& pair) {
    const auto& mesh = static_cast<const CookedMeshShape&>(pair.second);
    const PhPlane plane =
        static_cast<const PlaneShape&>(pair.first).getPlane().transformed(mesh.getGlobalPose().inverse());
    return Spatial::FindTouchedTriangle(PlaneSet({&plane, 1}), mesh.getModel()).has_value();
}

bool convexAndConvex(const ShapePair& pair) {
    return ConvexConvexOverlap(LowConvexMeshHL(convexMeshOf(pair.first)), LowConvexMeshHL(convexMeshOf(pair.second)),
                               pair.first.getGlobalPose().inverseTimes(pair.second.getGlobalPose()),
                               pair.context.vertexStamps);
}

bool convexAndMesh(const ShapePair& pair) {
    const auto& mesh = static_cast<const TriangleMeshShape&>(pair.second);
    return OverlapConvexMesh(LowConvexMeshHL(convexMeshOf(pair.first)),
                             mesh.getGlobalPose().inverseTimes(pair.first.getGlobalPose()), mesh.getCoreMesh());
}

bool convexAndHeightField(const ShapePair& pair) {
    return OverlapConvexHeightField(convexMeshOf(pair.first).getHull(),
                                    pair.second.getGlobalPose().inverseTimes(pair.first.getGlobalPose()),
                                    static_cast<const HeightFieldShape&>(pair.second).getSurface());
}

constexpr ShapePairTable<bool(const ShapePair&)> kOverlapTests{
    {kPlane, kSphere, queryWithSecond<SphereShape>},
    {kPlane, kBox, queryWithSecond<BoxShape>},
    {kPlane, kCapsule, queryWithSecond<CapsuleShape>},
    {kPlane, kConvex, planeAndMesh},
    {kPlane, kTriangleMesh, planeAndMesh},

    {kSphere, kSphere, queryWithFirst<SphereShape>},
    {kSphere, kBox, queryWithSecond<BoxShape>},
    {kSphere, kCapsule, queryWithSecond<CapsuleShape>},
    {kSphere, kConvex, solidAndConvex<SphereShape>},
    {kSphere, kTriangleMesh, queryWithFirst<SphereShape>},
    {kSphere, kHeightField, queryWithFirst<SphereShape>},

    {kBox, kBox, boxAndBox},
    {kBox, kCapsule, boxAndCapsule},
    {kBox, kConvex, solidAndConvex<BoxShape>},
    {kBox, kTriangleMesh, queryWithFirst<BoxShape>},
    {kBox, kHeightField, queryWithFirst<BoxShape>},

    {kCapsule, kCapsule, capsuleAndCapsule},
    {kCapsule, kConvex, solidAndConvex<CapsuleShape>},
    {kCapsule, kTriangleMesh, queryWithFirst<CapsuleShape>},
    {kCapsule, kHeightField, queryWithFirst<CapsuleShape>},

    {kConvex, kConvex, convexAndConvex},
    {kConvex, kTriangleMesh, convexAndMesh},
    {kConvex, kHeightField, convexAndHeightField},
};

}  // namespace

bool CollisionMap::overlap(const Shape& a, const Shape& b, TriggerOverlapCache& cache, NPhaseContext& context) {
    if (a.getType() > b.getType()) return overlap(b, a, cache, context);
    const auto test = kOverlapTests.find(a.getType(), b.getType());
    return test != nullptr && test({a, b, cache, context});
}

}  // namespace ph
