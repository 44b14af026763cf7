#pragma once

#include "physics/foundation/math/Mat34.h"

namespace ph {

/// How the mass of a solid, or of several, is spread in one frame.
struct MassProperties {
    float mass = 0;
    PhVec3 center{};
    /// About `center`. About a distant origin, a small solid's own share would be lost in the rounding.
    PhMat33 centralInertia = PhMat33::zero();

    // Solids of density 1 around the origin.
    static MassProperties sphere(float radius);
    static MassProperties box(const PhVec3& halfExtents);
    static MassProperties cylinderAlongY(float radius, float halfHeight);

    /// Moves the solid by a pose.
    [[nodiscard]] MassProperties transformed(const PhMat34& pose) const;

    /// Changes the density.
    [[nodiscard]] MassProperties scaled(float factor) const { return {mass * factor, center, centralInertia * factor}; }

    PhMat33 inertiaAbout(const PhVec3& point) const;

    MassProperties& operator+=(const MassProperties& other);
};

}  // namespace ph
