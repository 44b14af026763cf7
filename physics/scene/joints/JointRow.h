#pragma once

#include <array>
#include <utility>

#include "physics/dynamics/DynCustomConstraint.h"

namespace ph {

class Body;
class Scene;

/// A side of a joint is a body, or null for the world.
using BodyPair = std::array<Body*, 2>;

/// What one row is to do in this substep, in world space. The error and the velocity are those of side 0 relative to
/// side 1, along or about the directions.
struct JointRowDesc {
    DynCustomKind kind = DynCustomKind::kLinear;
    std::array<PhVec3, 2> points{};
    std::array<PhVec3, 2> directions{};
    float error = 0;
    float targetVelocity = 0;
    float minImpulse = 0;
    float maxImpulse = 0;
    float spring = kMaxFloat;
    float damping = 0;
    float springStart = kDynSpringStart;
    bool keepsSpring = false;  ///< Whether an existing row keeps the stiffness and damping it was created with.
    bool canBreak = true;
    bool carriesLoad = true;  ///< Whether it may count on last step's load.
};

/// One custom constraint of a joint or a wheel, which exists only while it is needed.
class JointRow {
public:
    JointRow() = default;
    JointRow(JointRow&& other) noexcept
        : handle(std::exchange(other.handle, kDynNoHandle)), direction(other.direction) {}
    ~JointRow() { release(); }

    /// Creates the constraint or brings it up to date. The bodies, the kind and the flags stay as created.
    void set(Scene& scene, const BodyPair& bodies, const JointRowDesc& desc);
    void release();

    bool exists() const { return handle != kDynNoHandle; }
    bool isAngular() const { return DynCustomConstraintGetKind(handle) != DynCustomKind::kLinear; }
    /// The size of its impulse in the last substep; 0 if it cannot break or does not exist.
    float getLoad() const { return std::fabs(getImpulse()); }
    /// The same along or about its direction.
    PhVec3 getPush() const { return direction * getImpulse(); }

private:
    float getImpulse() const { return exists() ? DynCustomConstraintGetFloat(handle, DynCustomFloat::kImpulse) : 0; }

    DynHandle handle = kDynNoHandle;
    PhVec3 direction;
};

}  // namespace ph
