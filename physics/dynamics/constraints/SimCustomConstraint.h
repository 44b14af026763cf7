#pragma once

#include "physics/dynamics/DynCustomConstraint.h"
#include "physics/dynamics/constraints/SimConstraintBase.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// One linear or angular row, rigid or sprung.
class SimCustomConstraint final : public SimObject<DynObjectType::kCustomConstraint>, public SimConstraintBase {
public:
    using SimObject::SimObject;

    void init(const DynCustomConstraintDesc& desc, SimBodyAtom* first, SimBodyAtom* second);

    void buildRows(const SimRowContext& context) override;

    /// The impulse of the last solve, clamped to the limits.
    float getImpulse() const;

    /// Read at every step, but for the atom handles.
    DynCustomConstraintDesc properties;

private:
    void setAxis(SimSoftRow& row) const;

    SimSolverImpulseAccumulator accumulator;
    PhVec3 lastAxis;  ///< Of side 0, in the world, as its owner may choose another at every step.
};

}  // namespace ph
