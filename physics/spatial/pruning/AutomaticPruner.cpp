#include "physics/spatial/pruning/AutomaticPruner.h"

#include <algorithm>

#include "physics/spatial/pruning/FreePruner.h"

namespace ph::Spatial {
namespace {

/// With fewer objects a walk saves nothing.
constexpr size_t kFewObjects = 64;

// The cost of queries without a tree, before one is built, is little more than that of the build. Before one is brought
// up to date it is about four times as much.
constexpr uint32_t kQueriesPerBuild = 64;
constexpr uint32_t kQueriesPerRefit = 16;

}  // namespace

void AutomaticPruner::UpdateObject(Prunable& object) {
    if (followsObjects) return DynamicPruner2::UpdateObject(object);
    Pruner::UpdateObject(object);
}

void AutomaticPruner::Commit() {
    followsObjects = UsesTree() && queries >= kQueriesPerRefit;
    queries = 0;
    if (followsObjects) DynamicPruner2::Commit();
}

/// Its order has suffered from the moves, or it misses too many objects, or holds too many that are gone.
bool AutomaticPruner::IsTreeWorn() const {
    constexpr uint32_t kMostRefits = 16;
    const size_t count = pool.GetQueryableObjects().size();
    return refits > kMostRefits || GetAddedCount() > count / 4 || tree.GetNodes().size() > 4 * count;
}

bool AutomaticPruner::PrepareTree() {
    if (pool.GetQueryableObjects().size() < kFewObjects) return false;
    ++queries;
    if (HasTree() && IsTreeWorn()) {
        Reset();
        followsObjects = false;
    }
    if (UsesTree()) return true;

    if (!HasTree()) ++queriesWithoutTree;
    if (queries <= kQueriesPerRefit || (!HasTree() && queriesWithoutTree <= kQueriesPerBuild)) return false;
    if (HasTree()) {
        RefitTree();
        ++refits;
    } else {
        refits = queriesWithoutTree = 0;
    }
    return followsObjects = true;
}

/// `search` adds to `candidates` and may find them in any order.
template <typename Search, typename VisitCandidate>
bool AutomaticPruner::VisitInOrder(const Search& search, const VisitCandidate& visit) {
    const size_t start = candidates.size();
    search();
    const size_t end = candidates.size();
    std::sort(candidates.begin() + start, candidates.end(),
              [](const Candidate& a, const Candidate& b) { return a.index < b.index; });

    bool goesOn = true;
    for (size_t i = start; i < end && goesOn; ++i) {
        const Candidate candidate = candidates[i];
        goesOn = visit(*pool.GetQueryableObjects()[candidate.index], candidate.cut);
    }
    candidates.resize(start);
    return goesOn;
}

bool AutomaticPruner::Overlap(const Volume& volume, Visitor visit) {
    if (!PrepareTree()) return FreeOverlap(pool, pool.GetQueryableObjects(), volume, visit);
    const auto collect = [this](Prunable& object) {
        candidates.push_back({pool.GetIndex(object), false});
        return true;
    };
    return VisitInOrder([&] { DynamicPruner2::Overlap(volume, collect); },
                        [&](Prunable& object, bool) { return visit(object); });
}

bool AutomaticPruner::Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) {
    if (!PrepareTree()) return FreeRaycast(pool, pool.GetQueryableObjects(), ray, maxDistance, visit);
    const auto collect = [this](Prunable& object) {
        candidates.push_back({pool.GetIndex(object), false});
        return true;
    };
    // A visit may have shortened the ray.
    return VisitInOrder(
        [&] { DynamicPruner2::Raycast(ray, maxDistance, collect); },
        [&](Prunable& object, bool) { return !ray.touches(pool.GetObjectBox(object), maxDistance) || visit(object); });
}

void AutomaticPruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    if (!PrepareTree()) return FreeCull(pool, pool.GetQueryableObjects(), planes, visit);
    const auto collect = [this](Prunable& object, bool cut) { candidates.push_back({pool.GetIndex(object), cut}); };
    VisitInOrder([&] { DynamicPruner2::Cull(planes, collect); },
                 [&](Prunable& object, bool cut) {
                     visit(object, cut);
                     return true;
                 });
}

}  // namespace ph::Spatial
