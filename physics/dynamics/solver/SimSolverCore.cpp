#include "physics/dynamics/solver/SimSolverCore.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <span>
#include <utility>

#include "physics/dynamics/solver/blocks/SimContactBlock.h"
#include "physics/dynamics/solver/blocks/SimLockBlock.h"
#include "physics/dynamics/solver/blocks/SimPatchBlock.h"
#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

namespace ph {
namespace {

/// The least numbers of passes in which joints work out what they bear, without and with an arm; and of those in which
/// they also correct their errors, and contacts add friction. Each of these hands friction on by one body, so it takes
/// a few until a pallet that is pushed takes along its crate.
constexpr uint32_t kBearingPasses = 8;
constexpr uint32_t kArmPasses = 20;
constexpr uint32_t kCorrectingPasses = 4;
/// The least number of all passes for an arm that touches something. With fewer, what is welded of several parts would
/// bounce off the ground. Deep contacts have passes of their own, and would push a gate out of its post for longer.
constexpr uint32_t kStruckArmPasses = 8;

bool isOfJoint(const SimRun& run) {
    return run.kind == SimRowKind::kLock || run.kind == SimRowKind::kSoft;
}

/// How far an atom falls in a step from rest, for each unit of its size: the edge of a cube that turns as easily.
float fallPerSize(const SimBodyAtom& atom, float dt) {
    const auto& [mass, inertia] = atom.inverseMass;
    const float ease = std::max({inertia.x, inertia.y, inertia.z});
    return mass > 0 ? atom.acceleration.linear.length() * dt * dt * std::sqrt(ease / (6 * mass)) : 0;
}

/// The smaller its bricks, the sooner does a wall give way to what the passes leave undone. Those of a metre need no
/// more than usual. What joints hold is no brick, but a wall on which it leans still needs its passes.
uint32_t countStackingPasses(std::span<const SimSolverBody> island) {
    float fall = 0;
    size_t bodyCount = 0;
    for (const SimSolverBody& body : island) {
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

/// Towers of five crates and more that were built carelessly would sway for ever with no more passes than usual. Where
/// most stand on two others, as in a wall of bricks, these hold them up.
uint32_t countTowerPasses(std::span<const SimSolverBody> island, size_t runCount) {
    constexpr size_t kLeastHeight = 5;
    constexpr uint32_t kPasses = 16;
    const auto bodyCount = static_cast<size_t>(std::ranges::count_if(island, &SimSolverBody::isMovable));
    return bodyCount >= kLeastHeight && 2 * runCount < 3 * bodyCount ? kPasses : 0;
}

/// A bearer that counts as heavier than it is needs no fewer passes to hand a blow on.
void noteBurden(const SimSolverSide& bearer, const SimSolverSide& load) {
    if (!bearer.isPushed || !load.isPushed || load.body->inverseMass.mass == 0) return;
    bearer.body->burden = std::max(bearer.body->burden, bearer.atom->inverseMass.mass / load.body->inverseMass.mass);
}

/// What is light and holds a heavy body needs more passes than usual. The chain of a wrecking ball would else stretch,
/// and the stone sink through the arm of a catapult, between its counterweight and its latch.
uint32_t countBurdenPasses(std::span<const SimSolverBody> island) {
    constexpr float kLightBurden = 4;
    constexpr float kPassesPerBurden = 4;
    constexpr float kMostPasses = 32;
    float burden = 0;
    for (const SimSolverBody& body : island) burden = std::max(burden, body.burden);
    return burden > kLightBurden ? static_cast<uint32_t>(std::min(burden * kPassesPerBurden, kMostPasses)) : 0;
}

/// In a frame, such as a bridge of bars, joints close loops, and each pass hands its load on by one bar. With no more
/// passes than a chain needs, it would sink like one.
uint32_t countFramePasses(std::span<const SimSolverBody> island, size_t jointCount, size_t runCount) {
    constexpr size_t kPassesPerLoop = 8;
    constexpr size_t kMostRuns = 16000;  // In all passes. A net has hundreds of loops, and a bridge may bear a crowd.
    size_t bodyCount = 0;
    for (const SimSolverBody& body : island) bodyCount += body.isJointed && body.isMovable;
    if (jointCount < bodyCount + 2) return 0;
    return static_cast<uint32_t>(std::min((jointCount - bodyCount) * kPassesPerLoop, kMostRuns / runCount));
}

bool isSinglePoint(const SimRun& run) {
    return run.kind == SimRowKind::kPatch && run.size == sizeof(SimPatch) + sizeof(SimPatchGroup) &&
           SimRowsOf(static_cast<const SimPatch&>(run)).front().count == 1;
}

}  // namespace

void SimSolverCore::beginBatch(size_t bodyCount, const SimStepSettings& settings) {
    step = settings;
    bodies.clear();
    bodies.reserve(std::bit_ceil(bodyCount));
    runs.clear();
    loadBearing.clear();
    hangingLoads.clear();
    islandStart = 0;
    schedule.clear();
    mostIterations = 0;
    firstBody = 0;
    bearingPasses = 0;
    settlingPasses = mostSettlingPasses = 0;
    hasArm = hasUnmovable = hasSqueezed = false;
    blocks.clear();
}

SimSolverBody& SimSolverCore::addBody(const SimBodyAtom& atom) {
    SimSolverBody& body = bodies.emplace_back();
    // Adding zero turns -0 into 0. A row of padding would do the same, but only in some batches.
    body.velocity = {toFloat4(atom.velocity.linear) + 0, toFloat4(atom.velocity.angular) + 0};
    body.inverseMass = atom.inverseMass;
    body.isMovable = atom.inverseMass.mass != 0 || !atom.inverseMass.inertia.isZero();
    hasUnmovable |= !body.isMovable;
    body.frozenTurns = atom.frozenTurns;
    body.fallPerSize = fallPerSize(atom, step.dt);
    return body;
}

void SimSolverCore::endIsland(uint32_t iterationCount) {
    const size_t islandSize = runs.size() - islandStart;
    bool hasJoint = false;
    size_t jointCount = 0;
    size_t runCount = 0;
    const bool hasContact = settlingPasses > 0;
    if (hasUnmovable) pushers.clear();
    for (size_t offset = islandStart; offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
        const auto& run = runs.at<SimRun>(offset);
        ++runCount;
        if (!isOfJoint(run)) continue;
        hasJoint = true;
        jointCount += run.kind == SimRowKind::kLock && !static_cast<const SimLock&>(run).isAngular;
        for (const SimSolverSide& side : {run.pair.side0, run.pair.side1}) side.body->isJointed = true;
        noteBurden(run.pair.side0, run.pair.side1);
        noteBurden(run.pair.side1, run.pair.side0);
        if (hasContact) pivots.add(run);
    }
    if (hasJoint && hasContact) pivots.slowParting(runs, islandStart, step);
    for (size_t offset = islandStart; hasUnmovable && offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
        pushers.add(runs.at<SimRun>(offset), world);
    }
    // Joints have got rid of their corrections already.
    if (hasJoint && settlingPasses == kSimSettlingPasses) settlingPasses = 0;
    const auto island = std::span<const SimSolverBody>(bodies).subspan(firstBody);
    iterationCount = std::max(iterationCount, countStackingPasses(island));
    if (hasContact && !hasJoint) iterationCount = std::max(iterationCount, countTowerPasses(island, runCount));
    if (hasJoint) {
        iterationCount =
            std::max({iterationCount, countBurdenPasses(island), countFramePasses(island, jointCount, runCount)});
    }
    if (hasArm && hasContact && settlingPasses == 0) iterationCount = std::max(iterationCount, kStruckArmPasses);
    // Who asks for more passes than usual wants calm piles, and these do as much for them.
    if (settlingPasses == kSimSettlingPasses && iterationCount > kCorrectingPasses) {
        iterationCount = std::max(iterationCount - settlingPasses, kCorrectingPasses);
    }

    const bool hasYielding = hasUnmovable && pushers.findYielding();
    while (islandStart < runs.size()) {
        auto& run = runs.at<SimRun>(islandStart);
        // A lone contact point, such as that of a ball on the ground, is solved exactly by a single pass.
        if (run.size == islandSize && isSinglePoint(run)) {
            iterationCount = 1;
            settlingPasses = 0;
        }
        if (isOfJoint(run)) bearingPasses = std::max(bearingPasses, hasArm ? kArmPasses : kBearingPasses);
        const bool isSqueezed = hasYielding && !pushers.yields(run);
        hasSqueezed |= isSqueezed;
        schedule.add(run, islandStart, iterationCount, settlingPasses, hasArm, isSqueezed);
        islandStart += run.size;
    }
    mostSettlingPasses = std::max(mostSettlingPasses, std::exchange(settlingPasses, 0));
    if (std::exchange(hasArm, false)) {
        for (size_t i = firstBody; i < bodies.size(); ++i) bodies[i].isOfArm = true;
    }
    firstBody = bodies.size();
    hasUnmovable = false;
    if (islandSize > 0) mostIterations = std::max(mostIterations, iterationCount);
}

template <class Block>
void SimSolverCore::buildBlock(std::span<const SimSchedule::Entry> entries) {
    Lanes<SimRun> members;
    for (size_t lane = 0; lane < kLaneCount; ++lane) {
        members.objects[lane] = &runs.at<SimRun>(entries[std::min(lane, entries.size() - 1)].offset);
    }
    const uint32_t rowCount = members.largest(&SimRun::rowCount);
    const Lanes<SimSolverPair> pairs = members.follow(&SimRun::pair);
    const Lanes<SimSolverSide> sides0 = pairs.follow(&SimSolverPair::side0);
    const Lanes<SimSolverSide> sides1 = pairs.follow(&SimSolverPair::side1);
    const SimBlockContext context{SimLaneBodies(sides0), SimLaneBodies(sides1), step};

    Block& block = blocks.appendHeader<Block>(rowCount, Block::rowBytes(members, rowCount));
    block.runCount = static_cast<int>(entries.size());
    block.iterationCount = entries.front().iterationCount;
    block.settlingPasses = entries.front().settlingPasses;
    block.isArm = entries.front().isArm;
    block.isSqueezed = entries.front().isSqueezed;
    block.runs = members;
    block.side0.bind(sides0, context.bodies0.inverseMass, discarded);
    block.side1.bind(sides1, context.bodies1.inverseMass, discarded);
    block.build(context);
}

void SimSolverCore::buildBlocks() {
    schedule.forEachBlock([this](std::span<const SimSchedule::Entry> entries) {
        switch (entries.front().kind) {
            case SimRowKind::kContact: return buildBlock<SimContactBlock>(entries);
            case SimRowKind::kSoft: return buildBlock<SimSoftBlock>(entries);
            case SimRowKind::kLock: return buildBlock<SimLockBlock>(entries);
            case SimRowKind::kPatch: return buildBlock<SimPatchBlock>(entries);
        }
    });
}

/// Calls `visit` with every block, as the type that its kind names.
template <class Visitor>
void SimSolverCore::forEachBlock(Visitor visit) {
    for (size_t offset = 0; offset < blocks.size();) {
        SimBlock& block = blocks.at<SimBlock>(offset);
        offset += block.size;
        switch (block.kind) {
            case SimRowKind::kContact: visit(static_cast<SimContactBlock&>(block)); break;
            case SimRowKind::kSoft: visit(static_cast<SimSoftBlock&>(block)); break;
            case SimRowKind::kLock: visit(static_cast<SimLockBlock&>(block)); break;
            case SimRowKind::kPatch: visit(static_cast<SimPatchBlock&>(block)); break;
        }
    }
}

void SimSolverCore::solve(LowArray<DynAtomPair>& reportedPairs) {
    buildBlocks();
    forEachBlock([](auto& block) { block.start(); });
    // Joints come first once at least: what they bore may be gone. Contacts would take the rest of it for a blow.
    for (uint32_t pass = 0; pass < bearingPasses; ++pass) {
        forEachBlock([pass]<class Block>(Block& block) {
            if constexpr (Block::kIsOfJoints) {
                const uint32_t least = block.isArm ? kArmPasses : kBearingPasses;
                if (pass == 0 || pass + block.iterationCount < least) block.solve(SimSolverPass::kBrace);
            }
        });
    }
    for (uint32_t iteration = 1; iteration < mostIterations; ++iteration) {
        forEachBlock([iteration](auto& block) {
            if (iteration >= block.iterationCount) return;
            const uint32_t correcting = std::max(kCorrectingPasses, block.iterationCount / 2);
            const bool onlyBears = iteration + correcting <= block.iterationCount;
            block.solve(onlyBears ? SimSolverPass::kBear : SimSolverPass::kEarly);
        });
    }
    forEachBlock([](auto& block) { block.solve(SimSolverPass::kFinal); });
    // What a script pushes with yields where there is no room. Else a crate before a hero would go through the
    // wall, or into the next crate. No joint draws it there either, and the ground does not keep it from sliding on.
    for (uint32_t pass = 0; hasSqueezed && pass < mostSettlingPasses; ++pass) {
        forEachBlock([pass](auto& block) {
            if (block.isSqueezed && pass < block.settlingPasses) block.solve(SimSolverPass::kYield);
        });
    }
    for (SimSolverBody& body : bodies) {
        const SimSolverVelocity corrections = std::exchange(body.integrationVelocity, body.velocity);
        // The limits of an arm and the contacts on it often correct the other way. Without the one's share, the other's
        // would go on turning the bodies.
        if (body.isOfArm) continue;
        body.velocity.linear -= corrections.linear;
        body.velocity.angular -= corrections.angular;
    }
    for (uint32_t pass = 0; pass < mostSettlingPasses; ++pass) {
        forEachBlock([pass](auto& block) {
            if (pass < block.settlingPasses) block.solve(pass == 0 ? SimSolverPass::kConclude : SimSolverPass::kSettle);
        });
    }
    forEachBlock([this](auto& block) {
        block.solve(block.settlingPasses > 0 ? SimSolverPass::kSettle : SimSolverPass::kConclude);
        for (int lane = 0; lane < block.runCount; ++lane) {
            const float impulse = block.handOut(lane);
            if (block.runs[lane].pair.reportThreshold < FLT_MAX) accumulator.add(block.runs[lane].pair, impulse);
        }
    });
    accumulator.flushInto(reportedPairs);
    loadBearing.giveBack(step);
}

}  // namespace ph
