/*
 * Registers grid cubes with the mirror target as regions, wherever bodies moved by the compartment
 * scene are or will soon be. An update gathers the cells that the bodies' bounds touch into a
 * list, sorts it and drops duplicates, then compares it with the list reported last time and
 * passes on only the differences. Both lists must stay sorted, because the comparison relies on
 * binary searches.
 */
#include "physics/scene/compartments/RigidSceneZoner.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

/// From a body's entering a new region to the first step in which the copies are there, and that step itself.
constexpr float kStepsAhead = 3;

}  // namespace

// Truncation rounds towards zero, so negative coordinates go one cell lower; otherwise the cells
// on both sides of zero would merge. With an edge of 2, 3 gives cell 1 and -3 gives -1 - 1 = -2. A
// point exactly on a negative border, such as -2, counts to the lower cell, whose box still
// touches it.
RigidSceneZoner::Cell RigidSceneZoner::cellAt(const PhVec3& point) const {
    const auto along = [&](int axis) {
        const float cells = point[axis] * (1 / cellSize);
        return int64_t{PhFloatTruncate(cells)} - (cells < 0 ? 1 : 0);
    };
    return {along(0), along(1), along(2)};
}

PhBounds3 RigidSceneZoner::boundsOf(const Cell& cell) const {
    const PhVec3 corner =
        PhVec3(static_cast<float>(cell[0]), static_cast<float>(cell[1]), static_cast<float>(cell[2])) * cellSize;
    return {corner, corner + PhVec3(cellSize)};
}

bool RigidSceneZoner::touchCells(const PhBounds3& bounds) {
    const Cell low = cellAt(bounds.min);
    const Cell high = cellAt(bounds.max);
    const auto cellsAlong = [&](int axis) { return static_cast<double>(high[axis] - low[axis] + 1); };
    // The product is taken in doubles, so that huge bounds cannot overflow it. A block of 16 x 16
    // x 16 = 4096 cells is still accepted.
    if (!(cellsAlong(0) * cellsAlong(1) * cellsAlong(2) <= kMaxCellsPerBody)) return false;
    for (int64_t x = low[0]; x <= high[0]; ++x) {
        for (int64_t y = low[1]; y <= high[1]; ++y) {
            for (int64_t z = low[2]; z <= high[2]; ++z) touched.push_back({x, y, z});
        }
    }
    return true;
}

void RigidSceneZoner::findTouchedCells(float lead) {
    const std::lock_guard lock(scene);
    const Scene::PoseViewScope view(scene, PoseView::kStep);
    touched.clear();
    // The copies of the main scene's bodies are kinematic, so they never draw further regions after them.
    for (const FwActor* actor : scene.getFwScene().getActors()) {
        const Body* body = static_cast<const RbActor*>(actor)->getBody();
        if (body == nullptr || body->isKinematic()) continue;
        const PhBounds3 bounds = body->getWorldBounds();
        if (bounds.isEmpty() || bounds.min == bounds.max) continue;

        const PhVec3 velocity = body->getStepPointVelocity(body->getComPose().p);
        // Gravity is counted at the speed it reaches by the end of the lead, which overestimates
        // the fall: from rest, with -10 and a lead of 0.1, the way is -0.1 rather than -0.05.
        // Sleeping bodies are not swept.
        const PhVec3 way = body->isActive() ? (velocity + scene.getGravity() * lead) * lead : PhVec3();
        // When the swept bounds cover too many cells, the present bounds are tried alone. Only if
        // these fail too is the flag exchanged, so the warning comes once per zoner.
        if (touchCells(bounds.swept(way)) || touchCells(bounds) || std::exchange(hasWarned, true)) continue;
        PhFoundationReport(
            PhErrorCode::kWarning,
            "A body is too large for its compartment's gridHashCellSize, and will not meet the shapes of "
            "the main scene.");
    }
    std::ranges::sort(touched);
    touched.erase(std::unique(touched.begin(), touched.end()), touched.end());
}

void RigidSceneZoner::update(float elapsed) {
    findTouchedCells(kStepsAhead * elapsed);
    if (touched == reported) return;
    for (const Cell& cell : reported) {
        if (!std::ranges::binary_search(touched, cell)) target.removeBounds(*this, boundsOf(cell));
    }
    for (const Cell& cell : touched) {
        if (!std::ranges::binary_search(reported, cell)) target.addBounds(*this, boundsOf(cell), 0);
    }
    reported = touched;
}

}  // namespace ph
