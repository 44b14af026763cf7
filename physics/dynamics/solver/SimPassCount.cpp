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

/// Towers of five crates and more that were built carelessly would sway for ever with no more passes than usual. A
/// wall, whose bricks stand on two others each, leans the more the larger it is, and from some twenty rows on until it
/// falls. In a heap, where all have more neighbours, these hold them up.
uint32_t countTowerPasses(const SimIslandShape& island) {
    if (!island.isLoosePile) return 0;
    constexpr size_t kLeastHeight = 5;
    constexpr size_t kMostPasses = 16;
    constexpr size_t kBricksPerPass = 16;
    const auto bodyCount = static_cast<size_t>(std::ranges::count_if(island.bodies, &SimSolverBody::isMovable));
    if (bodyCount < kLeastHeight || island.runCount >= 2 * bodyCount) return 0;
    const bool isTower = 2 * island.runCount < 3 * bodyCount;
    return static_cast<uint32_t>(isTower ? kMostPasses : std::min(kMostPasses, bodyCount / kBricksPerPass));
}

/// What is light and holds a heavy body needs more passes than usual. The chain of a wrecking ball would else stretch,
/// and the stone sink through the arm of a catapult, between its counterweight and its latch.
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

/// What is welded of several parts would bounce off the ground with fewer. What lies deep in something has passes of
/// its own, and would push a gate out of its post for longer.
uint32_t countStruckPasses(const SimIslandShape& island) {
    constexpr uint32_t kPasses = 8;
    return island.isStruckArm ? kPasses : 0;
}

}  // namespace

uint32_t SimCountPasses(const SimIslandShape& island) {
    return std::max({countStackingPasses(island), countTowerPasses(island), countBurdenPasses(island),
                     countFramePasses(island), countStruckPasses(island)});
}

}  // namespace ph
