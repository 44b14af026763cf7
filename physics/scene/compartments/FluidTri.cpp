/*
 * Collects triangles of shapes, up to a fixed limit, together with the box around them. Meshes and
 * height fields are searched for the triangles that touch a box, whereas a placed convex shape
 * gives its whole hull; both routes end in add, which enforces the limit.
 */
#include "physics/scene/compartments/FluidTri.h"

#include "physics/scene/heightfield/HeightFieldShape.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"

namespace ph {
namespace {

// The query yields only indices, so they are gathered first and turned into triangles by the
// concrete shape type afterwards.
struct FeatureList final : PhUserEntityReport<uint32_t> {
    bool reportBatch(std::span<const uint32_t> batch) override {
        features.insert(features.end(), batch.begin(), batch.end());
        return true;
    }

    PhArray<uint32_t> features;
};

}  // namespace

void FluidTri::add(const PhTriangle& triangle) {
    // Set only when a triangle is turned away: the one that fills the last place still leaves it
    // false. The bounds cover stored triangles only.
    overflowed = triangles.size() == kMaxTriangles;
    if (overflowed) return;
    triangles.push_back(triangle);
    for (const PhVec3& vertex : triangle.verts) bounds.include(vertex);
}

void FluidTri::addTouched(const Shape& shape, const PhBounds3& searched, bool inWorld) {
    FeatureList found;
    // `inWorld` governs the search and the fetched triangles alike, so the box and the result
    // share one frame. Shapes other than meshes and height fields add nothing.
    shape.overlapAABBTriangles(searched, inWorld ? PhTriangleQueryFlag::kWorldSpace : PhTriangleQueryFlags(), found);
    const auto addFrom = [&](const auto& kind) {
        for (const uint32_t feature : found.features) {
            PhTriangle triangle;
            if (kind.getTriangle(triangle, nullptr, nullptr, feature, inWorld, inWorld)) add(triangle);
        }
    };
    if (shape.getType() == PhShapeType::kTriangleMesh) addFrom(static_cast<const TriangleMeshShape&>(shape));
    if (shape.getType() == PhShapeType::kHeightField) addFrom(static_cast<const HeightFieldShape&>(shape));
}

void FluidTri::addShape(const Shape& shape) {
    // The box encloses the whole shape, with a margin so that triangles on its border are not
    // missed.
    addTouched(shape, shape.computeLocalBounds().fattened(1), false);
}

void FluidTri::addPlacedShape(const Shape& shape, const PhBounds3& worldBounds) {
    // A convex shape ignores `worldBounds`: all its hull triangles are added, moved by the global
    // pose.
    if (shape.getType() != PhShapeType::kConvex) return addTouched(shape, worldBounds, true);
    const Spatial::MeshInterface& hull = *static_cast<const ConvexShape&>(shape).getModel().GetMesh();
    for (uint32_t index = 0; index < hull.GetTriangleCount(); ++index) {
        add(hull.GetTriangle(index).transformed(shape.getGlobalPose()));
    }
}

}  // namespace ph
