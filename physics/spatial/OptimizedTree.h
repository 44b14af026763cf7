#pragma once

#include <array>
#include <optional>
#include <variant>

#include "physics/spatial/BoxCodecs.h"

namespace ph::Spatial {

struct TreeLayout {
    bool quantized = true;  ///< Boxes are stored in 16-bit integers, rounded outward.
    bool noLeaf = true;     ///< Leaves have no node of their own: they count as touched when their parent is.
};

/// A complete `AABBTree` packed into one immutable array in depth-first order. Every node knows the size of its
/// subtree, so a query is a single forward pass that skips what it misses, without a stack.
class AABBOptimizedTree {
public:
    /// An empty tree.
    explicit AABBOptimizedTree(TreeLayout layout);

    /// False, with nothing changed, unless `source` is complete. A no-leaf layout also needs at least two primitives,
    /// numbered by `AABBTree::RenumberLeaves`.
    bool Build(const AABBTree& source);

    /// Calls `visit(primitive)` for those whose `NodeBox` passes `touches`, until it returns false.
    template <typename Touches, typename Visit>
    void Walk(const Touches& touches, const Visit& visit) const {
        std::visit([&](const auto& packed) { packed.walk(touches, visit); }, storage);
    }

    /// What lies directly below a node: another, with its number, or a leaf with its primitive.
    struct Child {
        uint32_t index;
        uint32_t size;  ///< Nodes in its subtree; 0 for a leaf.
    };

    /// In the order of the walk. Nothing where damage has left a node without exactly two children.
    std::optional<std::array<Child, 2>> GetChildren(uint32_t node) const;

    void Save(ChunkWriter& writer) const;

    /// False when the data is cut short, has too many nodes for `maxPrimitives`, or links to a node that is missing.
    bool Load(ChunkReader& reader, uint32_t maxPrimitives);

    /// Whether every primitive that the tree names is below `count`.
    bool NamesOnlyPrimitivesBelow(uint32_t count) const;

    size_t GetNodeBytes() const;

private:
    template <typename Node, typename Codec>
    struct Packed {
        static size_t nodeCountFor(size_t primitives) { return Node::kNoLeaf ? primitives - 1 : 2 * primitives - 1; }

        template <typename Touches, typename Visit>
        void walk(const Touches& touches, const Visit& visit) const {
            const Node* const end = nodes.data() + nodes.size();
            for (const Node* node = nodes.data(); node != end; ++node) {
                if (!touches(codec.decode(node->box))) {
                    node += node->escape;
                    continue;
                }
                for (uint32_t i = 0; i < node->primitiveCount(); ++i) {
                    if (!visit(node->firstPrimitive() + i)) return;
                }
            }
        }

        std::optional<std::array<Child, 2>> childrenOf(uint32_t index) const;

        bool build(const AABBTree& source);
        bool load(ChunkReader& reader, uint32_t maxPrimitives);

        /// Appends the nodes of a subtree and returns the number of its root.
        uint32_t append(const AABBTree& source, const AABBTree::Node& from);
        /// Returns the data word that stands for the children that are leaves.
        uint32_t appendInnerChildren(const AABBTree& source, const AABBTree::Node& parent);

        GeoContainer<Node> nodes;
        Codec codec;
    };

    std::variant<Packed<CollisionNode<FloatBox>, FloatCodec>, Packed<CollisionNode<QuantizedBox>, QuantizingCodec>,
                 Packed<NoLeafNode<FloatBox>, FloatCodec>, Packed<NoLeafNode<QuantizedBox>, QuantizingCodec>>
        storage;
};

}  // namespace ph::Spatial
