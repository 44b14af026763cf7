/*
 * Holds the actors and interactions of a scene, keeps track of which are active, and groups
 * connected bodies into islands that sleep and wake together. Changes of activity or of counted
 * links between bodies invalidate the islands. A rebuild walks the counted links from each active
 * actor, puts a group to sleep if all its members are ready, and otherwise wakes all of it. The
 * members of the islands lie back to back in one array, in the order of the islands.
 */
#include "physics/scene/graph/FwScene.h"

#include <algorithm>
#include <atomic>
#include <functional>

#include "physics/dynamics/DynContext.h"

namespace ph {

FwScene::~FwScene() {
    DynContextDestroy(context);
}

void FwScene::addInteraction(FwInteraction& interaction) {
    interactions[static_cast<size_t>(interaction.getType())].add(interaction);
    for (FwActor* actor : interaction.actors) actor->addInteraction(interaction);
    setInteractionActive(interaction, interaction.isActive());
}

void FwScene::removeInteraction(FwInteraction& interaction) {
    // Undoes `addInteraction` in reverse: the links and the activity go while both actors still
    // list the interaction, so that their counters and hooks see a complete one.
    interaction.setCounted(false);
    setInteractionActive(interaction, false);
    for (FwActor* actor : interaction.actors) actor->removeInteraction(interaction);
    interactions[static_cast<size_t>(interaction.getType())].remove(interaction);
}

std::span<FwInteraction* const> FwScene::getInteractions(InteractionType type) const {
    return interactions[static_cast<size_t>(type)].all();
}

std::span<FwInteraction* const> FwScene::getActiveInteractions(InteractionType type) const {
    return interactions[static_cast<size_t>(type)].active();
}

void FwScene::removeActor(FwActor& actor) {
    actors.remove(actor);
    if (!actor.isStatic()) invalidateIslands();
}

void FwScene::actorActivityChanged(FwActor& actor) {
    invalidateIslands();
    actors.setActive(actor, actor.isActive());
    // The other actor may still be awake, so each interaction is asked for its state instead of
    // taking over that of this actor.
    for (FwInteraction* interaction : actor.getInteractions()) {
        setInteractionActive(*interaction, interaction->isActive());
        interaction->onActorActivityChanged();
    }
}

void FwScene::setInteractionActive(FwInteraction& interaction, bool active) {
    // Going on only when the state really changed keeps the actors' counts of active interactions
    // balanced.
    if (!interactions[static_cast<size_t>(interaction.getType())].setActive(interaction, active)) return;
    if (active) {
        interaction.onActivate();
    } else {
        interaction.onDeactivate();
    }
    for (FwActor* actor : interaction.actors) actor->countInteractionActivity(active);
}

bool FwScene::isReadyToSleep(std::span<FwActor* const> members) {
    return std::ranges::all_of(members, std::mem_fn(&FwActor::isReadyToSleep));
}

bool FwScene::isAnyIslandReadyToSleep() {
    // Clearing the flag spares later calls the search until something sets it again.
    if (!mayHaveReadyIsland.exchange(false)) return false;
    std::atomic<bool> isAny = false;
    const auto isReady = [this](const Island& island) { return isReadyToSleep(getIslandActors(island)); };
    DynContextVisitRanges(context, countIslandActors(), [&](uint32_t first, uint32_t end) {
        // An island belongs to the range in which it starts, so one that crosses a border is
        // tested once. If islands start at 0, 3 and 7, the range from 0 to 5 takes the first two
        // whole. The flag is atomic because ranges may be visited at the same time.
        if (!isAny && std::ranges::any_of(getIslandsStartingIn(first, end), isReady)) isAny = true;
    });
    return isAny;
}

void FwScene::buildIslands(bool keepAwake) {
    // Islands that are up to date are built again only when one of them could fall asleep.
    if (!islandsAreStale && (keepAwake || !isAnyIslandReadyToSleep())) return;

    // Cleared first: a kinematic body that wakes or sleeps in this pass changes what the next one finds.
    islandsAreStale = false;
    // Where all must stay awake, new islands may have been ready before this.
    if (keepAwake) mayHaveReadyIsland = true;
    ++visitStamp;
    firstIslandIdOfPass = lastIslandId + 1;
    islands.clear();
    islandActors.clear();

    // Waking and sleeping reorder the actor list, so walk a copy.
    scratchActors.assign(actors.active().begin(), actors.active().end());
    for (FwActor* actor : scratchActors) {
        if (actor->visitStamp == visitStamp) continue;
        // Without a counted link and another body there is nothing to join, so only an actor that
        // the solver moves still gets an island, alone.
        const bool mayHaveNeighbours = actor->countedInteractions != 0 && actor->bodyInteractions != 0;
        if (mayHaveNeighbours || actor->isDynamicSimulated()) growIsland(*actor, keepAwake);
    }
}

void FwScene::growIsland(FwActor& seed, bool keepAwake) {
    const size_t start = islandActors.size();
    appendConnected(seed, islandActors);
    // Taken after the walk, since appending may move the array.
    const std::span<FwActor* const> members = std::span(islandActors).subspan(start);

    const bool sleeps = !keepAwake && isReadyToSleep(members);
    // Also wakes sleeping bodies that the walk reached from an active one.
    for (FwActor* actor : members) actor->setActive(!sleeps);
    if (sleeps || (members.size() == 1 && !seed.isDynamicSimulated())) {
        // Dropped members keep their visit stamp, so this pass does not start from them again.
        islandActors.resize(start);
        return;
    }

    ++lastIslandId;
    for (FwActor* actor : members) actor->islandId = lastIslandId;
    islands.push_back({static_cast<uint32_t>(start), static_cast<uint32_t>(members.size())});
}

void FwScene::appendConnected(FwActor& seed, PhArray<FwActor*>& found) {
    const auto visit = [&](FwActor& actor) {
        // Stamping on the first visit keeps cycles from adding an actor twice.
        if (std::exchange(actor.visitStamp, visitStamp) != visitStamp) found.push_back(&actor);
    };

    // The list doubles as the queue of a breadth-first walk.
    size_t next = found.size();
    for (visit(seed); next < found.size(); ++next) {
        const FwActor& actor = *found[next];
        for (const FwInteraction* interaction : actor.getBodyInteractions()) {
            if (interaction->isCounted()) visit(interaction->getOtherActor(actor));
        }
    }
}

std::span<FwActor* const> FwScene::getIslandActors(const Island& island) const {
    return std::span(islandActors).subspan(island.start, island.size);
}

std::span<const FwScene::Island> FwScene::getIslandsStartingIn(uint32_t first, uint32_t end) const {
    return {std::ranges::lower_bound(islands, first, {}, &Island::start),
            std::ranges::lower_bound(islands, end, {}, &Island::start)};
}

bool FwScene::shareIsland(const FwActor& a, const FwActor& b) const {
    // Ids from earlier passes are too low to count. If 7 was the last id, this pass starts at 8,
    // and two bodies still marked 7 share no island.
    return a.islandId >= firstIslandIdOfPass && a.islandId == b.islandId;
}

// Collects the actor and all that counted links connect to it, without changing the stored
// islands. The result lies in the scratch array, which the next call or `buildIslands` overwrites.
// Hooks that run during `buildIslands` must not call this, as that loop is walking the same array
// and relies on the same stamp.
std::span<FwActor* const> FwScene::buildIsland(FwActor& actor) {
    ++visitStamp;
    scratchActors.clear();
    appendConnected(actor, scratchActors);
    return scratchActors;
}

}  // namespace ph
