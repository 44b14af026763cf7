/*
 * Fits the library's geometry, mass and sweep routines to an interface of plain return values and
 * output references. Where a routine may find nothing it returns an optional; `deliver` turns that
 * into a bool and writes the caller's output only if there is a value, and methods with other
 * rules handle the empty case themselves. The two sweeps over triangles share `sweepWithCache`,
 * whose cache belongs to the caller. Only constant tables outlive a call, so the methods need no
 * order.
 */
#include "physics/api/PhUtilLib.h"

#include "physics/collision/sweeps/BoxSweeps.h"
#include "physics/collision/sweeps/CapsuleSweeps.h"
#include "physics/foundation/Report.h"
#include "physics/foundation/containers/Hash.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/foundation/math/Frames.h"
#include "physics/foundation/math/MassProperties.h"
#include "physics/foundation/math/VertexNormals.h"
#include "physics/geo/BoxPairAxes.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

// The axes count from 1 because a 0 for x could not carry a sign. Entry 2 is -1, so the third edge
// runs towards -x. The entries follow the order of `kBoxEdges`.
constexpr std::array kBoxEdgeAxes{1, 2, -1, -2, 1, -2, -1, 2, 3, -3, 3, -3};

// The corners of each face run counterclockwise as seen from outside. In the first row, 1 to 2
// goes along +y and 2 to 6 along +z, and y cross z is +x, the outward normal. Reversing a row
// would turn its face round.
constexpr std::array<std::array<uint32_t, 4>, 6> kBoxQuads{
    {{1, 2, 6, 5}, {2, 3, 7, 6}, {4, 5, 6, 7}, {0, 4, 7, 3}, {0, 1, 5, 4}, {0, 3, 2, 1}}};

// The inverse of `kBoxQuads`: each row lists the quads that contain that corner, in rising order.
// Corner 6 is in quads 0, 1 and 2. A change to one table needs the matching change in the other.
constexpr std::array<std::array<uint32_t, 3>, 8> kBoxCornerFaces{
    {{3, 4, 5}, {0, 4, 5}, {0, 1, 5}, {1, 3, 5}, {2, 3, 4}, {0, 2, 4}, {0, 1, 2}, {1, 2, 3}}};

template <class T>
bool deliver(const std::optional<T>& result, T& output) {
    // An empty result leaves `output` as the caller had it.
    if (result) output = *result;
    return result.has_value();
}

bool deliver(const std::optional<RayHit>& hit, float& distance, PhVec3& point) {
    if (!hit) return false;
    distance = hit->distance;
    point = hit->point;
    return true;
}

template <class T>
void deliverIfAsked(const T& value, T* output) {
    if (output) *output = value;
}

/// Runs `sweep(first)` over a list of triangles, and keeps the cache.
template <class Sweep>
bool sweepWithCache(size_t triangleCount, TriangleSweepHit& hit, uint32_t* cached, Sweep sweep) {
    // The cached index may come from a longer list, so one out of range falls back to 0: with 10
    // triangles, 7 is kept and 12 becomes 0. An empty list still reaches `sweep`, with 0.
    if (!deliver(sweep(cached && *cached < triangleCount ? *cached : 0), hit)) return false;
    // Only a hit moves the cache; after a miss it keeps the caller's value.
    deliverIfAsked(hit.triangle, cached);
    return true;
}

}  // namespace

const PhUtilLib& PhysicsUtilLibGet() {
    static constexpr PhUtilLib kLibrary;
    return kLibrary;
}

std::span<const int, 12> PhUtilLib::getBoxEdgeAxes() {
    return kBoxEdgeAxes;
}

std::span<const PhVec3, 12> PhUtilLib::getBoxLocalEdgeNormals() {
    // Filled on the first call, while the language makes other threads wait, and constant from
    // then on. Its static storage keeps the returned span valid.
    static const auto kNormals = [] {
        std::array<PhVec3, 12> normals;
        for (size_t edge = 0; edge < normals.size(); ++edge) normals[edge] = boxEdgeNormal(edge);
        return normals;
    }();
    return kNormals;
}

std::span<const std::array<uint32_t, 4>, 6> PhUtilLib::getBoxQuads() {
    return kBoxQuads;
}

std::span<const uint32_t> PhUtilLib::getBoxCornerFaces(uint32_t corner) {
    return corner < kBoxCornerFaces.size() ? kBoxCornerFaces[corner] : std::span<const uint32_t>();
}

bool PhUtilLib::boxContainsPoint(const PhBox& box, const PhVec3& point) {
    // What is left between the point and the faces along each axis, in the box's frame. With an
    // extent of 2, a local x of -1.5 leaves 0.5, while -2 leaves 0 and counts as outside. A
    // coordinate that is not a number fails the comparisons too.
    const PhVec3 room = box.extents - absolute(box.toLocal(point));
    return room.x > 0 && room.y > 0 && room.z > 0;
}

std::array<PhVec3, 8> PhUtilLib::computeBoxCornerNormals(const PhBox& box) {
    std::array<PhVec3, 8> normals;
    for (size_t corner = 0; corner < normals.size(); ++corner) normals[corner] = box.rot * boxCornerNormal(corner);
    return normals;
}

void PhUtilLib::computeBoxWorldEdgeNormal(const PhBox& box, uint32_t edge, PhVec3& normal) {
    // After the report `normal` keeps its old value.
    if (edge >= kBoxEdges.size()) return PhReportAssertFailure("edge_index<12");
    normal = box.rot * boxEdgeNormal(edge);
}

int PhUtilLib::computeCapsuleAroundBox(const PhBox& box, PhCapsule& capsule) {
    capsule = OBBToCapsule(box);
    // The axis is worked out apart from the capsule, so it is right only while `OBBToCapsule` also
    // follows the longest extent.
    return largestAxis(box.extents);
}

uint32_t PhUtilLib::crc32(const void* data, size_t length) {
    return PhChecksum32({static_cast<const std::byte*>(data), length});
}

int PhUtilLib::computeSphere(PhSphere& sphere, std::span<const PhVec3> points) {
    const std::optional<BoundingSphere> best = PhBestBoundingSphere(points);
    if (!best) return 0;
    sphere = best->sphere;
    // The values of the method enum are the public return codes, with 0 kept for no points, so
    // renumbering it would change what callers see.
    return static_cast<int>(best->method);
}

void PhUtilLib::computeSphereFast(PhSphere& sphere, std::span<const PhVec3> points) {
    if (!points.empty()) sphere = PhApproximateSphere(points);
}

PhSphere PhUtilLib::mergeSpheres(const PhSphere& a, const PhSphere& b) {
    return PhSphereEnclosingSpheres(a, b);
}

void PhUtilLib::computeBounds(PhVec3& min, PhVec3& max, std::span<const PhVec3> points) {
    // Without points both corners keep their old values, and nothing tells the caller so.
    if (points.empty()) return;
    const PhBounds3 bounds = PhPointsAABB(points);
    min = bounds.min;
    max = bounds.max;
}

void PhUtilLib::computeBasis(const PhVec3& normal, PhVec3& first, PhVec3& second) {
    const PerpendicularAxes axes = PhBuildPerpendicularAxes(normal);
    first = axes.first;
    second = axes.second;
}

PhMat33 PhUtilLib::findRotationMatrix(const PhVec3& from, const PhVec3& to) {
    return PhRotationBetweenVectors(from, to);
}

bool PhUtilLib::diagonalizeInertiaTensor(const PhMat33& tensor, PhVec3& diagonal, PhMat33& rotation) {
    const std::optional<PrincipalAxes> axes = PhInertiaPrincipalAxes(tensor);
    // The diagonal is written either way, but `rotation` keeps its old value after a failure, so
    // the two belong together only if the result is true.
    diagonal = axes ? axes->moments : PhVec3(1);
    if (axes) rotation = axes->rotation;
    return axes.has_value();
}

bool PhUtilLib::buildSmoothNormals(uint32_t triangleCount, std::span<const PhVec3> vertices, const uint32_t* indices32,
                                   const uint16_t* indices16, PhVec3* normals, bool flip) {
    // Checked first, so that a refused call touches no normals. If both index lists are given, the
    // 32-bit one is used.
    if (!normals || (!indices32 && !indices16)) return false;
    PhSimpleTriangleMesh mesh{.numVertices = static_cast<uint32_t>(vertices.size()),
                              .numTriangles = triangleCount,
                              .points = vertices.data(),
                              .triangles = indices32};
    if (!indices32) {
        mesh.triangles = indices16;
        // 16-bit indices are packed three to a triangle, so triangles lie 6 bytes apart. For
        // 32-bit ones the mesh's default stride and flags stand.
        mesh.triangleStrideBytes = 3 * sizeof(uint16_t);
        mesh.flags = PhMeshFlag::k16BitIndices;
    }
    // Has to follow the assignment of the 16-bit flag, which replaces the whole set and would drop
    // the flip.
    mesh.flags.set(PhMeshFlag::kFlipNormals, flip);
    return PhSmoothVertexNormals(mesh, {normals, vertices.size()});
}

float PhUtilLib::rayPointDistanceSquared(const PhRay& ray, const PhVec3& point, float* t) {
    const PointLineDistance found = PhRayPointDistSq(ray, point);
    deliverIfAsked(found.t, t);
    return found.distanceSquared;
}

float PhUtilLib::segmentPointDistanceSquared(const PhSegment& segment, const PhVec3& point, float* t) {
    const PointLineDistance found = PhSegmentPointDistSq(segment, point);
    deliverIfAsked(found.t, t);
    return found.distanceSquared;
}

float PhUtilLib::pointOBBDistanceSquared(const PhVec3& point, const PhBox& box, PhVec3* boxPoint) {
    const BoxDistance found = PointBoxDistSq(point, box);
    deliverIfAsked(found.boxPoint, boxPoint);
    return found.distanceSquared;
}

float PhUtilLib::segmentOBBDistanceSquared(const PhSegment& segment, const PhBox& box, float* t, PhVec3* boxPoint) {
    const BoxDistance found = SegmentBoxDistSq(segment, box);
    deliverIfAsked(found.t, t);
    deliverIfAsked(found.boxPoint, boxPoint);
    return found.distanceSquared;
}

bool PhUtilLib::boxBoxOverlap(const PhBox& a, const PhBox& b, bool fullTest) {
    return PhBoxBoxOverlapTest(a, b, fullTest);
}

int PhUtilLib::boxBoxSeparatingAxis(const PhBox& a, const PhBox& b, bool fullTest) {
    return separatingAxisOfBoxes(a, b, fullTest);
}

bool PhUtilLib::triangleBoxOverlap(const PhTriangle& triangle, const PhVec3& center, const PhVec3& extents) {
    return PhTriangleAABBOverlap(triangle, center, extents);
}

bool PhUtilLib::segmentOBBOverlap(const PhSegment& segment, const PhBox& box) {
    return PhSegmentOBBOverlap(segment, box);
}

bool PhUtilLib::segmentAABBOverlap(const PhSegment& segment, const PhBounds3& bounds) {
    return PhSegmentAABBOverlap(segment, bounds);
}

bool PhUtilLib::rayOBBOverlap(const PhRay& ray, const PhBox& box) {
    return PhRayOBBOverlap(ray, box);
}

bool PhUtilLib::sweptSpheresIntersect(const PhSphere& a, const PhVec3& motionA, const PhSphere& b,
                                      const PhVec3& motionB) {
    return sweptSpheresTouch(a, motionA, b, motionB);
}

void PhUtilLib::segmentPlaneIntersect(const PhSegment& segment, const PhPlane& plane, float& distance, PhVec3& point) {
    if (!deliver(PhIntersectSegmentWithPlane(segment, plane), distance, point)) point = segment.p0;
}

bool PhUtilLib::rayPlaneIntersect(const PhRay& ray, const PhPlane& plane, float& distance, PhVec3& point) {
    return deliver(PhIntersectRayWithPlane(ray, plane), distance, point);
}

bool PhUtilLib::raySphereIntersect(const PhRay& ray, float length, const PhSphere& sphere, float& distance,
                                   PhVec3& point) {
    return deliver(PhIntersectRayWithSphere(ray, length, sphere), distance, point);
}

bool PhUtilLib::segmentBoxIntersect(const PhSegment& segment, const PhBounds3& bounds, PhVec3& point) {
    return deliver(PhSegmentAABBClipPoint(segment, bounds), point);
}

bool PhUtilLib::rayAABBIntersect(const PhBounds3& bounds, const PhRay& ray, PhVec3& point) {
    return deliver(PhRayAABBHitPoint(ray, bounds), point);
}

int PhUtilLib::rayAABBIntersectFace(const PhBounds3& bounds, const PhRay& ray, PhVec3& point, float& distance) {
    const std::optional<BoxFaceHit> hit = PhRayAABBFaceHit(ray, bounds);
    if (!hit) return 0;
    point = hit->point;
    distance = hit->distance;
    // Counted from 1 so that 0 is free for a miss: a hit on a z face, axis 2, returns 3.
    return hit->axis + 1;
}

int PhUtilLib::rayCapsuleIntersect(const PhRay& ray, const PhCapsule& capsule, std::span<float, 2> distances) {
    const CapsuleCrossings crossings = PhIntersectRayWithCapsule(ray, capsule);
    // Copies just the crossings found: with one, `distances[1]` keeps its old value. The span
    // holds two, so the count must not exceed that.
    std::copy_n(crossings.distances, crossings.count, distances.begin());
    return crossings.count;
}

bool PhUtilLib::rayTriangleIntersect(const PhRay& ray, const PhTriangle& triangle, float& distance, float& u, float& v,
                                     bool cull) {
    // With `cull`, a ray that meets the triangle from behind is a miss, and all three outputs stay
    // as they were.
    const auto hit = PhIntersectRayWithTriangle(ray, triangle, cull ? TriangleSides::kFrontOnly : TriangleSides::kBoth);
    if (!hit) return false;
    distance = hit->distance;
    u = hit->u;
    v = hit->v;
    return true;
}

bool PhUtilLib::sweepBoxCapsule(const PhBox& box, const PhCapsule& capsule, const SweepPath& path, SweepHit& hit) {
    return deliver(SweepCapsuleVsBox(capsule, box, path), hit);
}

bool PhUtilLib::sweepBoxSphere(const PhBox& box, const PhSphere& sphere, const SweepPath& path, SweepHit& hit) {
    if (deliver(SweepSphereVsBox(sphere, box, path), hit)) {
        // The routine's normal points from the box to the sphere, and the caller is promised the
        // one that leaves the sphere.
        hit.normal = -hit.normal;
        return true;
    }
    // Reached only after a miss, to tell a start in overlap from a free path. An overlap sets the
    // normal and a distance of 0; otherwise the normal is left alone and a path of length 5 gives
    // a distance of 5. Both return false.
    const bool overlaps = deliver(SphereBoxOverlapNormal(sphere, box), hit.normal);
    hit.distance = overlaps ? 0 : path.length;
    return false;
}

bool PhUtilLib::sweepCapsuleCapsule(const PhCapsule& a, const PhCapsule& b, const SweepPath& path, SweepHit& hit) {
    // `b` goes first because it is the one that moves. `exchangeRoles` then retells the hit from
    // that capsule's side, as the caller is promised.
    return deliver(exchangeRoles(SweepCapsuleVsCapsule(b, a, path), path), hit);
}

bool PhUtilLib::sweepSphereCapsule(const PhSphere& sphere, const PhCapsule& capsule, const SweepPath& path,
                                   SweepHit& hit) {
    return deliver(exchangeRoles(SweepSphereVsCapsule(sphere, capsule, path), path), hit);
}

bool PhUtilLib::sweepBoxBox(const PhBox& a, const PhBox& b, const SweepPath& path, SweepHit& hit) {
    if (deliver(SweepBoxVsBox(a, b, path), hit)) return true;
    // Boxes that are apart and do not meet leave `hit` untouched, while an overlap clears it. A
    // caller can tell these misses apart only if `hit` was not all zero before.
    if (PhBoxBoxOverlapTest(a, b)) hit = {};
    return false;
}

bool PhUtilLib::sweepBoxTriangles(std::span<const PhTriangle> triangles, std::span<const PhTriangle> edgeNormals,
                                  std::span<const uint32_t> flags, const PhBounds3& box, const SweepPath& path,
                                  TriangleSweepHit& hit, uint32_t* cachedTriangle) {
    return sweepWithCache(triangles.size(), hit, cachedTriangle, [&](uint32_t first) {
        return SweepBoxVsTriangles(box, triangles, edgeNormals, flags, path, first);
    });
}

bool PhUtilLib::sweepCapsuleTriangles(std::span<const PhTriangle> triangles, const UprightCapsule& capsule,
                                      const SweepPath& path, TriangleSweepHit& hit, uint32_t* cachedTriangle) {
    // The count that bounds the cached index must be that of the list the lambda sweeps, or
    // `first` could lie beyond its end.
    return sweepWithCache(triangles.size(), hit, cachedTriangle, [&](uint32_t first) {
        return SweepUpAxisCapsuleVsTriangles(capsule, triangles, path, first);
    });
}

}  // namespace ph
