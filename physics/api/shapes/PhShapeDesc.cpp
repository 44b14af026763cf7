/*
 * Checks shape descriptions and returns the text of the first fault found, or null. Each kind
 * tests its own sizes before it hands over to the base check, so a bad size hides a fault in the
 * common fields.
 */
#include "physics/api/shapes/PhShapeDesc.h"

namespace ph {
namespace {

bool isPositiveLength(float value) {
    return std::isfinite(value) && value > 0;
}

}  // namespace

const char* PhShapeDesc::findFault() const {
    constexpr uint16_t kNoMaterial = 0xFFFF;
    if (!localPose.isFinite()) return "PhShapeDesc::localPose must be finite.";
    if (group >= kGroupCount) return "PhShapeDesc::group must be below 32.";
    if (materialIndex == kNoMaterial) return "PhShapeDesc::materialIndex must be one of a material.";
    // Negating `>=` makes NaN fail as well, while -1 passes as the mark for the default width.
    if (skinWidth != kDefaultSkinWidth && !(skinWidth >= 0)) return "PhShapeDesc::skinWidth must not be negative.";
    return nullptr;
}

const char* PhBoxShapeDesc::findFault() const {
    // Zero passes, but one negative component, as in (1, -2, 1), differs from its absolute value
    // and fails.
    if (!dimensions.isFinite() || dimensions != absolute(dimensions))
        return "PhBoxShapeDesc::dimensions must be finite and not negative.";
    return PhShapeDesc::findFault();
}

const char* PhSphereShapeDesc::findFault() const {
    return isPositiveLength(radius) ? PhShapeDesc::findFault() : "PhSphereShapeDesc::radius must be positive.";
}

const char* PhCapsuleShapeDesc::findFault() const {
    if (!isPositiveLength(radius)) return "PhCapsuleShapeDesc::radius must be positive.";
    return isPositiveLength(height) ? PhShapeDesc::findFault() : "PhCapsuleShapeDesc::height must be positive.";
}

const char* PhPlaneShapeDesc::findFault() const {
    return normal.isFinite() && std::isfinite(d) ? PhShapeDesc::findFault() : "A PhPlaneShapeDesc must be finite.";
}

}  // namespace ph
