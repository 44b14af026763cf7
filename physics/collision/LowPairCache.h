#pragma once

#include <array>
#include <optional>
#include <variant>

#include "physics/collision/LowGenericCache.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

/// Whether a relative pose has changed so little that the features which touched before can be taken to touch still.
/// `size` is how far the smaller solid reaches from its centre.
inline bool isNearlySamePose(const PhPose& a, const PhPose& b, float size) {
    constexpr float kTurn = 0.01f;
    constexpr float kShiftShare = 0.0125f;
    const auto near = [](float x, float y, float limit) { return std::fabs(x - y) < limit; };
    const float shift = kShiftShare * size;
    return near(a.p.x, b.p.x, shift) && near(a.p.y, b.p.y, shift) && near(a.p.z, b.p.z, shift) &&
           near(a.q.x, b.q.x, kTurn) && near(a.q.y, b.q.y, kTurn) && near(a.q.z, b.q.z, kTurn) &&
           near(a.q.w, b.q.w, kTurn);
}

/// What the last search found for two convex solids.
struct LowConvexCacheBlock {
    /// Two polygons that lie against each other. The normal is that of the reference.
    struct Faces {
        PhPose relativePose;
        bool firstIsReference;
        uint8_t reference;
        uint8_t incident;
    };

    std::optional<Faces> faces;
    // Both in the first solid's frame, and zero while none is known.
    PhVec3 separatingAxis;
    PhVec3 carryingAxis;  ///< Out of the face that the two touched with.
};

/// What the last search found for a convex solid and a triangle mesh.
struct LowConvexMeshCacheBlock {
    /// A triangle that cuts the solid.
    struct Entry {
        static constexpr uint8_t kNoPolygon = 255;

        uint32_t triangle;
        uint8_t polygon;  ///< Of the solid, if that gives the normal. Otherwise the triangle does.
        uint8_t walls;    ///< Of the triangle's prism: those that have contacts on them.
    };

    std::optional<PhPose> relativePose;  ///< Nothing when the entries do not tell the whole story.
    uint32_t count = 0;
    std::array<Entry, 8> entries;
};

/// A point of a solid near a mesh, in the mesh's frame.
struct LowMeshPassagePoint {
    PhVec3 front{};   ///< Where it was in front of the mesh a little earlier, or is to be if it has come through.
    PhVec3 former{};  ///< Where it was before the last step, or was to be.
    bool known = false;
    bool isBehind = false;  ///< It has come through the mesh.
};

/// What a method remembers about one pair from step to step.
struct LowPairCache {
    /// Bulk data in the ring of the thread that last saw the pair. Whether it is still there depends on how the pairs
    /// were shared out among the threads, so it may save work but must never change a contact.
    LowCacheHandle block{};
    uint32_t state = 0;  ///< The method's own; 0 for a new pair.
    /// How far the first solid has got, in the world, from where it ran into the second and is to leave it. Else zero.
    PhVec3 overshoot{};
    PhVec3 aside{};  ///< How much of that is behind other pieces of a level, and not behind the second.
    std::array<LowMeshPassagePoint, 2> passages{};  ///< Of a solid's middle, or of the two ends of a capsule.
    std::variant<std::monostate, LowConvexCacheBlock, LowConvexMeshCacheBlock> features{};

    template <typename Block>
    Block& getFeatures() {
        Block* known = std::get_if<Block>(&features);
        return known ? *known : features.emplace<Block>();
    }
};

}  // namespace ph
