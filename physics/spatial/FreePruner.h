#pragma once

#include "physics/spatial/Pruner.h"

namespace ph::Spatial {

/// Keeps no structure and tests every object: moving one costs nothing, and a query is linear.
class FreePruner final : public Pruner {
public:
    bool Overlap(BoundsTest touches, Visitor visit) override;
    bool Raycast(const PhRay& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;
};

}  // namespace ph::Spatial
