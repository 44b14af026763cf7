/*
 * Builds a binary tree of boxes over numbered primitives, refits it and walks it for rays and
 * planes. The nodes lie in one array, siblings side by side and after their parent, and each
 * covers a range of the shared index array that its children divide between them. Build does all
 * the work at once; after BeginBuild, which leaves just the root, ContinueBuild is called until it
 * returns false.
 */
#include "physics/spatial/AABBTree.h"

#include <numeric>
#include <utility>

#include "physics/foundation/Report.h"

namespace ph::Spatial {
namespace {

// The clamp stretches boxes to a plane outside the root box: with a root from 0 to 10 and a value
// of -5, each box starts at -5 on that axis before the inflation. A value within the root's range
// changes nothing.
PhBounds3 padded(PhBounds3 box, const TreeSettings& settings, const PhBounds3& rootBox) {
    if (settings.clamp) {
        const auto [axis, value] = *settings.clamp;
        if (value < rootBox.min[axis]) box.min[axis] = value;
        if (value > rootBox.max[axis]) box.max[axis] = value;
    }
    return box.fattened(settings.inflation);
}

}  // namespace

bool AABBTree::Build(const AABBTreeBuilder& builder) {
    if (!BeginBuild(builder)) return false;
    buildSubtree(0, builder, builder.BoundPrimitives(indices));
    nextToBuild = static_cast<uint32_t>(nodes.size());
    return true;
}

bool AABBTree::BeginBuild(const AABBTreeBuilder& builder) {
    const uint32_t count = builder.GetPrimitiveCount();
    indices.resize(count);
    std::iota(indices.begin(), indices.end(), 0);
    nodes.clear();
    refitMarks.clear();
    nextToBuild = 0;
    primitiveTotal = 0;
    if (count == 0) return false;

    // No split leaves a side empty, so this is all the tree can need.
    nodes.reserve(2 * size_t{count} - 1);
    refitMarks.reserve(nodes.capacity());
    nodes.push_back({.primitiveCount = count});
    return true;
}

// The budget counts primitives and is tested before each node, so a node can overshoot it: with 10
// for a root of 100, the call handles just the root.
bool AABBTree::ContinueBuild(const AABBTreeBuilder& builder, uint32_t budget) {
    for (uint32_t spent = 0; spent < budget && nextToBuild < nodes.size(); ++nextToBuild) {
        nodes[nextToBuild].box = builder.BoundPrimitives(GetPrimitives(nodes[nextToBuild]));
        spent += nodes[nextToBuild].primitiveCount;
        subdivide(nextToBuild, builder);
    }
    return nextToBuild < nodes.size();
}

void AABBTree::buildSubtree(uint32_t node, const AABBTreeBuilder& builder, const PhBounds3& rootBox) {
    nodes[node].box = padded(builder.BoundPrimitives(GetPrimitives(nodes[node])), builder.settings, rootBox);
    subdivide(node, builder);
    if (nodes[node].IsLeaf()) return;
    buildSubtree(nodes[node].firstChild, builder, rootBox);
    buildSubtree(nodes[node].firstChild + 1, builder, rootBox);
}

void AABBTree::subdivide(uint32_t node, const AABBTreeBuilder& builder) {
    const uint32_t first = nodes[node].firstPrimitive;
    const uint32_t count = nodes[node].primitiveCount;
    primitiveTotal += count;
    // Split reads the node's box, so callers set it first. Zero leaves a leaf. A node with 6
    // primitives from slot 4 and a split of 2 gets children with slots 4 to 5 and 6 to 9.
    const uint32_t firstCount = builder.Split(std::span(indices).subspan(first, count), nodes[node].box);
    if (firstCount == 0) return;

    nodes[node].firstChild = static_cast<uint32_t>(nodes.size());
    nodes.push_back({.parent = node, .firstPrimitive = first, .primitiveCount = firstCount});
    nodes.push_back({.parent = node, .firstPrimitive = first + firstCount, .primitiveCount = count - firstCount});
}

void AABBTree::refitNode(Node& node, const AABBTreeBuilder& builder) {
    if (node.IsLeaf()) {
        node.box = builder.BoundPrimitives(GetPrimitives(node));
    } else {
        node.box = nodes[node.firstChild].box;
        node.box.include(nodes[node.firstChild + 1].box);
    }
}

// Children have higher numbers than their parent, so going backwards refits both before the parent
// joins their boxes.
void AABBTree::Refit(const AABBTreeBuilder& builder) {
    for (size_t node = nodes.size(); node-- > 0;) refitNode(nodes[node], builder);
}

// The climb to the root stops at a marked node, since its ancestors were marked with it.
void AABBTree::MarkForRefit(uint32_t node) {
    if (node >= nodes.size()) return PhReportAssertFailure("index<mTotalNbNodes");
    refitMarks.resize(nodes.size());
    for (; !refitMarks[node]; node = nodes[node].parent) refitMarks[node] = true;
}

void AABBTree::RefitMarked(const AABBTreeBuilder& builder) {
    for (size_t node = refitMarks.size(); node-- > 0;) {
        if (refitMarks[node]) refitNode(nodes[node], builder);
    }
    // Emptied, so that the next resize fills it with false.
    refitMarks.clear();
}

// For a leaf of one slot. kNoPrimitive empties the leaf but keeps its node, and the box stays as
// it was until a refit.
void AABBTree::SetLeafPrimitive(uint32_t leaf, uint32_t primitive) {
    indices[nodes[leaf].firstPrimitive] = primitive;
    nodes[leaf].primitiveCount = primitive == kNoPrimitive ? 0 : 1;
}

// Leaves that held 7, 2 and 5 now hold 0, 1 and 2, and the result is 7, 2, 5. Only a leaf's first
// slot is renumbered, so this suits leaves of one primitive.
GeoScratch<uint32_t> AABBTree::RenumberLeaves() {
    GeoScratch<uint32_t> former;
    former.reserve(indices.size());
    for (const Node& node : nodes) {
        if (!node.IsLeaf()) continue;
        former.push_back(std::exchange(indices[node.firstPrimitive], static_cast<uint32_t>(former.size())));
    }
    return former;
}

// False from visit skips what lies below that node; the walk goes on elsewhere.
void AABBTree::WalkDepth(FunctionRef<bool(const Node&)> visit) const {
    if (!nodes.empty()) walkDepth(nodes[0], visit);
}

void AABBTree::walkDepth(const Node& node, FunctionRef<bool(const Node&)> visit) const {
    if (!visit(node) || node.IsLeaf()) return;
    walkDepth(nodes[node.firstChild], visit);
    walkDepth(nodes[node.firstChild + 1], visit);
}

// False only if visit stopped the walk. The distance is a reference, so a visitor that shortens it
// on a hit prunes the rest.
bool AABBTree::WalkRay(const RaySlabs& ray, const float& maxDistance, FunctionRef<bool(Primitives)> visit) const {
    return nodes.empty() || !ray.touches(nodes[0].box, maxDistance) || walkRayBelow(&nodes[0], ray, maxDistance, visit);
}

/// The ray is known to touch `node`. The walk recurses only where it touches both children.
bool AABBTree::walkRayBelow(const Node* node, const RaySlabs& ray, const float& maxDistance,
                            const FunctionRef<bool(Primitives)>& visit) const {
    while (!node->IsLeaf()) {
        const Node* children = &nodes[node->firstChild];
        const std::optional<float> first = ray.entryInto(children[0].box, maxDistance);
        const std::optional<float> second = ray.entryInto(children[1].box, maxDistance);
        if (first && second) {
            const int nearer = *second < *first ? 1 : 0;
            if (!walkRayBelow(&children[nearer], ray, maxDistance, visit)) return false;
            // With entries at 2 and 5, a hit at 3 in the nearer child rules out the farther one.
            if (std::max(*first, *second) > maxDistance) return true;
            node = &children[1 - nearer];
        } else if (first || second) {
            node = &children[first ? 0 : 1];
        } else {
            return true;
        }
    }
    return visit(GetPrimitives(*node));
}

void AABBTree::CullPlanes(const PlaneSet& planes, FunctionRef<void(Primitives, bool cut)> report) const {
    if (!nodes.empty()) cullSubtree(nodes[0], planes, planes.allPlanes(), report);
}

// The mask holds the planes that still matter: a child lies inside its parent, so planes that do
// not cut the parent are not tested again. When none cuts, the node's whole range is reported
// without going down.
void AABBTree::cullSubtree(const Node& node, const PlaneSet& planes, PlaneSet::Mask mask,
                           FunctionRef<void(Primitives, bool cut)> report) const {
    const std::optional<PlaneSet::Mask> cutting = planes.cull(node.box, mask);
    if (!cutting) return;
    if (*cutting == 0 || node.IsLeaf()) return report(GetPrimitives(node), *cutting != 0);
    cullSubtree(nodes[node.firstChild], planes, *cutting, report);
    cullSubtree(nodes[node.firstChild + 1], planes, *cutting, report);
}

}  // namespace ph::Spatial
