#pragma once

#include "physics/geo/PlaneSet.h"
#include "physics/spatial/NodeBox.h"

// The test that a query makes at every node. `prepare(volume)` works out what depends on the volume alone, once, and
// `touches(box)` does the rest. No test misses a box that the volume touches; those of a capsule and of a plane set
// also pass some near misses.

namespace ph::Spatial {

class PreparedBounds {
public:
    explicit PreparedBounds(const PhBounds3& bounds) : min(toFloat4(bounds.min)), max(toFloat4(bounds.max)) {}

    /// The axes on which the box lies apart.
    Int4 gaps(const NodeBox& box) const { return (box.min > max) | (min > box.max); }
    bool touches(const NodeBox& box) const { return !any(gaps(box)); }

private:
    Float4 min;
    Float4 max;
};

class PreparedSphere {
public:
    explicit PreparedSphere(const PhSphere& sphere)
        : center(toFloat4(sphere.center)), radiusSquared(square(sphere.radius)) {}

    bool touches(const NodeBox& box) const {
        const Float4 raised = center < box.min ? box.min : center;
        const Float4 offset = (raised > box.max ? box.max : raised) - center;
        return dot3(offset, offset) <= radiusSquared;
    }

private:
    Float4 center;
    float radiusSquared;
};

/// The three axes that stand at right angles to a direction and to one of the coordinate axes.
class CrossAxes {
public:
    CrossAxes() = default;
    explicit CrossAxes(const PhVec3& along, float slack = 0)
        : direction(toFloat4(along)), sizes(toFloat4(absolute(along) + PhVec3(slack))) {}

    /// Half the shadow of a box on each axis, and how far `offset` leads along each, both in the order z, x, y.
    Float4 radii(Float4 extents) const { return sizes * yzx(extents) + yzx(sizes) * extents; }
    Float4 distances(Float4 offset) const { return absolute(direction * yzx(offset) - yzx(direction) * offset); }

private:
    Float4 direction{};
    Float4 sizes{};
};

/// For the walk of a mesh that has no `RayTree`.
class PreparedRay {
public:
    /// `kMaxFloat` leaves the ray unbounded. A box that it misses by no more than `tolerance` counts as touched.
    PreparedRay(const PhRay& source, float maxDistance, float tolerance = 0)
        : ray(source),
          origin(toFloat4(source.orig)),
          across(source.dir),
          slack(tolerance),
          slackAcross(across.radii(toFloat4(PhVec3(tolerance)))),
          reach(boundsUpTo(maxDistance)) {}

    void shorten(float maxDistance) { reach = boundsUpTo(maxDistance); }

    bool touches(const NodeBox& box) const {
        // Measured from the origin: the middle of a very long ray would be too coarse to tell near boxes apart.
        return !any(reach.gaps(box) |
                    (across.distances(origin - box.center) > across.radii(box.extents) + slackAcross));
    }

private:
    PreparedBounds boundsUpTo(float distance) const {
        return PreparedBounds(PhSegment{ray.orig, ray.pointAt(distance)}.bounds().fattened(slack));
    }

    PhRay ray;
    Float4 origin;
    CrossAxes across;
    float slack;
    Float4 slackAcross;
    PreparedBounds reach;
};

/// An axis-aligned box in a straight motion. It tests the way of the centre against the box grown by the extents.
class PreparedSweep {
public:
    PreparedSweep(const PhBounds3& start, const PhVec3& motion)
        : reach(start.swept(motion)),
          middle(toFloat4(start.center() + motion * 0.5f)),
          across(motion.unit()),
          ownRadii(across.radii(toFloat4(start.extents()))) {}

    bool touches(const NodeBox& box) const {
        return !any(reach.gaps(box) | (across.distances(middle - box.center) > across.radii(box.extents) + ownRadii));
    }

private:
    PreparedBounds reach;
    Float4 middle;
    CrossAxes across;
    Float4 ownRadii;
};

/// Tests all fifteen separating axes.
class PreparedBox {
public:
    explicit PreparedBox(const PhBox& box);

    bool touches(const NodeBox& box) const {
        if (!reach.touches(box)) return false;
        const Float4 offset = center - box.center;
        Int4 gaps = absolute(axes.dot(offset)) > extents + axisSizes.dot(box.extents);
        for (int k = 0; k < 3; ++k) gaps |= across[k].distances(offset) > across[k].radii(box.extents) + ownRadii[k];
        return !any(gaps);
    }

private:
    PreparedBounds reach;
    Float4 center;
    Float4 extents;
    Vec3x4 axes{};
    Vec3x4 axisSizes{};  ///< The magnitudes of the axes' components.
    CrossAxes across[3];
    Float4 ownRadii[3];  ///< Half the box's own shadow on the axes of `across`.
};

/// Refers to the planes, which must outlive it.
class PreparedPlanes {
public:
    explicit PreparedPlanes(const PlaneSet& source) : planes(source) {}

    bool touches(const NodeBox& box) const { return planes.cull(box.bounds(), planes.allPlanes()).has_value(); }

private:
    const PlaneSet& planes;
};

inline PreparedBounds prepare(const PhBounds3& bounds) {
    return PreparedBounds(bounds);
}

inline PreparedSphere prepare(const PhSphere& sphere) {
    return PreparedSphere(sphere);
}

inline PreparedSweep prepare(const PhCapsule& capsule) {
    return {PhSphere{capsule.segment.p0, capsule.radius}.bounds(), capsule.segment.direction()};
}

inline PreparedBox prepare(const PhBox& box) {
    return PreparedBox(box);
}

inline PreparedPlanes prepare(const PlaneSet& planes) {
    return PreparedPlanes(planes);
}

}  // namespace ph::Spatial
