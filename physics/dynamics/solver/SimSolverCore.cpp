#include "physics/dynamics/solver/SimSolverCore.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <type_traits>
#include <utility>

#include "physics/dynamics/solver/blocks/SimContactBlock.h"
#include "physics/dynamics/solver/blocks/SimLockBlock.h"
#include "physics/dynamics/solver/blocks/SimPatchBlock.h"
#include "physics/dynamics/solver/blocks/SimSoftBlock.h"

namespace ph {
namespace {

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
    islandStart = 0;
    schedule.clear();
    mostSubsteps = 0;
    islandBodies = 0;
    blocks.clear();
}

SimSolverBody& SimSolverCore::addBody(const SimBodyAtom& atom, const DynVelocity& formerVelocity) {
    SimSolverBody& body = bodies.emplace_back();
    // Adding zero turns -0 into 0. A row of padding would do the same, but only in some batches.
    body.velocity = {toFloat4(atom.velocity.linear) + 0, toFloat4(atom.velocity.angular) + 0};
    body.unpushed = {toFloat4(formerVelocity.linear) + 0, toFloat4(formerVelocity.angular) + 0};
    body.isMovable = atom.inverseMass.mass != 0 || !atom.inverseMass.inertia.isZero();
    return body;
}

SimRowContext SimSolverCore::beginRows(uint32_t iterationCount) {
    islandSubsteps = 2 + iterationCount / 4;
    islandStep = step.dividedBy(islandSubsteps);
    return {runs, world, islandStep};
}

void SimSolverCore::endIsland() {
    const size_t islandSize = runs.size() - islandStart;
    // A lone contact point, such as that of a ball on the ground, needs no more than one.
    if (islandSize > 0 && runs.at<SimRun>(islandStart).size == islandSize &&
        isSinglePoint(runs.at<SimRun>(islandStart))) {
        islandSubsteps = 1;
        islandStep = step;
    }
    for (; islandStart < runs.size(); islandStart += runs.at<SimRun>(islandStart).size) {
        schedule.add(runs.at<SimRun>(islandStart), islandStart, islandSubsteps);
    }
    for (; islandBodies < bodies.size(); ++islandBodies) {
        SimSolverBody& body = bodies[islandBodies];
        body.gain = (body.velocity - body.unpushed) * islandStep.share;
        body.dt = islandStep.dt;
        body.errorRate = kSimErrorReduction * islandStep.inverseDt;
        body.substepCount = islandSubsteps;
    }
    mostSubsteps = std::max(mostSubsteps, islandSubsteps);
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
    const SimBlockContext context{SimLaneBodies(sides0), SimLaneBodies(sides1),
                                  step.dividedBy(entries.front().substepCount)};

    Block& block = blocks.appendHeader<Block>(rowCount, Block::rowBytes(members, rowCount));
    block.runCount = static_cast<int>(entries.size());
    block.substepCount = entries.front().substepCount;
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

template <class Visitor>
void SimSolverCore::forEachBody(uint32_t substep, Visitor visit) {
    for (SimSolverBody& body : bodies) {
        if (substep < body.substepCount) visit(body);
    }
}

template <SimSolverPass pass>
void SimSolverCore::runPass(uint32_t substep) {
    forEachBlock([substep](auto& block) {
        if (substep < block.substepCount) block.template solve<pass>();
    });
}

void SimSolverCore::runSubstep(uint32_t substep) {
    forEachBody(substep, [](SimSolverBody& body) { body.beginSubstep(); });
    if (substep == 0) forEachBlock([](auto& block) { block.start(); });
    runPass<SimSolverPass::kCorrecting>(substep);
    forEachBody(substep, [](SimSolverBody& body) { body.move(); });
    runPass<SimSolverPass::kRelaxing>(substep);
}

/// Moves apart what is deep in each other, and leaves the velocities alone: else it would fly apart.
void SimSolverCore::partDeepBodies() {
    constexpr int kPasses = 4;
    const auto forEachPatch = [this](auto visit) {
        forEachBlock([&](auto& block) {
            if constexpr (std::is_same_v<decltype(block), SimPatchBlock&>) visit(block);
        });
    };
    bool isAnyDeep = false;
    forEachPatch([&](SimPatchBlock& block) { isAnyDeep |= block.isDeep(); });
    if (!isAnyDeep) return;

    for (SimSolverBody& body : bodies) body.unpushed = std::exchange(body.velocity, SimSolverVelocity{});
    forEachPatch([](SimPatchBlock& block) { block.forgetImpulses(); });
    for (int pass = 0; pass < kPasses; ++pass) forEachPatch([](SimPatchBlock& block) { block.part(); });
    for (SimSolverBody& body : bodies) {
        body.motion = body.motion + std::exchange(body.velocity, body.unpushed) * step.dt;
    }
}

void SimSolverCore::solve(LowArray<DynAtomPair>& reportedPairs) {
    buildBlocks();
    for (SimSolverBody& body : bodies) body.velocity = body.unpushed;
    for (uint32_t substep = 0; substep < mostSubsteps; ++substep) runSubstep(substep);
    forEachBlock([this](auto& block) {
        for (int lane = 0; lane < block.runCount; ++lane) {
            const float impulse = block.handOut(lane);
            if (block.runs[lane].pair.reportThreshold < FLT_MAX) accumulator.add(block.runs[lane].pair, impulse);
        }
    });
    accumulator.flushInto(reportedPairs);
    partDeepBodies();
}

}  // namespace ph
