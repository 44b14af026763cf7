/*
 * Turns the optimized tree, in which a node has two halves, into one with four boxes to a node.
 * The recursion runs down from the source's top, but a node is appended only once its parts are
 * done, so children precede their parent and boxes merge on the way up. A failure at any depth
 * travels up as an empty result and drops the whole tree.
 */
#include "physics/spatial/RayTree.h"

#include <algorithm>

#include "physics/spatial/OptimizedTree.h"

namespace ph::Spatial {

std::optional<RayTree> RayTree::Build(const Source& source) {
    RayTree tree;
    const std::optional<Part> top = tree.addSubtree(source, 0, 0);
    if (!top) return std::nullopt;
    tree.root = top->child;
    tree.nodes.shrink_to_fit();
    return tree;
}

/// Its four parts are the two halves of the source's node, with the larger ones divided again.
std::optional<RayTree::Part> RayTree::addSubtree(const Source& source, uint32_t top, uint32_t depth) {
    using SourceChild = AABBOptimizedTree::Child;
    constexpr uint32_t kLevelOfDividedLeaves = 1;
    // Subtrees reach depths 0 to 30 and a divided leaf adds one level: 32 in all. Each leaves at
    // most three branches open, which fits the 96 entries in `Walk`.
    if (depth == kMaxDepth - kLevelOfDividedLeaves) return std::nullopt;

    // The size of 1 only marks the top as divisible; 0 means a leaf.
    std::array<SourceChild, kLaneCount> children{SourceChild{.index = top, .size = 1}};
    size_t count = 1;
    while (count < children.size()) {
        const auto end = children.begin() + count;
        const auto largest = std::max_element(
            children.begin(), end, [](const SourceChild& a, const SourceChild& b) { return a.size < b.size; });
        if (largest->size == 0) break;
        const auto halves = source.tree.GetChildren(largest->index);
        if (!halves) return std::nullopt;
        // Keeps the source's order, on which the ranks rest: to divide A in [A, B], B moves up one
        // place and A's halves take the first two.
        std::copy_backward(largest + 1, end, end + 1);
        std::ranges::copy(*halves, largest);
        ++count;
    }

    std::array<Part, kLaneCount> parts;
    for (size_t i = 0; i < count; ++i) {
        if (children[i].size == 0) {
            parts[i] = addLeaf(source, source.rangeOf(children[i].index));
        } else {
            const std::optional<Part> below = addSubtree(source, children[i].index, depth + 1);
            if (!below) return std::nullopt;
            parts[i] = *below;
        }
    }
    return addNode(std::span(parts).first(count));
}

RayTree::Part RayTree::addLeaf(const Source& source, LeafRange triangles) {
    std::array<Part, kLaneCount> parts;
    // Five triangles make three shares, ending at 1, 3 and 5.
    const uint32_t count = std::min<uint32_t>((triangles.count + 1) / 2, kLaneCount);
    uint32_t first = 0;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t end = triangles.count * (i + 1) / count;
        const LeafRange share{triangles.first + first, end - first};
        // Counting up before use keeps number 0 for spare lanes.
        parts[i] = {source.bound(share), {kLeaf | ++leafCount, share.pack()}};
        first = end;
    }
    return count == 1 ? parts[0] : addNode(std::span(parts).first(count));
}

RayTree::Part RayTree::addNode(std::span<const Part> parts) {
    // The index must be read before the node is appended.
    Part whole{{}, {static_cast<uint32_t>(nodes.size()), 0}};
    Node& node = nodes.emplace_back();
    for (size_t lane = 0; lane < kLaneCount; ++lane) {
        // A spare lane has an empty box, which no ray touches. A ray that is not a number does, and finds a leaf.
        const Part part = lane < parts.size() ? parts[lane] : Part{{}, {kLeaf, 0}};
        for (int axis = 0; axis < 3; ++axis) {
            node.faces[axis][lane] = part.box.min[axis];
            node.faces[axis + 3][lane] = part.box.max[axis];
        }
        node.children[lane] = part.child;
        whole.box.include(part.box);
    }
    return whole;
}

}  // namespace ph::Spatial
