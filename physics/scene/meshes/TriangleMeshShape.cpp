/*
 * Lets a cooked triangle mesh act as a shape: it answers ray and box queries, hands out placed
 * triangles, sizes the box for the broad phase and draws debug lines. Box queries are carried into
 * the frame of the mesh, where the tree of its model narrows the choice before triangles are
 * tested one by one. The mesh is constant and held by pointer, while the page instances made from
 * it belong to the shape and come and go with its place in the broad phase.
 */
#include "physics/scene/meshes/TriangleMeshShape.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/spatial/VolumeTests.h"

namespace ph {
namespace {

constexpr uint32_t kMeshEdgeColor = 0xFFFF0000;
constexpr uint32_t kHeightFieldEdgeColor = 0xFFFF00FF;
constexpr uint32_t kMeshVertexNormalColor = 0x2266AA;
constexpr uint32_t kMeshFaceNormalColor = 0xAA6622;

/// The edge from each vertex of a triangle to the next: its adjacency link, and its two flags.
struct EdgeOfTriangle {
    int link;
    PhTriangleFlag active;
    PhTriangleFlag boundary;
};

// The adjacency keeps its links in the order 01, 20, 12 and not around the triangle, so the last
// two are crossed: k = 1, the edge from vertex 1 to vertex 2, reads link 2.
constexpr EdgeOfTriangle kEdges[] = {{0, PhTriangleFlag::kActiveEdge01, PhTriangleFlag::kBoundaryEdge01},
                                     {2, PhTriangleFlag::kActiveEdge12, PhTriangleFlag::kBoundaryEdge12},
                                     {1, PhTriangleFlag::kActiveEdge20, PhTriangleFlag::kBoundaryEdge20}};

/// Visits the triangles that touch a volume of the mesh's frame, until `visit` returns false.
template <typename Volume, typename Visit>
void forEachTouchedTriangle(const TriangleMesh& mesh, const Volume& volume, const Visit& visit) {
    const auto prepared = Spatial::prepare(volume);
    mesh.getModel().Walk([&](const Spatial::NodeBox& box) { return prepared.touches(box); },
                         [&](uint32_t feature) {
                             // A triangle that the volume misses counts as "go on". Only a touched
                             // one reaches `visit`, whose answer then decides whether the walk
                             // continues.
                             return !Spatial::touchesTriangle(volume, mesh.getTriangle(feature)) || visit(feature);
                         });
}

}  // namespace

TriangleMeshShape::TriangleMeshShape(RbActor& owner, const CoreShapeDesc& desc, const TriangleMeshGeometry& geometry)
    : CookedMeshShape(PhShapeType::kTriangleMesh, owner, desc, geometry.flags),
      mesh(geometry.mesh),
      pages(*this, geometry.pagingMode) {
    // Reads `mesh`, so it has to wait for the initializers.
    warnOfMissingPages();
    // Built now, so that no step has to.
    if (geometry.flags.has(PhMeshShapeFlag::kSmoothSphereCollisions)) mesh->getVertexNormals();
    if (mesh->getHeightFieldMode()) mesh->getEdgeList();
}

void TriangleMeshShape::setMesh(const TriangleMesh& value) {
    mesh = &value;
    warnOfMissingPages();
    onMeshChanged();
}

void TriangleMeshShape::warnOfMissingPages() const {
    // A height-field mesh needs no pages even in a hardware scene, because CollisionMap leaves its
    // pairs to the core.
    if (!getScene().isHardwareScene() || !mesh->pages.empty() || mesh->getHeightFieldMode()) return;
    PhFoundationReport(PhErrorCode::kWarning,
                       "TriangleMeshShape created in hardware scene (PhShape address 0x%jx), but no pages on mesh (not "
                       "cooked properly?). Collisions disabled for this shape!\n",
                       static_cast<uintmax_t>(reinterpret_cast<uintptr_t>(getPublicShape())));
}

LowGeometry TriangleMeshShape::getLowGeometry() const {
    return LowGeometry::triangles(*mesh, getMeshFlags().has(PhMeshShapeFlag::kSmoothSphereCollisions));
}

/// The bounds reach farthest where the mesh is thinnest, as a floor is from above. A mesh that moves keeps awake all
/// bodies in its reach, so that is shorter.
PhBounds3 TriangleMeshShape::getVolumeBounds() const {
    constexpr float kReachOfSkins = 12;
    const float reachAcross = getBody() == nullptr ? 100.0f : 24.0f;
    PhBounds3 bounds = getWorldBounds().fattened(kReachOfSkins * getSkinWidth());
    // Negated, so that the largest axis is the thinnest one: extents of (50, 0.3, 50) give the
    // second.
    const int across = largestAxis(-bounds.extents());
    // The first 12 skin widths are already in the bounds. With a skin of 0.025, a static mesh has
    // 0.3 on every side and gets 88 * 0.025 = 2.2 more across, 2.5 in all. One with a body gets
    // 0.3 more, 0.6 in all.
    const float more = (reachAcross - kReachOfSkins) * getSkinWidth();
    bounds.min[across] -= more;
    bounds.max[across] += more;
    return bounds;
}

void TriangleMeshShape::onEnterBroadPhase() {
    // The bridge calls this before it creates the volume, so the page instances exist by the time
    // a pair is classified. CollisionMap looks at them to choose between a page pair and a
    // low-level pair.
    if (getScene().isHardwareScene() && getBody() == nullptr)
        pages.createPageInstances(mesh->pages, getGeometryHandle());
}

uint16_t TriangleMeshShape::getFeatureMaterial(uint32_t feature) const {
    // A triangle without a material of its own takes that of the shape.
    const uint16_t own = mesh->getTriangleMaterial(feature);
    return own != TriangleMesh::kNoMaterial ? own : getMaterial();
}

uint32_t TriangleMeshShape::getOriginalFeature(uint32_t feature) const {
    // An index past the last triangle comes back unchanged.
    return feature < mesh->getTriangleCount() ? mesh->getOriginalIndex(feature) : feature;
}

std::optional<Shape::SurfaceHit> TriangleMeshShape::intersectRay(const RayCast& cast) const {
    const bool bothSides = getMeshFlags().has(PhMeshShapeFlag::kDoubleSided);
    return intersectTriangles(cast, bothSides ? TriangleSides::kBoth : TriangleSides::kFrontOnly,
                              mesh->getGeometricEpsilon());
}

PhTriangle TriangleMeshShape::getPlacedTriangle(uint32_t feature, const PhMat34& pose) const {
    const auto [a, b, c] = mesh->getTriangle(feature).verts;
    return {{pose.transform(a), pose.transform(b), pose.transform(c)}};
}

bool TriangleMeshShape::getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* edgeFlags,
                                    uint32_t feature, bool translate, bool rotate) const {
    // The outputs are left untouched in this case.
    if (feature >= mesh->getTriangleCount()) return false;
    // The half of the pose that is not asked for stays at its default, and so leaves the triangle
    // as the mesh has it.
    const PhMat34 pose{rotate ? getGlobalPose().M : PhMat33(), translate ? getGlobalPose().t : PhVec3()};
    triangle = getPlacedTriangle(feature, pose);
    if (edgeNormals == nullptr && edgeFlags == nullptr) return true;

    PhTriangle normals{};
    PhTriangleFlags found;
    // Without adjacencies no flag is set and the normals keep their initial value, but the call
    // still succeeds. The same holds for a single edge that is not active.
    if (const Adjacencies* adjacencies = mesh->getAdjacencies()) {
        const PhVec3 normal = mesh->getTriangle(feature).unitNormal();
        for (int k = 0; k < 3; ++k) {
            const Adjacencies::Link link = adjacencies->getFaceLinks(feature)[kEdges[k].link];
            if (!link.active) continue;
            found.set(kEdges[k].active);
            found.set(kEdges[k].boundary, !link.hasNeighbour());
            // On a boundary the triangle stands in for its missing neighbour, so the mean is its
            // own normal. The mean is not brought back to unit length: (0, 1, 0) beside (1, 0, 0)
            // gives (0.5, 0.5, 0), about 0.71 long.
            const PhVec3 beside = link.hasNeighbour() ? mesh->getTriangle(link.face).unitNormal() : normal;
            normals.verts[k] = pose.rotate((normal + beside) * 0.5f);
        }
    }
    if (edgeNormals != nullptr) *edgeNormals = normals;
    if (edgeFlags != nullptr) *edgeFlags = found;
    return true;
}

bool TriangleMeshShape::overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags queryFlags,
                                             PhUserEntityReport<uint32_t>& report) const {
    const bool inWorld = queryFlags.has(PhTriangleQueryFlag::kWorldSpace);
    const PhBounds3 localBounds = inWorld ? bounds.transformed(getGlobalPose().inverse()) : bounds;
    return getScene().getQueries().reportFeatures(report, SIZE_MAX, [&](PhArray<uint32_t>& features) {
        forEachTouchedTriangle(*mesh, localBounds, [&](uint32_t feature) {
            features.push_back(feature);
            // For a first contact the walk ends after one triangle, whichever the tree offers
            // first.
            return !queryFlags.has(PhTriangleQueryFlag::kFirstContact);
        });
    });
}

void TriangleMeshShape::appendWorldTriangles(const PhBounds3& worldBounds, std::vector<PhTriangle>& triangles) const {
    const PhMat34& pose = getGlobalPose();
    // An oriented box, not new bounds around the turned ones, so that a turned mesh gives no
    // triangles from the corners such bounds would add.
    forEachTouchedTriangle(*mesh, PhBox::fromBounds(worldBounds).transformed(pose.inverse()), [&](uint32_t feature) {
        triangles.push_back(getPlacedTriangle(feature, pose));
        return true;
    });
}

void TriangleMeshShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t) const {
    // The colour passed in is ignored, as the kind of mesh decides it.
    const uint32_t color = mesh->getHeightFieldMode() ? kHeightFieldEdgeColor : kMeshEdgeColor;
    for (uint32_t feature = 0; feature < mesh->getTriangleCount(); ++feature) {
        const auto [a, b, c] = getPlacedTriangle(feature, getGlobalPose()).verts;
        buffer.addLine(a, b, color);
        buffer.addLine(a, c, color);
        buffer.addLine(b, c, color);
    }
}

void TriangleMeshShape::drawDetails(DebugGeometryBuffer& buffer) const {
    if (sdkParameters.isOn(PhParameter::kVisualizeActiveEdges)) drawActiveEdges(buffer);
    drawVertexNormals(buffer, kMeshVertexNormalColor);

    const float length = sdkParameters.getDrawingSize(PhParameter::kVisualizeFaceNormals);
    // A length of zero turns the face normals off. Whatever does not depend on that setting has to
    // be drawn before this return.
    if (length == 0) return;
    for (uint32_t feature = 0; feature < mesh->getTriangleCount(); ++feature) {
        const PhTriangle triangle = getPlacedTriangle(feature, getGlobalPose());
        buffer.addLine(triangle.centroid(), triangle.centroid() + triangle.unitNormal() * length, kMeshFaceNormalColor);
    }
}

void TriangleMeshShape::drawActiveEdges(DebugGeometryBuffer& buffer) const {
    const EdgeList* edges = mesh->getEdgeList();
    if (edges == nullptr) return;
    const PhMat34& pose = getGlobalPose();
    const std::span<const PhVec3> vertices = mesh->getVertices();
    for (const auto& [from, to, active] : edges->getEdges()) {
        if (active) buffer.addLine(pose.transform(vertices[from]), pose.transform(vertices[to]), kMeshEdgeColor);
    }
}

}  // namespace ph
