#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph::Spatial {

struct MeshInterface;

/// How a node is divided. Of the first five, the one listed first wins; without any, nothing is divided.
enum class SplitRule : uint32_t {
    kLongestExtent = 1,  ///< Along the longest side of the node's box.
    kMaxVariance = 2,    ///< Along the axis on which the primitives' centres spread most.
    kMostBalanced = 8,   ///< Along the axis that divides the primitives most evenly.
    kTryAxes = 4,        ///< Along the longest side that divides them at all.
    kHalve = 16,         ///< By count, in their present order.
    kVertexMean = 32,    ///< Triangles are cut at the mean of their vertices, not in the middle of the box.
};

/// Stretches every node's box to one level, so that a terrain counts as solid down to there.
struct BoxClamp {
    int axis;
    float value;
};

struct TreeSettings {
    uint32_t limit = 1;  ///< A node with more primitives is divided.
    PhFlags<SplitRule> rules{SplitRule::kMaxVariance, SplitRule::kVertexMean};
    std::optional<BoxClamp> clamp{};
    float inflation = 0;  ///< Added to every side of every box.
};

/// Tells an `AABBTree` about the primitives it is built over, which it knows only by index.
class AABBTreeBuilder {
public:
    AABBTreeBuilder(const AABBTreeBuilder&) = delete;

    uint32_t GetPrimitiveCount() const { return static_cast<uint32_t>(boxes.size()); }
    PhBounds3 BoundPrimitives(std::span<const uint32_t> primitives) const;

    /// Reorders the primitives of a node so that those of its first child come first, and returns their number.
    /// 0 leaves the node a leaf.
    uint32_t Split(std::span<uint32_t> primitives, const PhBounds3& box) const;

    const TreeSettings settings;

protected:
    explicit AABBTreeBuilder(const TreeSettings& treeSettings) : settings(treeSettings) {}

    std::span<const PhBounds3> boxes;
    std::span<const PhVec3> centers;  ///< Empty where they are those of the boxes.

private:
    PhVec3 PrimitiveCenter(uint32_t primitive) const {
        return centers.empty() ? boxes[primitive].center() : centers[primitive];
    }

    /// The point at which a node is cut, on whichever axis.
    PhVec3 NodeSplitValue(const PhVec3& meanCenter, const PhBounds3& box) const;

    uint32_t partition(std::span<uint32_t> primitives, const PhVec3& cut, int axis) const;
    uint32_t partitionOnFirstUsableAxis(std::span<uint32_t> primitives, const PhVec3& cut, const PhVec3& extents) const;
    PhVec3 meanOf(std::span<const uint32_t> primitives) const;
    int axisOfLargestVariance(std::span<const uint32_t> primitives, const PhVec3& mean) const;
    int mostBalancedAxis(std::span<uint32_t> primitives, const PhVec3& cut) const;
};

class AABBTreeOfAABBsBuilder final : public AABBTreeBuilder {
public:
    explicit AABBTreeOfAABBsBuilder(std::span<const PhBounds3> source, const TreeSettings& treeSettings = {})
        : AABBTreeBuilder(treeSettings) {
        boxes = source;
    }
};

/// Works out the box and the centre of each triangle once, as every level of a tree asks for them.
class AABBTreeOfTrianglesBuilder final : public AABBTreeBuilder {
public:
    AABBTreeOfTrianglesBuilder(const MeshInterface& mesh, const TreeSettings& treeSettings);

private:
    GeoScratch<PhBounds3> triangleBoxes;
    GeoScratch<PhVec3> centroids;
};

}  // namespace ph::Spatial
