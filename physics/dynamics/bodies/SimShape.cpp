/*
 * Holds a shape's geometry, records changes to it and computes its world bounds. Every edit stamps
 * the shape and makes the contacts stale, and one that may move the bounds also marks the volumes.
 * The marking happens before the caller writes through the returned reference, so each later
 * change needs a new call.
 */
#include "physics/dynamics/bodies/SimShape.h"

#include <cfloat>

#include "physics/dynamics/context/SimReports.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"

namespace ph {
namespace {

/// A plane that is square to an axis gets a box with one face on it, so that it pairs only with what comes close.
SimBounds planeBounds(const PhMat34& pose) {
    constexpr float kReach = 1'000'000;
    SimBounds bounds{PhVec3(0), PhVec3(kReach)};
    const PhVec3 normal = pose.M.column(0);
    for (int axis = 0; axis < 3; ++axis) {
        if (std::fabs(normal[axis]) == 1) {
            // A plane facing +x at x = 5 gets its centre at -999,995, so that its face lies at 5.
            // The extent then grows by about 0.12, as rounding at this size could otherwise leave
            // the face short of the plane.
            bounds.center[axis] = pose.t[axis] - normal[axis] * kReach;
            bounds.extents[axis] += std::fabs(bounds.center[axis]) * FLT_EPSILON;
            break;
        }
    }
    return bounds;
}

// Absolute matrix entries add up what each local axis reaches: a box with half sizes of 1, turned
// by 45 degrees about z, reaches 1.414 along x and y.
SimBounds placedBounds(const PhBounds3& local, const PhMat34& pose) {
    return {pose.transform(local.center()), absolute(pose.M) * local.extents()};
}

}  // namespace

bool SimShape::init(const DynShapeDesc& desc) {
    // Must precede the edit, which would otherwise mark volumes left from a former use.
    volumes.clear();
    editGeometry() = desc.geometry;
    if (geometry.type != LowGeometryType::kHeightField) return true;
    if (geometry.heightField == nullptr) return false;
    try {
        heightField = std::make_unique<LowHeightField>(*geometry.heightField);
    } catch (const std::bad_alloc&) {
        return false;
    }
    // From here on it points to the shape's own copy, which the height field edits return.
    geometry.heightField = heightField.get();
    return true;
}

LowGeometry& SimShape::editGeometry() {
    volumes.markChanged(changes.changedVolumes);
    return editSurface();
}

LowGeometry& SimShape::editSurface() {
    stamp = changes.managerStamp;
    changes.contactsAreStale = true;
    return geometry;
}

LowHeightField& SimShape::editHeightField() {
    editGeometry();
    return *heightField;
}

LowHeightField& SimShape::editHeightFieldSurface() {
    editSurface();
    return *heightField;
}

SimBounds SimShape::computeBounds(const PhMat34& pose) const {
    switch (geometry.type) {
        case LowGeometryType::kSphere: return {pose.t, PhVec3(geometry.radius)};
        case LowGeometryType::kPlane: return planeBounds(pose);
        case LowGeometryType::kCapsule:
            // The axis is the local x: radius 0.5 and half height 2 along world y give 0.5, 2.5,
            // 0.5.
            return {pose.t, PhVec3(geometry.radius) + absolute(pose.M.column(0)) * geometry.halfHeight};
        case LowGeometryType::kBox: return {pose.t, absolute(pose.M) * geometry.halfExtents};
        case LowGeometryType::kConvex: return placedBounds(geometry.convexMesh->getBounds(), pose);
        case LowGeometryType::kTriangleMesh: return placedBounds(geometry.triangleMesh->getBounds(), pose);
        case LowGeometryType::kHeightField: return placedBounds(heightField->getSolidBounds(), pose);
        default: SimReportInternalError("SimShape::computeBounds: Unknown shape type."); return {pose.t, PhVec3(0)};
    }
}

}  // namespace ph
