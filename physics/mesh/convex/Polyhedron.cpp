/*
 * Answers direction, projection and containment queries on a convex solid by plain scans over its
 * polygons, edges or vertices. The edge query starts from the result of the polygon query, and the
 * thickness relies on the projections already stored in the polygons.
 */
#include "physics/mesh/convex/Polyhedron.h"

namespace ph {

uint32_t Polyhedron::findSupportPolygon(const PhVec3& direction) const {
    uint32_t best = 0;
    float bestAlignment = -kMaxFloat;
    for (uint32_t index = 0; index < polygons.size(); ++index) {
        const float alignment = dot(polygons[index].plane.normal, direction);
        // The strict comparison keeps the first polygon on a tie. Without polygons the result is
        // still index 0.
        if (alignment > bestAlignment) {
            bestAlignment = alignment;
            best = index;
        }
    }
    return best;
}

ClosestFeature Polyhedron::findClosestEdgeOrFace(const PhVec3& direction) const {
    const auto alignmentOf = [&](uint32_t polygon) { return dot(polygons[polygon].plane.normal, direction); };
    const uint32_t bestPolygon = findSupportPolygon(direction);
    float bestAlignment = alignmentOf(bestPolygon);
    const HullEdge* bestEdge = nullptr;
    // On a box with unit edge normals, the direction (0.8, 0.6, 0) scores 0.8 on the +x face and
    // about 0.99 on the edge it shares with +y, so the edge wins and +x is returned.
    for (const HullEdge& edge : edges) {
        const float alignment = dot(edge.normal, direction);
        if (alignment > bestAlignment) {
            bestAlignment = alignment;
            bestEdge = &edge;
        }
    }
    if (bestEdge == nullptr) return {bestPolygon, false};

    const auto [first, second] = bestEdge->polygons;
    return {alignmentOf(first) > alignmentOf(second) ? first : second, true};
}

Projection Polyhedron::projectVertices(const PhVec3& axis) const {
    // Starting inverted lets the first vertex set both ends, and leaves the projection empty if
    // there are no vertices.
    Projection projection{kMaxFloat, -kMaxFloat};
    for (const PhVec3& vertex : vertices) {
        const float position = dot(vertex, axis);
        projection = {std::min(projection.min, position), std::max(projection.max, position)};
    }
    return projection;
}

float Polyhedron::getHalfThickness() const {
    float thickness = kMaxFloat;
    for (const HullPolygon& polygon : polygons)
        thickness = std::min(thickness, polygon.projection.max - polygon.projection.min);
    return thickness / 2;
}

bool Polyhedron::contains(const PhVec3& point) const {
    return std::ranges::none_of(polygons,
                                [&](const HullPolygon& polygon) { return polygon.plane.distance(point) > 0; });
}

}  // namespace ph
