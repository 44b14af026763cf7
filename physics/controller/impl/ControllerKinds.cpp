/*
 * Gives the shared controller its two forms, box and capsule. Each constructor hands the full
 * volume to the base and then creates an actor with a smaller shape of the same kind. The setters
 * check the new size first, pass it to `resizeTo`, and then fit the actor's shape to it, so a
 * refused value changes nothing.
 */
#include "physics/controller/impl/ControllerKinds.h"

#include "physics/api/impl/Refusals.h"
#include "physics/api/shapes/PhShape.h"

namespace ph {
namespace {

/// A capsule shape runs along y. These quarter turns stand it on each axis.
constexpr PhMat33 kUprightOn[] = {PhMat33::fromColumns(-kAxisY, kAxisX, kAxisZ), PhMat33(),
                                  PhMat33::fromColumns(kAxisX, kAxisZ, -kAxisY)};

bool requireSize(Operation operation, bool isSize) {
    if (!isSize) reportRefusal("Controller", operation, "The size must be positive!");
    return isSize;
}

}  // namespace

BoxController::BoxController(CharacterControllerManager& owner, PhScene& world, const PhBoxControllerDesc& desc)
    : Controller(owner, world, desc,
                 {.kind = desc.getType(),
                  .upAxis = static_cast<int>(desc.upDirection),
                  .position = desc.position,
                  .extents = desc.extents}) {
    // `getActorSize` reads what the base constructor has stored, so the shape can be described
    // only here in the body.
    PhBoxShapeDesc shape(getActorSize().extents);
    createActor(shape, {});
}

bool BoxController::setExtents(const PhVec3& extents) {
    if (!requireSize("setExtents", SweptVolume::isSize(extents))) return false;
    resizeTo({.kind = getType(), .extents = extents});
    // Null when the actor is gone or carries another kind of shape. The volume is resized all the
    // same.
    if (auto* shape = getOwnShapeAs<PhBoxShape>()) shape->setDimensions(getActorSize().extents);
    return true;
}

CapsuleController::CapsuleController(CharacterControllerManager& owner, PhScene& world,
                                     const PhCapsuleControllerDesc& desc)
    : Controller(owner, world, desc,
                 {.kind = desc.getType(),
                  .upAxis = static_cast<int>(desc.upDirection),
                  .position = desc.position,
                  .radius = desc.radius,
                  .height = desc.height}),
      climbingMode(desc.climbingMode) {
    PhCapsuleShapeDesc shape(getActorSize().radius, getActorSize().height);
    // The index must be 0, 1 or 2. For 0 the second column, which is where the shape's y axis
    // goes, is `kAxisX`.
    createActor(shape, kUprightOn[desc.upDirection]);
}

bool CapsuleController::resize(const char* operation, float radius, float height) {
    if (!requireSize(operation, SweptVolume::isSize(radius) && SweptVolume::isSize(height))) return false;
    resizeTo({.kind = getType(), .radius = radius, .height = height});
    if (auto* shape = getOwnShapeAs<PhCapsuleShape>())
        shape->setDimensions(getActorSize().radius, getActorSize().height);
    return true;
}

bool CapsuleController::setClimbingMode(PhClimbingMode mode) {
    // Catches values cast from outside the enumeration; `kConstrained` is the highest one
    // accepted.
    if (mode > PhClimbingMode::kConstrained) {
        reportRefusal("Controller", "setClimbingMode", "Unknown mode!");
        return false;
    }
    climbingMode = mode;
    return true;
}

}  // namespace ph
