#pragma once

#include "physics/spatial/pruning/Pruner.h"

namespace ph::Spatial {

// The queries of a pruner, answered by testing each of `objects`, which lie in `pool`.

bool FreeOverlap(PruningPool& pool, std::span<Prunable* const> objects, const Pruner::Volume& volume,
                 Pruner::Visitor visit);
bool FreeRaycast(PruningPool& pool, std::span<Prunable* const> objects, const RaySlabs& ray, const float& maxDistance,
                 Pruner::Visitor visit);
void FreeCull(PruningPool& pool, std::span<Prunable* const> objects, const PlaneSet& planes, Pruner::CullVisitor visit);

/// Keeps no structure and tests every object: moving one costs nothing, and a query is linear.
class FreePruner final : public Pruner {
public:
    bool Overlap(const Volume& volume, Visitor visit) override {
        return FreeOverlap(pool, pool.GetQueryableObjects(), volume, visit);
    }

    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override {
        return FreeRaycast(pool, pool.GetQueryableObjects(), ray, maxDistance, visit);
    }

    void Cull(const PlaneSet& planes, CullVisitor visit) override {
        FreeCull(pool, pool.GetQueryableObjects(), planes, visit);
    }
};

}  // namespace ph::Spatial
