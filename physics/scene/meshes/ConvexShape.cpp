/*
 * Answers overlap and ray queries for a solid convex hull and draws it for debugging. An overlap
 * test first asks whether the volume's centre lies inside the hull, and searches the triangles
 * through the base class only if it does not. Queries and drawing work in world space while the
 * hull stays in its own frame, so both go through the shape's global pose.
 */
#include "physics/scene/meshes/ConvexShape.h"

#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/Parameters.h"

namespace ph {
namespace {

constexpr uint32_t kHullEdgeColor = 0xFF8040;
constexpr uint32_t kHullFaceNormalColor = 0x4080FF;
constexpr uint32_t kHullVertexNormalColor = 0xFFFFFFFF;

}  // namespace

void ConvexShape::setConvexMesh(const ConvexMesh& value) {
    mesh = &value;
    // Has to follow the assignment, because it reads the new mesh through getLowGeometry().
    onMeshChanged();
}

LowGeometry ConvexShape::getLowGeometry() const {
    return LowGeometry::convex(*mesh, getMeshFlags().has(PhMeshShapeFlag::kSmoothSphereCollisions));
}

bool ConvexShape::contains(const PhVec3& worldPoint) const {
    return mesh->isPointInside(getGlobalPose().inverseTransform(worldPoint));
}

// A volume that touches none of the triangles lies wholly outside the hull or wholly inside, as its centre does.

bool ConvexShape::checkOverlapSphere(const PhSphere& sphere) const {
    return contains(sphere.center) || CookedMeshShape::checkOverlapSphere(sphere);
}

bool ConvexShape::checkOverlapOBB(const PhBox& box) const {
    return contains(box.center) || CookedMeshShape::checkOverlapOBB(box);
}

bool ConvexShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return contains(capsule.segment.center()) || CookedMeshShape::checkOverlapCapsule(capsule);
}

std::optional<Shape::SurfaceHit> ConvexShape::intersectRay(const RayCast& cast) const {
    // Faces met from behind do not count, so a ray that starts inside the hull does not hit the
    // face through which it leaves.
    return intersectTriangles(cast, TriangleSides::kFrontOnly, mesh->getGeometricEpsilon());
}

// Uses the fixed hull colour, whatever colour the caller passes.
void ConvexShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t) const {
    const PhMat34& pose = getGlobalPose();
    const ConvexHull& hull = mesh->getHull();
    for (const HullEdge& edge : hull.edges) {
        const auto [from, to] = edge.vertices;
        buffer.addLine(pose.transform(hull.vertices[from]), pose.transform(hull.vertices[to]), kHullEdgeColor);
    }
}

void ConvexShape::drawDetails(DebugGeometryBuffer& buffer) const {
    drawVertexNormals(buffer, kHullVertexNormalColor);

    const float length = sdkParameters.getDrawingSize(PhParameter::kVisualizeFaceNormals);
    // Comes after the vertex normals because those have a size parameter of their own; a zero here
    // turns off the face normals alone.
    if (length == 0) return;
    const PhMat34& pose = getGlobalPose();
    const ConvexHull& hull = mesh->getHull();
    for (const HullPolygon& polygon : hull.polygons) {
        PhVec3 middle;
        for (const uint8_t vertex : polygon.vertexRefs) middle += hull.vertices[vertex];
        // The mean of the corners: (0,0,0), (2,0,0), (2,2,0) and (0,2,0) add up to (4,4,0), and a
        // quarter of that is (1,1,0).
        middle /= static_cast<float>(polygon.vertexRefs.size());
        buffer.addLine(pose.transform(middle), pose.transform(middle + polygon.plane.normal * length),
                       kHullFaceNormalColor);
    }
}

}  // namespace ph
