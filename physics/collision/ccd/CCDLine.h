#pragma once

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// A directed line in Plücker coordinates.
struct CCDLine {
    PhVec3 direction;
    PhVec3 moment;  ///< cross(any of its points, direction).

    static constexpr CCDLine fromPointDirection(const PhVec3& point, const PhVec3& direction) {
        return {direction, cross(point, direction)};
    }

    static constexpr CCDLine fromPoints(const PhSegment& ends) { return fromPointDirection(ends.p0, ends.direction()); }

    /// The same points, moved by `offset`.
    constexpr CCDLine shifted(const PhVec3& offset) const { return {direction, moment + cross(offset, direction)}; }

    /// How far this line lies from the other along cross(direction, other.direction), times that vector's length. It is
    /// symmetric, and zero for lines that meet or are parallel.
    constexpr float side(const CCDLine& other) const {
        return dot(direction, other.moment) + dot(moment, other.direction);
    }
};

/// Whether two segments cross when they are seen along `view`.
constexpr bool segmentsCross(const PhSegment& a, const PhSegment& b, const PhVec3& view) {
    const auto straddles = [&view](const PhSegment& ends, const PhSegment& other) {
        const PhVec3 across = cross(other.direction(), view);
        return dot(ends.p0 - other.p0, across) * dot(ends.p1 - other.p0, across) <= 0;
    };
    return straddles(a, b) && straddles(b, a);
}

}  // namespace ph
