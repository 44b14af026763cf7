#include "physics/cooking/triangle/ConvexPart.h"

#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

constexpr size_t kLargePart = 512;
constexpr uint32_t kTrianglesPerLeaf = 8;
constexpr float kLeastMeanNormal = 0.1f;

/// As a share of the mesh's diagonal.
constexpr float kTolerance = 5e-6f;
/// A patch is ruled out only with room to spare for rounding. This is a share of the tolerance.
constexpr float kSafeHeight = 0.9f;

}  // namespace

float ConvexPart::Patch::mostInFrontOf(const PhPlane& plane) const {
    return plane.distance(center) + dot3(absolute(toLocal(plane.normal)), extents);
}

float ConvexPart::Patch::mostBehind(const PhVec3& point) const {
    const Float4 offset = toLocal(point - center);
    return centerHeight + sum3(meanNormal * offset + normalSpread * absolute(offset));
}

ConvexPart::ConvexPart(std::span<const TriangleIndices> meshTriangles, std::span<const PhVec3> meshVertices,
                       std::span<const PhPlane> trianglePlanes, GeoScratch<uint32_t> surfaces)
    : triangles(meshTriangles),
      vertices(meshVertices),
      planes(trianglePlanes),
      surfaceOfTriangle(std::move(surfaces)),
      partOfVertex(vertices.size()) {
    const PhBounds3 bounds = PhPointsAABB(vertices);
    tolerance = kTolerance * distance(bounds.min, bounds.max);
}

void ConvexPart::start(uint32_t seed) {
    ++part;
    members.assign({seed});
    memberVertices.clear();
    for (const uint32_t vertex : triangles[seed]) addVertex(vertex);
}

bool ConvexPart::tryAdd(uint32_t triangle, uint32_t apex) {
    const bool large = members.size() >= kLargePart;
    if (large ? conflictsInTree(0, triangle, apex) : conflictsWithMembers(triangle, apex)) return false;

    members.push_back(triangle);
    if (!hasVertex(apex)) addVertex(apex);
    if (large) {
        enterInTree(triangle);
    } else if (members.size() == kLargePart) {
        if (patches.empty()) buildTree();
        for (const uint32_t member : members) enterInTree(member);
    }
    return true;
}

void ConvexPart::addVertex(uint32_t vertex) {
    partOfVertex[vertex] = part;
    memberVertices.push_back(vertex);
}

bool ConvexPart::liesInFront(uint32_t vertex, uint32_t triangle) const {
    return planes[triangle].distance(vertices[vertex]) > tolerance &&
           std::ranges::count(triangles[triangle], vertex) == 0;
}

bool ConvexPart::conflictsWithMembers(uint32_t triangle, uint32_t apex) const {
    return (!hasVertex(apex) &&
            std::ranges::any_of(members, [&](uint32_t member) { return liesInFront(apex, member); })) ||
           std::ranges::any_of(memberVertices, [&](uint32_t vertex) { return liesInFront(vertex, triangle); });
}

bool ConvexPart::conflictsInTree(uint32_t node, uint32_t triangle, uint32_t apex) const {
    const Patch& patch = patches[node];
    if (patch.part != part) return false;
    const float safeHeight = kSafeHeight * tolerance;
    if ((hasVertex(apex) || patch.mostBehind(vertices[apex]) <= safeHeight) &&
        patch.mostInFrontOf(planes[triangle]) <= safeHeight) {
        return false;
    }

    const Spatial::AABBTree::Node& entry = tree.GetNodes()[node];
    if (!entry.IsLeaf()) {
        return conflictsInTree(entry.firstChild, triangle, apex) ||
               conflictsInTree(entry.firstChild + 1, triangle, apex);
    }
    const auto inFrontOfNewcomer = [&](uint32_t vertex) { return liesInFront(vertex, triangle); };
    return std::ranges::any_of(tree.GetPrimitives(entry), [&](uint32_t other) {
        return partOfTriangle[other] == part && ((!hasVertex(apex) && liesInFront(apex, other)) ||
                                                 std::ranges::any_of(triangles[other], inFrontOfNewcomer));
    });
}

void ConvexPart::buildTree() {
    // Over the centres alone: the boxes of the slivers of a fan are so alike that cuts through them divide very
    // unevenly. A triangle that faces another way or belongs to another surface is moved far off, as the bounds of a
    // patch with both sides of a sheet in it, or with two floors of a house, would rule nothing out. More places would
    // only cost the centres their last digits.
    constexpr uint32_t kPlaces = 1024;
    const float farOff = 2 * tolerance / kTolerance;
    GeoScratch<PhBounds3> centers(triangles.size());
    for (size_t index = 0; index < triangles.size(); ++index) {
        const PhVec3& normal = planes[index].normal;
        const int axis = largestAxis(absolute(normal));
        PhVec3 center = triangleAt(triangles[index], vertices).centroid();
        center[axis] += std::copysign(farOff, normal[axis]);
        center.x += 4 * farOff * static_cast<float>(surfaceOfTriangle[index] % kPlaces);
        centers[index].include(center);
    }
    tree.Build(Spatial::AABBTreeOfAABBsBuilder(centers, {.limit = kTrianglesPerLeaf}));

    partOfTriangle.resize(triangles.size());
    leafOfTriangle.resize(triangles.size());
    patches.reserve(tree.GetNodes().size());
    for (const Spatial::AABBTree::Node& node : tree.GetNodes()) {
        if (node.IsLeaf()) {
            for (const uint32_t triangle : tree.GetPrimitives(node))
                leafOfTriangle[triangle] = static_cast<uint32_t>(patches.size());
        }
        patches.push_back(boundPatch(tree.GetPrimitives(node)));
    }
}

/// Its x runs along the longest edge of one of the triangles, and its z along their mean normal as nearly as that
/// allows.
PhMat33 ConvexPart::frameAlong(std::span<const uint32_t> covered) const {
    const auto [a, b, c] = triangleAt(triangles[covered[0]], vertices).verts;
    const PhVec3 along = std::ranges::max({b - a, c - b, a - c}, {}, &PhVec3::lengthSquared).unit();
    PhVec3 normalSum;
    for (const uint32_t triangle : covered) normalSum += planes[triangle].normal;

    // The normals of a closed surface cancel, and the rounding that is left gives no direction.
    const PhVec3 across = cross(normalSum / static_cast<float>(covered.size()), along);
    if (across.length() < kLeastMeanNormal) return {};
    return PhMat33::fromColumns(along, across.unit(), cross(along, across.unit()));
}

ConvexPart::Patch ConvexPart::boundPatch(std::span<const uint32_t> covered) const {
    const PhMat34 frame{frameAlong(covered), vertices[triangles[covered[0]][0]]};
    PhBounds3 corners;
    for (const uint32_t triangle : covered) {
        for (const uint32_t vertex : triangles[triangle]) corners.include(frame.inverseTransform(vertices[vertex]));
    }

    Patch patch{.center = frame.transform(corners.center()),
                .toFrame = {toFloat4(frame.M.rows[0]), toFloat4(frame.M.rows[1]), toFloat4(frame.M.rows[2])},
                .extents = toFloat4(corners.extents())};
    PhBounds3 normals;
    for (const uint32_t triangle : covered) {
        normals.include(frame.inverseRotate(planes[triangle].normal));
        patch.centerHeight = std::max(patch.centerHeight, planes[triangle].distance(patch.center));
    }
    patch.meanNormal = toFloat4(normals.center());
    patch.normalSpread = toFloat4(normals.extents());
    return patch;
}

void ConvexPart::enterInTree(uint32_t triangle) {
    partOfTriangle[triangle] = part;
    for (uint32_t node = leafOfTriangle[triangle]; patches[node].part != part; node = tree.GetNodes()[node].parent) {
        patches[node].part = part;
    }
}

}  // namespace ph
