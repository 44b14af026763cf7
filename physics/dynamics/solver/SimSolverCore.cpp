#include "physics/dynamics/solver/SimSolverCore.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <span>
#include <utility>

#include "physics/dynamics/solver/SimPassCount.h"
#include "physics/dynamics/solver/blocks/SimContactBlock.h"
#include "physics/dynamics/solver/blocks/SimLockBlock.h"
#include "physics/dynamics/solver/blocks/SimPatchBlock.h"
#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

namespace ph {
namespace {

/// The least numbers of passes in which joints work out their loads, without and with an arm; and of those in which
/// they also correct their errors, and patches add friction. Each of these hands friction on by one body, so a pile
/// takes a few.
constexpr uint32_t kBearingPasses = 8;
constexpr uint32_t kArmPasses = 20;
constexpr uint32_t kCorrectingPasses = 4;
/// It takes so many until a row of crates has come back from a pusher that yields.
constexpr uint32_t kYieldingPasses = 19;

bool isOfJoint(const SimRun& run) {
    return run.kind == SimRowKind::kLock || run.kind == SimRowKind::kSoft;
}

/// How far an atom falls in a step from rest, for each unit of its size: the edge of a cube that turns as easily.
float fallPerSize(const SimBodyAtom& atom, float dt) {
    const auto& [mass, inertia] = atom.inverseMass;
    const float ease = std::max({inertia.x, inertia.y, inertia.z});
    return mass > 0 ? atom.acceleration.linear.length() * dt * dt * std::sqrt(ease / (6 * mass)) : 0;
}

/// A bearer that counts as heavier than it is needs no fewer passes to hand a blow on.
void noteBurden(const SimSolverSide& bearer, const SimSolverSide& load) {
    if (!bearer.isPushed || !load.isPushed || load.body->inverseMass.mass == 0) return;
    bearer.body->burden = std::max(bearer.body->burden, bearer.atom->inverseMass.mass / load.body->inverseMass.mass);
}

/// Only near bodies feel that others are parted. In a loose pile, bodies that are as deep as before are held so by
/// their load, and do not part. Returns whether any do.
bool reachOut(SimRowStream& runs, size_t start, bool isLoosePile) {
    constexpr uint8_t kReach = 3;
    bool isAnyParting = false;
    for (size_t offset = start; offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
        const auto& run = runs.at<SimRun>(offset);
        if (!run.isDeep || (isLoosePile && run.isHeld)) continue;
        isAnyParting = true;
        for (const SimSolverSide& side : {run.pair.side0, run.pair.side1}) {
            if (side.body->isMovable) side.body->partingReach = kReach;
        }
    }
    for (int hop = 1; isAnyParting && hop < kReach; ++hop) {
        for (size_t offset = start; offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
            const auto& [side0, side1, threshold] = runs.at<SimRun>(offset).pair;
            uint8_t& reach0 = side0.body->partingReach;
            uint8_t& reach1 = side1.body->partingReach;
            if (reach0 + 1 < reach1 && side0.body->isMovable) reach0 = reach1 - 1;
            if (reach1 + 1 < reach0 && side1.body->isMovable) reach1 = reach0 - 1;
        }
    }
    return isAnyParting;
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
    mostSettlingPasses = 0;
    island = {};
    hasUnmovable = hasSqueezed = false;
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
        if (island.hasContact) pivots.add(run);
    }
    if (hasJoint && island.hasContact) pivots.slowParting(runs, islandStart);
    for (size_t offset = islandStart; hasUnmovable && offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
        pushers.add(runs.at<SimRun>(offset), world);
    }
    const bool isLoosePile = island.hasContact && !hasJoint;
    const SimIslandShape shape{.bodies = std::span<const SimSolverBody>(bodies).subspan(firstBody),
                               .runs = runs,
                               .firstRun = islandStart,
                               .runCount = runCount,
                               .jointCount = jointCount,
                               .isStruckArm = island.hasArm && island.hasContact && !island.isDeep};
    iterationCount = std::max(iterationCount, SimCountPasses(shape));
    const bool isParting = island.isDeep && reachOut(runs, islandStart, isLoosePile);
    // Joints have got rid of their corrections already.
    const uint32_t calmPasses = isLoosePile ? kSimSettlingPasses : 0;
    // A settling pass calms a pile as well as one more iteration would, so that is saved: a twentieth of a step.
    if (!isParting && iterationCount > kCorrectingPasses) {
        iterationCount = std::max(iterationCount - calmPasses, kCorrectingPasses);
    }

    const bool hasYielding = hasUnmovable && island.isDeep && pushers.findYielding();
    while (islandStart < runs.size()) {
        auto& run = runs.at<SimRun>(islandStart);
        // A lone contact point, such as that of a ball on the ground, is solved exactly by a single pass.
        const bool isAlone = run.size == islandSize && isSinglePoint(run);
        if (isAlone) iterationCount = 1;
        if (isOfJoint(run)) bearingPasses = std::max(bearingPasses, island.hasArm ? kArmPasses : kBearingPasses);
        const bool isSqueezed = hasYielding && !pushers.yields(run);
        hasSqueezed |= isSqueezed;
        const bool feelsParting = run.pair.side0.body->partingReach > 0 || run.pair.side1.body->partingReach > 0;
        const uint32_t settlingPasses = isAlone ? 0 : (feelsParting ? kSimPartingPasses : calmPasses);
        mostSettlingPasses = std::max(mostSettlingPasses, settlingPasses);
        schedule.add(run, islandStart, iterationCount, settlingPasses, island.hasArm, isSqueezed);
        islandStart += run.size;
    }
    if (island.hasArm) {
        for (size_t i = firstBody; i < bodies.size(); ++i) bodies[i].isOfArm = true;
    }
    firstBody = bodies.size();
    island = {};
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
    // Joints come first once at least: their former load may be gone. Contacts would take the rest of it for a blow.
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
    // A pusher that a script moves yields where there is no room. Else the body before it would go through the wall, or
    // into the next body. No joint draws it there either, and the ground does not keep it from sliding on.
    for (uint32_t pass = 0; hasSqueezed && pass < kYieldingPasses; ++pass) {
        forEachBlock([](auto& block) {
            if (block.isSqueezed) block.solve(SimSolverPass::kYield);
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
    for (uint32_t left = mostSettlingPasses; left > 0; --left) {
        forEachBlock([left](auto& block) {
            if (left > block.settlingPasses) return;
            block.solve(left == block.settlingPasses ? SimSolverPass::kConclude : SimSolverPass::kSettle);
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
