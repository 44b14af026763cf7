#include "physics/dynamics/solver/SimPassCount.h"

#include <algorithm>

namespace ph {
namespace {

/// The smaller its bricks, the sooner does a wall give way to what the passes leave undone. Those of a metre need no
/// more than usual. What joints hold is no brick, but a wall on which it leans still needs its passes.
uint32_t countStackingPasses(const SimIslandShape& island) {
    float fall = 0;
    size_t bodyCount = 0;
    for (const SimSolverBody& body : island.bodies) {
        if (body.isJointed) continue;
        fall += body.fallPerSize;
        ++bodyCount;
    }
    if (bodyCount == 0) return 0;
    const float meanFall = fall / static_cast<float>(bodyCount);

    constexpr float kHarmlessFall = 0.002f;
    constexpr float kPassesPerFall = 2500;
    constexpr size_t kMostPasses = 32;
    constexpr size_t kPassesPerBody = 4;
    const auto most = static_cast<float>(std::min(kMostPasses, kPassesPerBody * bodyCount));
    return static_cast<uint32_t>(std::max(0.0f, std::min(most, (meanFall - kHarmlessFall) * kPassesPerFall)));
}

/// What sways in a pile has to pass from row to row, down and up again. With fewer passes, a tower that was built
/// carelessly never comes to rest, and a high wall bends until it falls. The more others each crate rests on, the fewer
/// it takes.
uint32_t countPilePasses(const SimIslandShape& island) {
    constexpr float kPassesPerRow = 2;
    constexpr float kMostPasses = 32;
    if (!island.isLoosePile || island.isHeap()) return 0;
    // A tower has one contact for each crate. A wall has two, but for one crate in each row.
    const size_t bodyCount = island.countMovable();
    const auto rowCount = static_cast<float>(2 * bodyCount - island.runCount);
    const float bearers = static_cast<float>(island.runCount) / static_cast<float>(bodyCount);
    return static_cast<uint32_t>(std::min(kMostPasses, kPassesPerRow * rowCount / (bearers * bearers)));
}

/// In each pass, what is light takes up only as much of a load as it weighs itself. So it needs the more passes, the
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

/// What is welded of several parts meets a blow as one body only after that has passed through all of them. What lies
/// deep in something is parted by passes of its own, and more would just push it harder against its joints.
uint32_t countStruckPasses(const SimIslandShape& island) {
    constexpr uint32_t kPasses = 8;
    return island.isStruckArm ? kPasses : 0;
}

}  // namespace

size_t SimIslandShape::countMovable() const {
    return static_cast<size_t>(std::ranges::count_if(bodies, &SimSolverBody::isMovable));
}

uint32_t SimCountPasses(const SimIslandShape& island) {
    return std::max({countStackingPasses(island), countPilePasses(island), countBurdenPasses(island),
                     countFramePasses(island), countStruckPasses(island)});
}

}  // namespace ph
