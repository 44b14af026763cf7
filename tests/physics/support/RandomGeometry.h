/*
 * Draws test shapes from one seeded engine, so the same seed and the same order of calls give the
 * same shapes again. Numbers feed vectors, and these feed rotations, poses and solids, so an added
 * or reordered draw changes what comes after it.
 */
#pragma once

#include <random>

#include "physics/foundation/math/Primitives.h"

namespace ph::test {

/// Seeded random shapes of about unit size, placed within `spread` of the origin on every axis.
class RandomGeometry {
public:
    explicit RandomGeometry(float placementSpread = 2, uint32_t seed = 1) : spread(placementSpread), engine(seed) {}

    // `count` must not be 0, as the remainder would then divide by zero.
    uint32_t below(size_t count) { return static_cast<uint32_t>(engine() % count); }
    float between(float low, float high) { return std::uniform_real_distribution(low, high)(engine); }
    // Braces fix the order of the three draws, left to right; the arguments of a plain call would
    // leave it open.
    PhVec3 vector(float low, float high) { return {between(low, high), between(low, high), between(low, high)}; }
    PhVec3 point() { return vector(-spread, spread); }
    PhVec3 direction() { return vector(-1, 1).unit(); }
    PhQuat quaternion() { return PhQuat{vector(-1, 1), between(-1, 1)}.unit(); }
    PhMat33 rotation() { return PhMat33(quaternion()); }
    PhMat34 pose() { return {rotation(), point()}; }

    PhRay ray() { return {point(), direction()}; }
    PhPlane plane() { return {direction(), between(-spread, spread) / 2}; }
    PhSphere sphere() { return {point(), between(0.2f, 1.5f)}; }
    PhCapsule capsule() { return {segment(), between(0.2f, 1)}; }
    PhBox box() { return {point(), vector(0.2f, 1.5f), rotation()}; }
    PhBounds3 bounds() { return PhBounds3::fromCenterExtents(point(), vector(0.2f, 1.5f)); }

    PhSegment segment() {
        const PhVec3 center = point();
        // The ends may lie up to 1.5 beyond `spread` on an axis.
        const PhVec3 half = vector(-1.5f, 1.5f);
        return {center - half, center + half};
    }

    PhTriangle triangle() {
        const PhVec3 center = point();
        return {{center + vector(-1.5f, 1.5f), center + vector(-1.5f, 1.5f), center + vector(-1.5f, 1.5f)}};
    }

private:
    float spread;
    std::mt19937 engine;
};

}  // namespace ph::test
