#pragma once

#include "physics/foundation/math/Primitives.h"

// Closest points between points, lines, segments, solid boxes and triangles. Where several pairs of points are
// equally close, one of them is returned. Segments of length 0 count as points.

namespace ph {

struct PointLineDistance {
    float distanceSquared;
    float t;  ///< Parameter of the closest point of the ray or segment.
};

/// The ray's direction has length 1.
PointLineDistance PhRayPointDistSq(const PhRay& ray, const PhVec3& point);
PointLineDistance PhSegmentPointDistSq(const PhSegment& segment, const PhVec3& point);

inline float PointBoundsDistSq(const PhVec3& point, const PhBounds3& bounds) {
    return distanceSquared(point, clamp(point, bounds.min, bounds.max));
}

struct BoxDistance {
    float distanceSquared;  ///< Exactly 0 where the other object passes through the box.
    float t;                ///< Parameter of the closest point of the line or segment; 0 for a point.
    PhVec3 boxPoint;        ///< In the box's frame.
};

BoxDistance PointBoxDistSq(const PhVec3& point, const PhBox& box);
/// The line runs both ways from the ray's origin.
BoxDistance LineBoxDistSq(const PhRay& line, const PhBox& box);
BoxDistance SegmentBoxDistSq(const PhSegment& segment, const PhBox& box);

struct SegmentDistance {
    float distanceSquared;
    float s;  ///< Parameter on the first segment.
    float t;  ///< Parameter on the second segment.
};

/// Of parallel segments that run side by side, a pair of points inside their common stretch is chosen.
SegmentDistance SegmentSegmentDistSq(const PhSegment& a, const PhSegment& b);

struct TriangleDistance {
    float distanceSquared;
    float u;  ///< Weight of the triangle's second vertex in its closest point.
    float v;  ///< Weight of the third.
    float t;  ///< Parameter on the segment; 0 for a point.
};

/// A triangle without area counts as its three edges.
TriangleDistance PointTriangleDistSq(const PhVec3& point, const PhTriangle& triangle);
TriangleDistance SegmentTriangleDistSq(const PhSegment& segment, const PhTriangle& triangle);

}  // namespace ph
