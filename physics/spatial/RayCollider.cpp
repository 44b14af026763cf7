#include "physics/spatial/RayCollider.h"

#include "physics/spatial/PreparedQueries.h"

namespace ph::Spatial {

const char* RayQuery::CheckSettings() const {
    if (maxDistance < 0) return "Higher distance bound must be positive!";
    return likelyTriangle && mode != RayHitMode::kFirst ? kCoherenceNeedsFirstContact : nullptr;
}

std::span<const MeshRayHit> RayCollider::CastAgainstModel(const RayQuery& query, const BaseModel& model) {
    hits.clear();
    counters = {};
    const MeshInterface* mesh = model.GetMesh();
    if (mesh == nullptr) return hits;

    float reach = query.maxDistance;
    PreparedRay prepared(query.ray, reach);
    const bool shortens = query.mode == RayHitMode::kClosest || reach != kMaxFloat;
    const auto testAndGoOn = [&](uint32_t triangle) {
        ++counters.triangleTests;
        const auto hit =
            PhIntersectRayWithTriangle(query.ray, mesh->GetTriangle(triangle), query.sides, query.edgeTolerance);
        if (!hit || !(hit->distance >= 0 && hit->distance < reach)) return true;

        if (query.mode == RayHitMode::kClosest) hits.clear();
        hits.push_back({triangle, hit->distance, hit->u, hit->v});
        if (shortens) {
            reach = hit->distance;
            prepared.shorten(reach);
        }
        return query.mode != RayHitMode::kFirst;
    };

    const bool hasHint =
        query.mode == RayHitMode::kFirst && query.likelyTriangle && *query.likelyTriangle < mesh->GetTriangleCount();
    if (hasHint && !testAndGoOn(*query.likelyTriangle)) return hits;

    const auto touchesNode = [&](const NodeBox& box) {
        ++counters.nodeTests;
        return prepared.touches(box);
    };
    model.Walk(touchesNode, testAndGoOn);
    return hits;
}

}  // namespace ph::Spatial
