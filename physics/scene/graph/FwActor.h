#pragma once

#include "physics/scene/graph/FwInteraction.h"

namespace ph {

class FwScene;

/// A node of the graph whose edges are interactions. It is listed in its `FwScene` from construction until
/// `removeFromScene`, and starts inactive.
class FwActor {
public:
    FwActor(const FwActor&) = delete;
    FwActor& operator=(const FwActor&) = delete;

    bool isStatic() const { return staticActor; }
    bool isInScene() const { return sceneSlot.isListed(); }

    /// Whether it takes part in the step. A static actor never does.
    bool isActive() const { return active; }
    void setActive(bool on);

    /// Those with another body come first.
    std::span<FwInteraction* const> getInteractions() const { return interactions; }
    uint32_t getNbInteractions(InteractionType type) const { return countsByType[static_cast<size_t>(type)]; }
    uint32_t getNbShapePairs() const;
    bool hasActiveInteractions() const { return activeInteractions != 0; }

protected:
    FwActor(FwScene& scene, bool isStatic);
    ~FwActor() = default;

    /// Its interactions must be gone.
    void removeFromScene();

private:
    friend class FwInteraction;
    friend class FwScene;

    /// An island sleeps when all its actors are ready.
    virtual bool isReadyToSleep() const { return true; }
    /// Whether the solver moves it, so that it needs an island even when it is alone.
    virtual bool isDynamicSimulated() const { return false; }

    virtual void onActivate() {}
    virtual void onDeactivate() {}
    /// Called after `hasActiveInteractions` changed.
    virtual void onActiveInteractionsChanged() {}

    void addInteraction(FwInteraction& interaction);
    void removeInteraction(FwInteraction& interaction);
    void moveInteraction(FwInteraction& interaction, uint32_t index);
    void countInteractionActivity(bool becameActive);
    std::span<FwInteraction* const> getBodyInteractions() const { return getInteractions().first(bodyInteractions); }

    FwScene& fwScene;
    ListSlot sceneSlot;
    PhArray<FwInteraction*> interactions;
    std::array<uint32_t, kInteractionTypeCount> countsByType{};
    uint32_t bodyInteractions = 0;  ///< Between two bodies; they lead the list.
    uint32_t activeInteractions = 0;
    int32_t countedInteractions = 0;
    uint64_t visitStamp = 0;  ///< The last graph walk that reached it.
    uint64_t islandId = 0;    ///< Unique over all island passes.
    bool staticActor;
    bool active = false;
};

}  // namespace ph
