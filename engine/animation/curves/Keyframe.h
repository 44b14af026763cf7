#pragma once

#include "base/math/Quaternion.h"

namespace vexil {

/// The zero of a curve's value type. A default quaternion is not one.
template <class T>
inline constexpr T kZeroValue = T{} * 0.0f;

/// One key of a curve. Slopes are in value per second; a slope of +infinity makes its segment a step.
template <class T>
struct BasicKeyframe {
    float time = 0;
    T value{};
    T inSlope = kZeroValue<T>;   ///< On the side of the previous key.
    T outSlope = kZeroValue<T>;  ///< On the side of the next key.

    static constexpr bool kIsPlainData = true;
    static const char* GetTypeString() { return "Keyframe"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(time, "time");
        transfer.Transfer(value, "value");
        transfer.Transfer(inSlope, "inSlope");
        transfer.Transfer(outSlope, "outSlope");
    }
};

/// Scripts see the same sixteen bytes.
using Keyframe = BasicKeyframe<float>;
using KeyframeVec3 = BasicKeyframe<Vector3f>;
using KeyframeQuat = BasicKeyframe<Quaternionf>;

}  // namespace vexil
