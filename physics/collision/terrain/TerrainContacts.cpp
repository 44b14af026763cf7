/*
 * Collides boxes, convex hulls and capsules with terrain meshes. Triangles are gathered from the
 * tree in the mesh's frame without being tested singly, and contacts go through a writer that
 * holds the pose of the frame they are found in. Boxes and hulls share one solver that works in
 * the solid's own frame: its vertices under the ground come first, then wall corners inside it,
 * then ridges and mesh vertices that poke into it. Capsules have their two ends checked against
 * the ground before the general triangle contacts are added. The cache is working memory that
 * these steps overwrite, so two queries must not use one at the same time.
 */
#include "physics/collision/terrain/TerrainContacts.h"

#include <bitset>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/mesh/CapsuleMeshContacts.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/collision/terrain/TerrainExit.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/RayTests.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {
namespace {

using Spatial::ColliderFlag;

/// How much the edges of a box are lengthened, as a share of its size, so that none slips past the end of a ridge.
constexpr float kRidgeExtension = 0.01f;

/// Where boxes and hulls differ.
struct SolidRules {
    // One for each vertex of the solid, in the same order. The span does not own them, so they
    // must outlive the collision.
    std::span<const PhVec3> vertexNormals;
    float edgeExtension;
    // Decides which edges of a triangle are tested against the solid's edges: boxes use
    // `isEdgeOwned`, hulls `isEdgeActive`.
    bool (*isRidge)(PhFlags<TriangleEdgeFlag> flags, int edge);
};

/// A box or a hull against the triangles of a terrain, in the solid's frame.
class SolidOnTerrain {
public:
    // The mesh must have a height field mode, which is read here without a check; both callers
    // return early when it has none.
    SolidOnTerrain(const LowConvexInterface& convex, const SolidRules& solidRules, const TriangleMesh& terrain,
                   const PhMat34& solidToMesh, float restDepth, ContactWriter& writer, LowContactCache& cache)
        : solid(convex),
          rules(solidRules),
          mesh(terrain),
          toMesh(solidToMesh),
          up(toMesh.inverseRotate(GetHeightFieldModeUp(*mesh.getHeightFieldMode()))),
          size(solid.getSize()),
          sinkDepth(kSinkDepth * closenessOf(restDepth, size)),
          contacts(writer),
          triangles(cache.mesh.candidates),
          stamps(cache.vertexStamps) {}

    // The order matters. The first step sets the region and the triangles that the others read,
    // and the vertex and wall passes set `isBesideCliff`, which the ridge pass obeys. The stamps
    // are begun afresh for each of the two later passes, so that a vertex visited as a wall corner
    // can still be visited as a mesh vertex.
    void collide(std::span<const uint32_t> touched) {
        findTrianglesOver(touched);
        for (const uint32_t index : triangles) addVerticesUnder(index);
        stamps.begin(mesh.getVertices().size());
        for (const uint32_t index : triangles) addWallCorners(index);
        stamps.begin(mesh.getVertices().size());
        for (const uint32_t index : triangles) addRidges(index);
    }

private:
    /// A solid that has come from above lies about this deep, as a share of the closeness.
    static constexpr float kSinkDepth = 1.5f;

    PhVec3 place(const PhVec3& meshPoint) const { return toMesh.inverseTransform(meshPoint); }

    /// The tree's boxes reach down to the mesh's extent, so most triangles that it finds are beside the solid or below.
    void findTrianglesOver(std::span<const uint32_t> touched) {
        const auto [axis, solidAbove] = *mesh.getHeightFieldMode();
        // The side that faces up is then moved out to the limit of floats, so that ground far
        // above a sunken solid still counts. With up along +y and a solid from y = 2 to 3, a
        // triangle at y = 10 over it is kept and one at y = 1 is dropped.
        region = solid.computeBounds(toMesh, stamps);
        (solidAbove ? region.min : region.max)[axis] = solidAbove ? -kMaxFloat : kMaxFloat;
        triangles.clear();
        for (const uint32_t index : touched) {
            if (region.intersects(mesh.getTriangle(index).bounds())) triangles.push_back(index);
        }
    }

    void addVerticesUnder(uint32_t triangle) {
        const PhTriangle shape = mesh.getTriangle(triangle);
        // The triangle's plane is brought into the solid's frame, which is cheaper than taking the
        // vertices out of it. Only those that pass the plane test are transformed, for the test
        // against the triangle's outline.
        const PhPlane plane = PhPlane::through(place(shape.verts[0]), toMesh.inverseRotate(shape.unitNormal()));
        for (size_t index = 0; index < solid.vertices.size(); ++index) {
            const PhVec3& vertex = solid.vertices[index];
            const float height = plane.distance(vertex);
            const bool isDeep = -height > sinkDepth;
            const bool leadsDown = dot(plane.normal, rules.vertexNormals[index]) < 0;
            // A vertex counts if it is below the plane, not yet taken by another triangle, and
            // either deep or on the side of the solid that faces the ground. A shallow vertex on
            // the upper side is left out.
            if (height >= 0 || used[index] || !(isDeep || leadsDown)) continue;
            const PhVec3 inMesh = toMesh.transform(vertex);
            if (!PointInTriangle2D(inMesh, shape, mesh.getHeightFieldMode()->axis)) continue;
            // Marked even if no contact follows: a deep vertex that does not lead down and has no
            // shorter exit is dropped for good.
            used[index] = true;
            if (const auto exit = isDeep ? findShorterExit(mesh, triangles, inMesh, -height, size) : std::nullopt) {
                const PhVec3 direction = toMesh.inverseRotate(exit->direction);
                contacts.add(vertex, direction, -exit->length, exit->triangle);
                // Once set this stays set, and it makes `addLifted` refuse deep contacts for the
                // rest of the collision.
                isBesideCliff |= exit->leadsSideways(GetHeightFieldModeUp(*mesh.getHeightFieldMode()));
            } else if (leadsDown) {
                contacts.add(vertex, plane.normal, height, triangle);
            }
        }
    }

    /// The corners of the walls that the solid has run into, which need not hold any of its own.
    void addWallCorners(uint32_t triangle) {
        const TriangleIndices& vertices = mesh.getTriangles()[triangle];
        for (int k = 0; k < 3; ++k) {
            if (!isEdgeOwned(mesh.getEdgeFlags(triangle), k)) continue;
            for (const uint32_t vertex : {vertices[k], vertices[(k + 1) % 3]}) {
                // A cheap test against the bounds, made before the line is clipped against the
                // solid.
                if (!reachesDeepUnder(mesh.getVertices()[vertex])) continue;
                const PhRay corner{place(mesh.getVertices()[vertex]), -up};
                // The stretch of the line straight down from the corner that runs through the
                // solid, as distances from the corner. A stretch that ends no deeper than
                // `sinkDepth` is ordinary resting contact.
                const Projection inside = solid.clipLine(corner, {0, kMaxFloat});
                if (inside.isEmpty() || inside.max <= sinkDepth || !isWallEdge(mesh, triangle, k)) continue;
                // Stamped only after the tests above, so that a vertex that fails them on one edge
                // can still pass on another.
                if (!stamps.visit(vertex)) continue;
                // From the triangle's third vertex across to the corner. The part along `up` is
                // taken out below, since the way out is sought on the level.
                const PhVec3 outward = corner.orig - place(mesh.getVertices()[vertices[(k + 2) % 3]]);
                // Halfway along the stretch inside: if that runs from 0.2 to 1.0 below the corner,
                // the contact lies 0.6 below it.
                const PhVec3 middle = corner.pointAt((inside.min + inside.max) / 2);
                const LevelWay way = findLevelWayOut(solid, middle, up, outward - up * dot(outward, up));
                // Going sideways must be shorter than the solid's depth under the corner, or the
                // wall is not what it should be pushed from.
                if (way.length >= inside.max) continue;
                contacts.add(middle, way.direction, -way.length, triangle);
                isBesideCliff = true;
            }
        }
    }

    /// Whether a part of the solid may lie straight below a vertex, and deeper than a solid that has come from above.
    bool reachesDeepUnder(const PhVec3& vertex) const {
        const auto [axis, solidAbove] = *mesh.getHeightFieldMode();
        // The height of the vertex over the solid's lowest bound, measured along up. That bound is
        // the side of the region that was not moved out to the limit.
        const float depth = solidAbove ? region.max[axis] - vertex[axis] : vertex[axis] - region.min[axis];
        return depth > sinkDepth && region.contains(vertex);
    }

    void addRidges(uint32_t index) {
        const TriangleIndices& vertices = mesh.getTriangles()[index];
        const PhTriangle shape = mesh.getTriangle(index);
        for (int k = 0; k < 3; ++k) {
            // The region is asked first, so that vertices outside it are not stamped.
            if (region.contains(shape.verts[k]) && stamps.visit(vertices[k]))
                addMeshVertex(index, vertices[k], place(shape.verts[k]));
            const PhSegment ridge = triangleEdge(shape, k);
            if (rules.isRidge(mesh.getEdgeFlags(index), k) && region.intersects(ridge.bounds()))
                addEdgesUnder(index, k, {place(ridge.p0), place(ridge.p1)});
        }
    }

    void addMeshVertex(uint32_t triangle, uint32_t vertex, const PhVec3& point) {
        // The bounds are a quick way to reject before the solid itself is asked.
        if (!solid.getLocalBounds().contains(point) || !solid.contains(point)) return;
        // Going back down from the vertex, the line leaves the solid at a negative distance. If
        // that is -0.3 the lift is 0.3, and the contact is placed on the solid's underside, 0.3
        // below the vertex.
        const float lift = -solid.clipLine({point, up}, {-kMaxFloat, 0}).min;
        const PhVec3 normal = toMesh.inverseRotate(mesh.getVertexNormals()[vertex]);
        addLifted(point - up * lift, normal, lift, triangle);
    }

    void addEdgesUnder(uint32_t triangle, int k, const PhSegment& ridge) {
        for (const HullEdge& hullEdge : solid.edges) {
            const PhSegment own{solid.vertices[hullEdge.vertices[0]], solid.vertices[hullEdge.vertices[1]]};
            const PhSegment edge = rules.edgeExtension > 0 ? ExtendSegment(own, rules.edgeExtension) : own;
            // Moves the solid's edge straight up until it meets the ridge; the distance travelled
            // is the lift that would clear it.
            const std::optional<RayHit> crossing = LowSweepSegmentAgainstSegment(edge, up, ridge);
            if (!crossing) continue;
            const PhVec3 across = cross(edge.direction(), ridge.direction()).unit();
            // The cross product may point either way, so it is turned to the upper side. It passes
            // through the mesh's frame because `clampNormalAtEdge` works on the mesh's own edges.
            const PhVec3 upward = toMesh.rotate(dot(across, up) < 0 ? -across : across);
            const PhVec3 normal = toMesh.inverseRotate(clampNormalAtEdge(mesh, triangle, k, upward).unit());
            // The lift measured along the normal: a lift of 0.5 with a cosine of 0.8 is a depth of
            // 0.4. A clamped normal that is level or leans down gives no positive depth and is
            // dropped.
            const float depth = crossing->distance * dot(normal, up);
            if (depth <= 0) continue;
            // Deep crossings at a wall or a cliff are left to the passes that look for a way out
            // sideways. Shallow ones skip this search.
            if (depth > sinkDepth && (isWallEdge(mesh, triangle, k) || isAtCliff(crossing->point, depth))) continue;
            addLifted(edge.pointAt(SegmentSegmentDistSq(edge, ridge).s), normal, crossing->distance, triangle);
        }
    }

    /// Whether a point of the solid is so near the side or the foot of a cliff that its depth below the top means
    /// nothing.
    bool isAtCliff(const PhVec3& point, float depth) const {
        constexpr float kNearness = 0.1f;
        const auto exit = findShorterExit(mesh, triangles, toMesh.transform(point), depth, size);
        // With a depth of 1, an exit of 0.05 marks a cliff and one of 0.2 does not.
        return exit && exit->length < kNearness * depth;
    }

    /// `lift` is how far the solid has to go straight up to be clear. Beside a cliff that is many times its depth along
    /// the normal, and taken for the depth it would fling the solid away.
    void addLifted(const PhVec3& point, const PhVec3& normal, float lift, uint32_t triangle) {
        const float depth = lift * std::fabs(dot(normal, up));
        if (isBesideCliff && depth > sinkDepth) return;
        contacts.add(point, normal, -depth, triangle);
    }

    const LowConvexInterface& solid;
    const SolidRules rules;
    const TriangleMesh& mesh;
    const PhMat34 toMesh;
    // Built from `mesh` and `toMesh`, as `sinkDepth` is from `size`. Members are initialised in
    // the order of declaration, so these must stay below what they use.
    const PhVec3 up;
    const float size;
    const float sinkDepth;
    // Empty of meaning until `findTrianglesOver` has run.
    PhBounds3 region;  ///< Of the solid and all that is above it, in the mesh's frame.
    ContactWriter& contacts;
    // Lent by the cache, as the stamps are; both are overwritten by the next collision that uses
    // it.
    LowArray<uint32_t>& triangles;
    VertexStamps& stamps;
    // One bit for each vertex of the solid, which may thus have no more than `kMaxHullVertices`.
    std::bitset<kMaxHullVertices> used;
    bool isBesideCliff = false;
};

/// False, without contacts, unless the box, given in the mesh's frame, lies well inside the triangle.
bool ContactBoxSingleTriangle(const PhBox& box, const TriangleMesh& mesh, uint32_t index, ContactWriter& contacts) {
    const PhTriangle triangle = mesh.getTriangle(index);
    // Judged by the sphere around the box, whose radius is the half diagonal: extents of (2, 3, 6)
    // give 7. With the edges that far off, the plane alone decides.
    if (!liesWellInside({box.center, box.extents.length()}, triangle)) return false;
    const PhPlane plane = ComputeTrianglePlane(triangle);
    for (const PhVec3& corner : box.corners()) {
        const float height = plane.distance(corner);
        if (height < 0) contacts.add(corner, plane.normal, height, index);
    }
    // True even when no corner is below the plane, so that the caller ends there without contacts.
    return true;
}

// Makes at most one contact from the ground above the end; the nearest wall is tried only if no
// triangle lies over it. An end deeper than `sinkDepth` first looks for a way out shorter than
// straight back through the triangle.
void addEndInOrBesideGround(const PhVec3& end, float radius, float sinkDepth, const TriangleMesh& mesh,
                            std::span<const uint32_t> triangles, ContactWriter& contacts) {
    for (const uint32_t index : triangles) {
        const PhTriangle triangle = mesh.getTriangle(index);
        if (facesPoint(triangle, end) || !PointInTriangle2D(end, triangle, mesh.getHeightFieldMode()->axis)) continue;
        const PhPlane plane = ComputeTrianglePlane(triangle);
        const float lift = -plane.distance(end);
        const auto exit = lift > sinkDepth ? findShorterExit(mesh, triangles, end, lift, 2 * radius) : std::nullopt;
        if (exit) return contacts.addRound({end, radius}, exit->direction, -exit->length, exit->triangle);
        return contacts.addRound({end, radius}, plane.normal, -lift, index);
    }
    addNearestWall({end, radius}, mesh, triangles, contacts);
}

}  // namespace

bool ContactBoxHeightFieldMesh(const PhBox& box, const TriangleMesh& mesh, const PhMat34& meshPose, float restDepth,
                               LowContactCallback& callback, LowContactCache& scratch) {
    if (!mesh.getHeightFieldMode()) return false;
    const PhBox local = box.transformed(meshPose.inverse());
    const auto triangles = scratch.boxCollider.Collide(local, mesh.getModel(), ColliderFlag::kNoPrimitiveTests);
    // This writer starts from the mesh's frame, while the one below starts from the box's. If the
    // single triangle does not settle the matter nothing has been written, and the full solver
    // starts clean.
    if (ContactWriter inMesh(callback, meshPose);
        triangles.size() == 1 && ContactBoxSingleTriangle(local, mesh, triangles[0], inMesh)) {
        return inMesh.wroteAny();
    }

    std::array<PhVec3, 8> cornerNormals;
    // The normals are numbered like the solid's vertices, which `addVerticesUnder` relies on. The
    // array lives until the collision is over, as `rules` merely points to it.
    for (size_t corner = 0; corner < cornerNormals.size(); ++corner) cornerNormals[corner] = boxCornerNormal(corner);
    const LowConvexBox solid(box.extents);
    ContactWriter contacts(callback, box.pose());
    // For a solid of size 2 the edges are lengthened by 0.02.
    const SolidRules rules{cornerNormals, kRidgeExtension * solid.getSize(), isEdgeOwned};
    SolidOnTerrain(solid, rules, mesh, local.pose(), restDepth, contacts, scratch).collide(triangles);
    return contacts.wroteAny();
}

bool ContactConvexHeightFieldMesh(const ConvexMesh& convex, const PhMat34& convexPose, const TriangleMesh& mesh,
                                  const PhMat34& meshPose, float restDepth, LowContactCallback& callback,
                                  LowContactCache& scratch) {
    if (!mesh.getHeightFieldMode()) return false;
    const PhMat34 toMesh = meshPose.inverseTimes(convexPose);
    // A box around the hull's transformed bounds may find triangles that the hull does not reach;
    // `findTrianglesOver` sorts those out with the solid's own bounds.
    const PhBox box = PhBox::fromBounds(convex.getBounds().transformed(toMesh));
    const LowConvexMeshHL solid(convex);
    ContactWriter contacts(callback, convexPose);
    // An extension of 0 makes `addEdgesUnder` take the hull's edges as they are.
    const SolidRules rules{convex.getHull().getVertexNormals(), 0, isEdgeActive};
    SolidOnTerrain(solid, rules, mesh, toMesh, restDepth, contacts, scratch)
        .collide(scratch.boxCollider.Collide(box, mesh.getModel(), ColliderFlag::kNoPrimitiveTests));
    return contacts.wroteAny();
}

bool ContactCapsuleTriangleMesh(const PhCapsule& capsule, const TriangleMesh& mesh, const PhMat34& meshPose,
                                float restDepth, LowContactCallback& callback, LowContactCache& scratch) {
    const PhCapsule local = capsule.transformed(meshPose.inverse());
    const auto triangles = scratch.capsuleCollider.Collide(local, mesh.getModel(), ColliderFlag::kNoPrimitiveTests);
    ContactWriter contacts(callback, meshPose);
    if (triangles.size() == 1 && contactCapsuleSingleTriangle(local, mesh, triangles[0], contacts)) {
        return contacts.wroteAny();
    }
    if (mesh.getHeightFieldMode()) {
        // The plain closeness, without the factor of 1.5 that boxes and hulls put on it.
        const float sinkDepth = closenessOf(restDepth, local.radius);
        for (const PhVec3& end : {local.segment.p0, local.segment.p1})
            addEndInOrBesideGround(end, local.radius, sinkDepth, mesh, triangles, contacts);
    }
    // Runs even when an end has made a contact, since the middle of the capsule may lie across a
    // ridge. Meshes that are no height field come straight here.
    contactCapsuleTriangles(local, mesh, triangles, 0, restDepth, contacts, scratch.mesh);
    return contacts.wroteAny();
}

}  // namespace ph
