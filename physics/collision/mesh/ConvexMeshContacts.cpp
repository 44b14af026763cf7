#include <tuple>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/mesh/PartAxis.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/collision/mesh/TrianglePrism.h"

namespace ph {
namespace {

using Entry = LowConvexMeshCacheBlock::Entry;
using Triangles = std::span<const CutTriangle>;

/// How far behind a surface the centre of a thin solid can get in one step and still be brought back.
constexpr float kSinkAllowance = 0.1f;
/// Triangles whose normals have a greater cosine belong to the same side of an object.
constexpr float kSameSideCosine = 0.5f;
/// Triangles whose normals have a greater cosine carry a solid together.
constexpr float kSmoothCosine = 0.99f;
constexpr float kCoplanarCosine = 0.99999f;
constexpr float kCoplanarDistance = 1e-3f;

/// Calls `visit(run)` for each run of triangles that agree in a member.
template <typename Visit>
void forEachRun(Triangles triangles, uint16_t CutTriangle::*part, Visit visit) {
    while (!triangles.empty()) {
        size_t count = 1;
        while (count < triangles.size() && triangles[count].*part == triangles[0].*part) ++count;
        visit(triangles.first(count));
        triangles = triangles.subspan(count);
    }
}

/// A flat part may bend a little at every edge, and so a lot under a large solid.
bool areCoplanar(Triangles triangles) {
    const auto isInPlane = [&](const PhVec3& vertex) {
        return std::fabs(triangles[0].plane.distance(vertex)) < kCoplanarDistance;
    };
    return std::ranges::all_of(triangles, [&](const CutTriangle& triangle) {
        return dot(triangle.plane.normal, triangles[0].plane.normal) > kCoplanarCosine &&
               std::ranges::all_of(triangle.shape.verts, isInPlane);
    });
}

/// One call's work, done in the solid's frame.
class ConvexOnMesh {
public:
    ConvexOnMesh(const LowConvexInterface& convex, const PhMat34& convexPose, const InternalTriangleMesh& triangleMesh,
                 const PhMat34& meshPose, LowContactCallback& callback, const LowContactMethodContext& context)
        : solid(convex),
          mesh(triangleMesh),
          toMesh(meshPose.inverseTimes(convexPose)),
          contacts(callback, convexPose),
          thread(context.threadCache),
          memory(context.pairCache.getFeatures<LowConvexMeshCacheBlock>()) {}

    bool collide();

private:
    CutTriangle place(uint32_t index, PhTriangle triangle) const;
    void findCutTriangles();
    void findSharpEdges(const CutTriangle& triangle);
    void dropBackFaces();
    std::span<const PhVec3> sharpDirectionsOf(Triangles part);
    void contactPart(Triangles part);
    void contactFlatPart(Triangles flatPart);
    void contact(const CutTriangle& triangle, const Entry& entry);
    void clip(const CutTriangle& triangle, uint32_t polygon, const PhVec3& normal);
    void contactAndRemember(const CutTriangle& triangle, const Entry& entry);

    const LowConvexInterface& solid;
    const InternalTriangleMesh& mesh;
    const PhMat34 toMesh;
    ContactWriter contacts;
    LowContactCache& thread;
    LowConvexMeshCacheBlock& memory;

    /// The solid's vertices that have a contact with `reportedNormal`. One on a seam lies under two triangles.
    TrianglePrism::VertexSet reported;
    PhVec3 reportedNormal;
};

bool ConvexOnMesh::collide() {
    const PhPose relativePose = PhPose::fromMatrix(toMesh);
    if (memory.relativePose && isNearlySamePose(*memory.relativePose, relativePose)) {
        for (const Entry& entry : std::span(memory.entries).first(memory.count)) {
            contact(place(entry.triangle, mesh.getTriangle(entry.triangle)), entry);
        }
        return contacts.wroteAny();
    }

    memory.relativePose = relativePose;
    memory.count = 0;
    findCutTriangles();
    dropBackFaces();
    LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    std::ranges::sort(triangles, {},
                      [](const CutTriangle& t) { return std::tuple(t.convexPart, t.flatPart, t.index); });
    forEachRun(triangles, &CutTriangle::convexPart, [&](Triangles part) { contactPart(part); });
    return contacts.wroteAny();
}

CutTriangle ConvexOnMesh::place(uint32_t index, PhTriangle triangle) const {
    for (PhVec3& vertex : triangle.verts) vertex = toMesh.inverseTransform(vertex);
    return {index, triangle, ComputeTrianglePlane(triangle), mesh.getConvexPart(index), mesh.getFlatPart(index)};
}

void ConvexOnMesh::findCutTriangles() {
    thread.mesh.cutTriangles.clear();
    thread.mesh.sharpEdges.clear();
    const PhBox box = PhBox::fromBounds(solid.getLocalBounds()).transformed(toMesh);
    const PhBounds3 bounds = box.bounds();
    for (const uint32_t index :
         thread.boxCollider.Collide(box, mesh.getModel(), Spatial::ColliderFlag::kNoPrimitiveTests)) {
        const PhTriangle shape = mesh.getTriangle(index);
        if (!bounds.intersects(shape.bounds())) continue;
        const CutTriangle triangle = place(index, shape);
        if (triangle.plane.normal.isZero() || !TrianglePrism(triangle, solid).cutsSolid()) continue;
        thread.mesh.cutTriangles.push_back(triangle);
        findSharpEdges(triangle);
    }
}

void ConvexOnMesh::findSharpEdges(const CutTriangle& triangle) {
    const TriangleIndices& vertices = mesh.getTriangles()[triangle.index];
    for (int k = 0; k < 3; ++k) {
        const PhSegment edge = triangleEdge(triangle.shape, k);
        if (isEdgeActive(mesh.getEdgeFlags(triangle.index), k) && solid.touches(edge)) {
            thread.mesh.sharpEdges.push_back({{vertices[k], vertices[(k + 1) % 3]}, edge.direction().unit()});
        }
    }
}

/// Keeps the triangles that have the solid's centre in front, and those just above it on the side that it came from.
void ConvexOnMesh::dropBackFaces() {
    LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    if (triangles.empty()) return;
    const auto heightOver = [&](const CutTriangle& triangle) { return triangle.plane.distance(solid.center); };
    const PhVec3 front = std::ranges::max_element(triangles, {}, heightOver)->plane.normal;
    std::erase_if(triangles, [&](const CutTriangle& triangle) {
        const bool isSameSide = dot(triangle.plane.normal, front) > kSameSideCosine;
        return heightOver(triangle) <= (isSameSide ? -kSinkAllowance : 0);
    });
}

/// An edge of another part counts too if it ends on this one: the solid may be hanging over that corner.
std::span<const PhVec3> ConvexOnMesh::sharpDirectionsOf(Triangles part) {
    LowArray<PhVec3>& directions = thread.mesh.edgeDirections;
    directions.clear();
    for (const SharpEdge& edge : thread.mesh.sharpEdges) {
        const auto adjoins = [&](const CutTriangle& triangle) {
            const TriangleIndices& vertices = mesh.getTriangles()[triangle.index];
            return std::ranges::find_first_of(vertices, edge.vertices) != vertices.end();
        };
        if (std::ranges::any_of(part, adjoins)) LowAddUniqueDirection(directions, edge.direction);
    }
    return directions;
}

void ConvexOnMesh::contactPart(Triangles part) {
    const std::span<const PhVec3> sharpDirections = sharpDirectionsOf(part);
    if (sharpDirections.empty()) {
        // The solid has come in through faces alone. Any other way out would be a snag on a seam.
        return forEachRun(part, &CutTriangle::flatPart, [&](Triangles flatPart) { contactFlatPart(flatPart); });
    }

    const PartAxis axis = findPartAxis(solid, part, sharpDirections, thread.vertexStamps);
    switch (axis.kind) {
        case PartAxis::Kind::kTriangle:
            forEachRun(part, &CutTriangle::flatPart, [&](Triangles flatPart) {
                if (dot(flatPart[0].plane.normal, axis.direction) > kSmoothCosine) contactFlatPart(flatPart);
            });
            break;
        case PartAxis::Kind::kPolygon:
            for (const CutTriangle& triangle : part) {
                contactAndRemember(triangle, {triangle.index, static_cast<uint8_t>(axis.polygon), 0});
            }
            break;
        case PartAxis::Kind::kEdges:
            // Such an axis turns with both shapes, so it has to be found anew in every step.
            memory.relativePose.reset();
            for (const CutTriangle& triangle : part) clip(triangle, axis.polygon, axis.direction);
            break;
    }
}

void ConvexOnMesh::contactFlatPart(Triangles flatPart) {
    auto& edges = thread.mesh.directedEdges;
    edges.clear();
    if (flatPart.size() > 1 && areCoplanar(flatPart)) {
        for (const CutTriangle& triangle : flatPart) {
            const auto [a, b, c] = mesh.getTriangles()[triangle.index];
            edges.insert(edges.end(), {{a, b}, {b, c}, {c, a}});
        }
        std::ranges::sort(edges);
    }

    for (const CutTriangle& triangle : flatPart) {
        const TriangleIndices& vertices = mesh.getTriangles()[triangle.index];
        uint8_t seams = 0;
        for (int k = 0; k < 3; ++k) {
            seams |= std::ranges::binary_search(edges, std::array{vertices[(k + 1) % 3], vertices[k]}) << k;
        }
        contactAndRemember(triangle, {triangle.index, Entry::kNoPolygon, seams});
    }
}

void ConvexOnMesh::contactAndRemember(const CutTriangle& triangle, const Entry& entry) {
    contact(triangle, entry);
    if (memory.count < memory.entries.size()) {
        memory.entries[memory.count++] = entry;
    } else {
        memory.relativePose.reset();
    }
}

void ConvexOnMesh::contact(const CutTriangle& triangle, const Entry& entry) {
    if (entry.polygon != Entry::kNoPolygon) {
        return clip(triangle, entry.polygon, -solid.polygons[entry.polygon].plane.normal);
    }
    if (dot(std::exchange(reportedNormal, triangle.plane.normal), triangle.plane.normal) < kCoplanarCosine) {
        reported.reset();
    }
    TrianglePrism(triangle, solid).addContacts(entry.seams, reported, contacts);
}

void ConvexOnMesh::clip(const CutTriangle& triangle, uint32_t polygon, const PhVec3& normal) {
    thread.clipper.setIncident(triangle.shape);
    thread.clipper.LowContactPolygonPolygon(
        solid, solid.polygons[polygon], -normal,
        [&](const PhVec3& point, float separation) { contacts.add(point, normal, separation, triangle.index); });
}

}  // namespace

bool LowCollideConvexMesh(const LowConvexInterface& solid, const PhMat34& solidPose, const InternalTriangleMesh& mesh,
                          const PhMat34& meshPose, LowContactCallback& callback,
                          const LowContactMethodContext& context) {
    return mesh.hasParts() && ConvexOnMesh(solid, solidPose, mesh, meshPose, callback, context).collide();
}

}  // namespace ph
