#include "physics/geo/Distance.h"

namespace ph {
namespace {

/// A line and a box in the box's frame, mirrored so that no component of the direction is negative. The line then
/// leaves the box, or passes it, on the side of the corner (+, +, +), which cuts the cases down to a few.
class MirroredLineBox {
public:
    MirroredLineBox(const PhVec3& lineOrigin, const PhVec3& lineDirection, const PhVec3& boxExtents)
        : origin(lineOrigin),
          direction(lineDirection),
          extents(boxExtents),
          fromMax(lineOrigin - boxExtents),
          fromMin(lineOrigin + boxExtents) {}

    BoxDistance solve() const {
        int moving[3] = {};
        int count = 0;
        for (int axis = 0; axis < 3; ++axis) {
            if (square(direction[axis]) > 0) moving[count++] = axis;
        }
        switch (count) {
            case 0: return clampAt(0, origin);
            case 1: return throughFace(moving[0]);
            case 2:
                return leavesFirst(moving[0], moving[1]) ? inPlane(moving[0], moving[1])
                                                         : inPlane(moving[1], moving[0]);
            default: return inSpace();
        }
    }

private:
    /// Whether the line crosses the upper plane of axis i no later than that of axis j.
    bool leavesFirst(int i, int j) const { return direction[i] * fromMax[j] <= direction[j] * fromMax[i]; }

    /// Whether the line is still short of the slab of axis j when it leaves the slab of axis i.
    bool passesBelow(int i, int j) const { return direction[i] * fromMin[j] < direction[j] * fromMax[i]; }

    BoxDistance clampAt(float t, const PhVec3& point) const {
        const PhVec3 boxPoint = clamp(point, -extents, extents);
        return {distanceSquared(point, boxPoint), t, boxPoint};
    }

    /// The line meets the upper plane of axis i inside the slab of every axis along which it moves.
    BoxDistance throughFace(int i) const {
        const float t = -fromMax[i] / direction[i];
        PhVec3 point = origin + direction * t;
        for (int axis = 0; axis < 3; ++axis) {
            if (square(direction[axis]) > 0) point[axis] = std::clamp(point[axis], -extents[axis], extents[axis]);
        }
        return clampAt(t, point);
    }

    /// How far from its lower end the line passes the edge between the upper face of i and the lower face of j.
    float alongEdge(int i, int j) const {
        const int k = 3 - i - j;
        const float across = direction[i] * fromMax[i] + direction[j] * fromMin[j];
        return fromMin[k] - direction[k] * across / (square(direction[i]) + square(direction[j]));
    }

    BoxDistance pastEdge(int i, int j) const {
        const int k = 3 - i - j;
        PhVec3 boxPoint;
        boxPoint[i] = extents[i];
        boxPoint[j] = -extents[j];
        boxPoint[k] = std::clamp(alongEdge(i, j) - extents[k], -extents[k], extents[k]);
        const float t = dot(boxPoint - origin, direction) / direction.lengthSquared();
        return {distanceSquared(origin + direction * t, boxPoint), t, boxPoint};
    }

    BoxDistance inPlane(int i, int j) const { return passesBelow(i, j) ? pastEdge(i, j) : throughFace(i); }

    BoxDistance inSpace() const {
        const int candidate = leavesFirst(0, 1) ? 0 : 1;
        const int i = leavesFirst(candidate, 2) ? candidate : 2;
        const int j = (i + 1) % 3;
        const int k = (i + 2) % 3;
        if (!passesBelow(i, j)) return inPlane(i, k);
        if (!passesBelow(i, k)) return pastEdge(i, j);
        return alongEdge(i, k) >= 0 ? pastEdge(i, k) : pastEdge(i, j);
    }

    PhVec3 origin;
    PhVec3 direction;
    PhVec3 extents;
    PhVec3 fromMax;  ///< The origin as seen from the corner (+, +, +).
    PhVec3 fromMin;  ///< The origin as seen from the corner (-, -, -).
};

}  // namespace

BoxDistance PointBoxDistSq(const PhVec3& point, const PhBox& box) {
    const PhVec3 local = box.toLocal(point);
    const PhVec3 boxPoint = clamp(local, -box.extents, box.extents);
    return {distanceSquared(local, boxPoint), 0, boxPoint};
}

BoxDistance LineBoxDistSq(const PhRay& line, const PhBox& box) {
    const PhVec3 direction = box.rot.transposeMultiply(line.dir);
    const PhVec3 mirror{direction.x < 0 ? -1.0f : 1.0f, direction.y < 0 ? -1.0f : 1.0f, direction.z < 0 ? -1.0f : 1.0f};
    const MirroredLineBox problem(multiply(box.toLocal(line.orig), mirror), absolute(direction), box.extents);
    BoxDistance result = problem.solve();
    result.boxPoint = multiply(result.boxPoint, mirror);
    return result;
}

BoxDistance SegmentBoxDistSq(const PhSegment& segment, const PhBox& box) {
    const BoxDistance onLine = LineBoxDistSq({segment.p0, segment.direction()}, box);
    if (onLine.t >= 0 && onLine.t <= 1) return onLine;

    const bool pastEnd = onLine.t > 1;
    BoxDistance atEnd = PointBoxDistSq(pastEnd ? segment.p1 : segment.p0, box);
    atEnd.t = pastEnd ? 1 : 0;
    return atEnd;
}

}  // namespace ph
