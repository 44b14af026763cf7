#pragma once

#include <gtest/gtest.h>

#include <ostream>

#include "base/math/Quaternion.h"
#include "base/math/Vector3.h"

namespace vexil {

inline std::ostream& operator<<(std::ostream& out, const Vector3f& v) {
    return out << '(' << v.x << ", " << v.y << ", " << v.z << ')';
}

inline std::ostream& operator<<(std::ostream& out, const Quaternionf& q) {
    return out << '(' << q.x << ", " << q.y << ", " << q.z << ", " << q.w << ')';
}

/// For EXPECT_TRUE: whether two points are at most `tolerance` apart.
inline testing::AssertionResult IsNear(const Vector3f& actual, const Vector3f& expected, float tolerance = 1e-4f) {
    if (Magnitude(actual - expected) <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual << " is not near " << expected;
}

/// For EXPECT_TRUE: whether two quaternions are the same rotation, with either sign.
inline testing::AssertionResult IsNear(const Quaternionf& actual, const Quaternionf& expected,
                                       float tolerance = 1e-4f) {
    if (Magnitude(actual - expected) <= tolerance || Magnitude(actual + expected) <= tolerance) {
        return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << actual << " is not near " << expected;
}

}  // namespace vexil
