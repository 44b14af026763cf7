/*
 * Computes a force that grows linearly with the distance of a point's position and velocity from
 * their targets, then applies noise and divides by a falloff. `evaluate` reduces the offset to the
 * axes that the coordinates use, and `forceAt` applies the law to it. The setters change `law`
 * under the scene's write lock, while `clone` and `update` carry it over to copies.
 */
#include "physics/api/impl/fields/ApiForceFieldLinearKernel.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/fields/FieldCoordinates.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {
namespace {

/// One draw serves all three axes: each that has noise takes 16 bits, and moves on by 8.
PhVec3 withNoise(PhVec3 force, const PhVec3& noise, uint32_t& seed) {
    constexpr float kTwoOver65535 = 3.0518044e-05f;
    // The seed moves on even if no axis has noise. The unsigned product may overflow, and simply
    // wraps.
    seed = seed * 2147001325u + 715136305u;
    uint32_t bits = seed;
    for (int axis = 0; axis < 3; ++axis) {
        if (noise[axis] == 0) continue;
        // Maps the 16 bits to -1 to 1. With a noise of 0.2 the factor runs from 0.8 for 0 to 1.2
        // for 65535.
        force[axis] *= 1 + noise[axis] * (static_cast<float>(bits & 0xFFFF) * kTwoOver65535 - 1);
        bits >>= 8;
    }
    return force;
}

// The axes are only summed. At distance 2, a linear 0.5 and a quadratic 0.25 give 2 * 0.5 + 4 *
// 0.25 + 1 = 3, so the force drops to a third.
float falloffAt(float distance, const PhVec3& linear, const PhVec3& quadratic) {
    if (linear.isZero() && quadratic.isZero()) return 1;
    const PhVec3 terms = distance * (distance * quadratic) + distance * linear;
    return terms.x + terms.y + terms.z + 1;
}

// A negative factor could bring the divisor down to zero. So -3 becomes 1, while 0 stays and adds
// no falloff.
PhVec3 withNegativesAsOne(PhVec3 falloff) {
    for (int axis = 0; axis < 3; ++axis) {
        if (falloff[axis] < 0) falloff[axis] = 1;
    }
    return falloff;
}

}  // namespace

// Has an answer for any position, hence always true, and never gives a torque.
bool ApiForceFieldLinearKernel::evaluate(PhVec3& force, PhVec3& torque, const PhVec3& position,
                                         const PhVec3& velocity) const {
    const PhVec3 offset = law.positionTarget - position;
    switch (coordinates) {
        case PhForceFieldCoordinates::kSpherical: force = forceAt({offset.x, 0, 0}, velocity); break;
        case PhForceFieldCoordinates::kCylindrical: force = forceAt({offset.x, offset.y, 0}, velocity); break;
        case PhForceFieldCoordinates::kToroidal: {
            const auto [atRing, axes] = toToroidal(position, law.torusRadius);
            // The velocity is turned into the axes at the ring, where the law applies, and the
            // force is turned back. Only the first coordinate of the offset counts.
            force = axes * forceAt({law.positionTarget.x - atRing.x, 0, 0}, axes.transposeMultiply(velocity));
            break;
        }
        default: force = forceAt(offset, velocity);
    }
    torque = {};
    return true;
}

// Falloff goes by the length of the offset as `evaluate` reduced it, so in spherical coordinates
// by x alone.
PhVec3 ApiForceFieldLinearKernel::forceAt(const PhVec3& offset, const PhVec3& velocity) const {
    const PhVec3 force =
        law.constant + law.velocityMultiplier * (law.velocityTarget - velocity) + law.positionMultiplier * offset;
    return withNoise(force, law.noise, scene.getSDK().getThreadSeed()) /
           falloffAt(offset.length(), law.falloffLinear, law.falloffQuadratic);
}

std::unique_ptr<PhForceFieldKernel> ApiForceFieldLinearKernel::clone() const {
    return std::make_unique<ApiForceFieldLinearKernel>(*this);
}

void ApiForceFieldLinearKernel::update(PhForceFieldKernel& copy) const {
    // Throws `std::bad_cast` if the copy is not a linear kernel. Only the law is carried over.
    dynamic_cast<ApiForceFieldLinearKernel&>(copy).law = law;
}

PhScene& ApiForceFieldLinearKernel::getScene() const {
    return scene;
}

template <class Value>
void ApiForceFieldLinearKernel::set(Operation operation, Value& field, const Value& value) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), operation}) field = value;
}

void ApiForceFieldLinearKernel::setName(const char* name) {
    // A null name is ignored and the old one stays. The string itself is not copied.
    if (name) set("setName", law.name, name);
}

void ApiForceFieldLinearKernel::setConstant(const PhVec3& value) {
    set("setConstant", law.constant, value);
}

void ApiForceFieldLinearKernel::setPositionMultiplier(const PhMat33& value) {
    set("setPositionMultiplier", law.positionMultiplier, value);
}

void ApiForceFieldLinearKernel::setPositionTarget(const PhVec3& value) {
    set("setPositionTarget", law.positionTarget, value);
}

void ApiForceFieldLinearKernel::setVelocityMultiplier(const PhMat33& value) {
    set("setVelocityMultiplier", law.velocityMultiplier, value);
}

void ApiForceFieldLinearKernel::setVelocityTarget(const PhVec3& value) {
    set("setVelocityTarget", law.velocityTarget, value);
}

void ApiForceFieldLinearKernel::setTorusRadius(float value) {
    set("setTorusRadius", law.torusRadius, value);
}

void ApiForceFieldLinearKernel::setNoise(const PhVec3& value) {
    set("setNoise", law.noise, value);
}

void ApiForceFieldLinearKernel::setFalloffLinear(const PhVec3& value) {
    set("setFalloffLinear", law.falloffLinear, withNegativesAsOne(value));
}

void ApiForceFieldLinearKernel::setFalloffQuadratic(const PhVec3& value) {
    set("setFalloffQuadratic", law.falloffQuadratic, withNegativesAsOne(value));
}

}  // namespace ph
