#pragma once

#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"
#include "physics/controller/PhControllerDesc.h"

namespace ph {

/// The solid that a controller moves: an axis-aligned box or an upright capsule.
struct SweptVolume {
    static bool isSize(float value) { return value > 0 && std::isfinite(value); }
    static bool isSize(const PhVec3& v) { return isSize(v.x) && isSize(v.y) && isSize(v.z); }

    PhControllerType kind;
    int upAxis;
    PhVec3d position;
    PhVec3 extents{};  ///< Of a box.
    float radius = 0;  ///< Of a capsule, like the height.
    float height = 0;

    bool isBox() const { return kind == PhControllerType::kBox; }
    PhVec3 halfSize() const { return isBox() ? extents : PhVec3(radius) + PhVec3::unitAxis(upAxis) * (height / 2); }
    float getLength() const {
        const PhVec3 size = halfSize();
        return 2 * std::max({size.x, size.y, size.z});
    }
    /// Seen from the centre, the solid spans these points; a capsule, the balls around them.
    int countCorners() const { return isBox() ? 8 : 2; }
    PhVec3 getCorner(int index) const {
        if (!isBox()) return PhVec3::unitAxis(upAxis) * (index == 0 ? -height / 2 : height / 2);
        return {index & 1 ? extents.x : -extents.x, index & 2 ? extents.y : -extents.y,
                index & 4 ? extents.z : -extents.z};
    }
    /// From the centre to the surface's farthest point along a unit vector.
    float reachAlong(const PhVec3& direction) const {
        const PhVec3 d = absolute(direction);
        return isBox() ? dot(d, extents) : radius + d[upAxis] * height / 2;
    }
    bool hasSizeOf(const SweptVolume& other) const {
        return extents == other.extents && radius == other.radius && height == other.height;
    }
    void setSize(const SweptVolume& other) {
        extents = other.extents;
        radius = other.radius;
        height = other.height;
    }
    /// The largest that fits into both. A capsule that only gets slimmer stays as long as it was.
    [[nodiscard]] SweptVolume shrunkTo(const SweptVolume& other) const {
        SweptVolume result = *this;
        result.extents = minimum(extents, other.extents);
        result.radius = std::min(radius, other.radius);
        result.height =
            std::min(height + 2 * (radius - result.radius), other.height + 2 * (other.radius - result.radius));
        return result;
    }
    /// Down to its feet before it was lifted.
    [[nodiscard]] SweptVolume withoutLift(float lift) const {
        SweptVolume result = *this;
        const PhVec3 half = PhVec3::unitAxis(upAxis) * (lift / 2);
        result.position = position - half;
        if (isBox()) {
            result.extents += half;
        } else {
            result.height += lift;
        }
        return result;
    }
    PhBounds3d getWorldBox() const { return {position, halfSize()}; }

    /// Covers it, with a skin, wherever within `offsets` it is moved.
    PhBounds3d computeTemporalBox(const PhBounds3& offsets, float skinWidth) const {
        return PhBounds3d::around(position,
                                  PhBounds3{offsets.min - halfSize(), offsets.max + halfSize()}.fattened(skinWidth));
    }

    // As seen from `origin`, with the surface moved inward by `inset`.
    PhBox asBox(const PhVec3d& origin, float inset = 0) const {
        return {position - origin, extents - PhVec3(inset), {}};
    }
    UprightCapsule asCapsule(const PhVec3d& origin, float inset = 0) const {
        return {upAxis, position - origin, radius - inset, height};
    }
};

}  // namespace ph
