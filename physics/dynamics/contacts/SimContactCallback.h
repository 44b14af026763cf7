#pragma once

#include <span>

#include "physics/collision/LowContactMethod.h"
#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/constraints/ISimContactConstraint.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

class SimContactCallback;
class SimContactManager;

/// One of a manager's contacts, written out for the caller to read and perhaps to change. It lasts for one step.
class SimExternalContact final : public ISimContactConstraint {
public:
    SimExternalContact(const SimContactCallback& callback, uint32_t contactId, const DynContactProperties& properties,
                       const SimContactFeatures& features)
        : callback(&callback), contactId(contactId), properties(properties), features(features) {}

    const DynContactProperties& getProperties() const override { return properties; }
    DynContactProperties* editProperties() override;
    PhVec3 getAccumulatedImpulse() const override;
    SimContactFeatures getFeatures() const override { return features; }

    DynHandle handle = kDynNoHandle;
    bool modified = false;  ///< Solve it from its properties rather than as it was generated.
    bool removed = false;

private:
    const SimContactCallback* callback;
    uint32_t contactId;
    DynContactProperties properties;
    SimContactFeatures features;
};

/// Collects the contacts of one manager, carries what must last from step to step, and turns them into solver rows.
///
/// Callbacks are pooled and keep their arrays, so pairs that come and go stop allocating too.
class SimContactCallback : public LowContactCallback {
public:
    explicit SimContactCallback(uint32_t index) : index(index) {}

    uint32_t getIndex() const { return index; }
    const SimContactManager& getManager() const { return *manager; }

    /// Binds a callback that holds no contacts. It keeps this bounce threshold for as long as it serves the manager.
    void init(const SimContactManager& owner, float threshold);

    /// Brackets the `addContact` calls of one generation.
    virtual void beginContacts() = 0;
    virtual void endContacts() = 0;

    /// Forgets how the contacts were described and changed, and keeps them as they were generated.
    void dropDescriptions() { externalContacts.clear(); }

    /// Forgets everything.
    virtual void lostTouch() = 0;

    /// Called when the pair falls asleep. The load of its contacts is needed again when it wakes.
    virtual void rest() { lostTouch(); }

    /// Called when the first or second atom is put elsewhere, with its former pose as seen from the new one. Friction
    /// then holds the two where they are, and still undoes what they had drifted before. Of a `kMass` shift all counts,
    /// and else only the part that moves a surface along itself.
    virtual void moveHold(int atom, const PhPose& change, DynShift shift) = 0;

    virtual void buildRows(const SimRowContext& context) = 0;

    /// Whether the last solve had each contact removed or left without a force, to let the two pass through each other.
    virtual bool letsPass() const { return false; }

    /// Whether one of the last two solves pressed the two apart, if that is known.
    virtual bool hasPressed() const { return false; }

    /// Starts loading what the next generation or `buildRows` will read.
    virtual void prefetch() const {}

    virtual uint32_t getConstraintCount() const = 0;

    /// The deepest contact, without its features. Of no depth if the two do not lie in each other.
    virtual LowContact getDeepest() const = 0;

    /// What the last solve applied at a contact, in the contact frame.
    virtual PhVec3 getImpulse(uint32_t contactId) const = 0;

    /// Describes the contacts on the first call of a step.
    std::span<SimExternalContact> getExternalContacts();

    /// Null unless that contact has been described in this step.
    SimExternalContact* findExternalContact(uint32_t position) {
        return position < externalContacts.size() ? &externalContacts[position] : nullptr;
    }

protected:
    /// The part of a change that moves a surface along itself.
    static PhPose slideOf(const PhPose& change, const PhVec3& normal);

    /// Appends every contact to `externalContacts`.
    virtual void describeContacts() = 0;

    /// A contact of the manager's two atoms, with the manager's material. `point` and `frame` are in world space.
    DynContactProperties describe(const PhVec3& point, const PhQuat& frame, const PhVec3& positionError) const;

    const SimContactManager* manager = nullptr;
    float bounceThreshold = 0;
    LowArray<SimExternalContact> externalContacts;

private:
    uint32_t index;
};

}  // namespace ph
