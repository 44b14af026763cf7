/*
 * Feeds one sweep and prune with the removed, moved and new volumes of an update, and keeps in
 * `boxes` which box stands for which volume.
 */
#include "physics/dynamics/broadphase/SimBroadPhaseContext.h"

#include <utility>

namespace ph {

namespace {

constexpr SimBoxIndex kNoBox = SimSweepAndPrune::kNoBox;

}  // namespace

void SimBroadPhaseContext::takeOutVolumes(const LowBitMap& removed) {
    removed.forEach([this](uint32_t volume) {
        // A volume released before its first update has no box yet.
        if (volume >= boxes.size() || boxes[volume] == kNoBox) return;
        sweepAndPrune.queueRemoval(std::exchange(boxes[volume], kNoBox));
    });
    sweepAndPrune.dropQueuedPairs(removed);
    sweepAndPrune.applyRemovals();
}

void SimBroadPhaseContext::placeVolumes(const LowBitMap& changed) {
    boxes.resize(getVolumeCapacity(), kNoBox);
    changed.forEach([this](uint32_t volume) {
        const SimBounds& bounds = refreshBounds(volume);
        // A new volume only has its bounds refreshed here; the second pass inserts it with them,
        // after the moves are applied.
        if (boxes[volume] == kNoBox) return;
        sweepAndPrune.setBounds(boxes[volume], bounds.center, bounds.extents);
        sweepAndPrune.queueMove(boxes[volume]);
    });
    sweepAndPrune.applyMoves();
    sweepAndPrune.reportMoves();

    changed.forEach([this](uint32_t volume) {
        if (boxes[volume] == kNoBox) boxes[volume] = queueInsertion(sweepAndPrune, volume);
    });
    sweepAndPrune.applyInsertions();
}

}  // namespace ph
