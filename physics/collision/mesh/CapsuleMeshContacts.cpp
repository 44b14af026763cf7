/*
 * Finds the contacts of a capsule with a triangle mesh, working in the mesh's frame. The entry
 * point first looks for passages at both ends; if there is one, planes alone hold the ends up and
 * no triangles are gathered. Otherwise the candidates are narrowed to those in reach, a lone
 * triangle around the whole capsule is treated as a plane, and the rest go through a generator.
 * That one adds contacts face by face, then for caps that no face supports, then for ends that
 * have sunk through. The passes share a flag per end, so their order matters.
 */
#include "physics/collision/mesh/CapsuleMeshContacts.h"

#include "physics/collision/RimRule.h"
#include "physics/collision/mesh/CandidateCache.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/mesh/MeshPassage.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

/// A segment this close to a triangle, as a share of the radius, counts as cutting it: the closest points no longer
/// give a direction.
constexpr float kCuttingShare = 0.06f;
/// How much a triangle's edges are lengthened, as a share of the radius, so that no segment slips past their ends.
constexpr float kTriangleEdgeExtension = 0.02f;
// The cross product of two unit vectors is as long as the sine of the angle between them. At or
// below this the segment and the edge count as parallel, and the product gives no usable axis.
constexpr float kMinSine = 1e-6f;

/// How far the capsule has to move along a unit axis to be clear of the triangle.
float LowCapsuleTriangleAxisOverlap(const PhVec3& axis, const PhCapsule& capsule, const PhTriangle& triangle) {
    // The triangle's highest point along the axis has to end up a radius below the capsule's
    // lowest end. With the triangle at 0, a radius of 0.5 and the lowest end at -0.1, the move is
    // 0.6.
    const float top =
        std::max({dot(triangle.verts[0], axis), dot(triangle.verts[1], axis), dot(triangle.verts[2], axis)});
    return top + capsule.radius - std::min(dot(capsule.segment.p0, axis), dot(capsule.segment.p1, axis));
}

/// The shortest way out for a capsule whose segment cuts the triangle: through its front or over an active edge.
PhVec3 LowCapsuleTriangleSeparation(const PhCapsule& capsule, const PhTriangle& triangle,
                                    PhFlags<TriangleEdgeFlag> flags) {
    const PhVec3 normal = triangle.unitNormal();
    // The face normal is the starting choice, so there is a result even if all edges are inactive
    // or parallel to the segment. The strict comparison below also keeps it on a tie.
    PhVec3 best = normal;
    float leastOverlap = LowCapsuleTriangleAxisOverlap(best, capsule, triangle);
    for (int k = 0; k < 3; ++k) {
        if (!isEdgeActive(flags, k)) continue;
        const PhSegment edge = triangleEdge(triangle, k);
        PhVec3 axis = cross(capsule.segment.direction().unit(), edge.direction().unit());
        if (axis.unitize() <= kMinSine) continue;
        // The sign of the cross product depends on which way the segment and the edge happen to
        // run. Turning the axis to the side of the edge's outward wall and the face's front makes
        // the overlap measure a way out and not a way through.
        const PhVec3 outAndUp = wallOnEdge(edge.p0, edge.p1, normal).normal + normal;
        if (dot(axis, outAndUp) < 0) axis = -axis;
        if (const float overlap = LowCapsuleTriangleAxisOverlap(axis, capsule, triangle); overlap < leastOverlap) {
            leastOverlap = overlap;
            best = axis;
        }
    }
    return best;
}

/// Holds one end up on the triangle's plane.
void contactCapsuleEnd(const PhCapsule& capsule, const PhVec3& end, const MeshPassage& face, ContactWriter& contacts) {
    // The height is negative behind the plane, and there is no lower limit, so an end that is deep
    // behind it is still pushed back.
    const float height = face.plane.distance(end);
    if (height < capsule.radius) contacts.addRound({end, capsule.radius}, face.plane.normal, height, face.triangle);
}

void contactCapsuleEnds(const PhCapsule& capsule, const MeshPassage& face, ContactWriter& contacts) {
    for (const PhVec3& end : {capsule.segment.p0, capsule.segment.p1}) contactCapsuleEnd(capsule, end, face, contacts);
}

// Collects the contacts of one capsule. Call addTriangle for each face first, then
// addUnsupportedCaps, then addSunkenEnds: each later pass handles only the ends that the earlier
// ones left unsupported. The capsule and the writer are held by reference and have to outlive the
// object.
class CapsuleOnTriangles {
public:
    CapsuleOnTriangles(const PhCapsule& localCapsule, float restDepth, ContactWriter& writer)
        : capsule(localCapsule), ends{capsule.segment.p0, capsule.segment.p1}, rim(restDepth), contacts(writer) {}

    void addTriangle(const NearTriangle& near, PhFlags<TriangleEdgeFlag> flags,
                     std::span<const NearTriangle> triangles) {
        // A triangle met at an active edge that the capsule is rolling onto adds nothing at all,
        // neither crossings nor caps.
        if (isOnActiveEdge(near.closest, flags) &&
            isRollingOnto(capsule.segment.pointAt(near.closest.t), std::sqrt(near.closest.distanceSquared), triangles))
            return;
        const PhVec3 normal = chooseNormal(near, flags);
        addEdgeCrossings(near, normal);
        addEndCaps(near, normal);
    }

    /// A cap on an edge or a vertex, or over a slightly convex seam, may be above no triangle at all.
    void addUnsupportedCaps(std::span<const NearTriangle> triangles) {
        for (size_t cap = 0; cap < ends.size(); ++cap) {
            if (!isSupported[cap]) isSupported[cap] = addClosestTo(ends[cap], triangles);
        }
    }

    /// Brings back the ends that have gone through the surface.
    void addSunkenEnds(std::span<const NearTriangle> triangles, float allowance, const InternalTriangleMesh& mesh) {
        // Takes the triangles behind the capsule as well as the faces, since an end that has gone
        // through a surface has that surface's front turned away from it.
        for (size_t cap = 0; cap < ends.size(); ++cap) {
            if (isSupported[cap]) continue;
            const std::optional<SunkenPoint> sunken = findSunkenPoint(ends[cap], allowance, triangles, mesh);
            if (!sunken) continue;
            contacts.addRound({ends[cap], capsule.radius}, sunken->wayOut, -sunken->depth, sunken->triangle);
        }
    }

private:
    bool isRollingOnto(const PhVec3& center, float gap, std::span<const NearTriangle> triangles) const {
        return rim.isRollingOnto(capsule.radius, gap, [&] { return heightOver(triangles, center); });
    }

    PhVec3 chooseNormal(const NearTriangle& near, PhFlags<TriangleEdgeFlag> flags) const {
        const TriangleDistance& closest = near.closest;
        // The cutting test comes first because the last case divides by the distance between the
        // closest points, which can be 0 here. With a radius of 0.5 the limit is 0.03. In between,
        // a closest point off the active edges gets the face normal, so a seam inside a flat
        // surface does not tilt the contact.
        if (closest.distanceSquared <= square(kCuttingShare * capsule.radius)) {
            return LowCapsuleTriangleSeparation(capsule, near.shape, flags);
        }
        if (!isOnActiveEdge(closest, flags)) return near.shape.unitNormal();
        return (capsule.segment.pointAt(closest.t) - barycentricPoint(near.shape, closest.u, closest.v)).unit();
    }

    void addEdgeCrossings(const NearTriangle& near, const PhVec3& normal) {
        for (int k = 0; k < 3; ++k) {
            const PhSegment edge = ExtendSegment(triangleEdge(near.shape, k), kTriangleEdgeExtension * capsule.radius);
            // Crossings are looked for on the front side first. One that is found only against the
            // normal lies behind the edge, so its height is negated: a distance of 0.1 becomes a
            // separation of -0.1.
            if (const auto above = LowSweepSegmentAgainstSegment(edge, normal, capsule.segment)) {
                add(above->point, normal, above->distance, near);
            } else if (const auto below = LowSweepSegmentAgainstSegment(edge, -normal, capsule.segment)) {
                add(below->point, normal, -below->distance, near);
            }
        }
    }

    void addEndCaps(const NearTriangle& near, const PhVec3& normal) {
        for (size_t cap = 0; cap < ends.size(); ++cap) {
            const PhRay down{ends[cap], -normal};
            if (const auto hit = PhIntersectRayWithTriangle(down, near.shape, TriangleSides::kFrontOnly)) {
                // The flag is only ever raised: another triangle that misses the cap, or lies a
                // radius or more below it, must not undo the support already found.
                isSupported[cap] |= add(down.pointAt(hit->distance), normal, hit->distance, near);
            }
        }
    }

    bool addClosestTo(const PhVec3& end, std::span<const NearTriangle> triangles) {
        const NearTriangle* best = nullptr;
        // Starting at the squared radius means that only a triangle nearer than the radius can
        // become `best`.
        TriangleDistance closest{square(capsule.radius), 0, 0, 0};
        for (const NearTriangle& near : triangles) {
            const TriangleDistance found = PointTriangleDistSq(end, near.shape);
            if (found.distanceSquared < closest.distanceSquared) {
                closest = found;
                best = &near;
            }
        }
        // Only the closest triangle is asked whether it faces the end. If it does not, no farther
        // one is tried, and the end stays unsupported for addSunkenEnds.
        if (!best || !facesPoint(best->shape, end)) return false;
        const PhVec3 point = barycentricPoint(best->shape, closest.u, closest.v);
        PhVec3 normal = end - point;
        const float gap = normal.unitize();
        if (isRollingOnto(end, gap, triangles)) return false;
        // An end that lies exactly on the triangle has a gap of 0 and so no direction of its own;
        // the face normal stands in.
        return add(point, gap > 0 ? normal : best->shape.unitNormal(), gap, *best);
    }

    /// `height` is that of the segment above the point. False when it is too great for a contact.
    bool add(const PhVec3& point, const PhVec3& normal, float height, const NearTriangle& near) {
        if (!(height < capsule.radius)) return false;
        // Moving from the point by `height` along the normal leads back to the segment, which is
        // the centre of the round contact. A negative height puts that centre behind the surface.
        contacts.addRound({point + normal * height, capsule.radius}, normal, height, near.index);
        return true;
    }

    const PhCapsule& capsule;
    const std::array<PhVec3, 2> ends;
    // Whether each end already has a contact under it; raised by addEndCaps and
    // addUnsupportedCaps.
    std::array<bool, 2> isSupported{};
    const RimRule rim;
    ContactWriter& contacts;
};

}  // namespace

bool contactCapsuleSingleTriangle(const PhCapsule& capsule, const InternalTriangleMesh& mesh, uint32_t triangle,
                                  ContactWriter& contacts) {
    // A sphere around the whole capsule: a radius of 0.5 and a segment of length 2 give 1.5. If it
    // lies well inside the triangle, no edge can matter and a plane is enough. The result is true
    // even when both ends are too high above that plane for a contact.
    const PhSphere around{capsule.segment.center(), capsule.radius + capsule.segment.direction().length() / 2};
    if (!liesWellInside(around, mesh.getTriangle(triangle))) return false;
    contactCapsuleEnds(capsule, {ComputeTrianglePlane(mesh.getTriangle(triangle)), triangle}, contacts);
    return true;
}

void contactCapsuleTriangles(const PhCapsule& capsule, const InternalTriangleMesh& mesh,
                             std::span<const uint32_t> candidates, float allowance, float restDepth,
                             ContactWriter& contacts, MeshScratch& scratch) {
    const float reach = std::max(capsule.radius, allowance);
    LowArray<NearTriangle>& triangles = scratch.nearTriangles;
    triangles.clear();
    for (const uint32_t index : candidates) {
        const PhTriangle triangle = mesh.getTriangle(index);
        const TriangleDistance closest = SegmentTriangleDistSq(capsule.segment, triangle);
        if (closest.distanceSquared < square(reach)) triangles.push_back({index, triangle, closest});
    }

    if (triangles.size() == 1 && contactCapsuleSingleTriangle(capsule, mesh, triangles[0].index, contacts)) return;

    const PhVec3 center = capsule.segment.center();
    // Splits the list in place, so `faces` is a view of its front part and the list must not grow
    // or be reordered while the generator runs. The rest are triangles seen from behind, or
    // farther than the radius but within the allowance; they serve only the sunken ends.
    const auto behind = std::ranges::partition(triangles, [&](const NearTriangle& near) {
        return near.closest.distanceSquared < square(capsule.radius) && facesPoint(near.shape, center);
    });
    const std::span faces(triangles.begin(), behind.begin());
    CapsuleOnTriangles generator(capsule, restDepth, contacts);
    for (const NearTriangle& near : faces) generator.addTriangle(near, mesh.getEdgeFlags(near.index), faces);
    generator.addUnsupportedCaps(faces);
    generator.addSunkenEnds(triangles, allowance, mesh);
}

bool LowContactCapsuleMesh(const PhCapsule& capsule, const InternalTriangleMesh& mesh, const PhMat34& pose,
                           LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhCapsule local = capsule.transformed(pose.inverse());
    LowContactCache& scratch = context.threadCache;
    ContactWriter contacts(callback, pose);
    const MeshPassageFinder passages(mesh, pose, context);
    const MeshPassages first = passages.find(local.segment.p0, local.radius, 0);
    const MeshPassages second = passages.find(local.segment.p1, local.radius, 1);
    // A passage at either end settles the whole pair, so the other end is held by a plane too and
    // the triangles are left alone.
    if (!first.empty() || !second.empty()) {
        const auto holdEnd = [&](const PhVec3& end, const MeshPassages& own, const MeshPassages& other) {
            for (const MeshPassage& passage : own) contactCapsuleEnd(local, end, passage, contacts);
            // The other end's triangle does not reach as far as this one if that is well behind its plane.
            if (own.empty() && other.front().plane.distance(end) > -local.radius)
                contactCapsuleEnd(local, end, other.front(), contacts);
        };
        holdEnd(local.segment.p0, first, second);
        holdEnd(local.segment.p1, second, first);
        return true;
    }
    // The allowance is capped at the radius, so the reach stays within the volume that the
    // candidates were gathered for. They are used at once, as the span is valid only until the
    // thread's next query.
    contactCapsuleTriangles(local, mesh, findCandidates(local, mesh.getModel(), scratch.capsuleCollider, context),
                            std::min(local.radius, context.sinkAllowance(local.radius)), context.restDepth, contacts,
                            scratch.mesh);
    return contacts.wroteAny();
}

}  // namespace ph
