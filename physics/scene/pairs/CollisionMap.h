#pragma once

#include "physics/scene/graph/FwInteraction.h"

namespace ph {

class Shape;
class ShapeInstancePairHL;
struct NPhaseContext;

/// Adds the contacts of two shapes, the one of the lower type first, to their pair.
using ContactHandler = void(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context);

/// Decides, by the kinds of two shapes, how their pair is handled.
struct CollisionMap {
    /// The interaction that two shapes with overlapping bounds need under the scene's filter.
    static InteractionType classifyPair(const Shape& a, const Shape& b);

    /// Gives a core pair the contacts of its two shapes.
    static void generateContacts(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context);

    /// Whether two shapes overlap. Kinds without a test, such as two planes, never do.
    static bool overlap(const Shape& a, const Shape& b);
};

}  // namespace ph
