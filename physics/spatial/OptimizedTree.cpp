/*
 * Packs a source tree by recursion, each node claiming its slot before its children do, and stores
 * with each the number of nodes below it. The walk, the listing of children and the checks on
 * loading rest on that count. The public methods forward through `std::visit` to the one pairing
 * of node and codec picked at construction. That choice is not written to the stream, so data must
 * be loaded into a tree of the layout that saved it.
 */
#include "physics/spatial/OptimizedTree.h"

namespace ph::Spatial {
namespace {

uint32_t leafData(const AABBTree& source, const AABBTree::Node& leaf) {
    return source.GetPrimitives(leaf)[0] | NodeData::kHasPrimitive;
}

// A no-leaf node holds one primitive number and a flag for the number after it, so sibling leaves
// must be numbered in a row: 6 and 7 pass, 6 and 8 do not. Siblings lie side by side from node 1
// on, hence the step of two. A lone root is refused, as it has no parent to hold its leaf.
bool hasConsecutiveSiblings(const AABBTree& source) {
    const auto all = source.GetNodes();
    for (size_t first = 1; first < all.size(); first += 2) {
        const bool bothLeaves = all[first].IsLeaf() && all[first + 1].IsLeaf();
        if (bothLeaves && leafData(source, all[first]) + 1 != leafData(source, all[first + 1])) return false;
    }
    return all.size() > 1;
}

}  // namespace

template <typename Node, typename Codec>
std::optional<std::array<AABBOptimizedTree::Child, 2>> AABBOptimizedTree::Packed<Node, Codec>::childrenOf(
    uint32_t index) const {
    std::array<Child, 2> children;
    size_t count = 0;
    const auto addLeaves = [&](const Node& node) {
        for (uint32_t i = 0; i < node.primitiveCount(); ++i) children[count++] = {node.firstPrimitive() + i, 0};
    };
    if (Node::kNoLeaf) addLeaves(nodes[index]);
    // Children are found by hopping over whole subtrees. With leaf nodes and three primitives, a
    // root of escape 4 may have its first child at 1 with escape 2; the second is then at 4, and
    // the next hop lands on the end, 5.
    const uint32_t end = index + 1 + nodes[index].escape;
    uint32_t next = index + 1;
    for (; next < end && count < children.size(); next += nodes[next].escape + 1) {
        if (!Node::kNoLeaf && !nodes[next].hasNodesBelow()) {
            addLeaves(nodes[next]);
        } else {
            children[count++] = {next, nodes[next].escape + 1};
        }
    }
    // Damaged counts show up as a hop that misses the end or as a number of children other than
    // two.
    return next == end && count == children.size() ? std::optional(children) : std::nullopt;
}

template <typename Node, typename Codec>
bool AABBOptimizedTree::Packed<Node, Codec>::build(const AABBTree& source) {
    // Refusal comes before the codec or the nodes are touched, so a failed build keeps the former
    // tree.
    if (!source.IsComplete() || (Node::kNoLeaf && !hasConsecutiveSiblings(source))) return false;
    const AABBTree::Node& root = source.GetNodes()[0];
    codec.fit(source, !Node::kNoLeaf);
    nodes.clear();
    nodes.reserve(nodeCountFor(root.primitiveCount));
    append(source, root);
    return true;
}

template <typename Node, typename Codec>
uint32_t AABBOptimizedTree::Packed<Node, Codec>::append(const AABBTree& source, const AABBTree::Node& from) {
    const auto index = static_cast<uint32_t>(nodes.size());
    nodes.emplace_back();
    // Filled apart and stored last, because `escape` is known only when both subtrees have been
    // appended.
    Node node{};
    node.box = codec.encode(from.box);
    if (from.IsLeaf()) {
        node.data = leafData(source, from);
    } else if constexpr (Node::kNoLeaf) {
        node.data = appendInnerChildren(source, from);
    } else {
        node.data = append(source, source.GetNodes()[from.firstChild]);
        node.secondChild = append(source, source.GetNodes()[from.firstChild + 1]);
    }
    node.escape = static_cast<uint32_t>(nodes.size()) - index - 1;
    nodes[index] = node;
    return index;
}

template <typename Node, typename Codec>
uint32_t AABBOptimizedTree::Packed<Node, Codec>::appendInnerChildren(const AABBTree& source,
                                                                     const AABBTree::Node& parent) {
    uint32_t data = NodeData::kOnlyInnerChildren;
    for (const AABBTree::Node& child : source.GetNodes().subspan(parent.firstChild, 2)) {
        if (!child.IsLeaf()) {
            append(source, child);
        } else if (data == NodeData::kOnlyInnerChildren) {
            data = leafData(source, child);
        } else {
            // The second leaf needs no number of its own, since `build` has checked that it
            // follows the first.
            data |= NodeData::kHasNextPrimitive;
        }
    }
    return data;
}

template <typename Node, typename Codec>
bool AABBOptimizedTree::Packed<Node, Codec>::load(ChunkReader& reader, uint32_t maxPrimitives) {
    const auto count = reader.Read<uint32_t>();
    // Checked before the array is sized by it: 10 primitives allow 19 nodes, or 9 without leaf
    // nodes.
    if (count == 0 || count > nodeCountFor(maxPrimitives)) return false;

    nodes.resize(count);
    for (uint32_t index = 0; index < count; ++index) {
        Node& node = nodes[index];
        forEachField(node, [&]<typename T>(T& value) { value = reader.Read<T>(); });
        if (!node.hasNodesBelow()) node.escape = 0;  // The stored word of such a node means nothing.
        // Keeps every skip inside the array: of 5 nodes, number 3 may have at most one below it.
        if (node.escape >= count - index) return false;
    }
    codec.load(reader);
    // Running out of data is noticed only here, so after a failure the nodes may be partly
    // replaced.
    return reader.IsGood();
}

AABBOptimizedTree::AABBOptimizedTree(TreeLayout layout) {
    if (layout.noLeaf && layout.quantized) {
        storage = Packed<NoLeafNode<QuantizedBox>, QuantizingCodec>();
    } else if (layout.noLeaf) {
        storage = Packed<NoLeafNode<FloatBox>, FloatCodec>();
    } else if (layout.quantized) {
        // With neither option set, `storage` keeps the variant's first alternative, float boxes
        // with leaf nodes.
        storage = Packed<CollisionNode<QuantizedBox>, QuantizingCodec>();
    }
}

bool AABBOptimizedTree::Build(const AABBTree& source) {
    return std::visit([&](auto& packed) { return packed.build(source); }, storage);
}

std::optional<std::array<AABBOptimizedTree::Child, 2>> AABBOptimizedTree::GetChildren(uint32_t node) const {
    return std::visit([node](const auto& packed) { return packed.childrenOf(node); }, storage);
}

void AABBOptimizedTree::Save(ChunkWriter& writer) const {
    const auto save = [&](const auto& packed) {
        writer.Write(static_cast<uint32_t>(packed.nodes.size()));
        for (const auto& node : packed.nodes) forEachField(node, [&](auto value) { writer.Write(value); });
        packed.codec.save(writer);
    };
    std::visit(save, storage);
}

bool AABBOptimizedTree::Load(ChunkReader& reader, uint32_t maxPrimitives) {
    return std::visit([&](auto& packed) { return packed.load(reader, maxPrimitives); }, storage);
}

bool AABBOptimizedTree::NamesOnlyPrimitivesBelow(uint32_t count) const {
    const auto fits = [count](const auto& node) {
        // A node that names 6 and 7 needs a `count` of at least 8; one that names none passes.
        return node.primitiveCount() == 0 || node.firstPrimitive() + node.primitiveCount() <= count;
    };
    return std::visit([&](const auto& packed) { return std::ranges::all_of(packed.nodes, fits); }, storage);
}

size_t AABBOptimizedTree::GetNodeBytes() const {
    return std::visit([](const auto& packed) { return std::span(packed.nodes).size_bytes(); }, storage);
}

}  // namespace ph::Spatial
