#pragma once

#include "physics/foundation/Mat34.h"

namespace ph {

/// How the mass of a solid, or of several, is spread in one frame.
struct MassProperties {
    PhMat33 inertia = PhMat33::zero();  ///< About the frame's origin.
    PhVec3 center{};
    float mass = 0;

    // Solids of density 1 around the origin.
    static MassProperties sphere(float radius);
    static MassProperties box(const PhVec3& halfExtents);
    static MassProperties cylinderAlongY(float radius, float halfHeight);

    /// Moves the solid by a pose.
    [[nodiscard]] MassProperties transformed(const PhMat34& pose) const;
    [[nodiscard]] MassProperties translated(const PhVec3& offset) const;

    /// Changes the density.
    [[nodiscard]] MassProperties scaled(float factor) const { return {inertia * factor, center, mass * factor}; }

    MassProperties& operator+=(const MassProperties& other);
};

}  // namespace ph
