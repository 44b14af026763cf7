/*
 * Advances the awake atoms by one step. Atoms tied by constraints or responding managers are
 * grouped into islands, and workers solve each island that has not wholly asked to sleep. Solving
 * updates velocities, builds and solves rows, then moves the atoms. Each thread gathers its
 * results in its own context, and `update` merges them once all islands are done.
 */
#include "physics/dynamics/SimDynamics.h"

#include "physics/dynamics/contacts/SimNarrowPhase.h"
#include "physics/dynamics/solver/SimSolverCore.h"

namespace ph {
namespace {

DynVelocity toDynVelocity(const SimSolverVelocity& velocity) {
    return {toVec3(velocity.linear), toVec3(velocity.angular)};
}

}  // namespace

// Keeps the flag and the bit map in step. Islands are built from the bit map, so setting the flag
// alone would not bring the atom into the step.
void SimDynamics::setAwake(SimBodyAtom& atom, bool awake) {
    atom.awake = awake;
    if (awake)
        awakeAtoms.set(atom.getIndex());
    else
        awakeAtoms.clear(atom.getIndex());
}

void SimDynamics::update(float dt, const SimNarrowPhase& narrowPhase) {
    // Raised before anything moves, because poses changed in this step are stamped with it.
    ++changes.dynamicsStamp;
    settings.dt = dt;
    // A step of 0 gets an inverse of 0 instead of a division by zero; 0.02 gives 50.
    settings.inverseDt = dt != 0 ? 1 / dt : 0;
    generateIslands(narrowPhase);

    islandRoots.forEach([this](uint32_t root) { workers.add(root, atoms[root].island.size, islandBatchLimit); });
    workers.run([this](uint32_t root, SimThreadContext& thread) { solveIsland(atoms[root], thread); });

    // Merged after the workers have finished, so no lock is needed here. The thread lists are
    // emptied for the next step.
    atomPairs.clear();
    workers.forEachThreadContext([this](SimThreadContext& thread) {
        changes.changedVolumes.addAll(thread.changedVolumes);
        thread.changedVolumes.clearAll();
        atomPairs.insert(atomPairs.end(), thread.atomPairs.begin(), thread.atomPairs.end());
        thread.atomPairs.clear();
    });
}

void SimDynamics::generateIslands(const SimNarrowPhase& narrowPhase) {
    const SimProfiler::Scope timed(profiler, SimProfiler::kIslandGeneration);

    islandSets.init(atoms.capacity());
    const auto unite = [this](const SimConstraintBase& constraint) {
        // Asked before the atoms are used, as one side may be the static world, which has no
        // index.
        if (constraint.joinsAwakeAtoms())
            islandSets.unite(constraint.getAtom0()->getIndex(), constraint.getAtom1()->getIndex());
    };
    awakeAtoms.forEach([&](uint32_t index) { atoms[index].constraints.forEach(unite); });
    narrowPhase.forEachRespondingManager(unite);

    // A root is the lowest index of its set, so it comes up before the atoms that are appended to it.
    islandRoots.clearAll();
    awakeAtoms.forEach([this](uint32_t index) {
        SimBodyAtom& atom = atoms[index];
        // Also resets `next` from the last step. If 2, 5 and 9 form a set, 2 starts the chain, 5
        // and 9 are hung on `last` in turn, and the root ends with size 3.
        atom.island = {.last = &atom, .size = 1};
        const uint32_t rootIndex = islandSets.find(index);
        if (rootIndex != index) {
            SimBodyAtom::IslandFields& island = atoms[rootIndex].island;
            island.last->island.next = &atom;
            island.last = &atom;
            ++island.size;
        }
        // One atom that has not asked to sleep is enough to have its whole island solved.
        if (!atom.sleepRequested) islandRoots.set(rootIndex);
    });
}

void SimDynamics::solveIsland(SimBodyAtom& root, SimThreadContext& thread) const {
    const float dt = settings.dt;
    if (root.constraints.empty() && root.managers.empty()) {
        root.updateVelocity(dt);
        root.integrate(root.velocity, dt, thread.changedVolumes);
        return;
    }

    LowArray<SimSolverBody>& bodies = thread.solverBodies;
    bodies.clear();
    // Atoms keep pointers into this array, so it must not grow while it is filled. An island of 5
    // reserves 8.
    bodies.reserve(std::bit_ceil(root.island.size));
    uint32_t iterationCount = 0;
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        atom->updateVelocity(dt);
        atom->island.solverBody = &bodies.emplace_back(atom->makeSolverBody());
        // The most demanding atom sets the count for all: 4 and 8 give 8.
        iterationCount = std::max(iterationCount, atom->solverIterationCount);
    }

    SimSolverBody world;
    thread.rows.clear();
    buildRows(root, {thread.rows, world, settings});
    if (!thread.rows.empty()) {
        SimSolveRows(thread.rows, bodies, iterationCount, thread.pairAccumulator);
        thread.pairAccumulator.flushInto(thread.atomPairs);
    }

    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const SimSolverBody& body = *atom->island.solverBody;
        // The atom keeps one solved velocity but is moved with the other, so the two may differ.
        atom->velocity = toDynVelocity(body.velocity);
        atom->integrate(toDynVelocity(body.integrationVelocity), dt, thread.changedVolumes);
    }
}

void SimDynamics::buildRows(SimBodyAtom& root, const SimRowContext& context) const {
    for (SimBodyAtom* atom = &root; atom; atom = atom->island.next) {
        const auto build = [&](SimConstraintBase& constraint) {
            // A constraint may be listed by both of its atoms; this test decides at which of them
            // it builds its rows.
            if (constraint.buildsRowsWith(*atom)) constraint.buildRows(context);
        };
        atom->constraints.forEach(build);
        atom->managers.forEach(build);
    }
}

}  // namespace ph
