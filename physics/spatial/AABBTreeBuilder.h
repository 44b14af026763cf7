#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Primitives.h"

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
    explicit AABBTreeBuilder(const TreeSettings& treeSettings) : settings(treeSettings) {}
    virtual ~AABBTreeBuilder() = default;

    virtual uint32_t GetPrimitiveCount() const = 0;
    virtual PhBounds3 BoundPrimitives(std::span<const uint32_t> primitives) const = 0;

    /// Reorders the primitives of a node so that those of its first child come first, and returns their number.
    /// 0 leaves the node a leaf.
    uint32_t Split(std::span<uint32_t> primitives, const PhBounds3& box) const;

    const TreeSettings settings;

protected:
    virtual PhVec3 PrimitiveCenter(uint32_t primitive) const = 0;

    /// The coordinate at which a node is cut.
    virtual float NodeSplitValue(std::span<const uint32_t> primitives, const PhBounds3& box, int axis) const;

    PhVec3 meanCenter(std::span<const uint32_t> primitives) const;

private:
    uint32_t partition(std::span<uint32_t> primitives, const PhBounds3& box, int axis) const;
    uint32_t partitionOnFirstUsableAxis(std::span<uint32_t> primitives, const PhBounds3& box) const;
    int axisOfLargestVariance(std::span<const uint32_t> primitives) const;
    int mostBalancedAxis(std::span<uint32_t> primitives, const PhBounds3& box) const;
};

class AABBTreeOfAABBsBuilder final : public AABBTreeBuilder {
public:
    explicit AABBTreeOfAABBsBuilder(std::span<const PhBounds3> source, const TreeSettings& treeSettings = {})
        : AABBTreeBuilder(treeSettings), boxes(source) {}

    uint32_t GetPrimitiveCount() const override { return static_cast<uint32_t>(boxes.size()); }
    PhBounds3 BoundPrimitives(std::span<const uint32_t> primitives) const override;

private:
    PhVec3 PrimitiveCenter(uint32_t primitive) const override { return boxes[primitive].center(); }

    std::span<const PhBounds3> boxes;
};

class AABBTreeOfTrianglesBuilder final : public AABBTreeBuilder {
public:
    AABBTreeOfTrianglesBuilder(const MeshInterface& source, const TreeSettings& treeSettings)
        : AABBTreeBuilder(treeSettings), mesh(source) {}

    uint32_t GetPrimitiveCount() const override;
    PhBounds3 BoundPrimitives(std::span<const uint32_t> primitives) const override;

private:
    PhVec3 PrimitiveCenter(uint32_t primitive) const override;
    float NodeSplitValue(std::span<const uint32_t> primitives, const PhBounds3& box, int axis) const override;

    const MeshInterface& mesh;
};

}  // namespace ph::Spatial
