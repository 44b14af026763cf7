/*
 * Answers overlap and ray queries from the tree over a cooked mesh's triangles, and passes a
 * change of mesh on to the low-level shape and the broad phase. A query arrives in world space and
 * is carried into the mesh's frame, so the tree stays as it is when the shape moves; a ray's hit
 * is carried back. Derived classes supply the model, the vertex normals and the low-level
 * geometry.
 */
#include "physics/scene/meshes/CookedMeshShape.h"

#include "physics/dynamics/DynShape.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/spatial/RayCollider.h"
#include "physics/spatial/VolumeCollider.h"

namespace ph {

void CookedMeshShape::onMeshChanged() {
    DynShapeSetMesh(getGeometryHandle(), getLowGeometry());
    // The old mesh's box is dropped before the broad phase takes the shape in again, so that it is
    // not registered with outdated bounds.
    invalidateBounds();
    getScene().getBroadPhase().reregisterShape(*this);
}

template <typename Volume>
bool CookedMeshShape::touchesTriangles(const Volume& worldVolume) const {
    // One touched triangle settles the answer. This tests the surface alone: a volume wholly
    // inside a closed mesh touches nothing and gives false.
    return Spatial::FindTouchedTriangle(worldVolume.transformed(getGlobalPose().inverse()), getModel()).has_value();
}

bool CookedMeshShape::checkOverlapSphere(const PhSphere& sphere) const {
    return touchesTriangles(sphere);
}

bool CookedMeshShape::checkOverlapOBB(const PhBox& box) const {
    return touchesTriangles(box);
}

bool CookedMeshShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return touchesTriangles(capsule);
}

std::optional<Shape::SurfaceHit> CookedMeshShape::intersectTriangles(const RayCast& cast, TriangleSides sides,
                                                                     float tolerance) const {
    const PhMat34& pose = getGlobalPose();
    const Spatial::BaseModel& model = getModel();
    // The step in `maxDistance` goes towards kMaxFloat, so a limit that already has that value
    // stays finite.
    const Spatial::RayQuery query{
        .ray = {pose.inverseTransform(cast.ray.orig), pose.inverseRotate(cast.ray.dir)},
        .maxDistance = std::nextafter(cast.maxDistance, kMaxFloat),  // For a shape, the very end of the ray counts.
        .mode = cast.firstHit ? Spatial::RayHitMode::kFirst : Spatial::RayHitMode::kClosest,
        .sides = sides,
        .edgeTolerance = tolerance + getPlaceRounding()};
    const std::optional<Spatial::MeshRayHit> hit = Spatial::CastForOneHit(query, model);
    if (!hit) return std::nullopt;

    const FacePoint place{hit->triangle, hit->u, hit->v};
    // Taking the point from the triangle, not from the ray's origin and distance, keeps it on the
    // surface however far away the ray began.
    const PhVec3 point = barycentricPoint(model.GetMesh()->GetTriangle(hit->triangle), hit->u, hit->v);
    return SurfaceHit{hit->distance, pose.transform(point), pose.rotate(normalAt(place, cast.smoothNormal)), place};
}

PhVec3 CookedMeshShape::normalAt(const FacePoint& place, bool smooth) const {
    const Spatial::MeshInterface& mesh = *getModel().GetMesh();
    if (!smooth) return mesh.GetTriangle(place.feature).unitNormal();
    // A blend of unit vectors is shorter than 1 and needs scaling: halfway between (1,0,0) and
    // (0,1,0) lies (0.5,0.5,0), of length 0.71.
    return barycentricPoint(triangleAt(mesh.triangles[place.feature], getVertexNormals()), place.u, place.v).unit();
}

void CookedMeshShape::drawVertexNormals(DebugGeometryBuffer& buffer, uint32_t color) const {
    const float length = sdkParameters.getDrawingSize(PhParameter::kVisualizeVertexNormals);
    if (length == 0) return;
    const PhMat34& pose = getGlobalPose();
    const std::span<const PhVec3> vertices = getModel().GetMesh()->vertices;
    const std::span<const PhVec3> normals = getVertexNormals();
    // Goes by the number of normals, so a mesh without them draws nothing.
    for (size_t i = 0; i < normals.size(); ++i) {
        buffer.addLine(pose.transform(vertices[i]), pose.transform(vertices[i] + normals[i] * length), color);
    }
}

}  // namespace ph
