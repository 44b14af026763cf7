#include "physics/api/fields/PhForceFieldShape.h"

namespace ph {
namespace {

bool isSize(float value) {
    return std::isfinite(value) && value >= 0;
}

}  // namespace

bool PhSphereForceFieldShapeDesc::isValid() const {
    return isSize(radius) && PhForceFieldShapeDesc::isValid();
}

bool PhBoxForceFieldShapeDesc::isValid() const {
    return isSize(dimensions.x) && isSize(dimensions.y) && isSize(dimensions.z) && PhForceFieldShapeDesc::isValid();
}

bool PhCapsuleForceFieldShapeDesc::isValid() const {
    return isSize(radius) && isSize(height) && PhForceFieldShapeDesc::isValid();
}

bool PhConvexForceFieldShapeDesc::isValid() const {
    return meshData != nullptr && PhForceFieldShapeDesc::isValid();
}

}  // namespace ph
