#include "physics/spatial/RayCollider.h"

#include "physics/spatial/PreparedQueries.h"

namespace ph::Spatial {
namespace {

/// Calls `record` with each hit. Unless the ray is unbounded and all hits are wanted, each is nearer than the last.
template <typename Record>
void cast(const RayQuery& query, const BaseModel& model, ColliderCounters& counters, const Record& record) {
    const MeshInterface* mesh = model.GetMesh();
    if (mesh == nullptr) return;

    float reach = query.maxDistance;
    PreparedRay prepared(query.ray, reach, query.edgeTolerance);
    const bool shortens = query.mode == RayHitMode::kClosest || reach != kMaxFloat;
    const auto testAndGoOn = [&](uint32_t triangle) {
        ++counters.triangleTests;
        const auto hit =
            PhIntersectRayWithTriangle(query.ray, mesh->GetTriangle(triangle), query.sides, query.edgeTolerance);
        if (!hit || !(hit->distance >= 0 && hit->distance < reach)) return true;

        record(MeshRayHit{triangle, hit->distance, hit->u, hit->v});
        if (shortens) {
            reach = hit->distance;
            prepared.shorten(reach);
        }
        return query.mode != RayHitMode::kFirst;
    };

    const bool hasHint =
        query.mode == RayHitMode::kFirst && query.likelyTriangle && *query.likelyTriangle < mesh->GetTriangleCount();
    if (hasHint && !testAndGoOn(*query.likelyTriangle)) return;

    const auto touchesNode = [&](const NodeBox& box) {
        ++counters.nodeTests;
        return prepared.touches(box);
    };
    model.Walk(touchesNode, testAndGoOn);
}

}  // namespace

const char* RayQuery::CheckSettings() const {
    if (maxDistance < 0) return "Higher distance bound must be positive!";
    return likelyTriangle && mode != RayHitMode::kFirst ? kCoherenceNeedsFirstContact : nullptr;
}

std::span<const MeshRayHit> RayCollider::CastAgainstModel(const RayQuery& query, const BaseModel& model) {
    hits.clear();
    counters = {};
    cast(query, model, counters, [&](const MeshRayHit& hit) {
        if (query.mode == RayHitMode::kClosest) hits.clear();
        hits.push_back(hit);
    });
    return hits;
}

// As one function it keeps the ray in registers, and drops the counting.
[[gnu::flatten]] std::optional<MeshRayHit> CastForOneHit(const RayQuery& query, const BaseModel& model) {
    std::optional<MeshRayHit> last;
    ColliderCounters unread;
    cast(query, model, unread, [&](const MeshRayHit& hit) { last = hit; });
    return last;
}

}  // namespace ph::Spatial
