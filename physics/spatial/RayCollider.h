#pragma once

#include "physics/geo/RayTests.h"
#include "physics/spatial/Collider.h"
#include "physics/spatial/Model.h"

namespace ph::Spatial {

struct MeshRayHit {
    uint32_t triangle;
    float distance;
    float u;  ///< Weight of the triangle's second vertex.
    float v;  ///< Weight of the third.
};

enum class RayHitMode {
    kAll,      ///< Every hit of an unbounded ray. A bounded ray ends at each hit it finds, so its last is the closest.
    kFirst,    ///< Whichever hit is found first.
    kClosest,  ///< Only the closest hit.
};

struct RayQuery {
    PhRay ray{};                    ///< In the model's frame, with a direction of length 1.
    float maxDistance = kMaxFloat;  ///< Hits must be nearer. `kMaxFloat` leaves the ray unbounded.
    RayHitMode mode = RayHitMode::kAll;
    TriangleSides sides = TriangleSides::kFrontOnly;
    float edgeTolerance = 0;                   ///< See `PhIntersectRayWithTriangle`.
    std::optional<uint32_t> likelyTriangle{};  ///< With `kFirst`, tried before the tree: usually the last query's hit.

    /// Names the first conflict among the settings; null when there is none. A cast does not refuse them.
    const char* CheckSettings() const;
};

/// Finds the triangles of a model that a ray hits. One thread uses it at a time; reusing it saves the hit list's
/// memory.
class RayCollider {
public:
    /// The hits last until the next cast.
    std::span<const MeshRayHit> CastAgainstModel(const RayQuery& query, const BaseModel& model);

    /// Of the last cast.
    const ColliderCounters& GetCounters() const { return counters; }

private:
    GeoContainer<MeshRayHit> hits;
    ColliderCounters counters;
};

/// The first or the closest hit, as the query's mode says. It needs no collider.
std::optional<MeshRayHit> CastForOneHit(const RayQuery& query, const BaseModel& model);

}  // namespace ph::Spatial
