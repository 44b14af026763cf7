#pragma once

#include <atomic>

#include "physics/dynamics/DynHandle.h"
#include "physics/scene/graph/FwActor.h"

namespace ph {

/// The graph of a scene's actors and interactions, and the low-level context that mirrors it. It knows which of them
/// are active, so that a step costs nothing for sleeping ones, and it decides which sleep: connected bodies form an
/// island, and an island sleeps and wakes as a whole.
class FwScene {
public:
    /// Awake actors that are connected by counted interactions.
    struct Island {
        uint32_t start;  ///< Of its actors in the island actor list.
        uint32_t size;
    };

    /// Takes over the context.
    explicit FwScene(DynHandle lowLevelContext) : context(lowLevelContext) {}
    ~FwScene();
    FwScene(const FwScene&) = delete;
    FwScene& operator=(const FwScene&) = delete;

    DynHandle getContext() const { return context; }

    std::span<FwActor* const> getActors() const { return actors.all(); }
    std::span<FwActor* const> getActiveActors() const { return actors.active(); }

    void addInteraction(FwInteraction& interaction);
    void removeInteraction(FwInteraction& interaction);
    std::span<FwInteraction* const> getInteractions(InteractionType type) const;
    std::span<FwInteraction* const> getActiveInteractions(InteractionType type) const;

    /// Wakes every body that is connected to an awake one and, unless `keepAwake`, puts to sleep the islands whose
    /// actors are all ready. The islands that remain are valid until an actor is removed.
    ///
    /// They are found anew only if one is to sleep, or they have been invalidated.
    void buildIslands(bool keepAwake);
    /// To be called when something changes that the islands follow from, other than an actor's readiness to sleep.
    void invalidateIslands() { islandsAreStale = true; }
    /// To be called when an actor becomes ready to sleep, on any thread.
    void noteReadyActor() { mayHaveReadyIsland = true; }
    std::span<FwActor* const> getIslandActors(const Island& island) const;
    /// Of all islands.
    uint32_t countIslandActors() const { return static_cast<uint32_t>(islandActors.size()); }
    /// Those whose first actor is in a range of the island actor list.
    std::span<const Island> getIslandsStartingIn(uint32_t first, uint32_t end) const;

    /// Whether the last `buildIslands` put the two into one island.
    bool shareIsland(const FwActor& a, const FwActor& b) const;

    /// The actor and all bodies connected to it, awake or not; valid until the next call.
    std::span<FwActor* const> buildIsland(FwActor& actor);

private:
    friend class FwActor;
    using InteractionList = ActivityList<FwInteraction, &FwInteraction::sceneSlot>;

    void addActor(FwActor& actor) { actors.add(actor); }
    void removeActor(FwActor& actor);
    void actorActivityChanged(FwActor& actor);
    void setInteractionActive(FwInteraction& interaction, bool active);

    static bool isReadyToSleep(std::span<FwActor* const> members);
    bool isAnyIslandReadyToSleep();
    void appendConnected(FwActor& seed, PhArray<FwActor*>& found);
    void growIsland(FwActor& seed, bool keepAwake);

    DynHandle context;
    ActivityList<FwActor, &FwActor::sceneSlot> actors;
    std::array<InteractionList, kInteractionTypeCount> interactions;

    PhArray<Island> islands;
    PhArray<FwActor*> islandActors;
    PhArray<FwActor*> scratchActors;
    bool islandsAreStale = false;
    std::atomic<bool> mayHaveReadyIsland = false;  ///< An island is ready once the last of its actors has become so.
    uint64_t visitStamp = 0;
    uint64_t lastIslandId = 0;
    uint64_t firstIslandIdOfPass = 1;
};

}  // namespace ph
