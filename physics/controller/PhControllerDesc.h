#pragma once

#include "physics/controller/PhVec3d.h"

namespace ph {

class PhController;
class PhShape;

enum class PhControllerType : int32_t { kBox = 0, kCapsule = 1 };

/// Whether other controllers are stopped by this one.
enum class PhControllerInteraction : uint32_t {
    kInclude = 0,
    kExclude = 1,
    kUseFilter = 2,  ///< When the group of its actor's shape is among the groups of their move.
};

/// Stored, and without effect.
enum class PhClimbingMode : int32_t { kEasy = 0, kConstrained = 1 };

struct ControllerShapeHit {
    PhController* controller;
    PhShape* shape;
    PhVec3d worldPos;
    PhVec3 worldNormal;  ///< Toward the controller.
    PhVec3 dir;          ///< Of the stretch of the move that met the shape; of length 1.
    float length;        ///< Of that stretch.
};

struct ControllersHit {
    PhController* controller;
    PhController* other;
};

/// Hears of the obstacles that a controller runs into, while it moves. It may change the scene, and create, move and
/// release controllers; only the moving one cannot be moved again.
class PhUserControllerHitReport {
public:
    virtual ~PhUserControllerHitReport() = default;

    virtual void onShapeHit(const ControllerShapeHit& hit) = 0;
    virtual void onControllerHit(const ControllersHit& hit) = 0;

    /// Whether a shape that the filters pass is in a controller's way, be it another controller's. A shape that a
    /// character wears or bears must not be, or it climbs on that and runs away from it. Nothing may be changed here.
    virtual bool isObstacle(const PhController& /*controller*/, const PhShape& /*shape*/) const { return true; }
};

/// What controllers of both kinds are made from.
class PhControllerDesc {
public:
    virtual ~PhControllerDesc() = default;

    PhControllerType getType() const { return type; }
    /// What is wrong, for a report; null if nothing is.
    virtual const char* findFault() const;
    bool isValid() const { return !findFault(); }
    virtual void setToDefault() = 0;

    PhVec3d position{};         ///< Of the centre.
    uint32_t upDirection = 1;   ///< The axis: 0, 1 or 2.
    float slopeLimit = 0.707f;  ///< The cosine of the steepest slope that can be walked up; 0 for any.
    /// How far short of an obstacle a move stops. It counts as at least a 40th of a capsule's radius, or a 20th of a
    /// box's smallest extent.
    float skinWidth = 0.1f;
    float stepOffset = 0.5f;  ///< The height of a step that is climbed. A capsule also slides over somewhat more.
    PhUserControllerHitReport* callback = nullptr;
    PhControllerInteraction interaction = PhControllerInteraction::kInclude;
    void* userData = nullptr;

protected:
    explicit PhControllerDesc(PhControllerType type) : type(type) {}

private:
    PhControllerType type;
};

/// A box that never turns.
class PhBoxControllerDesc final : public PhControllerDesc {
public:
    explicit PhBoxControllerDesc(const PhVec3& extents = {0.5f, 1, 0.5f})
        : PhControllerDesc(PhControllerType::kBox), extents(extents) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhBoxControllerDesc(); }

    PhVec3 extents;  ///< Half the side lengths; positive.
};

/// A capsule that stands along the up axis.
class PhCapsuleControllerDesc final : public PhControllerDesc {
public:
    explicit PhCapsuleControllerDesc(float radius = 0, float height = 0)
        : PhControllerDesc(PhControllerType::kCapsule), radius(radius), height(height) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhCapsuleControllerDesc(); }

    float radius;  ///< Positive.
    float height;  ///< Between the centres of the two end spheres; positive.
    PhClimbingMode climbingMode = PhClimbingMode::kConstrained;
};

}  // namespace ph
