#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <span>

#include "physics/dynamics/broadphase/SimBroadPhasePairMap.h"
#include "physics/foundation/math/Float4.h"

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

    /// At most once per box and batch. Its new bounds must be set as well, which different threads may do for different
    /// boxes.
    void queueMove(SimBoxIndex box) { batch.push_back(box); }
    void setBounds(SimBoxIndex box, const PhVec3& center, const PhVec3& extents);
    size_t countQueued() const { return batch.size(); }
    /// Leaves the pair map to `reportMoves`, so that several of these can do it at once.
    void applyMoves();
    void reportMoves();

    /// Boxes of one group never pair. `owner` is the box's name in the pair map.
    SimBoxIndex queueInsertion(const PhVec3& center, const PhVec3& extents, uint32_t group, SimBoxIndex owner);
    void applyInsertions();

private:
    static constexpr int kAxes = 3;

    /// Coordinates are stored as integers that sort like the floats they stand for. The last lane is zero.
    struct Bounds {
        Int4 min{};
        Int4 max{};

        static Bounds encode(const PhVec3& center, const PhVec3& extents);
        bool overlaps(const Bounds& other) const { return !any((min > other.max) | (other.min > max)); }
    };

    struct Box {
        uint32_t group = 0;
        SimBoxIndex owner = 0;
    };

    /// One word: the coordinate, then whether it is an upper endpoint, then the box. So lower endpoints come first
    /// among equal coordinates, which makes boxes that touch overlap.
    class Endpoint {
    public:
        Endpoint() = default;
        Endpoint(int32_t coordinate, bool upper, SimBoxIndex box)
            : word(int64_t{coordinate} << 32 | (upper ? kUpperBit : 0) | box) {}

        SimBoxIndex box() const { return static_cast<SimBoxIndex>(word); }
        bool isUpper() const { return (word & kUpperBit) != 0; }
        uint32_t id() const { return 2u * box() + isUpper(); }

        /// The box does not count, or boxes in line would have to be kept in order for nothing.
        bool precedes(Endpoint other) const { return (word | (kUpperBit - 1)) < other.word; }
        auto operator<=>(const Endpoint&) const = default;

    private:
        static constexpr int64_t kUpperBit = int64_t{1} << std::numeric_limits<SimBoxIndex>::digits;

        int64_t word = 0;
    };

    struct Axis {
        LowArray<Endpoint> endpoints;
        LowArray<uint32_t> positions;  ///< By endpoint id: its place in `endpoints`.
        bool isTidy = true;            ///< Else like neighbours may stand in any order.
        bool isIndexed = true;         ///< Else `positions` is out of date.
        LowBitMap displaced;           ///< The places whose value changed since the axis was last sorted.

        void put(uint32_t position, Endpoint endpoint) {
            endpoints[position] = endpoint;
            if (isIndexed) positions[endpoint.id()] = position;
        }
    };

    /// A stretch of endpoints that are all of one kind, or else in order. It ends where the next one begins.
    struct Run {
        uint32_t first;
        Endpoint highest;
    };

    struct OverlapChange {
        SimBoxIndex owner0;
        SimBoxIndex owner1;
        bool ended;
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

    void markBatch();
    void eraseMarked(Axis& axis);
    void mergeBatch(int axisIndex);
    /// As `bounds` has it.
    Endpoint endpointOf(SimBoxIndex box, int axis, bool upper) const;
    void sortWholeAxis(int axisIndex);
    void sortOneByOne(std::span<Endpoint> endpoints, int axisIndex);
    void sortByRuns(std::span<Endpoint> endpoints, int axisIndex);
    uint32_t mergeRuns(std::span<Endpoint> endpoints, uint32_t first);
    static void sortRun(std::span<Endpoint> run);
    /// Puts an axis in full order, which `sortByRuns` does not.
    static void tidy(Axis& axis);
    static void index(Axis& axis);
    void displaceBatch(int axisIndex);
    void restoreOrder(Axis& axis);
    /// Leaves `Axis::positions` to `updatePositions`.
    void slideDown(Endpoint* endpoints, uint32_t position);
    void updatePositions(Axis& axis);
    /// An endpoint of `moved` has passed one of the other kind, and the boxes overlap now, or did before.
    void onOverlapChanged(SimBoxIndex moved, SimBoxIndex passed, bool ended);

    template <class Visitor>
    void forEachOverlapWithMarked(Visitor&& visit);

    SimBroadPhasePairMap& pairs;
    bool dropPairsByChain;
    std::array<Axis, kAxes> axes;
    LowArray<Box> boxes;
    LowArray<Bounds> bounds;         ///< By box, as is the next.
    LowArray<Bounds> settledBounds;  ///< Before the moves that are being applied.
    LowArray<SimBoxIndex> freeBoxes;

    LowArray<SimBoxIndex> batch;  ///< The queued boxes.
    LowBitMap marked;             ///< The same as a set.
    LowArray<Endpoint> newEndpoints;
    LowArray<Run> runs;
    LowArray<Stretch> shuffled;
    LowArray<OverlapChange> overlapChanges;  ///< That the pair map does not know of yet.
    OpenBoxes openMarked;
    OpenBoxes openOthers;
};

}  // namespace ph
