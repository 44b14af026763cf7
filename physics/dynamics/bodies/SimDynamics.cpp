#include "physics/dynamics/bodies/SimDynamics.h"

#include <algorithm>

#include "physics/dynamics/contacts/SimNarrowPhase.h"
#include "physics/dynamics/solver/SimSolverCore.h"
#include "physics/foundation/LowPrefetch.h"

namespace ph {
namespace {

DynVelocity toDynVelocity(const SimSolverVelocity& velocity) {
    return {toVec3(velocity.linear), toVec3(velocity.angular)};
}

/// An atom, its managers and their contacts lie apart, and each must arrive from memory before the next is known. In
/// a crowd that outgrows the caches, waiting for a whole batch of them at once takes hardly longer than for one.
void prefetchContacts(const SimBodyAtom& root) {
    for (const SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        LowPrefetch(atom);
        atom->managers.forEach(
            [](const SimConstraintBase& constraint) { static_cast<const SimContactManager&>(constraint).prefetch(); });
    }
}

/// The rows that come last hold best. So constraints that tie an atom to the world come after all that pull at it.
void buildIslandRows(SimBodyAtom& root, const SimRowContext& context) {
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const auto build = [&](SimConstraintBase& constraint) {
            if (constraint.buildsRowsWith(*atom)) constraint.buildRows(context);
        };
        bool isTied = false;
        atom->constraints.forEach([&](SimConstraintBase& constraint) {
            if (constraint.joinsAwakeAtoms()) return build(constraint);
            isTied = true;
        });
        atom->managers.forEach(build);
        if (!isTied) continue;
        atom->constraints.forEach([&](SimConstraintBase& constraint) {
            if (!constraint.joinsAwakeAtoms()) build(constraint);
        });
    }
}

void integrateIsland(SimBodyAtom& root, float dt, LowBitMap& changedVolumes) {
    // An atom that is tied to nothing has skipped the solver.
    if (!root.island.solverBody) return root.integrate(root.velocity, dt, changedVolumes);

    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const SimSolverBody& body = *atom->island.solverBody;
        if (body.isJointed) {
            const PhVec3 formerSpeed = atom->velocity.linear - atom->acceleration.linear * dt;
            const PhVec3 gain = toVec3(body.velocity.linear) - formerSpeed;
            atom->gain = atom->isPushedLike(gain) ? PhVec3() : gain;
        }
        atom->velocity = toDynVelocity(body.velocity);
        atom->solvedInverseMass = body.inverseMass.mass;
        atom->givenBack = body.givenBack;
        atom->integrate(toDynVelocity(body.integrationVelocity), dt, changedVolumes);
        if (body.isParted) atom->forgetParting(dt);
    }
}

}  // namespace

void SimDynamics::update(float dt, const SimNarrowPhase& narrowPhase) {
    ++changes.dynamicsStamp;
    // A longer step adds to the push of a weight, but not to that of a blow.
    constexpr float kMostGrowth = 2.5f;
    settings.forceScale = settings.dt != 0 ? std::min(dt / settings.dt, kMostGrowth) : 0;
    settings.impulseScale = std::min(settings.forceScale, 1.0f);
    settings.dt = changes.dt = dt;
    settings.inverseDt = dt != 0 ? 1 / dt : 0;
    {
        const SimProfiler::Scope timed(profiler, SimProfiler::kIslandGeneration);
        if (islands.update(narrowPhase)) listBatches();
    }
    workers.run(batches.size(),
                [this](uint32_t batch, SimThreadContext& thread) { solveIslands(batches[batch], thread); });
    collectResults();
}

void SimDynamics::setIslandBatchLimit(uint32_t atomCount) {
    islandBatchLimit = atomCount;
    changes.islandsAreStale = true;
}

void SimDynamics::listBatches() {
    batches.clear();
    islands.getRoots().forEach([this](uint32_t root) { batches.add(root, atoms[root].island.size, islandBatchLimit); });
}

void SimDynamics::collectResults() {
    atomPairs.clear();
    workers.forEachThreadContext([this](SimThreadContext& thread) {
        changes.changedVolumes.addAll(thread.changedVolumes);
        thread.changedVolumes.clearAll();
        atomPairs.insert(atomPairs.end(), thread.atomPairs.begin(), thread.atomPairs.end());
        thread.atomPairs.clear();
    });
    // Which thread found a pair is a matter of chance, and must not show in the order.
    std::ranges::sort(atomPairs);
}

void SimDynamics::solveIslands(std::span<const uint32_t> roots, SimThreadContext& thread) {
    size_t bodyCount = 0;
    for (const uint32_t root : roots) bodyCount += atoms[root].island.size;
    thread.solver.beginBatch(bodyCount, settings);

    for (const uint32_t root : roots) prefetchContacts(atoms[root]);
    for (const uint32_t root : roots) beginIsland(atoms[root], thread.solver);
    thread.solver.solve(thread.atomPairs);
    for (const uint32_t root : roots) integrateIsland(atoms[root], settings.dt, thread.changedVolumes);
}

void SimDynamics::beginIsland(SimBodyAtom& root, SimSolverCore& solver) const {
    root.island.solverBody = nullptr;
    if (root.constraints.empty() && root.managers.empty()) return root.updateVelocity(settings);

    uint32_t iterationCount = 0;
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        atom->updateVelocity(settings);
        atom->island.solverBody = &solver.addBody(*atom);
        iterationCount = std::max(iterationCount, atom->solverIterationCount);
    }
    buildIslandRows(root, solver.getRowContext());
    solver.endIsland(iterationCount);
}

}  // namespace ph
