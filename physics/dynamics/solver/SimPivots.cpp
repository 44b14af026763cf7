/*
 * Works out how far jointed bodies can still give way to a contact, and scales down the parting
 * speed of patches to match. `add` turns joint runs into anchors, the points where a body is held,
 * and locked turns, the axes it cannot freely rotate about. `slowParting` sorts both lists by
 * body, as the searches in `findEase` require, and then rates both sides of a patch. Anchors point
 * into the runs, so these must not move between `add` and `slowParting`.
 */
#include "physics/dynamics/solver/SimPivots.h"

#include <algorithm>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimLock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {
namespace {

bool hasMass(const SimSolverSide& side) {
    return side.atom && side.atom->inverseMass.mass != 0;
}

PhVec3 centerOf(const SimPatch& patch) {
    Float4 sum{};
    int count = 0;
    for (const SimPatchGroup& group : SimRowsOf(patch)) {
        for (int i = 0; i < group.count; ++i) sum += group.points[i];
        count += group.count;
    }
    return toVec3(sum) / static_cast<float>(count);
}

/// Those of the body, in a sorted list.
auto findOf(const SimSolverBody* body, const auto& list) {
    return std::ranges::equal_range(list, body, {}, [](const auto& entry) { return entry.body; });
}

}  // namespace

void SimPivots::add(const SimRun& run) {
    const auto& [side0, side1, threshold] = run.pair;
    if (hasMass(side0)) add(run, side0, side1);
    if (hasMass(side1)) add(run, side1, side0);
}

void SimPivots::add(const SimRun& run, const SimSolverSide& held, const SimSolverSide& holder) {
    // Compared by address, so `held` must be the run's own side and not a copy.
    const bool isFirst = &held == &run.pair.side0;
    const SimSolverSide* mover = hasMass(holder) ? &holder : nullptr;
    const SimSolverBody* moverBody = mover ? mover->body : nullptr;
    if (run.kind == SimRowKind::kSoft) {
        const auto& row = static_cast<const SimSoftRow&>(run);
        // Signed the way a positive impulse of the row turns the held body, hence negated for side
        // 1.
        const PhVec3 axis = toVec3(isFirst ? row.direction0.angular : -row.direction1.angular);
        if (row.isAngular && row.isOneSided) lockedTurns.push_back({held.body, moverBody, axis.unit(), true});
        return;
    }
    // Whatever is not soft is taken for a lock, so no contact may be passed in.
    const auto& lock = static_cast<const SimLock&>(run);
    if (lock.isAngular) {
        for (int i = 0; i < lock.count; ++i) {
            lockedTurns.push_back({held.body, moverBody, lock.axes[i].direction, false});
        }
    } else if (lock.count == SimLock::kMaxAxes) {
        // A lock with fewer linear axes lets the body slide and gives no fixed point. `findEase`
        // reads this mark on holders, so all joints must be added first.
        held.body->isPinned |= !mover;
        anchors.push_back({held.body, mover, held.atom->getPose().p + (isFirst ? lock.arm0 : lock.arm1)});
    }
}

/// How far a push moves the body at the point, for each unit by which it would move it as a whole if it were free. That
/// is 0 for a body that cannot move there, and 1 at most.
float SimPivots::findEase(const SimSolverSide& side, const PhVec3& push, const PhVec3& point, bool isHolder) const {
    if (!side.isPushed) return 0;
    const PhPose& pose = side.atom->getPose();
    const auto& [inverseMass, inverseInertia] = side.body->inverseMass;
    float ease = 1;
    for (const Anchor& anchor : findOf(side.body, anchors)) {
        // The holder may hang on a hinge itself. Both can then turn there together.
        const SimSolverBody* holder = anchor.holder ? anchor.holder->body : nullptr;
        // A holder that is not pinned can give way, so it sets no limit. In the nested call every
        // movable holder is skipped, which ends the recursion after one step.
        if (holder && (isHolder || !holder->isPinned)) continue;
        PhVec3 turn = cross(point - anchor.position, push);
        for (const LockedTurn& locked : findOf(side.body, lockedTurns)) {
            const float along = dot(turn, locked.axis);
            if (locked.holder == holder && (!locked.isLimit || along < 0)) turn -= locked.axis * along;
        }
        const float lever = turn.unitize();
        const PhVec3 axis = pose.q.inverseRotate(turn);
        float inertia = 0;
        for (int i = 0; i < 3; ++i) {
            // Skipping zero components avoids 0 / 0 on an axis without inverse inertia.
            if (axis[i] != 0) inertia += square(axis[i]) / inverseInertia[i];
        }
        // Squared radius of gyration plus squared distance from anchor to centre of mass. With
        // 0.25 and 1, a lever of 0.5 gives an ease of 0.25 / 1.25 = 0.2.
        const float squaredReach = inertia * inverseMass + distanceSquared(anchor.position, pose.p);
        const float ownEase = lever > 0 ? square(lever) / squaredReach : 0;
        ease = std::min(ease, holder ? std::max(ownEase, findEase(*anchor.holder, push, point, true)) : ownEase);
    }
    return ease;
}

void SimPivots::slowParting(SimRowStream& runs, size_t first) {
    std::ranges::sort(anchors, {}, &Anchor::body);
    std::ranges::sort(lockedTurns, {}, &LockedTurn::body);
    for (size_t offset = first; !anchors.empty() && offset < runs.size(); offset += runs.at<SimRun>(offset).size) {
        if (runs.at<SimRun>(offset).kind != SimRowKind::kPatch) continue;
        auto& patch = runs.at<SimPatch>(offset);
        const PhVec3 normal = toVec3(patch.normal);
        const PhVec3 center = centerOf(patch);
        const float ease0 = findEase(patch.pair.side0, normal, center);
        const float ease1 = findEase(patch.pair.side1, -normal, center);
        constexpr float kHeldEase = 0.02f;
        // A side that is not pushed has an ease of 0 as well, but no pivot is holding it.
        patch.isHeld0 = patch.pair.side0.isPushed && ease0 < kHeldEase;
        patch.isHeld1 = patch.pair.side1.isPushed && ease1 < kHeldEase;
        // The freer side decides: eases of 0.1 and 0 leave a tenth of the speed.
        patch.maxPartingSpeed *= std::max(ease0, ease1);
    }
    anchors.clear();
    lockedTurns.clear();
}

}  // namespace ph
