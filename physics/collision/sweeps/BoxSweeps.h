#pragma once

#include <span>

#include "physics/collision/sweeps/SweepHit.h"

namespace ph {

/// Here touching from the start counts as overlapping.
std::optional<SweepHit> SweepSphereVsBox(const PhSphere& sphere, const PhBox& box, const SweepPath& path);
std::optional<SweepHit> SweepBoxVsSphere(const PhBox& box, const PhSphere& sphere, const SweepPath& path);
std::optional<SweepHit> SweepBoxVsBox(const PhBox& mover, const PhBox& obstacle, const SweepPath& path);

/// The way out of the box for a sphere that overlaps it. For a centre inside the box that is along its third axis.
std::optional<PhVec3> SphereBoxOverlapNormal(const PhSphere& sphere, const PhBox& box);

std::optional<SweepHit> SweepBoxVsCapsule(const PhBox& box, const PhCapsule& capsule, const SweepPath& path);
std::optional<SweepHit> SweepBoxVsPlane(const PhBox& box, const PhPlane& plane, const SweepPath& path);

/// What a box needs to know of a triangle's surroundings. Edge k runs from vertex k to the next.
struct TriangleRim {
    /// Bit k of the flags says that edge k can be hit.
    static constexpr uint32_t kAllEdgesActive = 0x7;
    /// The triangle is also hit from behind. The normal of its face stays what it is.
    static constexpr uint32_t kDoubleSided = 0x8;

    uint32_t flags = kAllEdgesActive;
    PhTriangle edgeNormals{};  ///< For each edge the mean of the normals beside it; zero where that is not known.
};

/// `edgeNormals` and `flags` have an entry of a `TriangleRim` for each triangle, or none at all. `first` is tried
/// before the others, and of equal hits the earlier one stands.
std::optional<TriangleSweepHit> SweepBoxVsTriangles(const PhBounds3& box, std::span<const PhTriangle> triangles,
                                                    std::span<const PhTriangle> edgeNormals,
                                                    std::span<const uint32_t> flags, const SweepPath& path,
                                                    uint32_t first = 0);

}  // namespace ph
