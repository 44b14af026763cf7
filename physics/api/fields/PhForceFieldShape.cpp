/*
 * Checks the shape descriptors, giving a fixed sentence for a report or null. The derived kinds
 * test their own sizes or mesh first and then hand over to the base class for the pose, so a
 * descriptor with both faults reports the size or mesh.
 */
#include "physics/api/fields/PhForceFieldShape.h"

namespace ph {
namespace {

// Zero passes, so a sphere may shrink to a point. Infinity would pass the comparison alone, hence
// `isfinite`.
bool isSize(float value) {
    return std::isfinite(value) && value >= 0;
}

}  // namespace

const char* PhForceFieldShapeDesc::findFault() const {
    return pose.isFinite() ? nullptr : "PhForceFieldShapeDesc::pose must be finite.";
}

const char* PhSphereForceFieldShapeDesc::findFault() const {
    return isSize(radius) ? PhForceFieldShapeDesc::findFault()
                          : "PhSphereForceFieldShapeDesc::radius must not be negative.";
}

const char* PhBoxForceFieldShapeDesc::findFault() const {
    return isSize(dimensions.x) && isSize(dimensions.y) && isSize(dimensions.z)
               ? PhForceFieldShapeDesc::findFault()
               : "PhBoxForceFieldShapeDesc::dimensions must not be negative.";
}

const char* PhCapsuleForceFieldShapeDesc::findFault() const {
    return isSize(radius) && isSize(height) ? PhForceFieldShapeDesc::findFault()
                                            : "PhCapsuleForceFieldShapeDesc::radius and height must not be negative.";
}

const char* PhConvexForceFieldShapeDesc::findFault() const {
    return meshData ? PhForceFieldShapeDesc::findFault() : "PhConvexForceFieldShapeDesc::meshData must not be null.";
}

}  // namespace ph
