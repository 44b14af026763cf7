#pragma once

#include <array>

#include "physics/dynamics/contacts/SimContactCallback.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {

/// Gathers contacts of nearly equal normal into patches. A patch outlives its contacts: it keeps up to two friction
/// anchors fixed in both bodies for as long as they do not slide, which is what stops a resting body from creeping.
class SimContactCallbackPatch final : public SimContactCallback {
public:
    using SimContactCallback::SimContactCallback;

    void beginContacts() override;
    void addContact(const LowContact& contact) override;
    void addContacts(const PhVec3& normal, std::span<const LowContactPoint> points) override;
    void endContacts() override;
    void lostTouch() override;
    void rest() override { dropDescriptions(); }
    void moveHold(int atom, const PhPose& change, DynShift shift) override;
    void buildRows(const SimRowContext& context) override;
    bool hasPressed() const override;
    void prefetch() const override;
    uint32_t getConstraintCount() const override;
    LowContact getDeepest() const override;
    PhVec3 getImpulse(uint32_t contactId) const override;

private:
    static constexpr int kGroupSize = SimPatchGroup::kMaxPoints;
    static constexpr uint32_t kNoGroup = UINT32_MAX;

    /// Consecutive contacts with one normal.
    struct ContactGroup {
        explicit ContactGroup(const PhVec3& sharedNormal) : normal(sharedNormal) {}

        std::array<LowContactPoint, kGroupSize> points{};
        PhVec3 normal;
        PhVec3 gap{};
        int count = 0;
        std::array<float, kGroupSize> impulses{};
        uint32_t next = kNoGroup;                               ///< In the same patch.
        std::array<SimContactFeatures, kGroupSize> features{};  ///< Last, because a step does not need them.
    };

    /// A point, or a direction, in the frames of both atoms.
    struct LocalPair {
        PhVec3 in0;
        PhVec3 in1;
    };

    struct PersistentPatch {
        std::array<LocalPair, 2> anchors{};
        PhVec3 worldNormal{};
        uint32_t firstGroup = kNoGroup;
        uint32_t groupCount = 0;
        uint32_t anchorCount = 0;
        float load = 0;        ///< What all its former points applied.
        float olderLoad = 0;   ///< The same a step earlier.
        float depth = 0;       ///< Of its deepest point in the last step.
        PhVec3 friction{};     ///< What all anchors applied in the last step, in the world.
        bool idle = false;     ///< It had no contacts when rows were last built.
        bool slipped = false;  ///< The solver let an anchor slide, so the anchors must be chosen anew.

        // Only for contacts that are generated anew.
        LocalPair localNormal{};
        int formerCount = 0;  ///< 0 if there were more groups.
        /// Each with its impulse, if they were a single group.
        std::array<LowContactPoint, kGroupSize> formerPoints{};
    };

    void describeContacts() override;

    /// Together they let the points that are generated anew start from what the former ones applied.
    void keepImpulses(PersistentPatch& patch) const;
    void inheritImpulses(const PersistentPatch& patch);

    /// Brings a patch of the last step up to date; false when it no longer describes how the bodies meet.
    bool revalidate(PersistentPatch& patch) const;

    PersistentPatch& patchFor(const PhVec3& normal);
    void addRegion(uint32_t firstGroup, uint32_t endGroup);
    void chooseAnchors(PersistentPatch& patch, std::span<const ContactGroup> region) const;
    void buildPatchRows(const SimRowContext& context, PersistentPatch& patch);

    LowArray<ContactGroup> groups;
    LowArray<PersistentPatch> patches;
};

}  // namespace ph
