#include "physics/scene/pairs/NPhaseCore.h"

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/scene/pairs/CollisionMap.h"
#include "physics/scene/pairs/NPhaseContext.h"

namespace ph {
namespace {

/// The same for both orders of the two atoms.
std::pair<DynHandle, DynHandle> sortKey(const DynAtomPair& pair) {
    return std::minmax(pair.atom0, pair.atom1);
}

DynHandle atomOf(const Body* body) {
    return body != nullptr ? body->getAtom() : kDynNoHandle;
}

}  // namespace

NPhaseCore::NPhaseCore(Scene& owningScene, ReportBuffer& reportBuffer) : scene(owningScene), reports(reportBuffer) {}

NPhaseCore::~NPhaseCore() = default;

NPhaseContext& NPhaseCore::getContext() {
    if (!ownContext) ownContext = std::make_unique<NPhaseContext>();
    return *ownContext;
}

void NPhaseCore::processDirtyInteractions(bool all) {
    if (all) {
        for (FwActor* actor : scene.getFwScene().getActors()) static_cast<RbActor*>(actor)->markInteractions();
    }
    while (!dirtyList.empty()) {
        CoreInteraction& interaction = dirtyList.back();
        dirtyList.remove(interaction);
        interaction.refresh(std::exchange(interaction.dirtyFlags, {}));
    }
}

void NPhaseCore::refilter(ElementInteraction& interaction, DirtyFlags dirty) {
    const FilterPair pair{&interaction.getShape(0), &interaction.getShape(1), &interaction};
    const bool userDecides = usesUserFilter(*pair.shape0, *pair.shape1);
    if (userDecides && dirty.has(DirtyBit::kUserFilter)) {
        interaction.awaitsUserFilter = true;
        queueUserActorPairFilter(pair);
    } else {
        applyFilter(pair, userDecides && interaction.filteredByUser);
    }
}

void NPhaseCore::onOverlapCreated(Shape& a, Shape& b) {
    if (&a.getActor() == &b.getActor()) return;
    if (wakeOnNewOverlap) {
        a.getActor().setActive(true);
        b.getActor().setActive(true);
    }
    if (a.isArriving() && b.getBody()) b.getBody()->wakeIfDynamic();
    if (b.isArriving() && a.getBody()) a.getBody()->wakeIfDynamic();
    if (usesUserFilter(a, b)) {
        queueUserActorPairFilter({&a, &b, nullptr});
    } else {
        applyFilter({&a, &b, nullptr}, false);
    }
}

void NPhaseCore::onOverlapRemoved(Shape& a, Shape& b) {
    if (a.getInteractions().size() > b.getInteractions().size()) return onOverlapRemoved(b, a);
    for (ElementInteraction* interaction : a.getInteractions()) {
        if (&interaction->getOtherShape(a) != &b) continue;
        if (isShapePair(interaction->getType())) static_cast<ShapeInstancePair*>(interaction)->onBoundsParted();
        return releaseInteraction(*interaction);
    }
}

bool NPhaseCore::usesUserFilter(const Shape& a, const Shape& b) const {
    const PhActorFlags flags = a.getActor().getActorFlags() | b.getActor().getActorFlags();
    return flags.has(PhActorFlag::kFilterActorPairs) && scene.getCallbacks().actorPairFiltering != nullptr;
}

void NPhaseCore::queueUserActorPairFilter(const FilterPair& pair) {
    filterRequests.push_back({.actors = {pair.shape0->getActor().getOwner(), pair.shape1->getActor().getOwner()}});
    filterPairs.push_back(pair);
}

void NPhaseCore::processUserActorPairFiltering() {
    if (filterRequests.empty()) return;
    {
        const Scene::PoseViewScope usersView(scene, PoseView::kPublished);
        scene.getCallbacks().actorPairFiltering->filterActorPairs(filterRequests);
    }
    for (size_t i = 0; i < filterPairs.size(); ++i) {
        if (filterPairs[i].interaction != nullptr) filterPairs[i].interaction->awaitsUserFilter = false;
        applyFilter(filterPairs[i], filterRequests[i].filtered);
    }
    filterRequests.clear();
    filterPairs.clear();
}

void NPhaseCore::applyFilter(const FilterPair& pair, bool filteredByUser) {
    const InteractionType type =
        filteredByUser ? InteractionType::kMarker : CollisionMap::classifyPair(*pair.shape0, *pair.shape1);

    ElementInteraction* interaction = pair.interaction;
    if (interaction == nullptr || interaction->getType() != type) {
        if (interaction != nullptr) releaseInteraction(*interaction);
        interaction = createInteraction(*pair.shape0, *pair.shape1, type);
        if (interaction == nullptr) return;

        // The pages that the other shape was near already will not be reported again, unless they start anew.
        if (type == InteractionType::kPagePair && pair.interaction != nullptr) {
            scene.getBroadPhase().reregisterShape(static_cast<PageBoundsInteraction*>(interaction)->getMeshShape());
        }
    }
    interaction->filteredByUser = filteredByUser;
    interaction->updateState();
}

ElementInteraction* NPhaseCore::constructInteraction(Shape& a, Shape& b, InteractionType type) {
    switch (type) {
        case InteractionType::kCorePair: return constructShapePair(pools.corePairs, a, b);
        case InteractionType::kLowLevelPair: return constructShapePair(pools.lowLevelPairs, a, b);
        case InteractionType::kPagePair: return constructShapePair(pools.pagePairs, a, b);
        case InteractionType::kTrigger: return pools.triggers.construct(a, b);
        case InteractionType::kMarker: return pools.markers.construct(a, b);
        default: return nullptr;
    }
}

ElementInteraction* NPhaseCore::createInteraction(Shape& a, Shape& b, InteractionType type) {
    ElementInteraction* interaction = constructInteraction(a, b, type);
    if (interaction == nullptr) return nullptr;
    interaction->registerInteraction();
    if (type != InteractionType::kMarker) scene.stats.pairs.add(1);
    if (type == InteractionType::kTrigger) triggersToTest.add(static_cast<TriggerInteraction&>(*interaction));
    return interaction;
}

template <typename Pair>
Pair* NPhaseCore::constructShapePair(PhSlabPool<Pair>& pool, Shape& a, Shape& b) {
    ActorPair& actorPair = findOrCreateActorPair(a.getActor(), b.getActor());
    ++actorPair.shapePairCount;
    const bool inOrder = &actorPair.getActor(0) == &a.getActor();
    return pool.construct(inOrder ? a : b, inOrder ? b : a, actorPair);
}

ActorPair& NPhaseCore::findOrCreateActorPair(RbActor& a, RbActor& b) {
    const RbActor& searched = a.getInteractions().size() <= b.getInteractions().size() ? a : b;
    for (FwInteraction* interaction : searched.getInteractions()) {
        if (!isShapePair(interaction->getType())) continue;
        ActorPair& pair = static_cast<ShapeInstancePair*>(interaction)->getActorPair();
        if (pair.involves(a) && pair.involves(b)) return pair;
    }
    // A pair that has just lost its last shape pair, as when a mesh is given other data, has yet to report that.
    for (ActorPair* pair : reportQueue.all()) {
        if (pair->involves(a) && pair->involves(b)) return *pair;
    }
    return *pools.actorPairs.construct(a, b);
}

void NPhaseCore::releaseInteraction(ElementInteraction& interaction) {
    if (interaction.awaitsUserFilter) {
        const auto index = std::ranges::find(filterPairs, &interaction, &FilterPair::interaction) - filterPairs.begin();
        swapRemoveAt(filterPairs, index);
        swapRemoveAt(filterRequests, index);
    }
    if (interaction.getType() == InteractionType::kTrigger) {
        triggersToTest.remove(static_cast<TriggerInteraction&>(interaction));
        triggerPairs.addSeparated(interaction.getShape(0), interaction.getShape(1));
    }
    interaction.unregisterInteraction();

    if (interaction.getType() != InteractionType::kMarker) scene.stats.pairs.add(-1);
    if (isShapePair(interaction.getType())) {
        releaseShapePair(static_cast<ShapeInstancePair&>(interaction));
    } else {
        interaction.destroy(pools);
    }
}

void NPhaseCore::releaseShapePair(ShapeInstancePair& pair) {
    ActorPair& actorPair = pair.getActorPair();
    const bool actorsRemain = !actorPair.getActor(0).isBeingReleased() && !actorPair.getActor(1).isBeingReleased();
    const bool endsTouch = pair.isTouching() || pair.lostTouchThisStep();
    if (actorsRemain && endsTouch &&
        actorPair.notifyFlags().has({PhContactPairFlag::kEndTouch, PhContactPairFlag::kEndTouchAboveThreshold})) {
        pair.gatherContactReport();
        reportQueue.add(actorPair);
    }

    pair.separate();
    pair.destroy(pools);
    --actorPair.shapePairCount;
    destroyIfUnused(actorPair);
}

void NPhaseCore::destroyIfUnused(ActorPair& pair) {
    if (pair.shapePairCount == 0 && !pair.queueSlot.isListed()) pools.actorPairs.destroy(&pair);
}

void NPhaseCore::releaseInteractions(Shape& shape) {
    while (!shape.getInteractions().empty()) releaseInteraction(*shape.getInteractions().back());
}

void NPhaseCore::onShapeRemoved(Shape& shape) {
    Shape* successor = shape.getSuccessor();
    if (successor != nullptr) triggerPairs.replaceShape(shape, *successor);
    triggerPairs.removeShape(shape);
    for (ActorPair* pair : reportQueue.all()) {
        if (!pair->involves(shape.getActor())) continue;
        const std::span<uint32_t> stream = pair->getReport().contacts.getStream();
        if (successor != nullptr) {
            ContactStreamIterator::replaceShape(stream, shape.getPublicShape(), successor->getPublicShape());
        } else {
            ContactStreamIterator::markShapeDeleted(stream, shape.getPublicShape());
        }
    }
}

void NPhaseCore::onActorRemoved(const RbActor& actor) {
    for (size_t i = reportQueue.size(); i-- > 0;) {
        ActorPair& pair = *reportQueue.all()[i];
        if (pair.involves(actor)) popReportQueue(pair);
    }
}

void NPhaseCore::retestTriggers(Shape& shape) {
    for (ElementInteraction* interaction : shape.getInteractions()) {
        if (interaction->getType() == InteractionType::kTrigger) {
            triggersToTest.add(static_cast<TriggerInteraction&>(*interaction));
        }
    }
}

void NPhaseCore::runNarrowPhase() {
    const auto test = [this](TriggerInteraction& interaction) {
        if (const auto pair = interaction.testTriggerPair(getContext())) {
            triggerPairs.addCurrent(*pair);
        } else {
            triggerPairs.addSeparated(interaction.getShape(0), interaction.getShape(1));
        }
    };
    for (FwInteraction* interaction : scene.getFwScene().getActiveInteractions(InteractionType::kTrigger)) {
        test(static_cast<TriggerInteraction&>(*interaction));
    }
    for (TriggerInteraction* interaction : triggersToTest.all()) {
        const bool bothStatic = interaction->getActor(0).isStatic() && interaction->getActor(1).isStatic();
        if (!bothStatic && !interaction->isActive()) test(*interaction);
    }
    triggersToTest.clear();
    // Before any other actor wakes, so that the awake actors are exactly those whose pairs were tested.
    triggerPairs.updateTriggerEvents(reports);

    for (FwInteraction* interaction : scene.getFwScene().getActiveInteractions(InteractionType::kCorePair)) {
        generatedPairs.push_back(static_cast<ShapeInstancePairHL*>(interaction));
    }
    for (ShapeInstancePairHL* pair : generatedPairs) pair->generateContacts(getContext());
}

void NPhaseCore::setReportListed(ShapeInstancePair& pair, bool listed) {
    if (listed) {
        reportList.add(pair);
    } else {
        reportList.remove(pair);
    }
}

void NPhaseCore::processContacts() {
    // A copy: the user may wake bodies from the modification callback, or put them to sleep, which changes the list.
    pairScratch.assign(reportList.all().begin(), reportList.all().end());
    for (ShapeInstancePair* pair : pairScratch) pair->processContacts();
}

void NPhaseCore::readTouchChanges() {
    const DynHandle context = scene.getFwScene().getContext();
    const DynTouchEventCounts counts = DynContextGetTouchEventCounts(context);
    touchScratch.resize(counts.started + counts.stopped);
    DynContextGetTouchEvents(context, touchScratch.data(), touchScratch.data() + counts.started);
    for (size_t i = 0; i < touchScratch.size(); ++i) {
        static_cast<ShapeInstancePair*>(touchScratch[i].userData)->setTouching(i < counts.started);
    }

    for (ShapeInstancePairHL* pair : generatedPairs) pair->updateTouch();
    generatedPairs.clear();
}

void NPhaseCore::readForceThresholds() {
    const DynHandle context = scene.getFwScene().getContext();
    atomPairScratch.resize(DynContextGetAtomPairCount(context));
    if (atomPairScratch.empty() || scene.getCallbacks().contactReport == nullptr) return;
    DynContextGetAtomPairs(context, atomPairScratch.data());
    std::ranges::sort(atomPairScratch, {}, sortKey);

    for (ShapeInstancePair* pair : reportList.all()) {
        const auto key = sortKey({atomOf(pair->getBody(0)), atomOf(pair->getBody(1))});
        if (pair->isTouching() && std::ranges::binary_search(atomPairScratch, key, {}, sortKey)) {
            pair->getActorPair().markAboveThreshold();
        }
    }
}

void NPhaseCore::runCCDPairs(CCDContext& context) {
    for (const InteractionType type : kShapePairTypes) {
        for (FwInteraction* interaction : scene.getFwScene().getActiveInteractions(type)) {
            const auto& pair = static_cast<ShapeInstancePair&>(*interaction);
            CollisionMap::registerCCDPair(pair.getShape(0), pair.getShape(1), context);
        }
    }
}

void NPhaseCore::fireContactReports() {
    const bool hasListener = scene.getCallbacks().contactReport != nullptr;
    if (hasListener || sdkParameters.drawsContacts()) {
        for (ShapeInstancePair* pair : reportList.all()) {
            ActorPair& actorPair = pair->getActorPair();
            const bool partedLast = pair->lostTouchThisStep() && !actorPair.isTouching();
            if (!pair->isTouching() && !partedLast) continue;
            pair->gatherContactReport();
            reportQueue.add(actorPair);
        }
    }

    if (hasListener) {
        for (ActorPair* pair : reportQueue.all()) emitActorPairReport(*pair);
    }
    while (!reportQueue.empty()) popReportQueue(reportQueue.back());
}

void NPhaseCore::emitActorPairReport(ActorPair& pair) {
    const PhContactPairFlags events = pair.takeTouchEvents() & pair.notifyFlags();
    if (!events.any()) return;
    const ActorPairReport& report = pair.getReport();
    reports.addContactReport({.actors = {pair.getActor(0).getOwner(), pair.getActor(1).getOwner()},
                              .stream = report.contacts.getStream(),
                              .normalForceSum = report.normalForceSum,
                              .frictionForceSum = report.frictionForceSum},
                             events);
}

void NPhaseCore::popReportQueue(ActorPair& pair) {
    reportQueue.remove(pair);
    destroyIfUnused(pair);
}

void NPhaseCore::visualizeContacts(DebugGeometryBuffer& buffer) {
    if (!sdkParameters.drawsContacts()) return;
    ++drawingId;
    for (ShapeInstancePair* pair : reportList.all()) pair->getActorPair().visualize(buffer, drawingId);
}

}  // namespace ph
