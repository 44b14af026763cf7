#pragma once

// What linear sweeps take and give.

#include "physics/foundation/math/Primitives.h"
#include "physics/scene/queries/QueryTypes.h"

namespace ph {

enum class PhSweepFlag : uint32_t {
    kStatic = 0x1,   ///< Find the shapes of static actors.
    kDynamic = 0x2,  ///< Find those of bodies.
    kAllShapes = 0x3,
    kAsync = 0x4,     ///< Not supported; the sweep warns and runs at once.
    kEveryHit = 0x8,  ///< One hit for each shape on the way, in no particular order, instead of the closest.
    // These two only save time, in a crowded scene.
    kNearestFirst = 0x20,  ///< Try the shapes in the order of the motion, and shorten that with each hit.
    kCheckBounds = 0x40,   ///< Test a shape's bounds against what is left of the motion before the shape itself.
};
using PhSweepFlags = PhFlags<PhSweepFlag>;

struct PhSweepQueryHit {
    static constexpr uint32_t kNoFace = 0xFFFFFFFF;

    float fraction = 0;  ///< Of the motion, from 0 to 1.
    PhShape* hitShape = nullptr;
    PhShape* sweepShape = nullptr;         ///< In the sweep of an actor, its shape that made the contact.
    void* userData = nullptr;              ///< As given to the sweep.
    uint32_t internalFaceIndex = kNoFace;  ///< The triangle, by the mesh's own number.
    uint32_t faceIndex = kNoFace;          ///< By the number that it was cooked from. A convex mesh has none.
    PhVec3 point{};
    PhVec3 normal{};  ///< Out of `hitShape`.
};

using PhSweepResults = PhQueryResults<PhSweepQueryHit>;

/// Remembers the shapes around an actor that is swept again and again. It follows the actor and the changes of the
/// scene by itself, with a margin of `PhParameter::kSweepCacheMargin`.
class PhSweepCache {
public:
    /// Fixes the cache, for good, to the shapes that touch the box now. Only another call renews them.
    virtual void setVolume(const PhBox& box) = 0;

protected:
    ~PhSweepCache() = default;
};

}  // namespace ph
