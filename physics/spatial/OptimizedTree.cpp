#include "physics/spatial/OptimizedTree.h"

#include <utility>

#include "physics/spatial/StacklessNode.h"

namespace ph::Spatial {
namespace {

template <typename T>
PhVec3 toVector(const T (&values)[3]) {
    return {static_cast<float>(values[0]), static_cast<float>(values[1]), static_cast<float>(values[2])};
}

/// Stores boxes as they are.
struct FloatCodec {
    using Box = FloatBox;

    void fit(const AABBTree&, bool) {}
    void save(ChunkWriter&) const {}
    void load(ChunkReader&) {}

    Box encode(const PhBounds3& bounds) const {
        const PhVec3 center = bounds.center();
        const PhVec3 extents = bounds.extents();
        return {{center.x, center.y, center.z}, {extents.x, extents.y, extents.z}};
    }

    PhBounds3 decode(const Box& box) const {
        return PhBounds3::fromCenterExtents(toVector(box.center), toVector(box.extents));
    }
};

/// Stores boxes in 16 bits a coordinate, so that the decoded box always contains the real one.
struct QuantizingCodec {
    using Box = QuantizedBox;
    static constexpr float kSteps = INT16_MAX;

    /// Chooses the steps from the largest values among the nodes that will be stored.
    void fit(const AABBTree& source, bool withLeaves) {
        PhVec3 largestCenter;
        PhVec3 largestExtents;
        for (const AABBTree::Node& node : source.GetNodes()) {
            if (node.IsLeaf() && !withLeaves) continue;
            largestCenter = maximum(largestCenter, absolute(node.box.center()));
            largestExtents = maximum(largestExtents, node.box.extents());
        }
        centerStep = largestCenter / kSteps;
        // The extents must be able to make up for a rounded centre, even along the normal of a flat mesh.
        extentsStep = maximum(largestExtents, centerStep * 2) / kSteps;
    }

    void save(ChunkWriter& writer) const {
        for (const PhVec3& step : {centerStep, extentsStep}) {
            for (int axis = 0; axis < 3; ++axis) writer.Write(step[axis]);
        }
    }

    void load(ChunkReader& reader) {
        for (PhVec3* step : {&centerStep, &extentsStep}) {
            for (int axis = 0; axis < 3; ++axis) (*step)[axis] = reader.Read<float>();
        }
    }

    Box encode(const PhBounds3& bounds) const {
        Box box;
        for (int axis = 0; axis < 3; ++axis) {
            box.center[axis] = static_cast<int16_t>(wholeSteps(bounds.center()[axis], centerStep[axis], INT16_MAX));
            const float center = box.center[axis] * centerStep[axis];
            const auto encloses = [&](int steps) {
                const float extent = static_cast<float>(steps) * extentsStep[axis];
                return center - extent <= bounds.min[axis] && center + extent >= bounds.max[axis];
            };
            const float reach = std::max(center - bounds.min[axis], bounds.max[axis] - center);
            int steps = wholeSteps(reach, extentsStep[axis], UINT16_MAX);
            while (steps < UINT16_MAX && !encloses(steps)) ++steps;
            box.extents[axis] = static_cast<uint16_t>(steps);
        }
        return box;
    }

    PhBounds3 decode(const Box& box) const {
        return PhBounds3::fromCenterExtents(multiply(toVector(box.center), centerStep),
                                            multiply(toVector(box.extents), extentsStep));
    }

    static int wholeSteps(float value, float step, int limit) {
        return step > 0 ? std::clamp(PhFloatTruncate(value / step), -limit, limit) : 0;
    }

    PhVec3 centerStep;
    PhVec3 extentsStep;
};

template <typename Codec, bool NoLeaf>
class StacklessTree final : public AABBOptimizedTree {
public:
    bool Build(const AABBTree& source) override {
        if (!source.IsComplete() || (NoLeaf && !hasConsecutiveSiblings(source))) return false;
        const AABBTree::Node& root = source.GetNodes()[0];
        codec.fit(source, !NoLeaf);
        nodes.clear();
        nodes.reserve(nodeCountFor(root.primitiveCount));
        append(source, root);
        return true;
    }

    void Walk(FunctionRef<bool(const PhBounds3&)> touches, FunctionRef<bool(uint32_t)> visit) const override {
        for (size_t index = 0; index < nodes.size(); ++index) {
            const Node& node = nodes[index];
            if (!touches(codec.decode(node.box))) {
                index += node.nodesBelow();
                continue;
            }
            for (uint32_t i = 0; i < node.primitiveCount(); ++i) {
                if (!visit(firstPrimitive(node) + i)) return;
            }
        }
    }

    void Save(ChunkWriter& writer) const override {
        writer.Write(static_cast<uint32_t>(nodes.size()));
        for (const Node& node : nodes) forEachField(node, [&](auto value) { writer.Write(value); });
        codec.save(writer);
    }

    bool Load(ChunkReader& reader, uint32_t maxPrimitives) override {
        const auto count = reader.Read<uint32_t>();
        if (count == 0 || count > nodeCountFor(maxPrimitives)) return false;

        nodes.resize(count);
        for (uint32_t index = 0; index < count; ++index) {
            forEachField(nodes[index], [&]<typename T>(T& value) { value = reader.Read<T>(); });
            if (nodes[index].nodesBelow() >= count - index) return false;
        }
        codec.load(reader);
        return reader.IsGood();
    }

    bool NamesOnlyPrimitivesBelow(uint32_t count) const override {
        return std::ranges::all_of(nodes, [count](const Node& node) {
            return node.primitiveCount() == 0 || firstPrimitive(node) + node.primitiveCount() <= count;
        });
    }

    size_t GetNodeBytes() const override { return nodes.size() * sizeof(Node); }

private:
    using Node = std::conditional_t<NoLeaf, NoLeafNode<typename Codec::Box>, CollisionNode<typename Codec::Box>>;

    static size_t nodeCountFor(size_t primitives) { return NoLeaf ? primitives - 1 : 2 * primitives - 1; }
    static uint32_t firstPrimitive(const Node& node) { return node.data & NodeData::kPrimitiveMask; }

    static uint32_t leafData(const AABBTree& source, const AABBTree::Node& leaf) {
        return source.GetPrimitives(leaf)[0] | NodeData::kHasPrimitive;
    }

    static bool hasConsecutiveSiblings(const AABBTree& source) {
        const auto all = source.GetNodes();
        for (size_t first = 1; first < all.size(); first += 2) {
            const bool bothLeaves = all[first].IsLeaf() && all[first + 1].IsLeaf();
            if (bothLeaves && leafData(source, all[first]) + 1 != leafData(source, all[first + 1])) return false;
        }
        return all.size() > 1;
    }

    /// Appends the nodes of a subtree and returns the number of its root.
    uint32_t append(const AABBTree& source, const AABBTree::Node& from) {
        const auto index = static_cast<uint32_t>(nodes.size());
        nodes.emplace_back();
        Node node{};
        node.box = codec.encode(from.box);
        if (from.IsLeaf()) {
            node.data = leafData(source, from);
        } else if constexpr (NoLeaf) {
            node.data = appendInnerChildren(source, from);
        } else {
            node.data = append(source, source.GetNodes()[from.firstChild]);
            node.secondChild = append(source, source.GetNodes()[from.firstChild + 1]);
        }
        node.escape = static_cast<uint32_t>(nodes.size()) - index - 1;
        nodes[index] = node;
        return index;
    }

    /// Returns the data word that stands for the children that are leaves.
    uint32_t appendInnerChildren(const AABBTree& source, const AABBTree::Node& parent) {
        uint32_t data = NodeData::kOnlyInnerChildren;
        for (const AABBTree::Node& child : source.GetNodes().subspan(parent.firstChild, 2)) {
            if (!child.IsLeaf()) {
                append(source, child);
            } else if (data == NodeData::kOnlyInnerChildren) {
                data = leafData(source, child);
            } else {
                data |= NodeData::kHasNextPrimitive;
            }
        }
        return data;
    }

    GeoContainer<Node> nodes;
    Codec codec;
};

template <typename Codec>
std::unique_ptr<AABBOptimizedTree> createWith(bool noLeaf) {
    if (noLeaf) return std::make_unique<StacklessTree<Codec, true>>();
    return std::make_unique<StacklessTree<Codec, false>>();
}

}  // namespace

std::unique_ptr<AABBOptimizedTree> AABBOptimizedTree::Create(TreeLayout layout) {
    return layout.quantized ? createWith<QuantizingCodec>(layout.noLeaf) : createWith<FloatCodec>(layout.noLeaf);
}

}  // namespace ph::Spatial
