/*
 * Keeps the volumes and drives the update that turns their changes into pairs. The setters and
 * `createVolume` only mark a volume as changed, `releaseVolume` only as removed; `update` then has
 * the derived class take out the removed ones and place the changed ones. The pair map is opened
 * before that and closed after it, which makes the lists that `getPairs` reads.
 */
#include "physics/dynamics/broadphase/SimBroadPhase.h"

namespace ph {

void SimVolume::setCenter(const PhVec3& center) {
    bounds.center = center;
    changes.changedVolumes.set(getIndex());
}

void SimVolume::setExtents(const PhVec3& extents) {
    // Negative extents become 0, so the lower bound never lies above the upper.
    bounds.extents = maximum(extents, PhVec3(0));
    changes.changedVolumes.set(getIndex());
}

SimVolume* SimBroadPhase::createVolume(const DynVolumeDesc& desc, SimBodyShape* bodyShape) {
    SimVolume* volume = allocateVolume();
    if (!volume) {
        collectRemovedVolumes();  // During a pause no update does that, though scripts may go on building.
        volume = allocateVolume();
    }
    if (!volume) return nullptr;

    // The setters also mark the volume as changed, without which the next update would not place
    // it.
    volume->setCenter(desc.center);
    volume->setExtents(desc.extents);
    volume->bodyShape = bodyShape;
    volume->userData = desc.userData;
    volume->group = desc.group;
    if (bodyShape) bodyShape->addVolume(static_cast<uint16_t>(volume->getIndex()));
    pairs.addBox(static_cast<SimBoxIndex>(volume->getIndex()));
    return volume;
}

SimVolume* SimBroadPhase::allocateVolume() {
    SimVolume* volume = volumes.allocate(changes);
    if (!volume || volume->getIndex() < SimSweepAndPrune::kMaxBoxes) return volume;
    // The index has to fit a sweep and prune, so such a volume goes straight back and the caller
    // finds no room.
    volumes.free(*volume);
    return nullptr;
}

void SimBroadPhase::releaseVolume(SimVolume& volume) {
    const uint32_t index = volume.getIndex();
    if (volume.bodyShape) volume.bodyShape->removeVolume(static_cast<uint16_t>(index));
    // The volume is freed before `placeVolumes` runs, so a mark left here would have a freed
    // volume refreshed.
    changes.changedVolumes.clear(index);
    removedVolumes.set(index);
}

void SimBroadPhase::update() {
    pairs.beginUpdate();
    collectRemovedVolumes();
    placeVolumes(changes.changedVolumes);
    changes.changedVolumes.clearAll();
    pairs.endUpdate();
}

void SimBroadPhase::collectRemovedVolumes() {
    // Pairs must go first: `releaseBox` frees only the box's own chain, and once freed, the index
    // may pass to a new volume.
    takeOutVolumes(removedVolumes);
    removedVolumes.forEach([this](uint32_t index) {
        pairs.releaseBox(static_cast<SimBoxIndex>(index));
        volumes.free(volumes[index]);
    });
    removedVolumes.clearAll();
}

const SimBounds& SimBroadPhase::refreshBounds(uint32_t index) {
    SimVolume& volume = volumes[index];
    if (const SimBodyShape* followed = volume.bodyShape) {
        const SimBounds bounds = followed->getShape().computeBounds(followed->computeWorldFrame());
        // This replaces whatever `setCenter` and `setExtents` stored.
        volume.bounds = {bounds.center, maximum(bounds.extents, PhVec3(0))};
    }
    return volume.bounds;
}

SimBoxIndex SimBroadPhase::queueInsertion(SimSweepAndPrune& sweepAndPrune, uint32_t index) const {
    const SimVolume& volume = volumes[index];
    return sweepAndPrune.queueInsertion(volume.bounds.center, volume.bounds.extents, volume.group,
                                        static_cast<SimBoxIndex>(index));
}

bool SimBroadPhase::isReported(DynOverlapList list) const {
    return list == DynOverlapList::kCreated ? reports.createdPairs : reports.deletedPairs;
}

uint32_t SimBroadPhase::countPairs(DynOverlapList list) const {
    return isReported(list) ? pairs.countPairs(list) : 0;
}

// `records` needs room for as many entries as `countPairs` tells; fields that are switched off
// keep what they held.
void SimBroadPhase::getPairs(DynOverlapList list, DynPairRecord* records) const {
    if (!isReported(list)) return;
    pairs.forEachPair(list, [&](SimBoxIndex box0, SimBoxIndex box1) {
        const SimVolume& volume0 = volumes[box0];
        const SimVolume& volume1 = volumes[box1];
        DynPairRecord& record = *records++;
        if (reports.volumeHandles) {
            record.volume0 = volume0.getHandle();
            record.volume1 = volume1.getHandle();
        }
        if (reports.userData) {
            record.userData0 = volume0.userData;
            record.userData1 = volume1.userData;
        }
    });
}

}  // namespace ph
