/*
 * Keeps an actor's array of interactions, in which those between two bodies come first, and counts
 * them by type and activity. Every interaction knows its index in both actors' arrays, so adding
 * and removing take swaps instead of searches. A change of the actor's own activity is passed to
 * the scene, which then updates its interactions.
 */
#include "physics/scene/graph/FwActor.h"

#include "physics/scene/graph/FwScene.h"

namespace ph {

FwActor::FwActor(FwScene& scene, bool isStatic) : fwScene(scene), staticActor(isStatic) {
    constexpr size_t kUsualInteractions = 4;
    interactions.reserve(kUsualInteractions);
    fwScene.addActor(*this);
}

void FwActor::removeFromScene() {
    active = false;
    fwScene.removeActor(*this);
}

void FwActor::setActive(bool on) {
    if (on == active || staticActor || !isInScene()) return;
    active = on;
    // The activation hook runs before the interactions learn of the change, the deactivation hook
    // after them.
    if (on) onActivate();
    fwScene.actorActivityChanged(*this);
    if (!on) onDeactivate();
}

uint32_t FwActor::getNbShapePairs() const {
    uint32_t count = 0;
    for (const InteractionType type : kShapePairTypes) count += getNbInteractions(type);
    return count;
}

void FwActor::addInteraction(FwInteraction& interaction) {
    interaction.actorIndices[interaction.sideOf(*this)] = static_cast<uint32_t>(interactions.size());
    interactions.push_back(&interaction);
    // Swaps the new last entry with the first one behind the body part. With 5 entries, 2 of them
    // leading, index 4 trades places with index 2, and the part grows to 3.
    if (!staticActor && !interaction.getOtherActor(*this).staticActor) moveInteraction(interaction, bodyInteractions++);
    ++countsByType[static_cast<size_t>(interaction.getType())];
}

void FwActor::removeInteraction(FwInteraction& interaction) {
    // Leaves the body part first, then the array, so that the order survives. With 5 entries, 3 of
    // them leading, index 0 trades with 2 and then with 4, and is popped.
    if (interaction.actorIndices[interaction.sideOf(*this)] < bodyInteractions) {
        moveInteraction(interaction, --bodyInteractions);
    }
    moveInteraction(interaction, static_cast<uint32_t>(interactions.size() - 1));
    interactions.pop_back();
    --countsByType[static_cast<size_t>(interaction.getType())];
}

void FwActor::moveInteraction(FwInteraction& interaction, uint32_t index) {
    FwInteraction& other = *interactions[index];
    uint32_t& ownIndex = interaction.actorIndices[interaction.sideOf(*this)];
    // The entries are swapped before the indices, because `ownIndex` is a reference that the first
    // swap still reads. Moving an entry to its own place changes nothing.
    std::swap(interactions[ownIndex], interactions[index]);
    std::swap(ownIndex, other.actorIndices[other.sideOf(*this)]);
}

void FwActor::countInteractionActivity(bool becameActive) {
    const bool crossedZero = becameActive ? activeInteractions++ == 0 : --activeInteractions == 0;
    if (crossedZero) onActiveInteractionsChanged();
}

}  // namespace ph
