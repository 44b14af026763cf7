#pragma once

#include "physics/dynamics/constraints/ISimContactConstraint.h"
#include "physics/dynamics/constraints/SimConstraintBase.h"
#include "physics/dynamics/solver/rows/SimContactRow.h"

namespace ph {

/// One contact point that is described entirely from outside.
class SimContactConstraint final : public SimObject<DynObjectType::kContactConstraint>,
                                   public SimConstraintBase,
                                   public ISimContactConstraint {
public:
    using SimObject::SimObject;

    void init(const DynContactProperties& initial, SimBodyAtom* first, SimBodyAtom* second);

    void buildRows(const SimRowContext& context) override;

    const DynContactProperties& getProperties() const override { return properties; }
    DynContactProperties* editProperties() override { return &properties; }
    PhVec3 getAccumulatedImpulse() const override { return impulse; }
    SimContactFeatures getFeatures() const override { return {}; }

private:
    DynContactProperties properties;
    PhVec3 impulse;
};

/// Appends the row of a contact between the atoms of `constraint`. `impulse` receives the result if the contact asks
/// for it or one of the atoms has a report threshold. The reference holds until the next row.
SimContactRow& SimBuildContactRow(const SimRowContext& context, const SimConstraintBase& constraint,
                                  const DynContactProperties& contact, float bounceThreshold, PhVec3& impulse);

}  // namespace ph
