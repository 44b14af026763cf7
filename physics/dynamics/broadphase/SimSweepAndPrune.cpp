#include "physics/dynamics/broadphase/SimSweepAndPrune.h"

#include <algorithm>
#include <bit>
#include <tuple>

namespace ph {
namespace {

constexpr int kSweepAxis = 2;

uint32_t encodeCoordinate(float coordinate) {
    constexpr uint32_t kSignBit = 0x80000000;
    const auto bits = std::bit_cast<uint32_t>(coordinate);
    return (bits & kSignBit) != 0 ? ~bits : bits | kSignBit;
}

}  // namespace

SimSweepAndPrune::Bounds SimSweepAndPrune::Bounds::encode(const PhVec3& center, const PhVec3& extents) {
    Bounds bounds;
    for (int axis = 0; axis < kAxes; ++axis) {
        // NaN and signed zeros can put the two ends in the wrong order, which the sweeps could not survive.
        std::tie(bounds.min[axis], bounds.max[axis]) = std::minmax(
            {encodeCoordinate(center[axis] - extents[axis]), encodeCoordinate(center[axis] + extents[axis])});
    }
    return bounds;
}

bool SimSweepAndPrune::Bounds::overlaps(const Bounds& other) const {
    const auto overlapsOn = [&](int axis) { return min[axis] <= other.max[axis] && other.min[axis] <= max[axis]; };
    // The vertical axis comes last: things that stand on the same ground all overlap on it.
    return overlapsOn(0) && overlapsOn(2) && overlapsOn(1);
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
    : pairs(pairs), dropPairsByChain(dropPairsByChain), boxes(1) {}

/// Sweeps one axis and calls `visit` with the owners of every pair of which at least one box is marked.
template <class Visitor>
void SimSweepAndPrune::forEachOverlapWithMarked(Visitor&& visit) {
    openMarked.places.resize(boxes.size());
    openOthers.places.resize(boxes.size());
    const auto visitOverlaps = [&](SimBoxIndex box, const OpenBoxes& open) {
        for (const SimBoxIndex other : open.boxes) {
            if (boxes[box].group != boxes[other].group && boxes[box].bounds.overlaps(boxes[other].bounds)) {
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

void SimSweepAndPrune::queueMove(SimBoxIndex box, const PhVec3& center, const PhVec3& extents) {
    const auto setValue = [](Axis& axis, uint32_t id, uint32_t value) {
        const uint32_t position = axis.positions[id];
        if (axis.endpoints[position].value != value) {
            axis.endpoints[position].value = value;
            axis.displaced.set(position);
        }
    };

    const Bounds& bounds = boxes[box].bounds = Bounds::encode(center, extents);
    for (int axis = 0; axis < kAxes; ++axis) {
        setValue(axes[axis], lowerId(box), bounds.min[axis]);
        setValue(axes[axis], upperId(box), bounds.max[axis]);
    }
    batch.push_back(box);
}

void SimSweepAndPrune::applyMoves() {
    for (Axis& axis : axes) restoreOrder(axis);
    for (const SimBoxIndex box : batch) boxes[box].settledBounds = boxes[box].bounds;
    batch.clear();
}

/// An insertion sort that skips the runs of endpoints that are known to be in order.
///
/// All values are written before any endpoint slides, so boxes that move together never pass each other. Moving them
/// one at a time would make a thousand bodies that fall side by side exchange places a million times per step.
void SimSweepAndPrune::restoreOrder(Axis& axis) {
    const auto count = static_cast<uint32_t>(axis.endpoints.size());
    const auto isOutOfOrder = [&](uint32_t position) {
        return position > 0 && axis.endpoints[position].key() < axis.endpoints[position - 1].key();
    };

    uint32_t sorted = 0;
    const auto slide = [&](uint32_t position) {
        // One entry for each stretch of endpoints that changed places.
        uint32_t first = slideDown(axis.endpoints.data(), position);
        for (; !shuffled.empty() && shuffled.back().end >= first; shuffled.pop_back()) {
            first = std::min(first, shuffled.back().first);
        }
        shuffled.push_back({first, position + 1});
    };
    axis.displaced.forEach([&](uint32_t position) {
        if (position >= sorted && isOutOfOrder(position)) slide(position);
        // An endpoint that went up is overtaken by its successors.
        sorted = std::max(sorted, position + 1);
        while (sorted < count && isOutOfOrder(sorted)) slide(sorted++);
    });
    axis.displaced.clearAll();

    for (const auto [first, end] : shuffled) {
        for (uint32_t position = first; position < end; ++position) {
            axis.positions[axis.endpoints[position].id] = position;
        }
    }
    shuffled.clear();
}

uint32_t SimSweepAndPrune::slideDown(Endpoint* endpoints, uint32_t position) {
    const Endpoint moving = endpoints[position];
    for (; position > 0 && moving.key() < endpoints[position - 1].key(); --position) {
        const Endpoint passed = endpoints[position - 1];
        if (passed.isUpper() != moving.isUpper()) onPassed(moving, passed);
        endpoints[position] = passed;
    }
    endpoints[position] = moving;
    return position;
}

inline void SimSweepAndPrune::onPassed(Endpoint moving, Endpoint passed) {
    const Box& a = boxes[moving.box()];
    const Box& b = boxes[passed.box()];
    if (moving.isUpper()) {
        if (a.settledBounds.overlaps(b.settledBounds) && a.group != b.group) pairs.removePair(a.owner, b.owner);
    } else if (a.bounds.overlaps(b.bounds) && a.group != b.group) {
        pairs.addPair(a.owner, b.owner);
    }
}

SimBoxIndex SimSweepAndPrune::queueInsertion(const PhVec3& center, const PhVec3& extents, uint32_t group,
                                             SimBoxIndex owner) {
    if (freeBoxes.empty()) {
        freeBoxes.push_back(static_cast<SimBoxIndex>(boxes.size()));
        boxes.emplace_back();
    }
    const SimBoxIndex box = freeBoxes.back();
    freeBoxes.pop_back();

    const Bounds bounds = Bounds::encode(center, extents);
    boxes[box] = {.bounds = bounds, .settledBounds = bounds, .group = group, .owner = owner};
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
        newEndpoints.push_back({boxes[box].bounds.min[axisIndex], lowerId(box)});
        newEndpoints.push_back({boxes[box].bounds.max[axisIndex], upperId(box)});
    }
    std::ranges::sort(newEndpoints, std::greater{}, [](Endpoint e) { return std::pair(e.key(), e.id); });

    // Merging from the top down moves every old endpoint at most once.
    Axis& axis = axes[axisIndex];
    auto unmerged = static_cast<uint32_t>(axis.endpoints.size());
    auto top = static_cast<uint32_t>(unmerged + newEndpoints.size());
    axis.endpoints.resize(top);
    axis.positions.resize(2 * boxes.size());
    for (const Endpoint endpoint : newEndpoints) {
        while (unmerged > 0 && axis.endpoints[unmerged - 1].key() > endpoint.key()) {
            axis.put(--top, axis.endpoints[--unmerged]);
        }
        axis.put(--top, endpoint);
    }
}

}  // namespace ph
