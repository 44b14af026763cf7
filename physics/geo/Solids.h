/*
 * Relates size, mass and density for spheres, boxes, ellipsoids, cylinders and cones, and gives
 * the diagonal inertia of boxes and spheres. For each solid, mass is volume times density and
 * density is mass over that same volume, so both conversions share one formula. Boxes and
 * ellipsoids take their volume from a product that skips +0 components; the other solids use their
 * sizes as given.
 */
#pragma once

#include "physics/foundation/math/Vec3.h"

// Volumes, masses, densities and principal moments of uniform solids.

namespace ph {

// Four thirds of pi.
inline constexpr float kUnitSphereVolume = 4.1887903f;

/// The product of the components that are not +0, which lets a flat or thin shape keep a mass.
inline float nonZeroProduct(const PhVec3& v) {
    // A +0 becomes 1, so sides of 2, 0 and 3 give 6, and three zeros give 1. A -0 stays and makes
    // the product zero.
    const auto factor = [](float value) { return value == 0 && !std::signbit(value) ? 1.0f : value; };
    return factor(v.x) * factor(v.y) * factor(v.z);
}

constexpr float sphereVolume(float radius) {
    return kUnitSphereVolume * radius * radius * radius;
}

constexpr float sphereMass(float radius, float density) {
    return sphereVolume(radius) * density;
}

constexpr float sphereDensity(float radius, float mass) {
    return mass / sphereVolume(radius);
}

/// `sides` are full lengths.
inline float boxVolume(const PhVec3& sides) {
    return nonZeroProduct(sides);
}

inline float boxMass(const PhVec3& sides, float density) {
    return boxVolume(sides) * density;
}

inline float boxDensity(const PhVec3& sides, float mass) {
    return mass / boxVolume(sides);
}

inline float ellipsoidVolume(const PhVec3& radii) {
    return nonZeroProduct(radii) * kUnitSphereVolume;
}

inline float ellipsoidMass(const PhVec3& radii, float density) {
    return ellipsoidVolume(radii) * density;
}

inline float ellipsoidDensity(const PhVec3& radii, float mass) {
    return mass / ellipsoidVolume(radii);
}

constexpr float cylinderVolume(float radius, float halfLength) {
    // The half length is doubled. A zero radius or length gives zero volume here.
    return radius * kPi * radius * (halfLength + halfLength);
}

constexpr float cylinderMass(float radius, float halfLength, float density) {
    return cylinderVolume(radius, halfLength) * density;
}

constexpr float cylinderDensity(float radius, float halfLength, float mass) {
    return mass / cylinderVolume(radius, halfLength);
}

inline float coneVolume(float radius, float length) {
    // The sign of the length does not matter.
    return radius * kPi * radius * std::fabs(length) / 3;
}

inline float coneMass(float radius, float length, float density) {
    return coneVolume(radius, length) * density;
}

inline float coneDensity(float radius, float length, float mass) {
    return mass / coneVolume(radius, length);
}

/// `sides` are full lengths.
constexpr PhVec3 boxInertiaDiagonal(float mass, const PhVec3& sides) {
    const PhVec3 squares = multiply(sides, sides);
    // A mass of 12 with sides 1, 2 and 3 gives 13, 10 and 5.
    return PhVec3(squares.y + squares.z, squares.z + squares.x, squares.y + squares.x) * (mass / 12);
}

constexpr PhVec3 sphereInertiaDiagonal(float mass, float radius, bool hollow) {
    // A solid sphere of mass 5 and radius 2 gives 5 * 4 * 0.4 = 8.
    return PhVec3(mass * radius * radius * (hollow ? 2.0f / 3 : 0.4f));
}

}  // namespace ph
