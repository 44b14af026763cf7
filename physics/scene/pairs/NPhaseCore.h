#pragma once

#include <memory>

#include "physics/dynamics/DynContext.h"
#include "physics/scene/MemoryTags.h"
#include "physics/scene/UserCallbacks.h"
#include "physics/scene/pairs/InteractionPools.h"

namespace ph {

class CCDContext;

/// The narrow phase. It owns one interaction for every pair of shapes whose bounds overlap, keeps each of the type
/// that the filters call for, and turns their state into reports. All shapes must be gone before it is destroyed.
class NPhaseCore : public PhAllocateable<memoryTag::kNPhaseCore> {
public:
    NPhaseCore(Scene& owningScene, ReportBuffer& reportBuffer);
    ~NPhaseCore();

    // One substep, in the order of the calls.

    /// Brings the dirty interactions, or all, up to date, and changes their type where needed.
    void processDirtyInteractions(bool all);
    void onOverlapRemoved(Shape& a, Shape& b);
    void onOverlapCreated(Shape& a, Shape& b);
    /// Puts the substep's questions to the user in one call and creates the pairs that waited for the answer.
    void processUserActorPairFiltering();
    /// Tests the active triggers and reports their events, and generates the contacts that are the core's to find.
    void runNarrowPhase();
    /// Between contact generation and the solver.
    void processContacts();
    /// After the solver: takes over which pairs began and ceased to touch, and which pressed hard.
    void readTouchChanges();
    void readForceThresholds();
    /// While set, a new overlap wakes both bodies.
    void setWakeOnNewOverlap(bool on) { wakeOnNewOverlap = on; }
    /// Moves bodies with skeletons back to the first impact of their substep.
    void runCCDPairs(CCDContext& context);
    void fireContactReports();

    void releaseInteractions(Shape& shape);
    /// Makes the reports that wait for the next substep forget the shape, or name the one that took its place.
    void onShapeRemoved(Shape& shape);
    /// Drops the reports that wait for the next substep.
    void onActorRemoved(const RbActor& actor);

    void visualizeContacts(DebugGeometryBuffer& buffer);

    // For the interactions.

    void queueDirtyInteraction(CoreInteraction& interaction) { dirtyList.add(interaction); }
    void unqueueDirtyInteraction(CoreInteraction& interaction) { dirtyList.remove(interaction); }
    /// Gives the interaction's shapes the type of interaction that they now need, or asks the user first.
    void refilter(ElementInteraction& interaction, DirtyFlags dirty);
    void releaseInteraction(ElementInteraction& interaction);
    void setReportListed(ShapeInstancePair& pair, bool listed);
    /// Has the next substep test the triggers around a shape that changed, even if everybody sleeps.
    void retestTriggers(Shape& shape);
    /// Made when it is first needed. Its user holds the scene's lock.
    NPhaseContext& getContext();
    PhArray<DynHandle>& getContactScratch() { return contactScratch; }

private:
    /// Two shapes that wait for the user's answer, with their interaction unless they have only just met.
    struct FilterPair {
        Shape* shape0;
        Shape* shape1;
        ElementInteraction* interaction;
    };

    bool usesUserFilter(const Shape& a, const Shape& b) const;
    void queueUserActorPairFilter(const FilterPair& pair);
    void applyFilter(const FilterPair& pair, bool filteredByUser);

    /// Null for a type that two shapes do not make by themselves.
    ElementInteraction* constructInteraction(Shape& a, Shape& b, InteractionType type);
    ElementInteraction* createInteraction(Shape& a, Shape& b, InteractionType type);
    template <typename Pair>
    Pair* constructShapePair(PhSlabPool<Pair>& pool, Shape& a, Shape& b);
    ActorPair& findOrCreateActorPair(RbActor& a, RbActor& b);
    void releaseShapePair(ShapeInstancePair& pair);
    void destroyIfUnused(ActorPair& pair);

    void emitActorPairReport(ActorPair& pair);
    void popReportQueue(ActorPair& pair);

    Scene& scene;
    ReportBuffer& reports;

    InteractionPools pools;

    IndexedList<CoreInteraction, &CoreInteraction::dirtySlot> dirtyList;
    /// The active shape pairs whose contacts the core processes or reports.
    IndexedList<ShapeInstancePair, &ShapeInstancePair::reportSlot> reportList;
    /// The actor pairs that may have something to report. It keeps them alive after their last shape pair.
    IndexedList<ActorPair, &ActorPair::queueSlot> reportQueue;
    IndexedList<TriggerInteraction, &TriggerInteraction::testSlot> triggersToTest;
    TriggerPairLists triggerPairs;

    PhArray<PhActorPairFilter> filterRequests;
    PhArray<FilterPair> filterPairs;  ///< Parallel to `filterRequests`.

    PhArray<ShapeInstancePair*> pairScratch;
    std::unique_ptr<NPhaseContext> ownContext;
    PhArray<ShapeInstancePairHL*> generatedPairs;  ///< In this substep.
    PhArray<DynHandle> contactScratch;
    PhArray<DynTouchRecord> touchScratch;
    PhArray<DynAtomPair> atomPairScratch;
    uint32_t drawingId = 0;
    bool wakeOnNewOverlap = false;
};

}  // namespace ph
