#include "physics/dynamics/broadphase/SimSweepAndPrune.h"

#include <algorithm>
#include <bit>
#include <span>
#include <utility>

namespace ph {
namespace {

constexpr int kSweepAxis = 2;

/// The bits of positive floats sort as they are, and those of negative ones backwards.
Int4 encodeCoordinates(Float4 coordinates) {
    const auto bits = std::bit_cast<Int4>(coordinates);
    return bits ^ (bits >> 31 & INT32_MAX);
}

}  // namespace

SimSweepAndPrune::Bounds SimSweepAndPrune::Bounds::encode(const PhVec3& center, const PhVec3& extents) {
    const Int4 low = encodeCoordinates(toFloat4(center) - toFloat4(extents));
    const Int4 high = encodeCoordinates(toFloat4(center) + toFloat4(extents));
    // NaN and signed zeros can put the two ends in the wrong order, which the sweeps could not survive.
    return {low < high ? low : high, low < high ? high : low};
}

void SimSweepAndPrune::OpenBoxes::open(SimBoxIndex box) {
    places[box] = static_cast<uint32_t>(boxes.size());
    boxes.push_back(box);
}

void SimSweepAndPrune::OpenBoxes::close(SimBoxIndex box) {
    const SimBoxIndex last = boxes.back();
    boxes[places[box]] = last;
    places[last] = places[box];
    boxes.pop_back();
}

SimSweepAndPrune::SimSweepAndPrune(SimBroadPhasePairMap& pairs, bool dropPairsByChain)
    : pairs(pairs), dropPairsByChain(dropPairsByChain), boxes(1), bounds(1), settledBounds(1) {}

/// Sweeps one axis and calls `visit` with the owners of every pair of which at least one box is marked.
template <class Visitor>
void SimSweepAndPrune::forEachOverlapWithMarked(Visitor&& visit) {
    openMarked.places.resize(boxes.size());
    openOthers.places.resize(boxes.size());
    const auto visitOverlaps = [&](SimBoxIndex box, const OpenBoxes& open) {
        for (const SimBoxIndex other : open.boxes) {
            if (bounds[box].overlaps(bounds[other]) && boxes[box].group != boxes[other].group) {
                visit(boxes[other].owner, boxes[box].owner);
            }
        }
    };

    for (const Endpoint endpoint : axes[kSweepAxis].endpoints) {
        const SimBoxIndex box = endpoint.box();
        const bool isMarked = marked.test(box);
        OpenBoxes& ownKind = isMarked ? openMarked : openOthers;
        if (endpoint.isUpper()) {
            ownKind.close(box);
            continue;
        }
        if (isMarked) visitOverlaps(box, openOthers);
        visitOverlaps(box, openMarked);
        ownKind.open(box);
    }
}

void SimSweepAndPrune::markBatch() {
    marked.clearAll();
    for (const SimBoxIndex box : batch) marked.set(box);
}

void SimSweepAndPrune::dropQueuedPairs(const LowBitMap& owners) {
    if (batch.empty()) return;
    if (dropPairsByChain) {
        for (const Endpoint endpoint : axes[kSweepAxis].endpoints) {
            if (endpoint.isUpper()) pairs.removePairsWithMarked(boxes[endpoint.box()].owner, owners);
        }
    } else {
        markBatch();
        forEachOverlapWithMarked([this](SimBoxIndex a, SimBoxIndex b) { pairs.dropPair(a, b); });
    }
}

void SimSweepAndPrune::applyRemovals() {
    if (batch.empty()) return;
    markBatch();
    for (Axis& axis : axes) eraseMarked(axis);
    freeBoxes.insert(freeBoxes.end(), batch.begin(), batch.end());
    batch.clear();
}

void SimSweepAndPrune::eraseMarked(Axis& axis) {
    uint32_t kept = 0;
    for (const Endpoint endpoint : axis.endpoints) {
        if (!marked.test(endpoint.box())) axis.put(kept++, endpoint);
    }
    axis.endpoints.resize(kept);
}

void SimSweepAndPrune::setBounds(SimBoxIndex box, const PhVec3& center, const PhVec3& extents) {
    bounds[box] = Bounds::encode(center, extents);
}

/// Both ways sort by the new coordinates alone, so boxes that move together never pass each other.
/// Moving them one at a time would make a thousand bodies that fall side by side exchange places a million times per
/// step.
void SimSweepAndPrune::applyMoves() {
    // Looking up the endpoints of a box costs as much as passing those of this many.
    constexpr size_t kLookUpCost = 4;
    const bool manyMoved = batch.size() * kLookUpCost > boxes.size();
    for (int axis = 0; axis < kAxes; ++axis) {
        if (manyMoved) {
            sortWholeAxis(axis);
        } else {
            displaceBatch(axis);
            restoreOrder(axes[axis]);
            updatePositions(axes[axis]);
        }
    }
    for (const SimBoxIndex box : batch) settledBounds[box] = bounds[box];
    batch.clear();
}

SimSweepAndPrune::Endpoint SimSweepAndPrune::endpointOf(SimBoxIndex box, int axis, bool upper) const {
    return {(upper ? bounds[box].max : bounds[box].min)[axis], upper, box};
}

void SimSweepAndPrune::sortWholeAxis(int axisIndex) {
    constexpr size_t kFewEndpoints = 64;  // Looking for runs among these would cost more than it saves.
    Axis& axis = axes[axisIndex];
    axis.isIndexed = false;
    axis.isTidy = axis.endpoints.size() <= kFewEndpoints;
    if (axis.isTidy) {
        sortOneByOne(axis.endpoints, axisIndex);
    } else {
        sortByRuns(axis.endpoints, axisIndex);
    }
    shuffled.clear();
}

void SimSweepAndPrune::sortOneByOne(std::span<Endpoint> endpoints, int axisIndex) {
    for (uint32_t position = 0; position < endpoints.size(); ++position) {
        const Endpoint former = endpoints[position];
        endpoints[position] = endpointOf(former.box(), axisIndex, former.isUpper());
        if (position > 0 && endpoints[position].precedes(endpoints[position - 1])) {
            slideDown(endpoints.data(), position);
        }
    }
}

/// Bodies that rest side by side or in a row have nearly the same coordinates, and tremble. So most changes are among
/// neighbours of one kind. They mean nothing, and are left to `tidy`.
void SimSweepAndPrune::sortByRuns(std::span<Endpoint> endpoints, int axisIndex) {
    Endpoint highest(INT32_MIN, false, kNoBox);
    runs.clear();
    for (uint32_t end = 0; end < endpoints.size();) {
        const uint32_t first = end;
        const bool upper = endpoints[first].isUpper();
        const Endpoint highestBefore = highest;
        bool reachesBack = false;
        for (; end < endpoints.size() && endpoints[end].isUpper() == upper; ++end) {
            const Endpoint endpoint = endpoints[end] = endpointOf(endpoints[end].box(), axisIndex, upper);
            reachesBack |= endpoint.precedes(highestBefore);
            highest = highest.precedes(endpoint) ? endpoint : highest;
        }
        runs.push_back({reachesBack ? mergeRuns(endpoints.first(end), first) : first, highest});
    }
}

/// Sorts the last run and those that it reaches back into. Returns where they begin.
uint32_t SimSweepAndPrune::mergeRuns(std::span<Endpoint> endpoints, uint32_t first) {
    const Endpoint lowest = std::ranges::min(endpoints.subspan(first));
    sortRun(endpoints.subspan(first));
    for (; !runs.empty() && lowest.precedes(runs.back().highest); runs.pop_back()) {
        sortRun(endpoints.first(first).subspan(runs.back().first));
        first = runs.back().first;
    }
    for (uint32_t position = first + 1; position < endpoints.size(); ++position) {
        if (endpoints[position].precedes(endpoints[position - 1])) slideDown(endpoints.data(), position);
    }
    return first;
}

void SimSweepAndPrune::sortRun(std::span<Endpoint> run) {
    // Less disorder than this is put right sooner by endpoints that slide down.
    constexpr size_t kLengthPerDescent = 8;
    size_t descents = 0;
    for (size_t i = 1; i < run.size(); ++i) descents += run[i].precedes(run[i - 1]);
    if (descents * kLengthPerDescent > run.size()) std::ranges::sort(run);
}

void SimSweepAndPrune::tidy(Axis& axis) {
    if (std::exchange(axis.isTidy, true)) return;
    const std::span<Endpoint> endpoints = axis.endpoints;
    for (size_t first = 0, end = 0; first < endpoints.size(); first = end) {
        while (end < endpoints.size() && endpoints[end].isUpper() == endpoints[first].isUpper()) ++end;
        std::ranges::sort(endpoints.subspan(first, end - first));
    }
}

void SimSweepAndPrune::index(Axis& axis) {
    if (std::exchange(axis.isIndexed, true)) return;
    for (uint32_t position = 0; position < axis.endpoints.size(); ++position) {
        axis.positions[axis.endpoints[position].id()] = position;
    }
}

void SimSweepAndPrune::displaceBatch(int axisIndex) {
    Axis& axis = axes[axisIndex];
    tidy(axis);
    index(axis);
    for (const SimBoxIndex box : batch) {
        for (const Endpoint endpoint : {endpointOf(box, axisIndex, false), endpointOf(box, axisIndex, true)}) {
            const uint32_t position = axis.positions[endpoint.id()];
            if (std::exchange(axis.endpoints[position], endpoint) != endpoint) axis.displaced.set(position);
        }
    }
}

/// Skips the runs of endpoints that are known to be in order.
void SimSweepAndPrune::restoreOrder(Axis& axis) {
    const auto count = static_cast<uint32_t>(axis.endpoints.size());
    const auto isOutOfOrder = [&](uint32_t position) {
        return position > 0 && axis.endpoints[position].precedes(axis.endpoints[position - 1]);
    };

    uint32_t sorted = 0;
    axis.displaced.forEach([&](uint32_t position) {
        if (position >= sorted && isOutOfOrder(position)) slideDown(axis.endpoints.data(), position);
        // An endpoint that went up is overtaken by its successors.
        sorted = std::max(sorted, position + 1);
        while (sorted < count && isOutOfOrder(sorted)) slideDown(axis.endpoints.data(), sorted++);
    });
    axis.displaced.clearAll();
}

void SimSweepAndPrune::updatePositions(Axis& axis) {
    for (const auto [first, end] : shuffled) {
        for (uint32_t position = first; position < end; ++position) {
            axis.positions[axis.endpoints[position].id()] = position;
        }
    }
    shuffled.clear();
}

void SimSweepAndPrune::slideDown(Endpoint* endpoints, uint32_t position) {
    const Endpoint moving = endpoints[position];
    // On its way down an upper endpoint can only end overlaps, and a lower one only begin them.
    const Bounds* const compared = moving.isUpper() ? settledBounds.data() : bounds.data();
    const Bounds own = compared[moving.box()];

    Endpoint* place = endpoints + position;
    for (; place != endpoints && moving.precedes(place[-1]); --place) {
        const Endpoint passed = *place = place[-1];
        if (passed.isUpper() != moving.isUpper() && own.overlaps(compared[passed.box()])) [[unlikely]] {
            onOverlapChanged(moving.box(), passed.box(), moving.isUpper());
        }
    }
    *place = moving;

    // One entry for each stretch of endpoints that changed places.
    auto first = static_cast<uint32_t>(place - endpoints);
    for (; !shuffled.empty() && shuffled.back().end >= first; shuffled.pop_back()) {
        first = std::min(first, shuffled.back().first);
    }
    shuffled.push_back({first, position + 1});
}

void SimSweepAndPrune::onOverlapChanged(SimBoxIndex moved, SimBoxIndex passed, bool ended) {
    const Box& a = boxes[moved];
    const Box& b = boxes[passed];
    if (a.group == b.group) return;
    overlapChanges.push_back({a.owner, b.owner, ended});
}

void SimSweepAndPrune::reportMoves() {
    for (const auto [owner0, owner1, ended] : overlapChanges) {
        if (ended) {
            pairs.removePair(owner0, owner1);
        } else {
            pairs.addPair(owner0, owner1);
        }
    }
    overlapChanges.clear();
}

SimBoxIndex SimSweepAndPrune::queueInsertion(const PhVec3& center, const PhVec3& extents, uint32_t group,
                                             SimBoxIndex owner) {
    if (freeBoxes.empty()) {
        freeBoxes.push_back(static_cast<SimBoxIndex>(boxes.size()));
        boxes.emplace_back();
        bounds.emplace_back();
        settledBounds.emplace_back();
    }
    const SimBoxIndex box = freeBoxes.back();
    freeBoxes.pop_back();

    boxes[box] = {.group = group, .owner = owner};
    bounds[box] = settledBounds[box] = Bounds::encode(center, extents);
    batch.push_back(box);
    return box;
}

void SimSweepAndPrune::applyInsertions() {
    if (batch.empty()) return;
    for (int axis = 0; axis < kAxes; ++axis) mergeBatch(axis);
    markBatch();
    forEachOverlapWithMarked([this](SimBoxIndex a, SimBoxIndex b) { pairs.addPair(a, b); });
    batch.clear();
}

void SimSweepAndPrune::mergeBatch(int axisIndex) {
    newEndpoints.clear();
    for (const SimBoxIndex box : batch) {
        newEndpoints.push_back(endpointOf(box, axisIndex, false));
        newEndpoints.push_back(endpointOf(box, axisIndex, true));
    }
    std::ranges::sort(newEndpoints, std::greater{});

    // Merging from the top down moves every old endpoint at most once.
    Axis& axis = axes[axisIndex];
    tidy(axis);
    auto unmerged = static_cast<uint32_t>(axis.endpoints.size());
    auto top = static_cast<uint32_t>(unmerged + newEndpoints.size());
    axis.endpoints.resize(top);
    axis.positions.resize(2 * boxes.size());
    for (const Endpoint endpoint : newEndpoints) {
        while (unmerged > 0 && endpoint.precedes(axis.endpoints[unmerged - 1])) {
            axis.put(--top, axis.endpoints[--unmerged]);
        }
        axis.put(--top, endpoint);
    }
}

}  // namespace ph
