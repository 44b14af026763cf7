#pragma once

namespace ph {

/// A force that is 0 at the relaxed distance, and grows evenly to its maximum at each of the other two. A maximum of 0
/// switches that direction off.
struct PhLinearSpring {
    float distCompressSaturate = 0;
    float distRelaxed = 0;
    float distStretchSaturate = 0;
    float maxCompressForce = 0;
    float maxStretchForce = 0;

    bool operator==(const PhLinearSpring&) const = default;
};

/// The same for the speed at which the points part, times their distance. It is negative while they approach.
struct PhLinearDamper {
    float velCompressSaturate = 0;
    float velStretchSaturate = 0;
    float maxDamperCompressForce = 0;
    float maxDamperStretchForce = 0;

    bool operator==(const PhLinearDamper&) const = default;
};

}  // namespace ph
