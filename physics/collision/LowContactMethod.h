#pragma once

#include <optional>
#include <span>

#include "physics/collision/LowGeometry.h"
#include "physics/collision/LowMotion.h"
#include "physics/collision/LowPairCache.h"
#include "physics/foundation/math/Float4.h"

namespace ph {

struct LowContactCache;

/// One point at which two shapes touch, in world space.
struct LowContact {
    PhVec3 point{};
    PhVec3 normal{};        ///< Of length 1, from the second shape toward the first.
    float separation = 0;   ///< Negative by the depth when the shapes penetrate.
    uint32_t feature0 = 0;  ///< Which part of the first shape is touched; 0 for a shape without parts.
    uint32_t feature1 = 0;
    /// From there to where the second shape was touched, if that was earlier in the step.
    PhVec3 gap{};

    /// The same contact for the shapes in the other order.
    [[nodiscard]] constexpr LowContact swapped() const {
        return {point + gap, -normal, separation, feature1, feature0, -gap};
    }
};

/// A contact without its normal: the point, with the separation in the last lane.
using LowContactPoint = Float4;

/// Receives the contacts of one pair as a method finds them.
class LowContactCallback {
public:
    virtual ~LowContactCallback() = default;
    virtual void addContact(const LowContact& contact) = 0;

    /// Takes all contacts of a pair at once, if they share a normal and have no features.
    virtual void addContacts(const PhVec3& normal, std::span<const LowContactPoint> points) {
        for (const LowContactPoint point : points) addContact({toVec3(point), normal, point[3]});
    }
};

/// The distances that a contact method takes for near, or for rounding, grow with the world. So they are shares of
/// this. `restDepth` is how deep the two shapes lie in each other at rest, and `size` how far the solid reaches.
constexpr float closenessOf(float restDepth, float size) {
    return std::max(restDepth, size / 20);
}

struct LowContactMethodContext {
    float closeness(float size) const { return closenessOf(restDepth, size); }
    /// How far the middle of a solid can get behind a surface in one step and still be brought back.
    float sinkAllowance(float size) const { return 2 * std::max(closeness(size), skinWidths); }

    LowContactCache& threadCache;
    LowPairCache& pairCache;
    float restDepth = 0.05f;  ///< How deep the two shapes lie in each other at rest.
    float skinWidths = 0;     ///< The sum of the two. Thin solids lie less deep.
    /// The direction of gravity while the two are slow enough to come to rest in each other; else zero.
    PhVec3 settling{};
    /// Nothing for a solid that has jumped there, nor for two that pass through each other.
    std::optional<LowMotion> motion{};
};

/// Reports the contacts of two shapes and returns whether there were any. It allocates nothing and touches only its
/// arguments, so different pairs can run on different threads.
using LowContactMethod = bool (*)(const LowGeometry& g0, const LowGeometry& g1, const LowCachedTransform& t0,
                                  const LowCachedTransform& t1, LowContactCallback& callback,
                                  const LowContactMethodContext& context);

struct LowMethodChoice {
    LowContactMethod method = nullptr;  ///< Null when one of the kinds is `kNone`.
    bool swapped = false;               ///< Pass the shapes in the other order, and swap every contact back.
};

LowMethodChoice LowSelectContactMethod(LowGeometryType type0, LowGeometryType type1);

}  // namespace ph
