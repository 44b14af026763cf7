#pragma once

#include <span>

#include "physics/api/joints/PhJointDesc.h"
#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/Solids.h"

namespace ph {

/// The library's geometry, mass and number routines, for use without a scene or even an SDK. They keep no state, so
/// any thread may call them. Outputs are written only on success, unless a routine says otherwise.
class PhUtilLib {
public:
    // Boxes. Corners are numbered as by `PhBox::corners`, and the faces are +x, +y, +z, -x, -y and -z.

    static std::span<const BoxEdge, 12> getBoxEdges() { return kBoxEdges; }
    /// For each edge 1, 2 or 3 for its axis; negative where it runs against that.
    static std::span<const int, 12> getBoxEdgeAxes();
    static std::span<const PhVec3, 12> getBoxLocalEdgeNormals();
    static std::span<const TriangleIndices, 12> getBoxTriangles() { return kBoxTriangles; }
    static std::span<const std::array<uint32_t, 4>, 6> getBoxQuads();
    /// Empty for a corner beyond 7.
    static std::span<const uint32_t> getBoxCornerFaces(uint32_t corner);

    /// The faces do not count.
    static bool boxContainsPoint(const PhBox& box, const PhVec3& point);
    static bool isBoxAInsideBoxB(const PhBox& a, const PhBox& b) { return isEnclosedBy(a, b); }
    static PhBox createBox(const PhBounds3& bounds, const PhMat34& pose) {
        return PhBox::fromBounds(bounds).transformed(pose);
    }
    /// Here the order is +x, -x, +y, -y, +z, -z.
    static std::array<PhPlane, 6> computeBoxPlanes(const PhBox& box) { return boxFacePlanes(box); }
    static std::array<PhVec3, 8> computeBoxCorners(const PhBox& box) { return box.corners(); }
    static std::array<PhVec3, 8> computeBoxCornerNormals(const PhBox& box);
    /// Reports an edge beyond 11.
    static void computeBoxWorldEdgeNormal(const PhBox& box, uint32_t edge, PhVec3& normal);
    /// A capsule of about the box's size, which leaves out its corners. Returns the box's axis that it runs along.
    static int computeCapsuleAroundBox(const PhBox& box, PhCapsule& capsule);
    static PhBox computeBoxAroundCapsule(const PhCapsule& capsule) { return CapsuleBoundingOBB(capsule); }

    // Numbers. The library always runs in the thread's default floating-point mode, so the controls do nothing.

    static void floatControl1(uint32_t) {}
    static void floatControl2(uint32_t) {}
    static void floatControl3(uint32_t) {}
    static void floatControl4(uint32_t) {}
    static void floatControl5(uint32_t) {}
    static void floatControl6(uint32_t) {}
    static void floatControl7(uint32_t) {}
    static bool floatControl8(bool value) { return value; }

    static int32_t floatToIntTruncate(float value) { return PhFloatTruncate(value); }
    static int32_t floatToIntFloor(float value) { return PhFloatFloor(value); }
    static int32_t floatToIntCeil(float value) { return PhFloatCeil(value); }
    /// Without the usual inversions at the start and the end.
    static uint32_t crc32(const void* data, size_t length);

    // Point sets and frames.

    /// Returns 0 without points, 1 for the sphere of `computeSphereFast`, and 2 if a tighter one was found.
    static int computeSphere(PhSphere& sphere, std::span<const PhVec3> points);
    static void computeSphereFast(PhSphere& sphere, std::span<const PhVec3> points);
    static PhSphere mergeSpheres(const PhSphere& a, const PhSphere& b);
    static void computeBounds(PhVec3& min, PhVec3& max, std::span<const PhVec3> points);
    /// `cross(first, second)` is the unit normal.
    static void computeBasis(const PhVec3& normal, PhVec3& first, PhVec3& second);
    /// Turns one unit vector onto another.
    static PhMat33 findRotationMatrix(const PhVec3& from, const PhVec3& to);
    /// After a failure the diagonal is all ones.
    static bool diagonalizeInertiaTensor(const PhMat33& tensor, PhVec3& diagonal, PhMat33& rotation);
    /// One of the two lists of indices is given. `normals` has room for one for each vertex.
    static bool buildSmoothNormals(uint32_t triangleCount, std::span<const PhVec3> vertices, const uint32_t* indices32,
                                   const uint16_t* indices16, PhVec3* normals, bool flip);

    // Uniform solids. A side or radius of 0 in a vector counts as 1.

    static float computeSphereMass(float radius, float density) { return sphereMass(radius, density); }
    static float computeSphereDensity(float radius, float mass) { return sphereDensity(radius, mass); }
    static float computeBoxMass(const PhVec3& sides, float density) { return boxMass(sides, density); }
    static float computeBoxDensity(const PhVec3& sides, float mass) { return boxDensity(sides, mass); }
    static float computeEllipsoidMass(const PhVec3& radii, float density) { return ellipsoidMass(radii, density); }
    static float computeEllipsoidDensity(const PhVec3& radii, float mass) { return ellipsoidDensity(radii, mass); }
    static float computeCylinderMass(float radius, float halfLength, float density) {
        return cylinderMass(radius, halfLength, density);
    }
    static float computeCylinderDensity(float radius, float halfLength, float mass) {
        return cylinderDensity(radius, halfLength, mass);
    }
    static float computeConeMass(float radius, float length, float density) {
        return coneMass(radius, length, density);
    }
    static float computeConeDensity(float radius, float length, float mass) {
        return coneDensity(radius, length, mass);
    }
    static PhVec3 computeBoxInertiaTensor(float mass, const PhVec3& sides) { return boxInertiaDiagonal(mass, sides); }
    static PhVec3 computeSphereInertiaTensor(float mass, float radius, bool hollow) {
        return sphereInertiaDiagonal(mass, radius, hollow);
    }

    // Joint descriptors, whose actors are already named.

    static void jointDescSetGlobalAnchor(PhJointDesc& desc, const PhVec3& point) {
        DynJointDescAnchorFromWorld(desc, point);
    }
    static void jointDescSetGlobalAxis(PhJointDesc& desc, const PhVec3& axis) { DynJointDescAxisFromWorld(desc, axis); }

    // Squared distances. `t` is the parameter of the closest point; `boxPoint` is in the box's frame.

    static float rayPointDistanceSquared(const PhRay& ray, const PhVec3& point, float* t = nullptr);
    static float segmentPointDistanceSquared(const PhSegment& segment, const PhVec3& point, float* t = nullptr);
    static float pointOBBDistanceSquared(const PhVec3& point, const PhBox& box, PhVec3* boxPoint = nullptr);
    static float segmentOBBDistanceSquared(const PhSegment& segment, const PhBox& box, float* t = nullptr,
                                           PhVec3* boxPoint = nullptr);

    // Overlaps. Without `fullTest` only the axes of the faces are tried.

    static bool boxBoxOverlap(const PhBox& a, const PhBox& b, bool fullTest);
    /// 0 when they overlap, else the axis with the widest gap: 1 to 6 of the faces, 7 to 15 of the pairs of edges.
    static int boxBoxSeparatingAxis(const PhBox& a, const PhBox& b, bool fullTest);
    static bool triangleBoxOverlap(const PhTriangle& triangle, const PhVec3& center, const PhVec3& extents);
    static bool segmentOBBOverlap(const PhSegment& segment, const PhBox& box);
    static bool segmentAABBOverlap(const PhSegment& segment, const PhBounds3& bounds);
    static bool rayOBBOverlap(const PhRay& ray, const PhBox& box);
    static bool sweptSpheresIntersect(const PhSphere& a, const PhVec3& motionA, const PhSphere& b,
                                      const PhVec3& motionB);

    // Intersections.

    /// Of the whole line. If that runs parallel to the plane, the point is its start and the distance is left alone.
    static void segmentPlaneIntersect(const PhSegment& segment, const PhPlane& plane, float& distance, PhVec3& point);
    static bool rayPlaneIntersect(const PhRay& ray, const PhPlane& plane, float& distance, PhVec3& point);
    static bool raySphereIntersect(const PhRay& ray, float length, const PhSphere& sphere, float& distance,
                                   PhVec3& point);
    /// For these two a start inside the box is the hit.
    static bool segmentBoxIntersect(const PhSegment& segment, const PhBounds3& bounds, PhVec3& point);
    static bool rayAABBIntersect(const PhBounds3& bounds, const PhRay& ray, PhVec3& point);
    /// Returns 1, 2 or 3 for the axis of the face that is hit, or 0.
    static int rayAABBIntersectFace(const PhBounds3& bounds, const PhRay& ray, PhVec3& point, float& distance);
    /// Returns how often the whole line crosses the capsule's skin.
    static int rayCapsuleIntersect(const PhRay& ray, const PhCapsule& capsule, std::span<float, 2> distances);
    /// Of the whole line: behind the start, the distance is negative. `u` and `v` are the weights of the second and the
    /// third vertex.
    static bool rayTriangleIntersect(const PhRay& ray, const PhTriangle& triangle, float& distance, float& u, float& v,
                                     bool cull);

    // Sweeps.

    /// The capsule moves; the point is on the box and the normal leaves it.
    static bool sweepBoxCapsule(const PhBox& box, const PhCapsule& capsule, const SweepPath& path, SweepHit& hit);
    /// The sphere moves, and the normal leaves it. After a miss the distance is 0 if the two overlap, else the whole
    /// way.
    static bool sweepBoxSphere(const PhBox& box, const PhSphere& sphere, const SweepPath& path, SweepHit& hit);
    /// The second capsule moves; the point is on it, before the move, and the normal leaves it.
    static bool sweepCapsuleCapsule(const PhCapsule& a, const PhCapsule& b, const SweepPath& path, SweepHit& hit);
    /// The sphere moves; the point is on it, before the move, and the normal leaves it.
    static bool sweepSphereCapsule(const PhSphere& sphere, const PhCapsule& capsule, const SweepPath& path,
                                   SweepHit& hit);
    /// The first box moves. Boxes that overlap from the start miss, with `hit` all zero.
    static bool sweepBoxBox(const PhBox& a, const PhBox& b, const SweepPath& path, SweepHit& hit);
    /// `cachedTriangle` is tried first, and becomes the one that is hit. For the two other lists see
    /// `SweepBoxVsTriangles`; they may be empty.
    static bool sweepBoxTriangles(std::span<const PhTriangle> triangles, std::span<const PhTriangle> edgeNormals,
                                  std::span<const uint32_t> flags, const PhBounds3& box, const SweepPath& path,
                                  TriangleSweepHit& hit, uint32_t* cachedTriangle = nullptr);
    static bool sweepCapsuleTriangles(std::span<const PhTriangle> triangles, const UprightCapsule& capsule,
                                      const SweepPath& path, TriangleSweepHit& hit, uint32_t* cachedTriangle = nullptr);
};

const PhUtilLib& PhysicsUtilLibGet();

}  // namespace ph
