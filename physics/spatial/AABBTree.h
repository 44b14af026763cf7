#pragma once

#include "physics/foundation/FunctionRef.h"
#include "physics/geo/GeoContainer.h"
#include "physics/geo/PlaneSet.h"
#include "physics/geo/RaySlabs.h"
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

    /// Stands where the primitive of a dead leaf was, in the ranges of that leaf's ancestors.
    static constexpr uint32_t kNoPrimitive = UINT32_MAX;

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

    /// Renames the one primitive of a leaf. `kNoPrimitive` kills the leaf, whose box is empty from its next refit on.
    void SetLeafPrimitive(uint32_t leaf, uint32_t primitive);

    /// The primitives of all nodes built so far, summed: the work of the build, in the units of its budget.
    uint32_t GetPrimitiveTotal() const { return primitiveTotal; }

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
    template <typename Touches, typename Visit>
    bool WalkTouched(const Touches& touches, const Visit& visit) const {
        return nodes.empty() || walkTouched(nodes[0], touches, visit);
    }

    /// The same for the leaves along a ray, nearer child first. `visit` may lower `maxDistance` as it goes.
    bool WalkRay(const RaySlabs& ray, const float& maxDistance, FunctionRef<bool(Primitives)> visit) const;

    /// Reports the primitives of whole subtrees inside the region, and of leaves that it cuts.
    void CullPlanes(const PlaneSet& planes, FunctionRef<void(Primitives, bool cut)> report) const;

private:
    template <typename Touches, typename Visit>
    bool walkTouched(const Node& node, const Touches& touches, const Visit& visit) const {
        if (!touches(node.box)) return true;
        if (node.IsLeaf()) return visit(GetPrimitives(node));
        return walkTouched(nodes[node.firstChild], touches, visit) &&
               walkTouched(nodes[node.firstChild + 1], touches, visit);
    }

    bool walkRayBelow(const Node* node, const RaySlabs& ray, const float& maxDistance,
                      const FunctionRef<bool(Primitives)>& visit) const;
    void walkDepth(const Node& node, FunctionRef<bool(const Node&)> visit) const;
    void buildSubtree(uint32_t node, const AABBTreeBuilder& builder, const PhBounds3& rootBox);
    void subdivide(uint32_t node, const AABBTreeBuilder& builder);
    void refitNode(Node& node, const AABBTreeBuilder& builder);
    void cullSubtree(const Node& node, const PlaneSet& planes, PlaneSet::Mask mask,
                     FunctionRef<void(Primitives, bool cut)> report) const;

    GeoContainer<uint32_t> indices;
    GeoContainer<Node> nodes;
    GeoContainer<bool> refitMarks;
    uint32_t nextToBuild = 0;  ///< In a progressive build, the nodes from here on wait for their turn.
    uint32_t primitiveTotal = 0;
};

}  // namespace ph::Spatial
