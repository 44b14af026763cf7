#include "physics/dynamics/broadphase/SimBroadPhaseContext.h"

namespace ph {

void SimVolume::setCenter(const PhVec3& center) {
    bounds.center = center;
    changes.changedVolumes.set(getIndex());
}

void SimVolume::setExtents(const PhVec3& extents) {
    bounds.extents = maximum(extents, PhVec3(0));
    changes.changedVolumes.set(getIndex());
}

SimBroadPhaseContext::SimBroadPhaseContext(SimChangeLog& changes, bool dropPairsByChain)
    : changes(changes), sweepAndPrune(pairs, dropPairsByChain) {}

SimVolume* SimBroadPhaseContext::createVolume(const DynVolumeDesc& desc, SimBodyShape* bodyShape) {
    SimVolume* volume = volumes.allocate(changes);
    if (!volume) return nullptr;
    if (volume->getIndex() >= SimSweepAndPrune::kMaxBoxes) {
        volumes.free(*volume);
        return nullptr;
    }

    volume->setCenter(desc.center);
    volume->setExtents(desc.extents);
    volume->bodyShape = bodyShape;
    volume->userData = desc.userData;
    volume->group = desc.group;
    volume->box = SimSweepAndPrune::kNoBox;
    if (bodyShape) bodyShape->addVolume(static_cast<uint16_t>(volume->getIndex()));
    addedVolumes.set(volume->getIndex());
    return volume;
}

void SimBroadPhaseContext::releaseVolume(SimVolume& volume) {
    const uint32_t index = volume.getIndex();
    if (volume.bodyShape) volume.bodyShape->removeVolume(static_cast<uint16_t>(index));
    changes.changedVolumes.clear(index);
    addedVolumes.clear(index);
    removedVolumes.set(index);
}

void SimBroadPhaseContext::update() {
    pairs.beginUpdate();
    collectRemovedVolumes();
    moveChangedVolumes();
    insertAddedVolumes();
    pairs.endUpdate();
}

void SimBroadPhaseContext::collectRemovedVolumes() {
    removedVolumes.forEach([this](uint32_t index) {
        SimVolume& volume = volumes[index];
        if (volume.box != SimSweepAndPrune::kNoBox) sweepAndPrune.queueRemoval(volume.box);
        volumes.free(volume);
    });
    removedVolumes.clearAll();
    sweepAndPrune.applyRemovals();
}

void SimBroadPhaseContext::moveChangedVolumes() {
    changes.changedVolumes.forEach([this](uint32_t index) {
        SimVolume& volume = volumes[index];
        if (const SimBodyShape* followed = volume.bodyShape) {
            const SimBounds bounds = followed->getShape().computeBounds(followed->getWorldPose());
            volume.bounds = {bounds.center, maximum(bounds.extents, PhVec3(0))};
        }
        if (volume.box != SimSweepAndPrune::kNoBox) {
            sweepAndPrune.queueMove(volume.box, volume.bounds.center, volume.bounds.extents);
        }
    });
    changes.changedVolumes.clearAll();
    sweepAndPrune.applyMoves();
}

void SimBroadPhaseContext::insertAddedVolumes() {
    addedVolumes.forEach([this](uint32_t index) {
        SimVolume& volume = volumes[index];
        volume.box = sweepAndPrune.queueInsertion(volume.bounds.center, volume.bounds.extents, volume.group, index);
    });
    addedVolumes.clearAll();
    sweepAndPrune.applyInsertions();
}

bool SimBroadPhaseContext::isReported(DynOverlapList list) const {
    return list == DynOverlapList::kCreated ? reports.createdPairs : reports.deletedPairs;
}

uint32_t SimBroadPhaseContext::countPairs(DynOverlapList list) const {
    return isReported(list) ? pairs.countPairs(list) : 0;
}

void SimBroadPhaseContext::getPairs(DynOverlapList list, DynPairRecord* records) const {
    if (!isReported(list)) return;
    pairs.forEachPair(list, [&](SimBoxIndex box0, SimBoxIndex box1) {
        const SimVolume& volume0 = volumes[sweepAndPrune.getOwner(box0)];
        const SimVolume& volume1 = volumes[sweepAndPrune.getOwner(box1)];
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
