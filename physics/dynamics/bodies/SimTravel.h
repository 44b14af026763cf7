#pragma once

#include <array>

#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/context/SimObject.h"

namespace ph {

/// Tells whether what is put elsewhere again and again is on its way, and how far it gets in a step.
///
/// A script may put a platform farther once per frame. Some steps then see no motion, and others that of several
/// frames, which together are still one steady motion.
class SimTravel {
public:
    /// To be called in every step with how far it was put since the last: of a point of it, and as a rotation. For
    /// `newStepsPerUsual` and `frameSteps` see `SimChangeLog`.
    void add(const DynVelocity& shift, uint32_t newStepsPerUsual = 1, float frameSteps = 1);

    bool hasBegun() const { return stepCount != 0; }
    bool isUnderWay() const { return putCount >= kLeastPuts; }
    /// Whether a step like this one is nothing new, as uneven as frames may be.
    bool hasGoneAsFar(const PhVec3& way) const;
    /// Per step, not per second.
    const DynVelocity& get() const { return mean; }
    /// How much farther it is at the moment than by that pace, because it leaps once per frame.
    PhVec3 getLeap() const { return mean.linear * stepsAhead; }
    /// How much farther it is than `get` has told. Where frames are longer than steps it leaps, and what hangs on it
    /// must not be jerked along: the wheels of a car would slip and turn it round.
    PhVec3 getLead() const;

private:
    static constexpr int kLeastPuts = 3;
    static constexpr size_t kUsualStepsKept = 6;

    struct Shift : DynVelocity {
        float frameSteps = 1;
    };

    std::array<Shift, kUsualStepsKept * kMostStepsPerUsual> shifts{};  ///< The latest first.
    uint32_t stepsPerUsual = 1;
    int stepCount = 0;  ///< Since the first put of this journey, as far as the steps are kept.
    int putCount = 0;
    float frameEvidence = 0;  ///< Above 0 if it goes the farther, the longer frames are.
    DynVelocity mean{};
    float stepsAhead = 0;  ///< By how many steps the frames so far are longer than the steps.
    DynVelocity owed{};    ///< How much farther it was put than `get` has told.
};

}  // namespace ph
