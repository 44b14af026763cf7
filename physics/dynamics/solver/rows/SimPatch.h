#pragma once

#include <array>

#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// Up to four contact points with one normal.
struct SimPatchGroup {
    static constexpr int kMaxPoints = 4;

    std::array<Float4, kMaxPoints> points;  ///< Each is a position, followed by the separation there.
    Float4 startImpulses;                   ///< What the points applied in the last step.
    PhVec3 normal;
    PhVec3 gap;  ///< From the points to those of the second body, if the two touched earlier in the step.
    int count;
    std::array<float, kMaxPoints>* impulses;  ///< Receives the results.
};

/// Groups of contact points of nearly equal normal.
///
/// Friction acts on the patch as a whole, in the middle of its load: it holds the surfaces against sliding, and
/// against turning on each other.
struct SimPatch : SimRun {
    using Row = SimPatchGroup;
    static constexpr SimRowKind kKind = SimRowKind::kPatch;

    /// One point in the frames of both atoms. The two part as the bodies creep.
    struct Anchor {
        Float4 in0;
        Float4 in1;
    };

    Float4 normal;
    std::array<Anchor, 2> anchors;  ///< Both are the same if there is only one.
    uint32_t anchorCount;           ///< 0 without friction.
    float contactDistance;          ///< The depth at which the bodies rest.
    float maxPartingSpeed;          ///< With which position errors are corrected.
    float staticFriction;
    float dynamicFriction;
    float restitution;
    float bounceThreshold;
    bool isHeld0 = false;  ///< Whether its joints keep side 0 from giving way to the other; see `SimPivots`.
    bool isHeld1 = false;
    bool* slipped;     ///< Set when an anchor slides.
    PhVec3* friction;  ///< Receives the impulse of all friction, in the world; may be null.
};

}  // namespace ph
