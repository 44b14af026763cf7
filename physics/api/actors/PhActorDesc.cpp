/*
 * Validates actor and body descriptions, giving the first fault found as a fixed message, or null.
 * The actor's check covers its own numbers first, then the body's, then the shapes, and last the
 * rules that tie mass to shapes. Nothing is changed or computed here, so a description can be
 * checked repeatedly.
 */
#include "physics/api/actors/PhActorDesc.h"

#include <algorithm>

namespace ph {
namespace {

// Needs a non-null body and no null among the shapes; findFault establishes both before calling.
// With density 0, mass 5 and only trigger shapes, a zero inertia is refused, while an inertia of
// (1, 1, 1) passes.
const char* findMassFault(const PhActorDesc& desc) {
    const bool hasMass = desc.body->mass != 0;
    const bool hasInertia = !desc.body->massSpaceInertia.isZero();
    // An empty list gives false, so a body without shapes is treated like one that has only
    // triggers.
    const bool hasSolidShape = std::ranges::any_of(
        desc.shapes, [](const PhShapeDesc* shape) { return !shape->shapeFlags.has(PhShapeFlag::kTrigger); });
    if (desc.density != 0) {
        if (hasMass || hasInertia) return "With PhActorDesc::density, BodyDescriptor must have no mass and no inertia.";
        return hasSolidShape ? nullptr : "PhActorDesc::density needs a shape that is not a trigger.";
    }
    if (!hasMass) return "The body needs a mass: set BodyDescriptor::mass or PhActorDesc::density.";
    return hasSolidShape || hasInertia
               ? nullptr
               : "Without a shape that is not a trigger, BodyDescriptor::massSpaceInertia must be given.";
}

}  // namespace

const char* BodyDescriptor::findFault() const {
    if (!(mass >= 0 && std::isfinite(mass))) return "BodyDescriptor::mass must be finite and not negative.";
    if (!massLocalPose.isFinite()) return "BodyDescriptor::massLocalPose must be finite.";
    // An infinite inertia keeps the body from turning.
    if (std::isnan(massSpaceInertia.x + massSpaceInertia.y + massSpaceInertia.z))
        return "BodyDescriptor::massSpaceInertia must be three numbers.";
    if (!linearVelocity.isFinite()) return "BodyDescriptor::linearVelocity must be finite.";
    if (!angularVelocity.isFinite()) return "BodyDescriptor::angularVelocity must be finite.";
    if (std::isnan(maxAngularVelocity)) return "BodyDescriptor::maxAngularVelocity must be a number.";
    // Written as a negated comparison so that a NaN, which fails every comparison, is refused too.
    // Infinity passes, here and in the four checks below.
    if (!(wakeUpCounter >= 0)) return "BodyDescriptor::wakeUpCounter must not be negative.";
    if (!(linearDamping >= 0)) return "BodyDescriptor::linearDamping must not be negative.";
    if (!(angularDamping >= 0)) return "BodyDescriptor::angularDamping must not be negative.";
    if (!(CCDMotionThreshold >= 0)) return "BodyDescriptor::CCDMotionThreshold must not be negative.";
    if (!(contactReportThreshold >= 0)) return "BodyDescriptor::contactReportThreshold must not be negative.";
    if (solverIterationCount < 1 || solverIterationCount > kMaxSolverIterations)
        return "BodyDescriptor::solverIterationCount must be from 1 to 255.";
    return nullptr;
}

const char* PhActorDesc::findFault() const {
    if (!(density >= 0 && std::isfinite(density))) return "PhActorDesc::density must be finite and not negative.";
    if (!globalPose.isFinite()) return "PhActorDesc::globalPose must be finite.";
    if (const char* fault = body ? body->findFault() : nullptr) return fault;
    if (body && dominanceGroup >= kGroupCount) return "PhActorDesc::dominanceGroup must be below 32.";
    if (!body && dominanceGroup != 0) return "PhActorDesc::dominanceGroup must be 0 for a static actor.";
    // A shapeless description stops here, so neither null entries nor a missing mass count against
    // it.
    if (!hasShapeList()) return nullptr;
    for (const PhShapeDesc* shape : shapes) {
        // The first bad entry ends the loop, and a null is caught before anything dereferences it.
        if (const char* fault = shape ? shape->findFault() : "PhActorDesc::shapes has a null.") return fault;
    }
    if (!body && shapes.empty()) return "A static actor needs a shape in PhActorDesc::shapes.";
    return body ? findMassFault(*this) : nullptr;
}

}  // namespace ph
