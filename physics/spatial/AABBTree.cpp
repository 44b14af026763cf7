#include "physics/spatial/AABBTree.h"

#include <numeric>
#include <utility>

#include "physics/foundation/Report.h"
#include "physics/geo/Overlap.h"

namespace ph::Spatial {
namespace {

using Node = AABBTree::Node;

PhBounds3 padded(PhBounds3 box, const TreeSettings& settings, const PhBounds3& rootBox) {
    if (settings.clamp) {
        const auto [axis, value] = *settings.clamp;
        if (value < rootBox.min[axis]) box.min[axis] = value;
        if (value > rootBox.max[axis]) box.max[axis] = value;
    }
    return box.fattened(settings.inflation);
}

/// The depth-first walk behind every query. `enters` prunes a subtree, `secondFirst` orders two siblings, and a false
/// from `visitLeaf` ends the walk.
template <typename Enters, typename SecondFirst, typename VisitLeaf>
bool descend(std::span<const Node> nodes, uint32_t index, const Enters& enters, const SecondFirst& secondFirst,
             const VisitLeaf& visitLeaf) {
    if (index >= nodes.size() || !enters(nodes[index])) return true;
    if (nodes[index].IsLeaf()) return visitLeaf(nodes[index]);

    uint32_t near = nodes[index].firstChild;
    uint32_t far = near + 1;
    if (secondFirst(nodes[near], nodes[far])) std::swap(near, far);
    return descend(nodes, near, enters, secondFirst, visitLeaf) && descend(nodes, far, enters, secondFirst, visitLeaf);
}

constexpr auto kInOrder = [](const Node&, const Node&) { return false; };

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
    if (count == 0) return false;

    // No split leaves a side empty, so this is all the tree can need.
    nodes.reserve(2 * size_t{count} - 1);
    nodes.push_back({.primitiveCount = count});
    return true;
}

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

void AABBTree::Refit(const AABBTreeBuilder& builder) {
    for (size_t node = nodes.size(); node-- > 0;) refitNode(nodes[node], builder);
}

void AABBTree::MarkForRefit(uint32_t node) {
    if (node >= nodes.size()) return PhReportAssertFailure("index<mTotalNbNodes");
    refitMarks.resize(nodes.size());
    for (; !refitMarks[node]; node = nodes[node].parent) refitMarks[node] = true;
}

void AABBTree::RefitMarked(const AABBTreeBuilder& builder) {
    for (size_t node = refitMarks.size(); node-- > 0;) {
        if (refitMarks[node]) refitNode(nodes[node], builder);
    }
    refitMarks.clear();
}

GeoScratch<uint32_t> AABBTree::RenumberLeaves() {
    GeoScratch<uint32_t> former;
    former.reserve(indices.size());
    for (const Node& node : nodes) {
        if (!node.IsLeaf()) continue;
        former.push_back(std::exchange(indices[node.firstPrimitive], static_cast<uint32_t>(former.size())));
    }
    return former;
}

void AABBTree::WalkDepth(FunctionRef<bool(const Node&)> visit) const {
    descend(nodes, 0, visit, kInOrder, [](const Node&) { return true; });
}

bool AABBTree::WalkTouched(FunctionRef<bool(const PhBounds3&)> touches, FunctionRef<bool(Primitives)> visit) const {
    const auto enters = [&](const Node& node) { return touches(node.box); };
    return descend(nodes, 0, enters, kInOrder, [&](const Node& leaf) { return visit(GetPrimitives(leaf)); });
}

bool AABBTree::WalkRay(const PhRay& ray, const float& maxDistance, FunctionRef<bool(Primitives)> visit) const {
    const auto enters = [&](const Node& node) { return PhRayAABBOverlap(ray, maxDistance, node.box); };
    const auto secondIsNearer = [&](const Node& first, const Node& second) {
        return dot(ray.dir, first.box.center() - second.box.center()) > 0;
    };
    return descend(nodes, 0, enters, secondIsNearer, [&](const Node& leaf) { return visit(GetPrimitives(leaf)); });
}

void AABBTree::CullPlanes(const PlaneSet& planes, FunctionRef<void(Primitives, bool cut)> report) const {
    if (!nodes.empty()) cullSubtree(nodes[0], planes, planes.allPlanes(), report);
}

void AABBTree::cullSubtree(const Node& node, const PlaneSet& planes, PlaneSet::Mask mask,
                           FunctionRef<void(Primitives, bool cut)> report) const {
    const std::optional<PlaneSet::Mask> cutting = planes.cull(node.box, mask);
    if (!cutting) return;
    if (*cutting == 0 || node.IsLeaf()) return report(GetPrimitives(node), *cutting != 0);
    cullSubtree(nodes[node.firstChild], planes, *cutting, report);
    cullSubtree(nodes[node.firstChild + 1], planes, *cutting, report);
}

}  // namespace ph::Spatial
