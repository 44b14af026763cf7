/*
 * Keeps the poses from before recent puts, oldest first, to tell where something was in a past
 * step.
 */
#include "physics/dynamics/bodies/SimTrail.h"

#include <algorithm>
#include <utility>

namespace ph {

void SimTrail::add(const SimChangeLog& changes, const PhPose& formerPose) {
    const SimStamp step = changes.dynamicsStamp;
    const SimStamp stepsSince = step - std::exchange(lastStep, step);
    // A second put in the same step adds nothing, so the pose from before the first stays.
    if (stepsSince == 0) return;
    if (stepsSince > kMostStepsApart * changes.stepsPerUsual) return puts.clear();
    std::erase_if(puts, [&](const Put& put) { return step - put.step > kStepsKept * changes.stepsPerUsual; });
    puts.push_back({step, formerPose});
}

const PhPose& SimTrail::getPoseIn(SimStamp step, const PhPose& pose) const {
    // With puts in steps 4 and 7, step 5 yields the pose from before 7.
    const auto later = std::ranges::find_if(puts, [&](const Put& put) { return put.step > step; });
    return later == puts.end() ? pose : later->formerPose;
}

}  // namespace ph
