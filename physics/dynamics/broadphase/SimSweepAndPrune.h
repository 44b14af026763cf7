#pragma once

#include <array>
#include <cstdint>

#include "physics/dynamics/broadphase/SimBroadPhasePairMap.h"
#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Keeps a pair map up to date with the overlaps among a set of axis-aligned boxes.
///
/// Each world axis holds the boxes' endpoints in sorted order. Two boxes can begin or cease to overlap only when a
/// lower endpoint of one passes an upper endpoint of the other, so an update costs as much as the order changes, and
/// boxes that stand still cost nothing.
///
/// Changes are queued and applied in batches, one kind at a time. What is told to the pair map follows from the
/// bounds alone, so several of these can share one map.
class SimSweepAndPrune {
public:
    /// Box 0 is reserved, so that it can stand for "none".
    static constexpr SimBoxIndex kNoBox = 0;
    static constexpr uint32_t kMaxBoxes = 0xFFFE;

    /// `dropPairsByChain`: see `DynContextDesc`.
    SimSweepAndPrune(SimBroadPhasePairMap& pairs, bool dropPairsByChain);

    void queueRemoval(SimBoxIndex box) { batch.push_back(box); }

    /// Forgets the pairs of the boxes that are queued for removal, without a report. `owners` holds their owners.
    void dropQueuedPairs(const LowBitMap& owners);

    /// Takes the queued boxes out and leaves the pair map as it is.
    void applyRemovals();

    /// At most once per box and batch.
    void queueMove(SimBoxIndex box, const PhVec3& center, const PhVec3& extents);
    void applyMoves();

    /// Boxes of one group never pair. `owner` is the box's name in the pair map.
    SimBoxIndex queueInsertion(const PhVec3& center, const PhVec3& extents, uint32_t group, SimBoxIndex owner);
    void applyInsertions();

private:
    static constexpr int kAxes = 3;

    /// Coordinates are stored as integers that sort like the floats they stand for.
    struct Bounds {
        std::array<uint32_t, kAxes> min{};
        std::array<uint32_t, kAxes> max{};

        static Bounds encode(const PhVec3& center, const PhVec3& extents);
        bool overlaps(const Bounds& other) const;
    };

    struct Box {
        Bounds bounds;
        Bounds settledBounds;  ///< The bounds before the moves that are being applied.
        uint32_t group = 0;
        SimBoxIndex owner = 0;
    };

    struct Endpoint {
        uint32_t value;
        uint32_t id;  ///< Twice the box index, plus one for an upper endpoint.

        SimBoxIndex box() const { return static_cast<SimBoxIndex>(id >> 1); }
        bool isUpper() const { return (id & 1) != 0; }

        /// Lower endpoints come first among equal values, which makes boxes that touch overlap.
        uint64_t key() const { return uint64_t{value} << 1 | (id & 1); }
    };

    struct Axis {
        LowArray<Endpoint> endpoints;
        LowArray<uint32_t> positions;  ///< By endpoint id: its place in `endpoints`.
        LowBitMap displaced;           ///< The places whose value changed since the axis was last sorted.

        void put(uint32_t position, Endpoint endpoint) {
            endpoints[position] = endpoint;
            positions[endpoint.id] = position;
        }
    };

    struct Stretch {
        uint32_t first;
        uint32_t end;
    };

    /// The boxes that a sweep has entered and not yet left.
    struct OpenBoxes {
        LowArray<SimBoxIndex> boxes;
        LowArray<uint32_t> places;  ///< By box: its place in `boxes`.

        void open(SimBoxIndex box);
        void close(SimBoxIndex box);
    };

    static uint32_t lowerId(SimBoxIndex box) { return 2u * box; }
    static uint32_t upperId(SimBoxIndex box) { return 2u * box + 1; }

    void markBatch();
    void eraseMarked(Axis& axis);
    void mergeBatch(int axisIndex);
    void restoreOrder(Axis& axis);
    /// Returns where the endpoint ends up. Leaves `Axis::positions` to the caller.
    uint32_t slideDown(Endpoint* endpoints, uint32_t position);
    void onPassed(Endpoint moving, Endpoint passed);

    template <class Visitor>
    void forEachOverlapWithMarked(Visitor&& visit);

    SimBroadPhasePairMap& pairs;
    bool dropPairsByChain;
    std::array<Axis, kAxes> axes;
    LowArray<Box> boxes;
    LowArray<SimBoxIndex> freeBoxes;

    LowArray<SimBoxIndex> batch;  ///< The queued boxes.
    LowBitMap marked;             ///< The same as a set.
    LowArray<Endpoint> newEndpoints;
    LowArray<Stretch> shuffled;
    OpenBoxes openMarked;
    OpenBoxes openOthers;
};

}  // namespace ph
