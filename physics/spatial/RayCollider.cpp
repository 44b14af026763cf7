#include "physics/spatial/RayCollider.h"

#include "physics/foundation/VectorCode.h"
#include "physics/spatial/PreparedQueries.h"

namespace ph::Spatial {
namespace {

/// Calls `record` with each hit. Unless the ray is unbounded and all hits are wanted, each is nearer than the last.
template <typename Record>
void cast(const RayQuery& query, const BaseModel& model, ColliderCounters& counters, const Record& record) {
    const MeshInterface* mesh = model.GetMesh();
    if (mesh == nullptr) return;

    float reach = query.maxDistance;
    const bool shortens = query.mode == RayHitMode::kClosest || reach != kMaxFloat;
    uint32_t lastRank = 0;  // Of the leaf with the nearest hit so far.
    const auto testAndGoOn = [&](uint32_t triangle, uint32_t rank) {
        ++counters.triangleTests;
        const auto hit =
            PhIntersectRayWithTriangle(query.ray, mesh->GetTriangle(triangle), query.sides, query.edgeTolerance);
        if (!hit || !(hit->distance >= 0 && hit->distance <= reach)) return true;
        // Of equally near hits the first in the stored order counts, whatever the order of the walk.
        if (hit->distance == reach && rank >= lastRank) return true;

        record(MeshRayHit{triangle, hit->distance, hit->u, hit->v});
        if (shortens) {
            reach = hit->distance;
            lastRank = rank;
        }
        return query.mode != RayHitMode::kFirst;
    };

    const bool hasHint =
        query.mode == RayHitMode::kFirst && query.likelyTriangle && *query.likelyTriangle < mesh->GetTriangleCount();
    if (hasHint && !testAndGoOn(*query.likelyTriangle, 0)) return;

    // At its corners a widened triangle gains more than at its edges.
    const RaySlabs4 slabs(query.ray, 2 * query.edgeTolerance);
    if (const auto nodeTests = model.WalkRay(slabs, reach, testAndGoOn)) {
        counters.nodeTests = *nodeTests;
        return;
    }
    PreparedRay prepared(query.ray, reach, query.edgeTolerance);
    const auto touchesNode = [&](const NodeBox& box) {
        ++counters.nodeTests;
        return prepared.touches(box);
    };
    model.Walk(touchesNode, [&](uint32_t triangle) {
        const float former = reach;
        const bool goesOn = testAndGoOn(triangle, 0);
        if (reach < former) prepared.shorten(reach);
        return goesOn;
    });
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
PH_VECTOR_CODE std::optional<MeshRayHit> CastForOneHit(const RayQuery& query, const BaseModel& model) {
    std::optional<MeshRayHit> last;
    ColliderCounters unread;
    cast(query, model, unread, [&](const MeshRayHit& hit) { last = hit; });
    return last;
}

}  // namespace ph::Spatial
