#include "physics/controller/PhControllerDesc.h"

#include "physics/controller/movement/SweptVolume.h"

namespace ph {

bool PhControllerDesc::isValid() const {
    const auto isAmount = [](float value) { return value >= 0 && std::isfinite(value); };
    return position.toFloat().isFinite() && upDirection < 3 && isAmount(slopeLimit) && isAmount(skinWidth) &&
           isAmount(stepOffset);
}

bool PhBoxControllerDesc::isValid() const {
    return PhControllerDesc::isValid() && SweptVolume::isSize(extents);
}

bool PhCapsuleControllerDesc::isValid() const {
    return PhControllerDesc::isValid() && SweptVolume::isSize(radius) && SweptVolume::isSize(height);
}

}  // namespace ph
