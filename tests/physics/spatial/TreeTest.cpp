/*
 * Checks box trees from building through refitting to their saved form. Random boxes drive the
 * first test, which takes one tree through a stepwise build, a full build, a partial refit and a
 * full refit, and compares it with the source boxes after each. Rows of four cubes drive the
 * others, where node boxes and saved links can be worked out by hand. Saving starts from a source
 * tree with one primitive to a leaf, and the nodes are read back raw.
 */
#include <gmock/gmock.h>

#include "physics/geo/BlockArray.h"
#include "physics/spatial/OptimizedTree.h"
#include "physics/spatial/StacklessNode.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using namespace Spatial;
using testing::ElementsAre;

/// Every leaf is exactly the box of its one primitive, every parent the union of its children, and nothing is lost.
void expectTight(const AABBTree& tree, const std::vector<PhBounds3>& boxes) {
    // A failed ASSERT returns from this function only, so the calling test still goes on to its
    // next stage.
    ASSERT_TRUE(tree.IsComplete());
    std::vector<int> visits(boxes.size());
    for (const AABBTree::Node& node : tree.GetNodes()) {
        PhBounds3 expected;
        for (const uint32_t primitive : tree.GetPrimitives(node)) expected.include(boxes[primitive]);
        ASSERT_EQ(node.box, expected);
        if (node.IsLeaf()) ++visits[tree.GetPrimitives(node)[0]];
    }
    EXPECT_THAT(visits, testing::Each(1));
}

// Cube i covers x from i - 0.5 to i + 0.5, so neighbours share a face and four cubes span -0.5 to
// 3.5.
std::vector<PhBounds3> cubesAlongX(int count) {
    std::vector<PhBounds3> boxes;
    for (int i = 0; i < count; ++i) boxes.push_back(PhBounds3::fromCenterExtents(kAxisX * i, PhVec3(0.5f)));
    return boxes;
}

TEST(AABBTree, StaysTightUnderEveryRuleThroughBuildsAndRefits) {
    using enum SplitRule;
    RandomGeometry random(10);
    for (const SplitRule rule : {kLongestExtent, kMaxVariance, kMostBalanced, kTryAxes, kHalve}) {
        // The first five are identical, and no plane can divide them.
        std::vector<PhBounds3> boxes(100, random.bounds());
        std::generate(boxes.begin() + 5, boxes.end(), [&] { return random.bounds(); });
        const AABBTreeOfAABBsBuilder builder(boxes, {.rules = rule});

        AABBTree tree;
        ASSERT_TRUE(tree.BeginBuild(builder));
        // Starts at 1 because the loop does not count the last call, which returns false. At one
        // node to a call, 100 boxes in single leaves make 199 nodes and 199 calls.
        size_t calls = 1;
        while (tree.ContinueBuild(builder, 1)) ++calls;
        EXPECT_EQ(calls, tree.GetNodes().size());
        expectTight(tree, boxes);

        ASSERT_TRUE(tree.Build(builder));
        expectTight(tree, boxes);

        for (uint32_t node = 0; node < tree.GetNodes().size(); node += 7) {
            if (!tree.GetNodes()[node].IsLeaf()) continue;
            // The refit uses the same builder, so it must see this change. The element is
            // overwritten in place and the vector never changes size.
            boxes[tree.GetPrimitives(tree.GetNodes()[node])[0]] = random.bounds();
            tree.MarkForRefit(node);
        }
        tree.RefitMarked(builder);
        expectTight(tree, boxes);

        // Primitive numbers now stand for other boxes, so a full refit is needed instead of marked
        // nodes.
        std::ranges::reverse(boxes);
        tree.Refit(builder);
        expectTight(tree, boxes);
    }
}

TEST(AABBTree, ClampsAndInflatesEveryNode) {
    const std::vector<PhBounds3> boxes = cubesAlongX(4);
    AABBTree tree;
    // Node 1 holds cubes 2 and 3, which span x from 1.5 to 3.5. The clamp lowers the bottom to y =
    // -100 first, then the inflation adds 1 on each side: x from 0.5 to 4.5 and y from -101 to
    // 1.5.
    tree.Build(AABBTreeOfAABBsBuilder(boxes, {.limit = 2, .clamp = BoxClamp{1, -100}, .inflation = 1}));
    ASSERT_EQ(tree.GetNodes().size(), 3u);
    EXPECT_EQ(tree.GetNodes()[1].box, (PhBounds3{{0.5f, -101, -1.5f}, {4.5f, 1.5f, 1.5f}}));
    EXPECT_FALSE(AABBOptimizedTree({}).Build(tree)) << "it is not complete";
}

/// The data word and the escape count of every saved node.
template <typename Node>
std::vector<std::pair<uint32_t, uint32_t>> savedLinks(const AABBTree& source, TreeLayout layout) {
    AABBOptimizedTree tree(layout);
    EXPECT_TRUE(tree.Build(source));
    GeoBlockArray stream;
    ChunkWriter writer(stream, std::endian::native);
    tree.Save(writer);

    // Reading the node count leaves the stream at the node array, which is copied as raw bytes.
    // That works because the writer used native byte order and `Node` matches the saved layout.
    std::vector<Node> nodes(ChunkReader(stream).Read<uint32_t>());
    EXPECT_TRUE(stream.ReadBuffer(std::as_writable_bytes(std::span(nodes))));
    std::vector<std::pair<uint32_t, uint32_t>> links;
    for (const Node& node : nodes) links.emplace_back(node.data, node.escape);
    return links;
}

TEST(OptimizedTree, SavesItsNodesDepthFirstWithEscapeCounts) {
    using testing::Pair;
    const std::vector<PhBounds3> boxes = cubesAlongX(4);
    AABBTree source;
    source.Build(AABBTreeOfAABBsBuilder(boxes));
    EXPECT_FALSE(AABBOptimizedTree({.noLeaf = true}).Build(source)) << "siblings are not consecutive";
    source.RenumberLeaves();

    // The escape count is the number of nodes below, so a walk that skips node 1 lands on 1 + 2 +
    // 1 = 4. Inner nodes hold the index of their first child, and leaves hold their primitive with
    // the top bit set.
    EXPECT_THAT(savedLinks<CollisionNode<FloatBox>>(source, {.quantized = false, .noLeaf = false}),
                ElementsAre(Pair(1, 6), Pair(2, 2), Pair(0x80000000, 0), Pair(0x80000001, 0), Pair(5, 2),
                            Pair(0x80000002, 0), Pair(0x80000003, 0)));
    // Only the three inner nodes remain. Each of the lower two stands for a pair of primitives and
    // names the first, 0 or 2, which is why siblings must be consecutive.
    EXPECT_THAT(savedLinks<NoLeafNode<QuantizedBox>>(source, {.quantized = true, .noLeaf = true}),
                ElementsAre(Pair(0xDEAD, 2), Pair(0xC0000000, 0), Pair(0xC0000002, 0)));
}

}  // namespace
}  // namespace ph::test
