#pragma once

#include "physics/dynamics/bodies/SimBodyShape.h"
#include "physics/dynamics/broadphase/SimSweepAndPrune.h"
#include "physics/dynamics/containers/LowPool.h"

namespace ph {

/// A box that takes part in the broad phase.
class SimVolume : public SimObject<DynObjectType::kVolume> {
public:
    using SimObject::SimObject;

    void setCenter(const PhVec3& center);
    void setExtents(const PhVec3& extents);

private:
    friend class SimBroadPhaseContext;

    SimBounds bounds;
    SimBodyShape* bodyShape = nullptr;  ///< What the bounds follow, if anything.
    void* userData = nullptr;
    uint32_t group = 0;
    SimBoxIndex box = SimSweepAndPrune::kNoBox;  ///< None until the first update.
};

/// The broad phase of a context: its volumes, and one sweep and prune over all of them.
class SimBroadPhaseContext : public LowAllocateable {
public:
    struct ReportSwitches {
        bool volumeHandles = true;
        bool userData = true;
        bool createdPairs = true;
        bool deletedPairs = true;
    };

    SimBroadPhaseContext(SimChangeLog& changes, bool dropPairsByChain);

    /// `bodyShape` is the one that the description names. Null when the broad phase is full.
    SimVolume* createVolume(const DynVolumeDesc& desc, SimBodyShape* bodyShape);

    /// The volume stays allocated until the next update, so that the pairs of the last one can still be read.
    void releaseVolume(SimVolume& volume);

    SimVolume* getVolume(uint32_t index) { return removedVolumes.test(index) ? nullptr : volumes.lookup(index); }

    void update();

    uint32_t countPairs(DynOverlapList list) const;
    void getPairs(DynOverlapList list, DynPairRecord* records) const;

    ReportSwitches reports;

private:
    bool isReported(DynOverlapList list) const;
    void collectRemovedVolumes();
    void moveChangedVolumes();
    void insertAddedVolumes();

    SimChangeLog& changes;
    LowPool<SimVolume, 128, 512> volumes;
    LowBitMap addedVolumes;
    LowBitMap removedVolumes;
    SimBroadPhasePairMap pairs;
    SimSweepAndPrune sweepAndPrune;
};

}  // namespace ph
