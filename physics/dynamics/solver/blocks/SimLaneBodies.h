#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/foundation/math/Lanes.h"

namespace ph {

/// The velocities of four bodies, or four directions in which bodies can move.
struct SimLaneVelocity {
    Vec3x4 linear;
    Vec3x4 angular;
};

inline SimLaneVelocity SimGatherVelocities(const Lanes<SimSolverVelocity>& velocities) {
    return {velocities.gather(&SimSolverVelocity::linear), velocities.gather(&SimSolverVelocity::angular)};
}

/// Four matrices, by their rows.
struct SimLaneMatrix {
    Vec3x4 x;
    Vec3x4 y;
    Vec3x4 z;

    Vec3x4 operator*(const Vec3x4& v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};

/// One side of four runs, with all that it takes to build their rows.
struct SimLaneBodies {
    explicit SimLaneBodies(const Lanes<SimSolverSide>& sides);

    /// Points in the atoms' frames, in the world.
    Vec3x4 transform(const Vec3x4& points) const { return rotation * points + position; }

    SimLaneMatrix rotation;
    Vec3x4 position;
    Float4 inverseMass;            ///< Both are zero for a side that is not pushed.
    SimLaneMatrix inverseInertia;  ///< In world space.

private:
    void holdHinges(const Lanes<SimSolverSide>& sides, const Vec3x4& moments);
    void freezeTurns(const Lanes<SimSolverSide>& sides);
};

}  // namespace ph
