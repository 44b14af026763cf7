/*
 * Finds where a box moving along a path first meets another solid or a set of triangles, and where
 * a sphere first meets a box. Flat-sided shapes are tested corner against face, both ways round,
 * and then edge against edge, with `NearestHit` keeping the earliest result and its limit. A box
 * moving against a sphere or capsule is solved with the other shape moving backwards, after which
 * `exchangeRoles` turns the hit round. For triangles, one `BoxSweep` prepares the corners and
 * edges of the box once and is then asked about one triangle after another.
 */
#include "physics/collision/sweeps/BoxSweeps.h"

#include "physics/collision/sweeps/CapsuleSweeps.h"
#include "physics/collision/sweeps/PlaneSweep.h"
#include "physics/collision/sweeps/RoundedSolids.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

/// The cosine between an edge's normal and those of its two faces, less a little for rounding.
constexpr float kEdgeConeCosine = 0.706f;

/// The cosine below which two edges slide along each other instead of meeting.
constexpr float kMinEdgeApproach = 1e-6f;

/// How much edges are lengthened at each end, and triangles enlarged, so that rounding lets nothing slip between the
/// tests of corners and those of edges.
float roundingSlack(const PhVec3& extents, const SweepPath& path) {
    constexpr float kSizeShare = 1e-5f;
    constexpr float kPathShare = 1e-6f;
    // Extents of length 2 and a path of 10 give 2e-5 + 1e-5 = 3e-5.
    return kSizeShare * extents.length() + kPathShare * path.length;
}

/// The nearest of the hits on a path. Only a strictly nearer one replaces another.
class NearestHit {
public:
    // The path length serves as the first limit, while `found` tells a real hit from this starting
    // value.
    explicit NearestHit(float length) : nearest{length, {}, {}} {}

    float limit() const { return nearest.distance; }
    std::optional<SweepHit> result() const { return found ? std::optional(nearest) : std::nullopt; }

    void offer(const std::optional<SweepHit>& hit) {
        // With a limit of 5, a first hit at exactly 5 is taken but a second one at 5 is not, so
        // the order of the offers settles ties.
        if (!hit || hit->distance < 0 || hit->distance > limit() || (found && hit->distance == limit())) return;
        nearest = *hit;
        found = true;
    }

private:
    SweepHit nearest;
    bool found = false;
};

/// Where a moving point enters an axis-aligned box.
std::optional<SweepHit> sweepPointVsBounds(const PhRay& ray, const PhBounds3& bounds) {
    const auto crossing = PhIntersectRayWithBox(ray, bounds);
    if (!crossing) return std::nullopt;
    const PhVec3 axis = PhVec3::unitAxis(crossing->face % 3);
    // Faces 0 to 2 are on the negative side and 3 to 5 on the positive: face 4 gives +y, face 1
    // gives -y.
    return SweepHit{crossing->entry, ray.pointAt(crossing->entry), crossing->face < 3 ? -axis : axis};
}

// Works in the frame of the box, where it is axis-aligned. A rotation keeps lengths, so the
// distance found there also holds in the world.
std::optional<SweepHit> sweepPointVsBox(const PhRay& ray, const PhBox& box) {
    const auto hit = sweepPointVsBounds({box.toLocal(ray.orig), box.rot.transposeMultiply(ray.dir)}, box.localBounds());
    return hit ? std::optional(hit->transformed(box.pose())) : std::nullopt;
}

// `supports` tests a cone of about 45 degrees around the normal. That is enough because
// `sweepEdgeVsEdge` passes normals perpendicular to the edge, and among those the cone covers just
// the directions between the two faces.
struct SolidEdge {
    PhSegment segment;
    PhVec3 normal;  ///< Of length 1, evenly between the faces.

    /// Whether a contact whose normal points this way out of the box can lie on the edge.
    bool supports(const PhVec3& outward) const { return dot(outward, normal) >= kEdgeConeCosine; }
};

std::array<SolidEdge, kBoxEdges.size()> lengthenedEdges(const PhBox& box, float extension) {
    const std::array<PhVec3, 8> corners = box.corners();
    std::array<SolidEdge, kBoxEdges.size()> edges;
    for (size_t i = 0; i < edges.size(); ++i) {
        const auto [from, to] = kBoxEdges[i];
        // `boxEdgeNormal` is asked by the same index, so its order has to match that of
        // `kBoxEdges`.
        edges[i] = {ExtendSegment({corners[from], corners[to]}, extension), box.rot * boxEdgeNormal(i)};
    }
    return edges;
}

/// Where the edge of a moving box crosses a resting edge, if nothing else of the box is ahead of it there.
std::optional<SweepHit> sweepEdgeVsEdge(const SolidEdge& mover, const PhSegment& obstacle, const PhVec3& direction) {
    PhVec3 normal = cross(mover.segment.direction(), obstacle.direction()).unit();
    if (dot(normal, direction) > 0) normal = -normal;
    // The normal points against the motion, back at the mover, so seen from the mover the way out
    // is `-normal`.
    if (-dot(normal, direction) < kMinEdgeApproach || !mover.supports(-normal)) return std::nullopt;
    // Moving the resting edge backwards gives the same relative motion, and so the same distance.
    const auto crossing = LowSweepSegmentAgainstSegment(obstacle, -direction, mover.segment);
    if (!crossing) return std::nullopt;
    return SweepHit{crossing->distance, crossing->point, normal};
}

/// An axis-aligned box on its way past many triangles.
class BoxSweep {
public:
    BoxSweep(const PhBounds3& box, const SweepPath& way)
        : bounds(box),
          path(way),
          slack(roundingSlack(box.extents(), way)),
          corners(PhBox::fromBounds(box).corners()),
          edges(lengthenedEdges(PhBox::fromBounds(box), slack)) {}

    // Tests the corners of the box against the face, the vertices of the triangle against the box,
    // and last the edges against each other. Only the face test and the early rejection use the
    // enlarged triangle; vertices and edges keep their true places.
    std::optional<SweepHit> SweepBoxVsTriangle(const PhTriangle& triangle, const TriangleRim& rim, float limit) const {
        const bool doubleSided = (rim.flags & TriangleRim::kDoubleSided) != 0;
        if (!doubleSided && dot(triangle.scaledNormal(), path.direction) >= 0) return std::nullopt;
        const PhTriangle grown = PhInflateTriangle(triangle, slack, Inflation::kAbsolute);
        if (!mayReach(grown, limit)) return std::nullopt;

        NearestHit nearest(limit);
        sweepCorners(grown, doubleSided, nearest);
        for (const PhVec3& vertex : triangle.verts) {
            nearest.offer(exchangeRoles(sweepPointVsBounds({vertex, -path.direction}, bounds), path.reversed()));
        }
        for (int k = 0; k < 3; ++k) {
            const PhSegment edge{triangle.verts[k], triangle.verts[(k + 1) % 3]};
            // Bit k stands for the edge from vertex k to the next, so bit 2 is the edge from
            // vertex 2 back to vertex 0. A clear bit skips the edge, but its vertices are still
            // tested.
            if ((rim.flags & 1u << k) != 0) sweepEdges(edge, rim.edgeNormals.verts[k], nearest);
        }
        return nearest.result();
    }

private:
    bool mayReach(const PhTriangle& triangle, float limit) const {
        // The limit shrinks as nearer triangles are found, so the swept bounds shrink too and more
        // triangles are rejected here. The slack makes room for the lengthened edges.
        return bounds.swept(path.direction * limit).fattened(slack).intersects(triangle.bounds());
    }

    void sweepCorners(const PhTriangle& triangle, bool doubleSided, NearestHit& nearest) const {
        const PhVec3 normal = triangle.unitNormal();
        const TriangleSides sides = doubleSided ? TriangleSides::kBoth : TriangleSides::kFrontOnly;
        for (size_t i = 0; i < corners.size(); ++i) {
            // On a one-sided triangle, only corners that point against its normal can arrive
            // first. This relies on `corners` and `boxCornerNormal` sharing one numbering.
            if (!doubleSided && dot(normal, boxCornerNormal(i)) >= 0) continue;
            const PhRay ray{corners[i], path.direction};
            if (const auto hit = PhIntersectRayWithTriangle(ray, triangle, sides)) {
                nearest.offer(SweepHit{hit->distance, ray.pointAt(hit->distance), normal});
            }
        }
    }

    void sweepEdges(const PhSegment& edge, const PhVec3& edgeNormal, NearestHit& nearest) const {
        // An edge that is turned away from the motion can still be grazed, but only from its outer side.
        const bool turnedAway = !edgeNormal.isZero() && dot(edgeNormal, path.direction) >= 0;
        for (const SolidEdge& own : edges) {
            const auto hit = sweepEdgeVsEdge(own, edge, path.direction);
            // A zero `edgeNormal` counts as not turned away, so each of its hits is offered.
            if (hit && (!turnedAway || dot(hit->normal, edgeNormal) > 0)) nearest.offer(hit);
        }
    }

    PhBounds3 bounds;
    SweepPath path;
    // Has to stay declared before `edges`: members are initialised in the order of declaration,
    // and `edges` is built from this value.
    float slack;
    std::array<PhVec3, 8> corners;
    std::array<SolidEdge, kBoxEdges.size()> edges;
};

}  // namespace

std::optional<PhVec3> SphereBoxOverlapNormal(const PhSphere& sphere, const PhBox& box) {
    const PhVec3 center = box.toLocal(sphere.center);
    const PhVec3 beyond = center - clamp(center, -box.extents, box.extents);
    // Touching counts as overlap here, since only a strictly larger distance is turned away.
    if (beyond.lengthSquared() > square(sphere.radius)) return std::nullopt;
    // A centre inside the box leaves along z, on the side where it lies, even if another face is
    // nearer.
    return box.rot * (beyond.isZero() ? (center.z < 0 ? -kAxisZ : kAxisZ) : beyond.unit());
}

std::optional<SweepHit> SweepSphereVsBox(const PhSphere& sphere, const PhBox& box, const SweepPath& path) {
    if (SphereBoxOverlapNormal(sphere, box)) return std::nullopt;

    // The box grown by the sphere consists of a capsule for each edge and a longer box for each axis.
    const PhRay ray = PhRay{sphere.center, path.direction}.transformed(box.pose().inverse());
    const std::array<PhVec3, 8> corners = PhBox{{}, box.extents, {}}.corners();
    NearestHit nearest(path.length);
    for (const auto [from, to] : kBoxEdges) {
        const PhSegment edge{corners[from], corners[to]};
        // Passing the current limit lets later edges look no further than the best hit so far.
        const auto distance = enterCapsule(ray, nearest.limit(), {edge, sphere.radius});
        if (!distance) continue;
        const PhVec3 center = ray.pointAt(*distance);
        const PhVec3 point = edge.pointAt(PhSegmentPointDistSq(edge, center).t);
        nearest.offer(SweepHit{*distance, point, contactNormal(center - point, {ray.dir, path.length})});
    }
    for (int axis = 0; axis < 3; ++axis) {
        const PhVec3 extents = box.extents + PhVec3::unitAxis(axis) * sphere.radius;
        const auto hit = sweepPointVsBounds(ray, {-extents, extents});
        // Only the two end faces of the longer box belong to the grown shape; its other sides lie
        // within it. With extents of 1 and a radius of 0.5, the x box is entered at x = -1.5, and
        // stepping back by the radius puts the contact at x = -1.
        if (hit && hit->normal[axis] != 0)
            nearest.offer(SweepHit{hit->distance, hit->point - hit->normal * sphere.radius, hit->normal});
    }
    const auto hit = nearest.result();
    return hit ? std::optional(hit->transformed(box.pose())) : std::nullopt;
}

std::optional<SweepHit> SweepBoxVsSphere(const PhBox& box, const PhSphere& sphere, const SweepPath& path) {
    return exchangeRoles(SweepSphereVsBox(sphere, box, path.reversed()), path.reversed());
}

// Boxes that overlap at the start give no hit, so a caller has to handle that case separately.
std::optional<SweepHit> SweepBoxVsBox(const PhBox& mover, const PhBox& obstacle, const SweepPath& path) {
    if (PhBoxBoxOverlapTest(mover, obstacle)) return std::nullopt;

    NearestHit nearest(path.length);
    for (const PhVec3& corner : obstacle.corners()) {
        nearest.offer(exchangeRoles(sweepPointVsBox({corner, -path.direction}, mover), path.reversed()));
    }
    for (const PhVec3& corner : mover.corners()) nearest.offer(sweepPointVsBox({corner, path.direction}, obstacle));

    const float slack = roundingSlack(mover.extents, path);
    const auto restingEdges = lengthenedEdges(obstacle, slack);
    for (const SolidEdge& moving : lengthenedEdges(mover, slack)) {
        for (const SolidEdge& resting : restingEdges) {
            // The contact normal must lie within about 45 degrees of the resting edge's normal,
            // and its reverse within as much of the moving one's. The two edge normals are then at
            // least about 90 degrees apart, so a positive product rules the pair out before the
            // costlier sweep.
            if (dot(moving.normal, resting.normal) > 0) continue;
            const auto hit = sweepEdgeVsEdge(moving, resting.segment, path.direction);
            // `sweepEdgeVsEdge` has checked only the mover's side of the contact; this checks the
            // obstacle's.
            if (hit && resting.supports(hit->normal)) nearest.offer(hit);
        }
    }
    return nearest.result();
}

std::optional<SweepHit> SweepBoxVsCapsule(const PhBox& box, const PhCapsule& capsule, const SweepPath& path) {
    return exchangeRoles(SweepCapsuleVsBox(capsule, box, path.reversed()), path.reversed());
}

std::optional<SweepHit> SweepBoxVsPlane(const PhBox& box, const PhPlane& plane, const SweepPath& path) {
    // A box is convex, so one of its corners is always among the first points to reach a plane.
    return SweepPointsVsPlane(box.corners(), plane, path);
}

std::optional<TriangleSweepHit> SweepBoxVsTriangles(const PhBounds3& box, std::span<const PhTriangle> triangles,
                                                    std::span<const PhTriangle> edgeNormals,
                                                    std::span<const uint32_t> flags, const SweepPath& path,
                                                    uint32_t first) {
    const BoxSweep sweep(box, path);
    std::optional<TriangleSweepHit> nearest;
    for (uint32_t step = 0; step < triangles.size(); ++step) {
        // A `first` beyond the end falls back to 0, as 7 would with three triangles.
        const uint32_t index = searchOrder(step, first < triangles.size() ? first : 0);
        TriangleRim rim;
        // An empty span leaves the defaults of `TriangleRim` in place; any other must have an
        // entry for each triangle.
        if (!flags.empty()) rim.flags = flags[index];
        if (!edgeNormals.empty()) rim.edgeNormals = edgeNormals[index];
        const auto hit = sweep.SweepBoxVsTriangle(triangles[index], rim, nearest ? nearest->distance : path.length);
        // A triangle may return a hit at exactly the limit it was given, so the strict comparison
        // keeps the one tried earlier. The index stored is the place in `triangles`, not the step.
        if (hit && (!nearest || hit->distance < nearest->distance)) nearest = {*hit, index};
    }
    return nearest;
}

}  // namespace ph
