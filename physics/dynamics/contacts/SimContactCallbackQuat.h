#pragma once

#include "physics/collision/LowContactAnchor.h"
#include "physics/dynamics/contacts/SimContactCallback.h"

namespace ph {

/// Follows every contact from step to step and solves it with its own friction. Slower than patches, but each contact
/// can be changed or removed before the solve.
class SimContactCallbackQuat final : public SimContactCallback {
public:
    using SimContactCallback::SimContactCallback;

    void beginContacts() override;
    void addContact(const LowContact& contact) override;
    void endContacts() override;
    void lostTouch() override;
    void moveHold(int atom, const PhPose& change, DynShift shift) override;
    void buildRows(const SimRowContext& context) override;
    bool letsPass() const override { return isPassing; }
    uint32_t getConstraintCount() const override { return static_cast<uint32_t>(anchors.size()); }
    LowContact getDeepest() const override;
    PhVec3 getImpulse(uint32_t contactId) const override { return impulses[contactId]; }

private:
    void describeContacts() override;
    DynContactProperties describe(const LowContactAnchor& anchor) const;

    LowArray<LowContact> rawContacts;
    LowArray<LowContactAnchor> anchors;
    LowArray<PhVec3> impulses;  ///< One for each anchor.
    bool isPassing = false;
};

}  // namespace ph
