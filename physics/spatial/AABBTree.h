#pragma once

#include "physics/foundation/FunctionRef.h"
#include "physics/geo/GeoContainer.h"
#include "physics/geo/PlaneSet.h"
#include "physics/spatial/AABBTreeBuilder.h"

namespace ph::Spatial {

/// A binary hierarchy of boxes over numbered primitives. The tree keeps one permutation of the numbers, and every
/// node covers a contiguous range of it. Building again reuses the memory.
class AABBTree {
public:
    struct Node {
        PhBounds3 box{};
        uint32_t firstChild = 0;  ///< The second child follows it. 0 for a leaf.
        uint32_t parent = 0;      ///< The root is its own parent.
        uint32_t firstPrimitive = 0;
        uint32_t primitiveCount = 0;

        bool IsLeaf() const { return firstChild == 0; }
    };

    using Primitives = std::span<const uint32_t>;

    /// False, leaving the tree empty, when the builder has no primitives.
    bool Build(const AABBTreeBuilder& builder);

    /// Starts a build that `ContinueBuild` spreads over many calls. It applies neither clamp nor inflation.
    bool BeginBuild(const AABBTreeBuilder& builder);

    /// Divides nodes, breadth first, until they have covered `budget` primitives. True while work remains.
    bool ContinueBuild(const AABBTreeBuilder& builder, uint32_t budget);

    /// Recomputes every box after the primitives have moved.
    void Refit(const AABBTreeBuilder& builder);

    /// Notes that a node, and so its ancestors, need `RefitMarked`.
    void MarkForRefit(uint32_t node);
    void RefitMarked(const AABBTreeBuilder& builder);

    /// The root first. Children come after their parent.
    std::span<const Node> GetNodes() const { return nodes; }
    Primitives GetPrimitives(const Node& node) const {
        return Primitives(indices).subspan(node.firstPrimitive, node.primitiveCount);
    }

    /// Whether every leaf holds exactly one primitive.
    bool IsComplete() const { return nodes.size() + 1 == 2 * indices.size(); }

    /// Renames the primitives of a complete tree 0, 1, 2, ... so that sibling leaves get consecutive numbers.
    /// Returns the former number of each.
    GeoScratch<uint32_t> RenumberLeaves();

    /// Visits the nodes depth first. `visit` returns whether to go below a node.
    void WalkDepth(FunctionRef<bool(const Node&)> visit) const;

    /// Visits the leaves whose boxes pass `touches`, until `visit` returns false. Returns whether it came to the end.
    bool WalkTouched(FunctionRef<bool(const PhBounds3&)> touches, FunctionRef<bool(Primitives)> visit) const;

    /// The same for the leaves along a ray, nearer child first. `visit` may lower `maxDistance` as it goes.
    bool WalkRay(const PhRay& ray, const float& maxDistance, FunctionRef<bool(Primitives)> visit) const;

    /// Reports the primitives of whole subtrees inside the region, and of leaves that it cuts.
    void CullPlanes(const PlaneSet& planes, FunctionRef<void(Primitives, bool cut)> report) const;

private:
    void buildSubtree(uint32_t node, const AABBTreeBuilder& builder, const PhBounds3& rootBox);
    void subdivide(uint32_t node, const AABBTreeBuilder& builder);
    void refitNode(Node& node, const AABBTreeBuilder& builder);
    void cullSubtree(const Node& node, const PlaneSet& planes, PlaneSet::Mask mask,
                     FunctionRef<void(Primitives, bool cut)> report) const;

    GeoContainer<uint32_t> indices;
    GeoContainer<Node> nodes;
    GeoContainer<bool> refitMarks;
    uint32_t nextToBuild = 0;  ///< In a progressive build, the nodes from here on wait for their turn.
};

}  // namespace ph::Spatial
