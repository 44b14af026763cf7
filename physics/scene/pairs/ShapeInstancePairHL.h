#pragma once

#include "physics/collision/LowContactAnchor.h"
#include "physics/scene/pairs/ShapeInstancePair.h"

namespace ph {

struct NPhaseContext;

/// A shape pair whose contacts the core generates, through the collision map, and hands to the solver one by one.
/// It follows them from substep to substep, so that friction can undo a drift.
class ShapeInstancePairHL final : public ShapeInstancePair, public LowContactCallback {
public:
    ShapeInstancePairHL(Shape& shape0, Shape& shape1, ActorPair& pair)
        : ShapeInstancePair(shape0, shape1, pair, InteractionType::kCorePair) {}
    ~ShapeInstancePairHL() override { releaseConstraints(); }

    // One substep, in the order of the calls.

    /// Finds the contacts and gives each a low-level constraint.
    void generateContacts(NPhaseContext& context);
    void processContacts() override;
    void updateTouch();

    using ShapeInstancePair::getRestDepth;

    // For the contact handlers. To them the first shape is the one of the lower type, or side 0 of two alike.

    void addContact(const LowContact& contact) override { newContacts.push_back(oriented(contact)); }
    /// A contact that is reported, with two material indices as its features, but left to a wheel to solve.
    void addStreamedContact(const LowContact& contact) { streamedContacts.push_back(oriented(contact)); }
    /// Whether its contacts are solved, besides being reported.
    bool hasResponse() const { return !getPairFlags().has(PairFlag::kDisableResponse); }

private:
    void destroy(InteractionPools& pools) override;
    void writeContacts(ActorPairReport& report) const override;
    void onActorActivityChanged() override;

    LowContact oriented(LowContact contact) const;
    void createConstraints();
    void releaseConstraints();

    LowArray<LowContact> newContacts;
    LowArray<LowContact> streamedContacts;
    LowArray<LowContactAnchor> anchors;
    /// Parallel to `anchors`, or empty. They last for one substep, and so does what the user changes in them.
    LowArray<DynHandle> constraints;
};

}  // namespace ph
