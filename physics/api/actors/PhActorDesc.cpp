#include "physics/api/actors/PhActorDesc.h"

#include <algorithm>

namespace ph {
namespace {

bool definesMass(const PhActorDesc& desc) {
    const bool hasMass = desc.body->mass != 0;
    const bool hasInertia = !desc.body->massSpaceInertia.isZero();
    const bool hasSolidShape = std::ranges::any_of(
        desc.shapes, [](const PhShapeDesc* shape) { return !shape->shapeFlags.has(PhShapeFlag::kTrigger); });
    if (desc.density != 0) return hasSolidShape && !hasMass && !hasInertia;
    return hasMass && (hasSolidShape || hasInertia);
}

}  // namespace

bool BodyDescriptor::isValid() const {
    return mass >= 0 && wakeUpCounter >= 0 && linearDamping >= 0 && angularDamping >= 0 && CCDMotionThreshold >= 0 &&
           solverIterationCount >= 1 && solverIterationCount <= kMaxSolverIterations && contactReportThreshold >= 0 &&
           massLocalPose.isFinite();
}

bool PhActorDesc::isValid() const {
    if (!(density >= 0) || !globalPose.isFinite()) return false;
    if (body ? !body->isValid() || dominanceGroup >= kGroupCount : dominanceGroup != 0) return false;
    if (!hasShapeList()) return true;
    if (!std::ranges::all_of(shapes, [](const PhShapeDesc* shape) { return shape && shape->isValid(); })) return false;
    return body ? definesMass(*this) : !shapes.empty();
}

}  // namespace ph
