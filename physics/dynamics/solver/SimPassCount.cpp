#include "physics/dynamics/solver/SimPassCount.h"

#include <algorithm>
#include <cmath>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimContactRow.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {
namespace {

/// A body that joints hold is none, but a wall on which it leans still needs its passes.
bool isBrick(const SimSolverBody& body) {
    return body.isMovable && !body.isJointed;
}

/// Whether one of the two bodies bears the other, and does not only stand beside it.
bool isBearing(const SimRun& run) {
    constexpr float kLeastShare = 0.2f;  // Of the weight along the normal.
    const PhVec3 normal = toVec3(run.kind == SimRowKind::kPatch ? static_cast<const SimPatch&>(run).normal
                                                                : static_cast<const SimContactRow&>(run).normal);
    const SimSolverSide& side = isBrick(*run.pair.side0.body) ? run.pair.side0 : run.pair.side1;
    const PhVec3& weight = side.atom->acceleration.linear;
    return square(dot(normal, weight)) > square(kLeastShare) * weight.lengthSquared();
}

/// A sway of a pile has to pass from row to row, down and up again. With fewer passes, a tower that was built
/// carelessly never comes to rest, and a high wall bends until it falls. The more others each brick rests on, the fewer
/// it takes; and the smaller the bricks, the more, as these fall farther for their size in a step.
uint32_t countPilePasses(const SimIslandShape& island) {
    constexpr float kPassesPerRow = 29;
    constexpr float kMostPasses = 32;
    if (island.bodies.size() < 2) return 0;
    float fall = 0;
    float brickCount = 0;
    for (const SimSolverBody& body : island.bodies) {
        if (!isBrick(body)) continue;
        fall += body.fallPerSize;
        ++brickCount;
    }

    float bearerCount = 0;
    float groundCount = 0;
    const SimSolverPair* last = nullptr;
    for (size_t offset = island.firstRun; offset < island.runs.size();) {
        const auto& run = island.runs.at<SimRun>(offset);
        offset += run.size;
        if (run.kind != SimRowKind::kPatch && run.kind != SimRowKind::kContact) continue;
        // Two bodies may touch in several points or patches.
        const auto& [side0, side1, threshold] = run.pair;
        const bool isCounted = last && last->side0.body == side0.body && last->side1.body == side1.body;
        const int bricks = isBrick(*side0.body) + isBrick(*side1.body);
        if (isCounted || bricks == 0 || !isBearing(run)) continue;
        last = &run.pair;
        ++bearerCount;
        groundCount += bricks == 1;
    }
    if (groundCount == 0) return 0;
    const float rowsAbove = brickCount / groundCount - 1;
    const float bearers = bearerCount / brickCount;
    const float passes = kPassesPerRow * std::cbrt(fall / brickCount) * rowsAbove / (bearers * bearers);
    return static_cast<uint32_t>(std::clamp(passes, 0.0f, kMostPasses));
}

/// In each pass, a light body takes up only as much of a load as it weighs itself. So it needs the more passes, the
/// heavier a body is that a joint ties to it: with fewer, a chain stretches under its load.
uint32_t countBurdenPasses(const SimIslandShape& island) {
    constexpr float kLightBurden = 4;
    constexpr float kPassesPerBurden = 4;
    constexpr float kMostPasses = 32;
    float burden = 0;
    for (const SimSolverBody& body : island.bodies) burden = std::max(burden, body.burden);
    return burden > kLightBurden ? static_cast<uint32_t>(std::min(burden * kPassesPerBurden, kMostPasses)) : 0;
}

/// In a frame, such as a bridge of bars, joints close loops, and each pass hands its load on by one bar. With no more
/// passes than a chain needs, it would sink like one.
uint32_t countFramePasses(const SimIslandShape& island) {
    constexpr size_t kPassesPerLoop = 8;
    constexpr size_t kMostRuns = 16000;  // In all passes. A net has hundreds of loops, and a bridge may bear a crowd.
    size_t bodyCount = 0;
    for (const SimSolverBody& body : island.bodies) bodyCount += body.isJointed && body.isMovable;
    if (island.jointCount < bodyCount + 2) return 0;
    return static_cast<uint32_t>(
        std::min((island.jointCount - bodyCount) * kPassesPerLoop, kMostRuns / island.runCount));
}

/// A body that is welded of several parts meets a blow as one only after that has passed through all of them. One that
/// lies deep in another is parted by passes of its own, and more would just push it harder against its joints.
uint32_t countStruckPasses(const SimIslandShape& island) {
    constexpr uint32_t kPasses = 8;
    return island.isStruckArm ? kPasses : 0;
}

}  // namespace

uint32_t SimCountPasses(const SimIslandShape& island) {
    return std::max(
        {countPilePasses(island), countBurdenPasses(island), countFramePasses(island), countStruckPasses(island)});
}

}  // namespace ph
