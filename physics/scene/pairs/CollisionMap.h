#pragma once

#include "physics/scene/graph/FwInteraction.h"

namespace ph {

class CCDContext;
class Shape;
class ShapeInstancePairHL;
struct NPhaseContext;
struct TriggerOverlapCache;

/// Adds the contacts of two shapes, the one of the lower type first, to their pair.
using ContactHandler = void(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context);

/// Decides, by the kinds of two shapes, how their pair is handled.
struct CollisionMap {
    /// The interaction that two shapes with overlapping bounds need under the scene's filter.
    static InteractionType classifyPair(const Shape& a, const Shape& b);

    /// Gives a core pair the contacts of its two shapes.
    static void generateContacts(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext& context);

    /// Whether two shapes overlap. Some kinds have no test and never do: wheels, two planes, a plane and a height
    /// field, and any two of triangle meshes and height fields. `cache` belongs to the pair.
    static bool overlap(const Shape& a, const Shape& b, TriggerOverlapCache& cache, NPhaseContext& context);

    /// Runs the continuous test that two shapes need after a substep, if any. That takes a dynamic body's skeleton,
    /// and either another body's skeleton or a mesh or hull that counts as standing still.
    static void registerCCDPair(const Shape& a, const Shape& b, CCDContext& context);
};

}  // namespace ph
