#pragma once

#include <cstdint>

// The nodes of the optimized trees, laid out in memory as they are in cooked data.

namespace ph::Spatial {

struct FloatBox {
    float center[3];
    float extents[3];
};

/// In steps whose sizes the tree keeps.
struct QuantizedBox {
    int16_t center[3];
    uint16_t extents[3];
};

/// The word of a node that says which primitives lie directly in it.
struct NodeData {
    static constexpr uint32_t kHasPrimitive = 0x80000000;
    static constexpr uint32_t kHasNextPrimitive = 0x40000000;  ///< No-leaf layouts: the following number as well.
    static constexpr uint32_t kPrimitiveMask = 0x3FFFFFFF;
    static constexpr uint32_t kOnlyInnerChildren = 0xDEAD;  ///< No-leaf layouts: the whole word of such a node.
};

/// One node for each node of the source tree.
template <typename Box>
struct CollisionNode {
    static constexpr bool kNoLeaf = false;

    Box box;
    uint32_t data;  ///< A leaf's primitive, else the number of the first child.
    uint32_t secondChild;
    uint32_t escape;  ///< Nodes below this one.

    uint32_t firstPrimitive() const { return data & NodeData::kPrimitiveMask; }
    uint32_t primitiveCount() const { return (data & NodeData::kHasPrimitive) != 0 ? 1 : 0; }
    bool hasNodesBelow() const { return primitiveCount() == 0; }
};

/// One node for each inner node of the source tree.
template <typename Box>
struct NoLeafNode {
    static constexpr bool kNoLeaf = true;

    Box box;
    uint32_t data;
    uint32_t escape;

    uint32_t firstPrimitive() const { return data & NodeData::kPrimitiveMask; }

    uint32_t primitiveCount() const {
        if ((data & NodeData::kHasPrimitive) == 0) return 0;
        return (data & NodeData::kHasNextPrimitive) != 0 ? 2 : 1;
    }

    bool hasNodesBelow() const { return primitiveCount() < 2; }
};

static_assert(sizeof(CollisionNode<FloatBox>) == 36 && sizeof(CollisionNode<QuantizedBox>) == 24);
static_assert(sizeof(NoLeafNode<FloatBox>) == 32 && sizeof(NoLeafNode<QuantizedBox>) == 20);

/// Calls `visit` with every number of a node, in stored order.
template <typename Node, typename Visit>
void forEachField(Node& node, Visit visit) {
    for (auto& value : node.box.center) visit(value);
    for (auto& value : node.box.extents) visit(value);
    visit(node.data);
    if constexpr (requires { node.secondChild; }) visit(node.secondChild);
    visit(node.escape);
}

}  // namespace ph::Spatial
