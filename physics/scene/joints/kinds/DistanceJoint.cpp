/*
 * Measures the gap between the anchors and sets a single row along it if a bound is broken, or
 * releases the row if none is. Length, error and impulse signs all follow the direction from
 * anchor 1 to anchor 0.
 */
#include "physics/scene/joints/kinds/DistanceJoint.h"

#include "physics/scene/Parameters.h"

namespace ph {

void DistanceJoint::createLowLevel() {
    using enum PhDistanceFlag;
    constexpr size_t kRow = 0;

    const std::array anchors{getWorldAnchor(0), getWorldAnchor(1)};
    PhVec3 apart = anchors[0] - anchors[1];
    const float length = apart.unitize();
    // Anchors that coincide give no direction, and a minimum distance still needs one to push
    // along.
    if (length < kFloatEpsilon) apart = kAxisX;

    const bool tooLong = settings.flags.has(kMaximum) && length > settings.maxDistance;
    const bool tooShort = settings.flags.has(kMinimum) && length < settings.minDistance;
    if (!tooLong && !tooShort) return releaseRow(kRow);

    // The joint rests a little outside its bounds, so that its row does not come and go.
    const float give = sdkParameters[PhParameter::kSkinWidth];
    const float maxForce = getCommonSettings().maxForce;
    JointRowDesc row{.kind = DynCustomKind::kLinear,
                     .points = anchors,
                     .directions = {apart, apart},
                     .minImpulse = -maxForce,
                     .maxImpulse = maxForce};
    if (settings.flags.hasAll({kMaximum, kMinimum}) && settings.minDistance == settings.maxDistance) {
        const float stretch = length - settings.maxDistance;
        // Equal bounds make a rod that holds both ways. With a skin of 0.01, a stretch of 0.05
        // leaves an error of 0.04, and one of 0.005 leaves none.
        row.error = stretch - std::clamp(stretch, -give, give);
    } else if (tooLong) {
        row.error = length - settings.maxDistance - give;
        // Without positive impulses the row can draw the anchors together but not push them apart;
        // the case below is the reverse.
        row.maxImpulse = 0;
    } else {
        row.error = length - settings.minDistance + give;
        row.minImpulse = 0;
    }
    if (settings.flags.has(kSpring)) {
        row.spring = settings.spring.spring;
        row.damping = settings.spring.damper;
    }
    setRow(kRow, row);
}

}  // namespace ph
