#include "physics/dynamics/bodies/SimDynamics.h"

#include "physics/dynamics/contacts/SimNarrowPhase.h"
#include "physics/dynamics/containers/LowPrefetch.h"
#include "physics/dynamics/solver/SimSolverCore.h"

namespace ph {
namespace {

/// Without threads to keep busy, a batch has enough atoms to fill the solver's lanes, and few enough for the cache.
constexpr uint32_t kSerialBatchLimit = 192;

DynVelocity toDynVelocity(const SimSolverVelocity& velocity) {
    return {toVec3(velocity.linear), toVec3(velocity.angular)};
}

/// An atom, its managers and their contacts lie apart, and each must arrive from memory before the next is known. In
/// a crowd that outgrows the caches, waiting for a whole batch of them at once takes hardly longer than for one.
void prefetchContacts(const SimBodyAtom& atom) {
    LowPrefetch(&atom);
    atom.managers.forEach([](const SimConstraintBase& constraint) {
        const auto& manager = static_cast<const SimContactManager&>(constraint);
        LowPrefetch(&manager);
        manager.getCallback().prefetch();
    });
}

void buildIslandRows(SimBodyAtom& root, const SimRowContext& context) {
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const auto build = [&](SimConstraintBase& constraint) {
            if (constraint.buildsRowsWith(*atom)) constraint.buildRows(context);
        };
        atom->constraints.forEach(build);
        atom->managers.forEach(build);
    }
}

void integrateIsland(SimBodyAtom& root, const SimStepSettings& step, LowBitMap& changedVolumes) {
    const auto [dt, inverseDt] = std::pair(step.dt, step.inverseDt);
    // An atom that is tied to nothing has skipped the solver.
    if (!root.island.solverBody) return root.integrate(root.velocity, dt, changedVolumes);

    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const SimSolverBody& body = *atom->island.solverBody;
        atom->velocity = toDynVelocity(body.velocity);
        atom->integrate(toDynVelocity(body.motion * inverseDt), dt, changedVolumes);
    }
}

}  // namespace

void SimDynamics::update(float dt, const SimNarrowPhase& narrowPhase) {
    ++changes.dynamicsStamp;
    settings.impulseScale = settings.dt != 0 ? dt / settings.dt : 0;
    settings.dt = dt;
    settings.inverseDt = dt != 0 ? 1 / dt : 0;
    {
        const SimProfiler::Scope timed(profiler, SimProfiler::kIslandGeneration);
        islands.update(narrowPhase);
    }

    const uint32_t batchLimit = workers.isParallel() ? islandBatchLimit : kSerialBatchLimit;
    islands.getRoots().forEach([&](uint32_t root) { workers.add(root, atoms[root].island.size, batchLimit); });
    workers.run([this](std::span<const uint32_t> roots, SimThreadContext& thread) { solveIslands(roots, thread); });
    collectResults();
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
    for (const uint32_t root : roots) integrateIsland(atoms[root], settings, thread.changedVolumes);
}

void SimDynamics::beginIsland(SimBodyAtom& root, SimSolverCore& solver) const {
    root.island.solverBody = nullptr;
    if (root.constraints.empty() && root.managers.empty()) return root.updateVelocity(settings.dt);

    uint32_t iterationCount = 0;
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const DynVelocity formerVelocity = atom->velocity;
        atom->updateVelocity(settings.dt);
        atom->island.solverBody = &solver.addBody(*atom, formerVelocity);
        iterationCount = std::max(iterationCount, atom->solverIterationCount);
    }
    buildIslandRows(root, solver.beginRows(iterationCount));
    solver.endIsland();
}

}  // namespace ph
