#pragma once

#include "physics/collision/sweeps/SweepHit.h"

namespace ph {

/// A capsule whose ends coincide is a sphere, and two spheres that overlap from the start are hit at distance 0.
std::optional<SweepHit> SweepSphereVsCapsule(const PhSphere& sphere, const PhCapsule& capsule, const SweepPath& path);

std::optional<SweepHit> SweepCapsuleVsCapsule(const PhCapsule& mover, const PhCapsule& obstacle, const SweepPath& path);

std::optional<SweepHit> SweepCapsuleVsSphere(const PhCapsule& capsule, const PhSphere& sphere, const SweepPath& path);

std::optional<SweepHit> SweepCapsuleVsBox(const PhCapsule& capsule, const PhBox& box, const SweepPath& path);

std::optional<SweepHit> SweepCapsuleVsPlane(const PhCapsule& capsule, const PhPlane& plane, const SweepPath& path);

}  // namespace ph
