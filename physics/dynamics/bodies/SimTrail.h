#pragma once

#include "physics/dynamics/context/SimObject.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

/// Where something was before each of the last steps in which a script put it elsewhere. Whoever meets it only now can
/// tell from this how it moves.
class SimTrail {
public:
    /// In usual steps; see `SimChangeLog::stepsPerUsual`. After so many without a put it has stopped.
    static constexpr SimStamp kMostStepsApart = 6;
    static constexpr SimStamp kStepsKept = 16;

    /// Makes it that of something else.
    void clear() {
        puts.clear();
        lastStep = kNever;
    }

    /// To be called before it is put elsewhere. Of a lone put nothing is kept.
    void add(const SimChangeLog& changes, const PhPose& formerPose);

    bool isOnItsWay(SimStamp step, uint32_t stepsPerUsual) const {
        return !puts.empty() && step - lastStep <= kMostStepsApart * stepsPerUsual;
    }

    /// Where it was in a step, given where it is now.
    const PhPose& getPoseIn(SimStamp step, const PhPose& pose) const;

private:
    struct Put {
        SimStamp step;
        PhPose formerPose;
    };

    static constexpr SimStamp kNever = ~(kMostStepsApart * kMostStepsPerUsual);  ///< Too long before every step.

    LowArray<Put> puts;
    SimStamp lastStep = kNever;
};

}  // namespace ph
