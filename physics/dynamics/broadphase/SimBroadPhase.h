#pragma once

#include "physics/dynamics/bodies/SimBodyShape.h"
#include "physics/dynamics/broadphase/SimGrid.h"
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
    friend class SimBroadPhase;

    SimBounds bounds;
    SimBodyShape* bodyShape = nullptr;  ///< What the bounds follow, if anything.
    void* userData = nullptr;
    uint32_t group = 0;
};

/// The broad phase of a context: its volumes and their overlapping pairs. The kinds differ in how they find them.
class SimBroadPhase : public LowAllocateable {
public:
    struct ReportSwitches {
        bool volumeHandles = true;
        bool userData = true;
        bool createdPairs = true;
        bool deletedPairs = true;
    };

    virtual ~SimBroadPhase() = default;

    /// `bodyShape` is the one that the description names. Null when the broad phase is full.
    SimVolume* createVolume(const DynVolumeDesc& desc, SimBodyShape* bodyShape);

    /// The volume stays allocated until the next update, so that the pairs of the last one can still be read, or until
    /// a new one finds no room.
    void releaseVolume(SimVolume& volume);

    SimVolume* getVolume(uint32_t index) { return removedVolumes.test(index) ? nullptr : volumes.lookup(index); }

    void update();

    uint32_t countPairs(DynOverlapList list) const;
    void getPairs(DynOverlapList list, DynPairRecord* records) const;

    ReportSwitches reports;
    SimGridSettings gridSettings;  ///< Read once, by the first update of a kind that has a grid.

protected:
    explicit SimBroadPhase(SimChangeLog& changes) : changes(changes) {}

    /// Forgets released volumes and drops their pairs. Some may never have been placed.
    virtual void takeOutVolumes(const LowBitMap& removed) = 0;

    /// Brings the pairs up to date with the volumes that are new or have moved.
    virtual void placeVolumes(const LowBitMap& changed) = 0;

    /// One more than the highest index of a volume.
    uint32_t getVolumeCapacity() const { return volumes.capacity(); }

    /// Calls `visit(index, bounds)` for every volume, with the bounds that it had when it was last refreshed.
    template <class Visitor>
    void forEachVolume(Visitor&& visit) {
        for (uint32_t index = 0; index < volumes.capacity(); ++index) {
            if (const SimVolume* volume = volumes.lookup(index)) visit(index, volume->bounds);
        }
    }

    /// The bounds of a volume, computed anew if they follow a body shape.
    const SimBounds& refreshBounds(uint32_t index);
    SimBoxIndex queueInsertion(SimSweepAndPrune& sweepAndPrune, uint32_t index) const;

    SimBroadPhasePairMap pairs;  ///< Of volume indices.

private:
    SimVolume* allocateVolume();
    bool isReported(DynOverlapList list) const;
    void collectRemovedVolumes();

    SimChangeLog& changes;
    LowPool<SimVolume, 128, 512> volumes;
    LowBitMap removedVolumes;
};

}  // namespace ph
