/*
 * Divides a node's primitives in two by reordering their numbers in place. Split takes an axis
 * from the first rule it finds set, moves the primitives centred above the cut to the front, and
 * falls back to halves by count when one side stays empty. The triangle builder fills boxes and
 * centres at construction, and the base class reads them through its spans.
 */
#include "physics/spatial/AABBTreeBuilder.h"

#include <utility>

#include "physics/spatial/MeshInterface.h"

namespace ph::Spatial {
namespace {

bool dividesInTwo(uint32_t firstCount, size_t total) {
    return firstCount > 0 && firstCount < total;
}

}  // namespace

uint32_t AABBTreeBuilder::Split(std::span<uint32_t> primitives, const PhBounds3& box) const {
    // A limit of 0 counts as 1. Leaving here with an empty node also keeps meanOf from dividing by
    // zero.
    if (primitives.size() <= std::max(settings.limit, 1u)) return 0;

    const PhVec3 mean = meanOf(primitives);
    const PhVec3 cut = NodeSplitValue(mean, box);
    uint32_t firstCount = 0;
    if (settings.rules.has(SplitRule::kLongestExtent)) {
        firstCount = partition(primitives, cut, largestAxis(box.extents()));
    } else if (settings.rules.has(SplitRule::kMaxVariance)) {
        firstCount = partition(primitives, cut, axisOfLargestVariance(primitives, mean));
    } else if (settings.rules.has(SplitRule::kMostBalanced)) {
        firstCount = partition(primitives, cut, mostBalancedAxis(primitives, cut));
    } else if (settings.rules.has(SplitRule::kTryAxes)) {
        firstCount = partitionOnFirstUsableAxis(primitives, cut, box.extents());
    } else if (!settings.rules.has(SplitRule::kHalve)) {
        return 0;
    }
    // Both children get at least one primitive, so division ends even where centres coincide: 5
    // with none above the cut become 2 and 3. kHalve arrives with 0 and is halved the same way.
    return dividesInTwo(firstCount, primitives.size()) ? firstCount : static_cast<uint32_t>(primitives.size() / 2);
}

PhBounds3 AABBTreeBuilder::BoundPrimitives(std::span<const uint32_t> primitives) const {
    PhBounds3 bounds;
    for (const uint32_t primitive : primitives) bounds.include(boxes[primitive]);
    return bounds;
}

PhVec3 AABBTreeBuilder::NodeSplitValue(const PhVec3& meanCenter, const PhBounds3& box) const {
    // Without separate centres, as with plain boxes, kVertexMean has no effect.
    return !centers.empty() && settings.rules.has(SplitRule::kVertexMean) ? meanCenter : box.center();
}

uint32_t AABBTreeBuilder::partition(std::span<uint32_t> primitives, const PhVec3& cut, int axis) const {
    uint32_t firstCount = 0;
    for (uint32_t& primitive : primitives) {
        // Slots before firstCount hold centres above the cut. Centres 1, 5, 2, 7 cut at 3 become
        // 5, 7, 2, 1, and the result is 2.
        if (PrimitiveCenter(primitive)[axis] > cut[axis]) std::swap(primitive, primitives[firstCount++]);
    }
    return firstCount;
}

uint32_t AABBTreeBuilder::partitionOnFirstUsableAxis(std::span<uint32_t> primitives, const PhVec3& cut,
                                                     const PhVec3& extents) const {
    PhVec3 untried = extents;
    for (int attempt = 0; attempt < 3; ++attempt) {
        const int axis = largestAxis(untried);
        const uint32_t firstCount = partition(primitives, cut, axis);
        if (dividesInTwo(firstCount, primitives.size())) return firstCount;
        // Extents of a non-empty box are not negative, so a tried axis loses to the untried ones.
        untried[axis] = -1;
    }
    return 0;
}

PhVec3 AABBTreeBuilder::meanOf(std::span<const uint32_t> primitives) const {
    PhVec3 sum;
    for (const uint32_t primitive : primitives) sum += PrimitiveCenter(primitive);
    return sum / static_cast<float>(primitives.size());
}

int AABBTreeBuilder::axisOfLargestVariance(std::span<const uint32_t> primitives, const PhVec3& mean) const {
    PhVec3 spread;
    for (const uint32_t primitive : primitives) {
        const PhVec3 deviation = PrimitiveCenter(primitive) - mean;
        // The sums are not divided by the count, which would not change their ranking.
        spread += multiply(deviation, deviation);
    }
    return largestAxis(spread);
}

// Each trial reorders the primitives, so Split must partition once more on the axis returned.
int AABBTreeBuilder::mostBalancedAxis(std::span<uint32_t> primitives, const PhVec3& cut) const {
    PhVec3 imbalance;
    for (int axis = 0; axis < 3; ++axis) {
        const float share =
            static_cast<float>(partition(primitives, cut, axis)) / static_cast<float>(primitives.size());
        imbalance[axis] = square(share - 0.5f);
    }
    return largestAxis(-imbalance);
}

AABBTreeOfTrianglesBuilder::AABBTreeOfTrianglesBuilder(const MeshInterface& mesh, const TreeSettings& treeSettings)
    : AABBTreeBuilder(treeSettings) {
    triangleBoxes.reserve(mesh.GetTriangleCount());
    centroids.reserve(mesh.GetTriangleCount());
    for (uint32_t index = 0; index < mesh.GetTriangleCount(); ++index) {
        const PhTriangle triangle = mesh.GetTriangle(index);
        triangleBoxes.push_back(triangle.bounds());
        centroids.push_back(triangle.centroid());
    }
    // Set after the loop, because a span keeps the size it was made with.
    boxes = triangleBoxes;
    centers = centroids;
}

}  // namespace ph::Spatial
