#include "physics/collision/terrain/TerrainContacts.h"

#include <bitset>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/mesh/CapsuleMeshContacts.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/RayTests.h"
#include "physics/mesh/convex/ConvexMesh.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {
namespace {

using Spatial::ColliderFlag;

/// The unit vector in the mesh's frame that points away from its solid.
PhVec3 GetHeightFieldModeUp(const HeightFieldMode& mode) {
    return PhVec3::unitAxis(mode.axis) * (mode.solidAbove ? -1.0f : 1.0f);
}

/// Where boxes and hulls differ.
struct SolidRules {
    std::span<const PhVec3> vertexNormals;
    float edgeExtension;
    bool (*isRidge)(PhFlags<TriangleEdgeFlag> flags, int edge);
};

/// A box or a hull against the triangles of a terrain, in the solid's frame.
class SolidOnTerrain {
public:
    SolidOnTerrain(const LowConvexInterface& convex, const SolidRules& solidRules, const TriangleMesh& terrain,
                   const PhMat34& solidToMesh, ContactWriter& writer, VertexStamps& meshStamps)
        : solid(convex),
          rules(solidRules),
          mesh(terrain),
          toMesh(solidToMesh),
          up(toMesh.inverseRotate(GetHeightFieldModeUp(*mesh.getHeightFieldMode()))),
          contacts(writer),
          stamps(meshStamps) {
        stamps.begin(mesh.getVertices().size());
    }

    void addTriangle(uint32_t index) {
        PhTriangle triangle = mesh.getTriangle(index);
        for (PhVec3& vertex : triangle.verts) vertex = toMesh.inverseTransform(vertex);
        addVerticesUnder(index, ComputeTrianglePlane(triangle));
        for (int k = 0; k < 3; ++k) {
            const uint32_t vertex = mesh.getTriangles()[index][k];
            if (stamps.visit(vertex)) addMeshVertex(index, vertex, triangle.verts[k]);
            if (rules.isRidge(mesh.getEdgeFlags(index), k)) addEdgesUnder(index, triangleEdge(triangle, k));
        }
    }

private:
    void addVerticesUnder(uint32_t triangle, const PhPlane& plane) {
        for (size_t index = 0; index < solid.vertices.size(); ++index) {
            const PhVec3& vertex = solid.vertices[index];
            const float height = plane.distance(vertex);
            if (height >= 0 || used[index] || dot(plane.normal, rules.vertexNormals[index]) >= 0) continue;
            if (PointInTriangle2D(toMesh.transform(vertex), mesh.getTriangle(triangle),
                                  mesh.getHeightFieldMode()->axis)) {
                used[index] = true;
                contacts.add(vertex, plane.normal, height, triangle);
            }
        }
    }

    void addMeshVertex(uint32_t triangle, uint32_t vertex, const PhVec3& point) {
        if (!solid.getLocalBounds().contains(point) || !solid.contains(point)) return;
        const float lift = -solid.clipLine({point, up}, {-kMaxFloat, 0}).min;
        const PhVec3 normal = toMesh.inverseRotate(mesh.getVertexNormals()[vertex]);
        addLifted(point - up * lift, normal, lift, triangle);
    }

    void addEdgesUnder(uint32_t triangle, const PhSegment& ridge) {
        for (const HullEdge& hullEdge : solid.edges) {
            const PhSegment edge = ExtendSegment(
                {solid.vertices[hullEdge.vertices[0]], solid.vertices[hullEdge.vertices[1]]}, rules.edgeExtension);
            const std::optional<RayHit> crossing = LowSweepSegmentAgainstSegment(edge, up, ridge);
            if (!crossing) continue;
            const PhVec3 across = cross(edge.direction(), ridge.direction()).unit();
            const PhVec3 point = edge.pointAt(SegmentSegmentDistSq(edge, ridge).s);
            addLifted(point, dot(across, up) < 0 ? -across : across, crossing->distance, triangle);
        }
    }

    /// `lift` is how far the solid has to go straight up to be clear. Beside a cliff that is many times its depth along
    /// the normal, and taken for the depth it would fling the solid away.
    void addLifted(const PhVec3& point, const PhVec3& normal, float lift, uint32_t triangle) {
        contacts.add(point, normal, -lift * std::fabs(dot(normal, up)), triangle);
    }

    const LowConvexInterface& solid;
    const SolidRules rules;
    const TriangleMesh& mesh;
    const PhMat34 toMesh;
    const PhVec3 up;
    ContactWriter& contacts;
    VertexStamps& stamps;
    std::bitset<kMaxHullVertices> used;
};

/// False, without contacts, unless the box, given in the triangle's frame, lies well inside it.
bool ContactBoxSingleTriangle(const PhBox& box, const PhTriangle& triangle, ContactWriter& contacts) {
    if (!liesWellInside({box.center, box.extents.length()}, triangle)) return false;
    const PhPlane plane = ComputeTrianglePlane(triangle);
    for (const PhVec3& corner : box.corners()) {
        const float height = plane.distance(corner);
        if (height < 0) contacts.add(corner, plane.normal, height, kNoTriangleFeature);
    }
    return true;
}

void addEndUnderSurface(const PhVec3& end, const TriangleMesh& mesh, std::span<const uint32_t> triangles,
                        ContactWriter& contacts) {
    for (const uint32_t index : triangles) {
        const PhTriangle triangle = mesh.getTriangle(index);
        if (facesPoint(triangle, end) || !PointInTriangle2D(end, triangle, mesh.getHeightFieldMode()->axis)) continue;
        const PhPlane plane = ComputeTrianglePlane(triangle);
        return contacts.add(end, plane.normal, plane.distance(end), index);
    }
}

}  // namespace

bool ContactBoxHeightFieldMesh(const PhBox& box, const TriangleMesh& mesh, const PhMat34& meshPose,
                               LowContactCallback& callback, LowContactCache& scratch) {
    if (!mesh.getHeightFieldMode()) return false;
    const PhBox local = box.transformed(meshPose.inverse());
    const auto triangles = scratch.boxCollider.Collide(local, mesh.getModel(), ColliderFlag::kNoPrimitiveTests);
    if (ContactWriter inMesh(callback, meshPose);
        triangles.size() == 1 && ContactBoxSingleTriangle(local, mesh.getTriangle(triangles[0]), inMesh)) {
        return inMesh.wroteAny();
    }

    std::array<PhVec3, 8> cornerNormals;
    for (size_t corner = 0; corner < cornerNormals.size(); ++corner) cornerNormals[corner] = boxCornerNormal(corner);
    const LowConvexBox solid(box.extents);
    ContactWriter contacts(callback, box.pose());
    SolidOnTerrain generator(solid, {cornerNormals, kEdgeExtension, isEdgeOwned}, mesh, local.pose(), contacts,
                             scratch.vertexStamps);
    for (const uint32_t triangle : triangles) generator.addTriangle(triangle);
    return contacts.wroteAny();
}

bool ContactConvexHeightFieldMesh(const ConvexMesh& convex, const PhMat34& convexPose, const TriangleMesh& mesh,
                                  const PhMat34& meshPose, LowContactCallback& callback, LowContactCache& scratch) {
    if (!mesh.getHeightFieldMode()) return false;
    const PhMat34 toMesh = meshPose.inverseTimes(convexPose);
    const PhBox box = PhBox::fromBounds(convex.getBounds().transformed(toMesh));
    const LowConvexMeshHL solid(convex);
    ContactWriter contacts(callback, convexPose);
    SolidOnTerrain generator(solid, {convex.getHull().getVertexNormals(), 0, isEdgeActive}, mesh, toMesh, contacts,
                             scratch.vertexStamps);
    for (const uint32_t triangle : scratch.boxCollider.Collide(box, mesh.getModel(), ColliderFlag::kNoPrimitiveTests)) {
        generator.addTriangle(triangle);
    }
    return contacts.wroteAny();
}

bool ContactCapsuleTriangleMesh(const PhCapsule& capsule, const TriangleMesh& mesh, const PhMat34& meshPose,
                                LowContactCallback& callback, LowContactCache& scratch) {
    const PhCapsule local = capsule.transformed(meshPose.inverse());
    const auto triangles = scratch.capsuleCollider.Collide(local, mesh.getModel(), ColliderFlag::kNoPrimitiveTests);
    ContactWriter contacts(callback, meshPose);
    if (triangles.size() == 1 && contactCapsuleSingleTriangle(local, mesh, triangles[0], contacts)) {
        return contacts.wroteAny();
    }
    if (mesh.getHeightFieldMode()) {
        for (const PhVec3& end : {local.segment.p0, local.segment.p1})
            addEndUnderSurface(end, mesh, triangles, contacts);
    }
    contactCapsuleTriangles(local, mesh, triangles, contacts, scratch.mesh);
    return contacts.wroteAny();
}

}  // namespace ph
