#pragma once

#include "physics/foundation/math/Pose.h"

namespace ph {

class ConvexMesh;
class InternalTriangleMesh;
class LowHeightField;

/// The kinds of geometry that the contact methods know. A method takes the lower kind first.
enum class LowGeometryType : int32_t {
    kNone = 0,
    kSphere = 1,
    kPlane = 2,    ///< Passes through the origin of its pose; the normal is the pose's x axis.
    kCapsule = 3,  ///< Its segment runs along the x axis of its pose.
    kBox = 5,
    kConvex = 6,
    kTriangleMesh = 7,
    kHeightField = 8,
};

/// The form and size of a shape, without its place. The data that it points to must outlive it.
struct LowGeometry {
    LowGeometryType type = LowGeometryType::kNone;
    float radius = 0;      ///< Sphere and capsule.
    float halfHeight = 0;  ///< Capsule: half the length of its segment.
    PhVec3 halfExtents{};  ///< Box.
    const ConvexMesh* convexMesh = nullptr;
    const InternalTriangleMesh* triangleMesh = nullptr;
    const LowHeightField* heightField = nullptr;
    bool meshFlag = false;  ///< Either kind of mesh: its shape asks for smooth sphere contacts.

    static constexpr LowGeometry sphere(float radius) { return {.type = LowGeometryType::kSphere, .radius = radius}; }
    static constexpr LowGeometry plane() { return {.type = LowGeometryType::kPlane}; }

    static constexpr LowGeometry capsule(float radius, float halfHeight) {
        return {.type = LowGeometryType::kCapsule, .radius = radius, .halfHeight = halfHeight};
    }

    static constexpr LowGeometry box(const PhVec3& halfExtents) {
        return {.type = LowGeometryType::kBox, .halfExtents = halfExtents};
    }

    static constexpr LowGeometry convex(const ConvexMesh& mesh, bool meshFlag = false) {
        return {.type = LowGeometryType::kConvex, .convexMesh = &mesh, .meshFlag = meshFlag};
    }

    static constexpr LowGeometry triangles(const InternalTriangleMesh& mesh, bool meshFlag = false) {
        return {.type = LowGeometryType::kTriangleMesh, .triangleMesh = &mesh, .meshFlag = meshFlag};
    }

    static constexpr LowGeometry heights(const LowHeightField& field) {
        return {.type = LowGeometryType::kHeightField, .heightField = &field};
    }
};

/// From a shape's frame to the world in this step, worked out once and shared by all of its pairs.
using LowCachedTransform = PhMat34;

}  // namespace ph
