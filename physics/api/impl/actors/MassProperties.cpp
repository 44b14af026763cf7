/*
 * Computes volume, centre and inertia for primitive solids at density 1, then moves and merges
 * them. A compound is built by making a solid, placing it with transformed and adding it with +=.
 * Inertia is stored about the solid's own centre, so merging must first bring both parts to a
 * common centre through inertiaAbout.
 */
#include "physics/api/impl/actors/MassProperties.h"

#include "physics/geo/Solids.h"

namespace ph {
namespace {

/// The inertia about the origin of a unit mass at `point`.
PhMat33 pointInertia(const PhVec3& point) {
    return PhMat33::fromDiagonal(PhVec3(point.lengthSquared())) - PhMat33::outerProduct(point, point);
}

}  // namespace

MassProperties MassProperties::sphere(float radius) {
    const float volume = sphereVolume(radius);
    return {volume, {}, PhMat33::fromDiagonal(sphereInertiaDiagonal(volume, radius, false))};
}

MassProperties MassProperties::box(const PhVec3& halfExtents) {
    const float volume = 8 * nonZeroProduct(halfExtents);
    return {volume, {}, PhMat33::fromDiagonal(boxInertiaDiagonal(volume, halfExtents * 2))};
}

MassProperties MassProperties::cylinderAlongY(float radius, float halfHeight) {
    const float volume = cylinderVolume(radius, halfHeight);
    // For radius 2 and half height 3 this is volume * (36 + 12) / 12, four times the volume; about
    // y it is twice the volume.
    const float across = volume * (4 * square(halfHeight) + 3 * square(radius)) / 12;
    return {volume, {}, PhMat33::fromDiagonal({across, volume * square(radius) / 2, across})};
}

MassProperties MassProperties::transformed(const PhMat34& pose) const {
    return {mass, pose.transform(center), pose.M * centralInertia * pose.M.transposed()};
}

// The parallel-axis theorem.
PhMat33 MassProperties::inertiaAbout(const PhVec3& point) const {
    return centralInertia + pointInertia(center - point) * mass;
}

// Masses 1 at x = 0 and 3 at x = 4 meet at 0 + 4 * (3 / 4) = 3. A zero total keeps the old centre
// instead of dividing by zero. Both inertias are computed before the assignment overwrites the
// mass and centre they read.
MassProperties& MassProperties::operator+=(const MassProperties& other) {
    const float total = mass + other.mass;
    const PhVec3 common = total != 0 ? center + (other.center - center) * (other.mass / total) : center;
    return *this = {total, common, inertiaAbout(common) + other.inertiaAbout(common)};
}

}  // namespace ph
