/*
 * Lets tests compare vectors and matrices within a tolerance, and prints them when a comparison
 * fails. `IsNear` keeps the expected value in a matcher, which then picks the `difference` that
 * fits the types.
 */
#pragma once

#include <gmock/gmock.h>

#include <ostream>

#include "physics/foundation/math/Mat33.h"

namespace ph {

inline std::ostream& operator<<(std::ostream& out, const PhVec3& v) {
    return out << '(' << v.x << ", " << v.y << ", " << v.z << ')';
}

inline std::ostream& operator<<(std::ostream& out, const PhMat33& m) {
    return out << m.rows[0] << m.rows[1] << m.rows[2];
}

namespace test {

inline float difference(const PhVec3& a, const PhVec3& b) {
    return distance(a, b);
}

// Adds up the distances of the three rows, so they share one tolerance.
inline float difference(const PhMat33& a, const PhMat33& b) {
    return distance(a.rows[0], b.rows[0]) + distance(a.rows[1], b.rows[1]) + distance(a.rows[2], b.rows[2]);
}

MATCHER_P2(IsWithin, expected, tolerance, "") {
    return difference(arg, expected) <= tolerance;
}

inline auto IsNear(const PhVec3& expected, float tolerance = 1e-4f) {
    return IsWithin(expected, tolerance);
}

inline auto IsNear(const PhMat33& expected, float tolerance = 1e-4f) {
    return IsWithin(expected, tolerance);
}

}  // namespace test
}  // namespace ph
