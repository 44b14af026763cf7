#include "physics/api/shapes/PhShapeDesc.h"

namespace ph {
namespace {

bool isPositiveLength(float value) {
    return std::isfinite(value) && value > 0;
}

}  // namespace

bool PhShapeDesc::isValid() const {
    constexpr uint16_t kNoMaterial = 0xFFFF;
    return localPose.isFinite() && group < kGroupCount && materialIndex != kNoMaterial &&
           (skinWidth == kDefaultSkinWidth || skinWidth >= 0);
}

bool PhBoxShapeDesc::isValid() const {
    return dimensions.isFinite() && dimensions == absolute(dimensions) && PhShapeDesc::isValid();
}

bool PhSphereShapeDesc::isValid() const {
    return isPositiveLength(radius) && PhShapeDesc::isValid();
}

bool PhCapsuleShapeDesc::isValid() const {
    return isPositiveLength(radius) && isPositiveLength(height) && PhShapeDesc::isValid();
}

bool PhPlaneShapeDesc::isValid() const {
    return normal.isFinite() && std::isfinite(d) && PhShapeDesc::isValid();
}

}  // namespace ph
