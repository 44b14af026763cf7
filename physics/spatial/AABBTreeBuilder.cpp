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
    if (primitives.size() <= std::max(settings.limit, 1u)) return 0;

    uint32_t firstCount = 0;
    if (settings.rules.has(SplitRule::kLongestExtent)) {
        firstCount = partition(primitives, box, largestAxis(box.extents()));
    } else if (settings.rules.has(SplitRule::kMaxVariance)) {
        firstCount = partition(primitives, box, axisOfLargestVariance(primitives));
    } else if (settings.rules.has(SplitRule::kMostBalanced)) {
        firstCount = partition(primitives, box, mostBalancedAxis(primitives, box));
    } else if (settings.rules.has(SplitRule::kTryAxes)) {
        firstCount = partitionOnFirstUsableAxis(primitives, box);
    } else if (!settings.rules.has(SplitRule::kHalve)) {
        return 0;
    }
    return dividesInTwo(firstCount, primitives.size()) ? firstCount : static_cast<uint32_t>(primitives.size() / 2);
}

float AABBTreeBuilder::NodeSplitValue(std::span<const uint32_t>, const PhBounds3& box, int axis) const {
    return box.center()[axis];
}

PhVec3 AABBTreeBuilder::meanCenter(std::span<const uint32_t> primitives) const {
    PhVec3 sum;
    for (const uint32_t primitive : primitives) sum += PrimitiveCenter(primitive);
    return sum / static_cast<float>(primitives.size());
}

uint32_t AABBTreeBuilder::partition(std::span<uint32_t> primitives, const PhBounds3& box, int axis) const {
    const float cut = NodeSplitValue(primitives, box, axis);
    uint32_t firstCount = 0;
    for (uint32_t& primitive : primitives) {
        if (PrimitiveCenter(primitive)[axis] > cut) std::swap(primitive, primitives[firstCount++]);
    }
    return firstCount;
}

uint32_t AABBTreeBuilder::partitionOnFirstUsableAxis(std::span<uint32_t> primitives, const PhBounds3& box) const {
    PhVec3 untried = box.extents();
    for (int attempt = 0; attempt < 3; ++attempt) {
        const int axis = largestAxis(untried);
        const uint32_t firstCount = partition(primitives, box, axis);
        if (dividesInTwo(firstCount, primitives.size())) return firstCount;
        untried[axis] = -1;
    }
    return 0;
}

int AABBTreeBuilder::axisOfLargestVariance(std::span<const uint32_t> primitives) const {
    const PhVec3 mean = meanCenter(primitives);
    PhVec3 spread;
    for (const uint32_t primitive : primitives) {
        const PhVec3 deviation = PrimitiveCenter(primitive) - mean;
        spread += multiply(deviation, deviation);
    }
    return largestAxis(spread);
}

int AABBTreeBuilder::mostBalancedAxis(std::span<uint32_t> primitives, const PhBounds3& box) const {
    PhVec3 imbalance;
    for (int axis = 0; axis < 3; ++axis) {
        const float share =
            static_cast<float>(partition(primitives, box, axis)) / static_cast<float>(primitives.size());
        imbalance[axis] = square(share - 0.5f);
    }
    return largestAxis(-imbalance);
}

PhBounds3 AABBTreeOfAABBsBuilder::BoundPrimitives(std::span<const uint32_t> primitives) const {
    PhBounds3 bounds;
    for (const uint32_t primitive : primitives) bounds.include(boxes[primitive]);
    return bounds;
}

uint32_t AABBTreeOfTrianglesBuilder::GetPrimitiveCount() const {
    return mesh.GetTriangleCount();
}

PhBounds3 AABBTreeOfTrianglesBuilder::BoundPrimitives(std::span<const uint32_t> primitives) const {
    PhBounds3 bounds;
    for (const uint32_t primitive : primitives) bounds.include(mesh.GetTriangle(primitive).bounds());
    return bounds;
}

PhVec3 AABBTreeOfTrianglesBuilder::PrimitiveCenter(uint32_t primitive) const {
    return mesh.GetTriangle(primitive).centroid();
}

float AABBTreeOfTrianglesBuilder::NodeSplitValue(std::span<const uint32_t> primitives, const PhBounds3& box,
                                                 int axis) const {
    if (settings.rules.has(SplitRule::kVertexMean)) return meanCenter(primitives)[axis];
    return AABBTreeBuilder::NodeSplitValue(primitives, box, axis);
}

}  // namespace ph::Spatial
