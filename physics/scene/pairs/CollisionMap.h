#pragma once

#include "physics/scene/graph/FwInteraction.h"

namespace ph {

class Shape;

/// Decides, by the kinds of two shapes, how their pair is handled.
struct CollisionMap {
    /// The interaction that two shapes with overlapping bounds need under the scene's filter.
    static InteractionType classifyPair(const Shape& a, const Shape& b);

    /// Whether two shapes overlap. Kinds without a test, such as two planes, never do.
    static bool overlap(const Shape& a, const Shape& b);
};

}  // namespace ph
