#include "physics/cooking/triangle/ConvexPart.h"

#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

constexpr size_t kLargePart = 512;
constexpr uint32_t kTrianglesPerLeaf = 8;

/// A patch is ruled out only with room to spare for rounding.
constexpr float kSafeHeight = 0.9f * ConvexPart::kTolerance;

}  // namespace

float ConvexPart::Patch::mostInFrontOf(const PhPlane& plane) const {
    const float along = dot(plane.normal, axis);
    return plane.distance(center) + std::fabs(along) * halfThickness + (plane.normal - axis * along).length() * radius;
}

float ConvexPart::Patch::mostBehind(const PhVec3& point) const {
    return centerHeight + dot(axis, point - center) + normalSpread * distance(point, center);
}

ConvexPart::ConvexPart(std::span<const TriangleIndices> meshTriangles, std::span<const PhVec3> meshVertices)
    : triangles(meshTriangles), vertices(meshVertices) {
    planes.reserve(triangles.size());
    for (const TriangleIndices& indices : triangles)
        planes.push_back(ComputeTrianglePlane(triangleAt(indices, vertices)));
}

void ConvexPart::start(uint32_t seed) {
    ++part;
    members.assign({seed});
    memberVertices.assign(triangles[seed].begin(), triangles[seed].end());
}

bool ConvexPart::tryAdd(uint32_t triangle, uint32_t apex) {
    const bool large = members.size() >= kLargePart;
    if (large ? conflictsInTree(0, triangle, apex) : conflictsWithMembers(triangle, apex)) return false;

    members.push_back(triangle);
    memberVertices.push_back(apex);
    if (large) {
        enterInTree(triangle);
    } else if (members.size() == kLargePart) {
        if (patches.empty()) buildTree();
        for (const uint32_t member : members) enterInTree(member);
    }
    return true;
}

bool ConvexPart::liesInFront(uint32_t vertex, uint32_t triangle) const {
    return planes[triangle].distance(vertices[vertex]) > kTolerance &&
           std::ranges::count(triangles[triangle], vertex) == 0;
}

bool ConvexPart::conflictsWithMembers(uint32_t triangle, uint32_t apex) const {
    return std::ranges::any_of(members, [&](uint32_t member) { return liesInFront(apex, member); }) ||
           std::ranges::any_of(memberVertices, [&](uint32_t vertex) { return liesInFront(vertex, triangle); });
}

bool ConvexPart::conflictsInTree(uint32_t node, uint32_t triangle, uint32_t apex) const {
    const Patch& patch = patches[node];
    if (patch.part != part) return false;
    if (patch.mostBehind(vertices[apex]) <= kSafeHeight && patch.mostInFrontOf(planes[triangle]) <= kSafeHeight)
        return false;

    const Spatial::AABBTree::Node& entry = tree.GetNodes()[node];
    if (!entry.IsLeaf()) {
        return conflictsInTree(entry.firstChild, triangle, apex) ||
               conflictsInTree(entry.firstChild + 1, triangle, apex);
    }
    const auto inFrontOfNewcomer = [&](uint32_t vertex) { return liesInFront(vertex, triangle); };
    return std::ranges::any_of(tree.GetPrimitives(entry), [&](uint32_t other) {
        return partOfTriangle[other] == part &&
               (liesInFront(apex, other) || std::ranges::any_of(triangles[other], inFrontOfNewcomer));
    });
}

void ConvexPart::buildTree() {
    GeoScratch<PhBounds3> boxes;
    boxes.reserve(triangles.size());
    for (const TriangleIndices& indices : triangles) boxes.push_back(triangleAt(indices, vertices).bounds());
    tree.Build(Spatial::AABBTreeOfAABBsBuilder(boxes, {.limit = kTrianglesPerLeaf}));

    partOfTriangle.resize(triangles.size());
    leafOfTriangle.resize(triangles.size());
    for (const Spatial::AABBTree::Node& node : tree.GetNodes()) {
        if (node.IsLeaf()) {
            for (const uint32_t triangle : tree.GetPrimitives(node))
                leafOfTriangle[triangle] = static_cast<uint32_t>(patches.size());
        }
        patches.push_back(boundPatch(node));
    }
}

ConvexPart::Patch ConvexPart::boundPatch(const Spatial::AABBTree::Node& node) const {
    const std::span<const uint32_t> covered = tree.GetPrimitives(node);
    PhVec3 normalSum;
    for (const uint32_t triangle : covered) normalSum += planes[triangle].normal;

    // The centre of the box need not lie on a tilted floor, which would make the disc as thick as the box.
    Patch patch{planes[covered[0]].project(node.box.center()), normalSum.isZero() ? kAxisY : normalSum.unit()};
    for (const uint32_t triangle : covered) {
        patch.normalSpread = std::max(patch.normalSpread, distance(planes[triangle].normal, patch.axis));
        patch.centerHeight = std::max(patch.centerHeight, planes[triangle].distance(patch.center));
        for (const uint32_t vertex : triangles[triangle]) {
            const PhVec3 offset = vertices[vertex] - patch.center;
            patch.radius = std::max(patch.radius, offset.length());
            patch.halfThickness = std::max(patch.halfThickness, std::fabs(dot(offset, patch.axis)));
        }
    }
    return patch;
}

void ConvexPart::enterInTree(uint32_t triangle) {
    partOfTriangle[triangle] = part;
    for (uint32_t node = leafOfTriangle[triangle]; patches[node].part != part; node = tree.GetNodes()[node].parent) {
        patches[node].part = part;
    }
}

}  // namespace ph
