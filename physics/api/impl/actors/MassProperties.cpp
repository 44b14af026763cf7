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
    return {PhMat33::fromDiagonal(sphereInertiaDiagonal(volume, radius, false)), {}, volume};
}

MassProperties MassProperties::box(const PhVec3& halfExtents) {
    const float volume = 8 * nonZeroProduct(halfExtents);
    return {PhMat33::fromDiagonal(boxInertiaDiagonal(volume, halfExtents * 2)), {}, volume};
}

MassProperties MassProperties::cylinderAlongY(float radius, float halfHeight) {
    const float volume = cylinderVolume(radius, halfHeight);
    const float across = volume * (4 * square(halfHeight) + 3 * square(radius)) / 12;
    return {PhMat33::fromDiagonal({across, volume * square(radius) / 2, across}), {}, volume};
}

MassProperties MassProperties::transformed(const PhMat34& pose) const {
    return MassProperties{pose.M * inertia * pose.M.transposed(), pose.M * center, mass}.translated(pose.t);
}

MassProperties MassProperties::translated(const PhVec3& offset) const {
    // The parallel-axis theorem, once to the centre of mass and once away from it.
    return {inertia + (pointInertia(center + offset) - pointInertia(center)) * mass, center + offset, mass};
}

MassProperties& MassProperties::operator+=(const MassProperties& other) {
    const float total = mass + other.mass;
    if (total != 0) center = (center * mass + other.center * other.mass) / total;
    inertia += other.inertia;
    mass = total;
    return *this;
}

}  // namespace ph
