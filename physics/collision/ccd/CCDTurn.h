#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"

// An angle is carried as x = tan(angle / 2). Its cosine and sine are then (1 - x²) / (1 + x²) and 2x / (1 + x²), so the
// moment at which a turning feature reaches something is the root of a quadratic.

namespace ph {

/// cosine * cos(angle) + sine * sin(angle) + constant: how any distance changes during a turn.
struct Sinusoid {
    float cosine;
    float sine;
    float constant;

    constexpr Sinusoid operator+(const Sinusoid& other) const {
        return {cosine + other.cosine, sine + other.sine, constant + other.constant};
    }
    constexpr Sinusoid operator+(float value) const { return {cosine, sine, constant + value}; }
    constexpr Sinusoid operator*(float factor) const { return {cosine * factor, sine * factor, constant * factor}; }

    constexpr float at(float x) const { return (cosine * (1 - x * x) + 2 * sine * x) / (1 + x * x) + constant; }

    // Each happens at most once in a whole turn. Nothing, unless that is within the first half.

    /// Where it passes from positive to negative.
    std::optional<float> findFall() const;
    std::optional<float> findPeak() const { return Sinusoid{sine, -cosine, 0}.findFall(); }
};

/// A right-handed rotation about an axis through the origin, by less than half a turn.
class CCDTurn {
public:
    /// The axis times the angle, which is not zero.
    explicit CCDTurn(const PhVec3& rotation);

    /// How the fixed side turns, as seen from the turning one.
    CCDTurn reversed() const { return CCDTurn(axis * -angle); }

    /// The x of its end.
    float getLimit() const { return limit; }
    float fractionAt(float x) const { return 2 * std::atan(x) / angle; }

    PhVec3 rotate(const PhVec3& v, float x) const;
    PhVec3 velocityAt(const PhVec3& point) const { return cross(axis, point); }

    /// dot(turning, fixed) while the first turns.
    Sinusoid project(const PhVec3& turning, const PhVec3& fixed) const;

    /// Grows the bounds by the arc that a point travels.
    void growArcBox(const PhVec3& point, PhBounds3& bounds) const;
    /// The bounds of all that a box passes through.
    PhBounds3 rotatingBoxBounds(const PhBox& box) const;

private:
    PhVec3 footOf(const PhVec3& point) const { return axis * dot(axis, point); }

    PhVec3 axis;
    float angle;
    float limit;
};

}  // namespace ph
