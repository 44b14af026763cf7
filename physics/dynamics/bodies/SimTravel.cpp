#include "physics/dynamics/bodies/SimTravel.h"

#include <algorithm>
#include <span>

#include "physics/foundation/math/RotationVector.h"

namespace ph {
namespace {

bool isPut(const DynVelocity& shift) {
    return !shift.linear.isZero() || !shift.angular.isZero();
}

PhVec3 turned(const PhVec3& v, const PhVec3& rotation) {
    return rotation.isZero() ? v : turnedBy(PhQuat(), rotation).rotate(v);
}

/// Whether two steps are so alike that they belong to one smooth motion.
bool areAlike(const DynVelocity& a, const DynVelocity& b) {
    constexpr float kTolerance = 0.15f;
    const auto isNear = [](const PhVec3& one, const PhVec3& other) {
        return distanceSquared(one, other) <= square(kTolerance) * other.lengthSquared();
    };
    return isNear(a.linear, b.linear) && isNear(a.angular, b.angular);
}

/// How far it was put from where such a pace leads in so many steps, squared.
float missSquared(const DynVelocity& shift, const DynVelocity& pace, float steps) {
    return distanceSquared(shift.linear, pace.linear * steps) + distanceSquared(shift.angular, pace.angular * steps);
}

}  // namespace

void SimTravel::add(const DynVelocity& shift, uint32_t newStepsPerUsual, float frameSteps) {
    if (stepCount == 0 && !isPut(shift)) return;
    stepsPerUsual = newStepsPerUsual;
    const size_t stepsKept = kUsualStepsKept * stepsPerUsual;
    const std::span kept = std::span(shifts).first(stepsKept);
    // What takes a bend is seen from where it now heads.
    for (Shift& former : kept) former.linear = turned(former.linear, mean.angular);
    owed.linear = turned(owed.linear, mean.angular);
    std::shift_right(kept.begin(), kept.end(), 1);
    shifts.front() = {{turned(shift.linear, shift.angular / 2), shift.angular}, frameSteps};
    stepCount = std::min(stepCount + 1, static_cast<int>(stepsKept));
    if (isPut(shift)) putCount = std::min(putCount + 1, kLeastPuts);
    if (std::ranges::none_of(kept, isPut)) {
        // Within a long frame, what moves once per frame goes on.
        const bool hadFrame = std::ranges::any_of(kept, [](const Shift& one) { return one.frameSteps > 0; });
        if (hadFrame || frameEvidence <= 0) *this = {};
        mean.linear = turned(mean.linear, mean.angular);
        return;
    }

    // A platform moves once per frame or once per step, and only its way tells which.
    constexpr float kEvidenceKept = 0.95f;
    frameEvidence = kEvidenceKept * frameEvidence + missSquared(shifts.front(), mean, 1) -
                    missSquared(shifts.front(), mean, frameSteps);
    const auto timeOf = [&](const Shift& one) { return frameEvidence > 0 ? one.frameSteps : 1; };

    const auto latest = kept.first(stepCount);
    mean = shifts.front();
    if (frameEvidence > 0 ||
        !std::ranges::all_of(latest, [&](const DynVelocity& former) { return areAlike(former, mean); })) {
        // With less weight at both ends, neither two nor five steps that take turns leave a tremor.
        const auto weightOf = [&](size_t i) {
            const float fromEnd = static_cast<float>(std::min(i, stepsKept - 1 - i)) + 0.5f;
            return std::min(fromEnd / static_cast<float>(stepsPerUsual), 1.0f);
        };
        float weight = 0;
        float time = 0;
        mean = {};
        for (size_t i = 0; i < latest.size(); ++i) {
            weight += weightOf(i);
            time += weightOf(i) * timeOf(latest[i]);
            mean.linear += latest[i].linear * weightOf(i);
            mean.angular += latest[i].angular * weightOf(i);
        }
        // What has just begun to move once per step may do so while there is no frame.
        constexpr float kLeastShare = 0.25f;
        time = std::max(time, kLeastShare * weight);
        mean = {mean.linear / time, mean.angular / time};
    }
    // What smoothing leaves out would add up over many uneven frames, so it is made up for little by little.
    const float repaidShare = 0.05f / static_cast<float>(stepsPerUsual);
    if (isUnderWay()) {
        const float latestTime = timeOf(shifts.front());
        owed.linear += shifts.front().linear - mean.linear * latestTime;
        owed.angular += shifts.front().angular - mean.angular * latestTime;
        const DynVelocity repaid{owed.linear * repaidShare, owed.angular * repaidShare};
        mean = {mean.linear + repaid.linear, mean.angular + repaid.angular};
        owed = {owed.linear - repaid.linear, owed.angular - repaid.angular};
        stepsAhead += latestTime - 1 - stepsAhead * repaidShare;
    }
    mean.linear = turned(mean.linear, mean.angular / 2);
}

PhVec3 SimTravel::getLead() const {
    if (std::ranges::all_of(std::span(shifts).first(stepCount), isPut)) return {};
    PhVec3 ahead = mean.linear;
    const float way = ahead.unitize() * static_cast<float>(stepsPerUsual);
    return ahead * std::clamp(dot(owed.linear, ahead), -way, way);
}

bool SimTravel::hasGoneAsFar(const PhVec3& way) const {
    constexpr float kMostTimes = 4;
    return std::ranges::any_of(shifts, [&](const DynVelocity& former) {
        return way.lengthSquared() < square(kMostTimes) * former.linear.lengthSquared();
    });
}

}  // namespace ph
