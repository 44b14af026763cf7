#pragma once

#include <array>

#include "physics/scene/graph/IndexedList.h"

namespace ph {

class FwActor;

enum class InteractionType : uint8_t {
    kCorePair = 0,      ///< Two shapes that may push each other, and whose contacts the core generates.
    kLowLevelPair = 1,  ///< The same, with contacts from a low-level manager.
    kPagePair = 2,      ///< The same, between a shape and the pages of a mesh.
    kTrigger = 3,       ///< A trigger and a shape that may be inside it.
    kJoint = 4,
    kMarker = 5,  ///< Two shapes that are filtered out; remembered in case the filter changes.
};
inline constexpr size_t kInteractionTypeCount = 6;

/// The types whose interactions are `ShapeInstancePair`s.
inline constexpr std::array kShapePairTypes{InteractionType::kCorePair, InteractionType::kLowLevelPair,
                                            InteractionType::kPagePair};

constexpr bool isShapePair(InteractionType type) {
    return type <= kShapePairTypes.back();
}

/// The record that two actors act on each other. While it is registered with the `FwScene`, both actors list it.
class FwInteraction {
public:
    FwInteraction(const FwInteraction&) = delete;
    FwInteraction& operator=(const FwInteraction&) = delete;

    InteractionType getType() const { return type; }
    FwActor& getActor(int side) const { return *actors[side]; }
    FwActor& getOtherActor(const FwActor& actor) const { return *actors[1 - sideOf(actor)]; }

    /// Whether it joins its two actors into one island, so that they sleep and wake together.
    bool isCounted() const { return counted; }

    /// Whether the step must look at it: by default, while either actor is awake.
    virtual bool isActive() const;

protected:
    FwInteraction(FwActor& actor0, FwActor& actor1, InteractionType kind) : actors{&actor0, &actor1}, type(kind) {}
    ~FwInteraction() = default;

    void setCounted(bool on);

private:
    friend class FwActor;
    friend class FwScene;

    /// Called after `isActive` changed.
    virtual void onActivate() {}
    virtual void onDeactivate() {}
    /// Called after one of the two actors woke or fell asleep.
    virtual void onActorActivityChanged() {}

    int sideOf(const FwActor& actor) const { return actors[0] == &actor ? 0 : 1; }

    std::array<FwActor*, 2> actors;
    std::array<uint32_t, 2> actorIndices{};  ///< Its position in each actor's list.
    ListSlot sceneSlot;
    InteractionType type;
    bool counted = false;
};

}  // namespace ph
