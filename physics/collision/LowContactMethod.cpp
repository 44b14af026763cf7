/*
 * Chooses the contact method for two kinds of geometry from a table that has one row for each
 * unordered pair. The lookup sorts the two kinds and reports whether that exchanged them, so that
 * the caller can pass the shapes in table order and swap the contacts back. The rows are thin
 * adapters with one common signature. They turn a geometry and its pose into what a generator
 * takes: a shape in the world, a cooked mesh or a view of a convex solid. None of them checks the
 * type of its geometry, so they rely on that order.
 */
#include "physics/collision/LowContactMethod.h"

#include "physics/collision/ContactWriter.h"
#include "physics/collision/convex/ConvexContacts.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/primitives/BoxCorners.h"
#include "physics/collision/primitives/ContactGenerators.h"

namespace ph {
namespace {

PhSphere placeSphere(const LowGeometry& geometry, const PhMat34& pose) {
    return {pose.t, geometry.radius};
}

// The geometry is not read, because a plane has no size and its pose alone fixes it.
PhPlane placePlane(const LowGeometry&, const PhMat34& pose) {
    return PhPlane::through(pose.t, pose.M.column(0));
}

// Both ends lie `halfHeight` from the pose's origin: with 2 they are at +2 and -2 along its x
// axis, and the caps reach further by the radius. With 0 the ends coincide.
PhCapsule placeCapsule(const LowGeometry& geometry, const PhMat34& pose) {
    const PhVec3 halfSegment = pose.M.column(0) * geometry.halfHeight;
    return {{pose.t + halfSegment, pose.t - halfSegment}, geometry.radius};
}

PhBox placeBox(const LowGeometry& geometry, const PhMat34& pose) {
    return {pose.t, geometry.halfExtents, pose.M};
}

/// The method that places two geometries in the world and hands them to a generator without memory.
template <auto Place0, auto Place1, auto Generate>
bool placed(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0, const LowCachedTransform& t1,
            LowContactCallback& callback, const LowContactMethodContext&) {
    return Generate(Place0(g0, t0), Place1(g1, t1), callback);
}

// For generators that also need the rest depth. The second geometry must be the box, which holds
// for the rows that use this because a capsule sorts before a box.
template <auto Place, auto Generate>
bool onBox(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0, const LowCachedTransform& t1,
           LowContactCallback& callback, const LowContactMethodContext& context) {
    return Generate(Place(g0, t0), placeBox(g1, t1), context.restDepth, callback);
}

// Works in two stages: the generator decides whether the two touch at all, and only then are
// contacts added for box corners within the ball. The result is true from the first stage on,
// whatever the second one adds.
bool sphereBox(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0, const LowCachedTransform& t1,
               LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSphere sphere = placeSphere(g0, t0);
    if (!LowContactSphereBox(sphere, placeBox(g1, t1), context.restDepth, callback)) return false;
    const PhVec3& extents = g1.halfExtents;
    // The corners stay in the box's own frame, so the ball's centre is brought there too. The
    // length of the half extents is the distance from the centre to each corner: 3 for extents of
    // 1, 2 and 2.
    const auto corners = cornersByBits({}, kAxisX * extents.x, kAxisY * extents.y, kAxisZ * extents.z);
    ContactWriter(callback, t1)
        .addCornersInBall({t1.inverseTransform(sphere.center), sphere.radius}, corners, extents.length(), context);
    return true;
}

// Passes extents and poses apart instead of placed boxes, along with the pair's memory from
// earlier steps and the settling direction.
bool boxBox(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0, const LowCachedTransform& t1,
            LowContactCallback& callback, const LowContactMethodContext& context) {
    return LowContactBoxBox(g0.halfExtents, t0, g1.halfExtents, t1, context.restDepth, callback, context.pairCache,
                            context.settling);
}

/// Places the first geometry, and hands it over with the cooked mesh that `Mesh` picks from the second.
template <auto Place, auto Mesh, auto Generate>
bool againstMesh(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                 const LowCachedTransform& t1, LowContactCallback& callback, const LowContactMethodContext& context) {
    return Generate(Place(g0, t0), *(g1.*Mesh), t1, callback, context);
}

// Together with `viewHull`, this lets one convex algorithm serve boxes and hulls. The solid stays
// in its own frame, so its pose has to be passed beside the view.
LowConvexBox viewBox(const LowGeometry& geometry) {
    return LowConvexBox(geometry.halfExtents);
}

// Dereferences the hull pointer, which must not be null.
LowConvexMeshHL viewHull(const LowGeometry& geometry) {
    return LowConvexMeshHL(*geometry.convexMesh);
}

// Only the first solid varies. The second is viewed as a hull, which fits both rows because a box
// sorts before a hull.
template <auto View>
bool LowContactConvexConvex(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                            const LowCachedTransform& t1, LowContactCallback& callback,
                            const LowContactMethodContext& context) {
    return LowCollideConvexConvex(View(g0), t0, viewHull(g1), t1, callback, context);
}

template <auto View>
bool LowContactConvexMesh(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                          const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context) {
    return LowCollideConvexMesh(View(g0), t0, *g1.triangleMesh, t1, callback, context);
}

// The first shape is placed in the world, while the field keeps its own frame and comes with its
// pose.
template <auto Place, auto Generate>
bool onHeightField(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                   const LowCachedTransform& t1, LowContactCallback& callback, const LowContactMethodContext& context) {
    return Generate(Place(g0, t0), *g1.heightField, t1, callback, context);
}

bool convexOnHeightField(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                         const LowCachedTransform& t1, LowContactCallback& callback,
                         const LowContactMethodContext& context) {
    return LowContactConvexHeightField(viewHull(g0), t0, *g1.heightField, t1, callback, context);
}

// Stands for pairs that are known but yield no contacts, such as two planes. The caller gets a
// method that it can call, unlike the null one for `kNone`.
bool LowContactNone(const LowGeometry&, const LowGeometry&, const LowCachedTransform&, const LowCachedTransform&,
                    LowContactCallback&, const LowContactMethodContext&) {
    return false;
}

// `lower` must not exceed `higher` in the order of the enum. The lookup sorts its arguments, so a
// row written the other way round would not be found.
struct MethodEntry {
    LowGeometryType lower;
    LowGeometryType higher;
    LowContactMethod method;
};

using enum LowGeometryType;

constexpr auto kHull = &LowGeometry::convexMesh;
constexpr auto kTriangles = &LowGeometry::triangleMesh;

// All 28 unordered pairs of the seven kinds have a row. A new kind needs one with itself and one
// with each of the others, or the lookup returns no method for them.
constexpr MethodEntry kMethods[] = {
    {kSphere, kSphere, placed<placeSphere, placeSphere, LowContactSphereSphere>},
    {kSphere, kPlane, placed<placeSphere, placePlane, LowContactSpherePlane>},
    {kSphere, kCapsule, placed<placeSphere, placeCapsule, LowContactSphereCapsule>},
    {kSphere, kBox, sphereBox},
    {kSphere, kConvex, againstMesh<placeSphere, kHull, LowContactSphereConvex>},
    {kSphere, kTriangleMesh, againstMesh<placeSphere, kTriangles, LowContactSphereMesh>},
    {kPlane, kPlane, LowContactNone},
    {kPlane, kCapsule, placed<placePlane, placeCapsule, LowContactPlaneCapsule>},
    {kPlane, kBox, placed<placePlane, placeBox, LowContactPlaneBox>},
    {kPlane, kConvex, againstMesh<placePlane, kHull, LowContactPlaneConvex>},
    {kPlane, kTriangleMesh, againstMesh<placePlane, kTriangles, LowContactPlaneMesh>},
    {kCapsule, kCapsule, placed<placeCapsule, placeCapsule, LowContactCapsuleCapsule>},
    {kCapsule, kBox, onBox<placeCapsule, LowContactCapsuleBox>},
    {kCapsule, kConvex, againstMesh<placeCapsule, kHull, LowContactCapsuleConvex>},
    {kCapsule, kTriangleMesh, againstMesh<placeCapsule, kTriangles, LowContactCapsuleMesh>},
    {kBox, kBox, boxBox},
    {kBox, kConvex, LowContactConvexConvex<viewBox>},
    {kBox, kTriangleMesh, LowContactConvexMesh<viewBox>},
    {kConvex, kConvex, LowContactConvexConvex<viewHull>},
    {kConvex, kTriangleMesh, LowContactConvexMesh<viewHull>},
    {kTriangleMesh, kTriangleMesh, LowContactNone},
    {kSphere, kHeightField, onHeightField<placeSphere, LowContactSphereHeightField>},
    {kPlane, kHeightField, LowContactNone},
    {kCapsule, kHeightField, onHeightField<placeCapsule, LowContactCapsuleHeightField>},
    {kBox, kHeightField, onHeightField<placeBox, LowContactBoxHeightField>},
    {kConvex, kHeightField, convexOnHeightField},
    {kTriangleMesh, kHeightField, LowContactNone},
    {kHeightField, kHeightField, LowContactNone},
};

}  // namespace

LowMethodChoice LowSelectContactMethod(LowGeometryType type0, LowGeometryType type1) {
    const auto [lower, higher] = std::minmax(type0, type1);
    for (const MethodEntry& entry : kMethods) {
        // A box (5) and a sphere (1) find the row of sphere and box, with `swapped` true. Two
        // equal kinds are not swapped.
        if (entry.lower == lower && entry.higher == higher) return {entry.method, type1 < type0};
    }
    // Reached when a kind is `kNone`. The method is then null and must not be called.
    return {};
}

}  // namespace ph
