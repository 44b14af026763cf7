#include "physics/collision/mesh/MeshPassage.h"

#include <algorithm>

#include "physics/collision/LowContactCache.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// As a share of the rest depth.
constexpr float kNearness = 0.1f;
/// Two triangles whose normals have a smaller cosine are the two sides of a sheet, if with a slight bend.
constexpr float kSheetCosine = -0.9f;

}  // namespace

void MeshPassages::add(const MeshPassage& passage) {
    const auto isOtherSide = [&](const MeshPassage& known) {
        return dot(known.plane.normal, passage.plane.normal) < kSheetCosine;
    };
    if (count < passages.size() && std::none_of(begin(), end(), isOtherSide)) passages[count++] = passage;
}

MeshPassages MeshPassageFinder::find(const PhVec3& point, float halfThickness, int end) const {
    LowMeshPassagePoint& memory = context.pairCache.passages[end];
    const PhVec3 before = point - motion;
    if (!memory.known || !context.motion) memory = {.front = before, .former = before, .known = true};
    const PhVec3 belonged = memory.former - aside;
    memory.former = memory.isBehind ? memory.front : before;
    if (!overshoot.isZero()) memory.front = before - overshoot;
    if (!memory.isBehind && aside.isZero() && (point - memory.front).lengthSquared() <= square(halfThickness))
        return {};
    MeshPassages passages;
    memory.front = follow(memory.front, point, passages);
    // A point behind one wall of a corner passes the next beyond its edge, but meets it from where it belongs.
    const bool mayBePastEdge = passages.empty() && !aside.isZero();
    memory.front = mayBePastEdge ? follow(belonged, point - aside, passages) : memory.front - aside;
    memory.isBehind = !passages.empty();
    return passages;
}

std::optional<MeshPassage> MeshPassageFinder::findOnWay(const PhVec3& from, const PhVec3& to) const {
    PhRay ray{from, to - from};
    float nearest = ray.dir.unitize();
    std::optional<MeshPassage> passage;
    // So that no way leads through a seam.
    const float tolerance = kNearness * context.restDepth;
    const PhBox passed = PhBox::fromBounds(PhSegment{from, to}.bounds().fattened(tolerance));
    for (const uint32_t index : context.threadCache.boxCollider.Collide(passed, mesh.getModel())) {
        const PhTriangle triangle = mesh.getTriangle(index);
        const auto hit = PhIntersectRayWithTriangle(ray, triangle, TriangleSides::kFrontOnly, tolerance);
        if (!hit || hit->distance < 0 || hit->distance > nearest) continue;
        // Seen along a way that nearly grazes it, the plane of a triangle is near its edge for a long stretch.
        const PhVec3 place = ray.pointAt(hit->distance);
        if (PointTriangleDistSq(place, triangle).distanceSquared > square(2 * tolerance)) continue;
        nearest = hit->distance;
        passage = MeshPassage{ComputeTrianglePlane(triangle), index};
    }
    return passage;
}

PhVec3 MeshPassageFinder::follow(const PhVec3& front, PhVec3 point, MeshPassages& passages) const {
    constexpr int kMostWalls = 16;
    for (int walls = 0; walls < kMostWalls; ++walls) {
        const std::optional<MeshPassage> passage = findOnWay(front, point);
        if (!passage) return point;
        passages.add(*passage);
        point = pointInFront(passage->plane, point);
    }
    return front;
}

PhVec3 MeshPassageFinder::pointInFront(const PhPlane& plane, const PhVec3& point) const {
    return point + plane.normal * (kNearness * context.restDepth - plane.distance(point));
}

}  // namespace ph
