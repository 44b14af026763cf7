#include "physics/spatial/RayCollider.h"

#include "physics/geo/Overlap.h"

namespace ph::Spatial {

std::span<const MeshRayHit> RayCollider::CastAgainstModel(const RayQuery& query, const BaseModel& model) {
    hits.clear();
    const MeshInterface* mesh = model.GetMesh();
    if (mesh == nullptr) return hits;

    float reach = query.maxDistance;
    const bool shortens = query.mode == RayHitMode::kClosest || reach != kMaxFloat;
    const auto testAndGoOn = [&](uint32_t triangle) {
        const auto hit =
            PhIntersectRayWithTriangle(query.ray, mesh->GetTriangle(triangle), query.sides, query.edgeTolerance);
        if (!hit || !(hit->distance >= 0 && hit->distance < reach)) return true;

        if (query.mode == RayHitMode::kClosest) hits.clear();
        hits.push_back({triangle, hit->distance, hit->u, hit->v});
        if (shortens) reach = hit->distance;
        return query.mode != RayHitMode::kFirst;
    };

    const bool hasHint =
        query.mode == RayHitMode::kFirst && query.likelyTriangle && *query.likelyTriangle < mesh->GetTriangleCount();
    if (hasHint && !testAndGoOn(*query.likelyTriangle)) return hits;

    model.Walk([&](const PhBounds3& box) { return PhRayAABBOverlap(query.ray, reach, box); }, testAndGoOn);
    return hits;
}

}  // namespace ph::Spatial
