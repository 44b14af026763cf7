#include "physics/dynamics/solver/SimPivots.h"

#include <algorithm>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimLock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {
namespace {

/// So has what a script draws along by its transform, and its wheels must still lift it onto a ramp.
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
    const bool isFirst = hasMass(side0);
    if (isFirst == hasMass(side1)) return;
    const SimSolverSide& held = isFirst ? side0 : side1;
    if (run.kind == SimRowKind::kSoft) {
        const auto& row = static_cast<const SimSoftRow&>(run);
        const PhVec3 axis = toVec3(isFirst ? row.direction0.angular : -row.direction1.angular);
        if (row.isAngular && row.isOneSided) lockedTurns.push_back({held.body, axis.unit(), true});
        return;
    }
    const auto& lock = static_cast<const SimLock&>(run);
    if (lock.isAngular) {
        for (int i = 0; i < lock.count; ++i) lockedTurns.push_back({held.body, lock.axes[i].direction, false});
    } else if (lock.count == SimLock::kMaxAxes) {
        anchors.push_back({held.body, held.atom->getPose().p + (isFirst ? lock.arm0 : lock.arm1)});
    }
}

/// How far a push moves the body at the point, for each unit by which it would move it as a whole if it were free. That
/// is 0 for what cannot move there, and 1 at most.
float SimPivots::findEase(const SimSolverSide& side, const PhVec3& push, const PhVec3& point) const {
    if (!side.isPushed) return 0;
    const PhPose& pose = side.atom->getPose();
    const auto& [inverseMass, inverseInertia] = side.body->inverseMass;
    float ease = 1;
    for (const Anchor& anchor : findOf(side.body, anchors)) {
        PhVec3 turn = cross(point - anchor.position, push);
        for (const auto& [body, axis, isLimit] : findOf(side.body, lockedTurns)) {
            const float along = dot(turn, axis);
            if (!isLimit || along < 0) turn -= axis * along;
        }
        const float lever = turn.unitize();
        const PhVec3 axis = pose.q.inverseRotate(turn);
        float inertia = 0;
        for (int i = 0; i < 3; ++i) {
            if (axis[i] != 0) inertia += square(axis[i]) / inverseInertia[i];
        }
        const float squaredReach = inertia * inverseMass + distanceSquared(anchor.position, pose.p);
        ease = std::min(ease, lever > 0 ? square(lever) / squaredReach : 0);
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
        const float ease =
            std::max(findEase(patch.pair.side0, normal, center), findEase(patch.pair.side1, -normal, center));
        // What a script pushes with still pushes as fast.
        patch.maxPartingSpeed -= SimMaxPartingSpeed(patch.bounceThreshold, patch.contactDistance) * (1 - ease);
    }
    anchors.clear();
    lockedTurns.clear();
}

}  // namespace ph
