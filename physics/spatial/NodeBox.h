#pragma once

#include "physics/foundation/math/Bounds3.h"
#include "physics/foundation/math/Float4.h"

namespace ph::Spatial {

/// The box of a tree node or of a pruner's object, as a query tests it. It offers both forms, and the compiler drops
/// whichever an inlined test does not read.
struct NodeBox {
    NodeBox(const PhBounds3& bounds)
        : min(toFloat4(bounds.min)),
          max(toFloat4(bounds.max)),
          center(max * 0.5f + min * 0.5f),
          extents(max * 0.5f - min * 0.5f) {}

    NodeBox(Float4 boxCenter, Float4 boxExtents)
        : min(boxCenter - boxExtents), max(boxCenter + boxExtents), center(boxCenter), extents(boxExtents) {}

    PhBounds3 bounds() const { return {toVec3(min), toVec3(max)}; }

    Float4 min;
    Float4 max;
    Float4 center;
    Float4 extents;
};

}  // namespace ph::Spatial
