#include "physics/scene/wheels/WheelTypes.h"

#include <algorithm>

namespace ph {

bool PhTireFunctionDesc::isValid() const {
    return extremumSlip > 0 && extremumSlip < asymptoteSlip && extremumValue > 0 && asymptoteValue > 0 &&
           stiffnessFactor >= 0;
}

float PhTireFunctionDesc::evaluate(float slip) const {
    if (slip < 0) return -evaluate(-slip);
    if (slip < extremumSlip) {
        const float t = slip / extremumSlip;
        return extremumValue * (t + t * t - t * t * t);
    }
    if (slip < asymptoteSlip) {
        const float t = (slip - extremumSlip) / (asymptoteSlip - extremumSlip);
        return extremumValue + (asymptoteValue - extremumValue) * t * t * (3 - 2 * t);
    }
    return asymptoteValue;
}

bool PhWheelSettings::isValid() const {
    const std::array numbers{radius, suspensionTravel, inverseWheelMass, motorTorque, brakeTorque, steerAngle};
    return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }) && radius > 0 &&
           suspensionTravel >= 0 && inverseWheelMass > 0 && brakeTorque >= 0 && suspension.spring >= 0 &&
           suspension.damper >= 0 && longitudalTireForceFunction.isValid() && lateralTireForceFunction.isValid();
}

}  // namespace ph
