/*
 * Creates and destroys custom constraints and changes their values one property code at a time. An
 * accessor looks the handle up in the context's customConstraints pool and works directly on the
 * constraint's properties, where a write takes place without any further step. The float getter
 * and setter share storedFloat, so they agree on which field a code means. Kind, atoms and the
 * flags come from the descriptor at creation and have no setter here.
 */
#include "physics/dynamics/DynCustomConstraint.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

SimCustomConstraint* findConstraint(DynHandle handle, const char* caller) {
    return DynLookup<SimCustomConstraint>(
        handle, caller, [](SimContext& c, uint32_t index) { return c.dynamics.customConstraints.lookup(index); });
}

/// Null for a property that is not stored.
float* storedFloat(DynCustomConstraintDesc& properties, DynCustomFloat property) {
    switch (property) {
        case DynCustomFloat::kPositionError: return &properties.positionError;
        case DynCustomFloat::kTargetVelocity: return &properties.targetVelocity;
        case DynCustomFloat::kMinImpulse: return &properties.minImpulse;
        case DynCustomFloat::kMaxImpulse: return &properties.maxImpulse;
        case DynCustomFloat::kSpring: return &properties.spring;
        case DynCustomFloat::kDamping: return &properties.damping;
        case DynCustomFloat::kSpringStart: return &properties.springStart;
        case DynCustomFloat::kDominance0: return &properties.dominance0;
        case DynCustomFloat::kDominance1: return &properties.dominance1;
        // kImpulse ends up here. The getter answers it beforehand, and the setter ignores it
        // because of this null.
        default: return nullptr;
    }
}

}  // namespace

DynHandle DynCustomConstraintCreate(DynHandle handle, const DynCustomConstraintDesc& desc) {
    return DynConstraintCreate(handle, &SimDynamics::customConstraints, desc, __func__);
}

void DynCustomConstraintDestroy(DynHandle handle) {
    if (SimCustomConstraint* constraint = findConstraint(handle, __func__)) {
        // Detach while the constraint still exists; the free gives its slot back to the pool.
        constraint->detach();
        DynContextOfHandle(handle)->dynamics.customConstraints.free(*constraint);
    }
}

DynCustomKind DynCustomConstraintGetKind(DynHandle handle) {
    const SimCustomConstraint* constraint = findConstraint(handle, __func__);
    // kNone is also a valid kind, so this result does not prove that the handle is bad.
    return constraint ? constraint->properties.kind : DynCustomKind::kNone;
}

float DynCustomConstraintGetFloat(DynHandle handle, DynCustomFloat property) {
    SimCustomConstraint* constraint = findConstraint(handle, __func__);
    if (!constraint) return 0;
    if (property == DynCustomFloat::kImpulse) return constraint->getImpulse();
    const float* stored = storedFloat(constraint->properties, property);
    return stored ? *stored : 0;
}

void DynCustomConstraintSetFloat(DynHandle handle, DynCustomFloat property, float value) {
    SimCustomConstraint* constraint = findConstraint(handle, __func__);
    // The constraint is tested first because storedFloat takes a reference to its properties,
    // which a null constraint does not have.
    if (float* stored = constraint ? storedFloat(constraint->properties, property) : nullptr) *stored = value;
}

void DynCustomConstraintSetVec(DynHandle handle, DynCustomVec property, const PhVec3& value) {
    SimCustomConstraint* constraint = findConstraint(handle, __func__);
    if (!constraint) return;
    // Vectors are stored as given, and axes are not normalised here. A code outside the enum
    // changes nothing.
    switch (property) {
        case DynCustomVec::kAnchor0: constraint->properties.anchor0 = value; break;
        case DynCustomVec::kAnchor1: constraint->properties.anchor1 = value; break;
        case DynCustomVec::kAxis0: constraint->properties.axis0 = value; break;
        case DynCustomVec::kAxis1: constraint->properties.axis1 = value; break;
    }
}

}  // namespace ph
