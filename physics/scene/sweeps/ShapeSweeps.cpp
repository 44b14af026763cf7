#include "physics/scene/sweeps/ShapeSweeps.h"

#include "physics/collision/heightfield/HeightFieldQueries.h"
#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"
#include "physics/collision/sweeps/SweepTable.h"
#include "physics/geo/BoxGeometry.h"
#include "physics/geo/SweptBox.h"
#include "physics/scene/heightfield/HeightFieldShape.h"
#include "physics/scene/meshes/CookedMeshShape.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"
#include "physics/spatial/PreparedQueries.h"

namespace ph {
namespace {

/// The skin of a volume is thin beside it, and yet thicker than the errors of its position. A volume that is no deeper
/// in a shape only touches it.
float skinOf(float halfWidth, const PhBounds3& bounds, float sunk) {
    const PhVec3 farthest = maximum(absolute(bounds.min), absolute(bounds.max));
    const float skin =
        std::min(2e-4f * halfWidth + 1e-5f * std::max({farthest.x, farthest.y, farthest.z}), 0.1f * halfWidth);
    return std::max(skin, std::min(sunk, 0.8f * halfWidth));
}

/// Takes off the skin, or as much as the volume may be sunk in its ground, and returns the thickness of that.
float peel(PhBox& box, float sunk) {
    const float skin = skinOf(std::min({box.extents.x, box.extents.y, box.extents.z}), box.bounds(), sunk);
    box.extents -= PhVec3(skin);
    return skin;
}

float peel(PhCapsule& capsule, float sunk) {
    const float skin = skinOf(capsule.radius, capsule.bounds(), sunk);
    capsule.radius -= skin;
    return skin;
}

/// How much farther the peeled volume goes, to meet shapes that the skin meets on the way at a low angle.
float reachBeyond(float skin) {
    return std::min(1000 * skin, 1 + 10 * skin);
}

/// Puts the contact of a peeled volume back to where its skin was met.
float distanceWithSkin(const SweepHit& hit, const SweepPath& path, float skin) {
    constexpr float kMinApproach = 1e-6f;
    return std::max(hit.distance - skin / std::max(-dot(hit.normal, path.direction), kMinApproach), 0.0f);
}

}  // namespace

PhBox ComputeSweptBoxOBB(const SDK_SweptVolume& volume, const SweepPath& path) {
    // The middle of a long path is so far away that rounding could leave the volume's own surroundings out.
    constexpr float kRounding = 2e-7f;
    const PhBox* box = std::get_if<PhBox>(&volume);
    PhBox swept =
        ComputeSweepOBB(box ? *box : CapsuleBoundingOBB(std::get<PhCapsule>(volume)), path.direction, path.length);
    swept.extents += PhVec3(kRounding * path.length);
    return swept;
}

std::optional<ShapeSweepHit> ShapeSweeper::sweep(const SDK_SweptVolume& volume, const Shape& shape,
                                                 const SweepPath& path, float sunk) {
    return std::visit(
        [&](const auto& whole) {
            auto core = whole;
            const float skin = peel(core, sunk);
            const SweepPath way{path.direction, path.length + reachBeyond(skin)};
            std::optional<ShapeSweepHit> hit = sweepVolume(core, shape, way);
            if (hit && dot(hit->normal, path.direction) > 0) hit.reset();  // Two balls that overlap may part.
            if (!hit) return hit;

            hit->distance = distanceWithSkin(*hit, path, skin);
            // The skin of a body at rest is so thick that edges and corners meet it elsewhere than the core.
            if (sunk > 0 && hit->distance > 0) {
                if (const auto touch = sweepVolume(whole, shape, way, hit->internalFaceIndex)) hit = touch;
            }
            if (hit->distance > path.length) hit.reset();
            return hit;
        },
        volume);
}

template <class Volume>
std::optional<ShapeSweepHit> ShapeSweeper::sweepVolume(const Volume& volume, const Shape& shape, const SweepPath& path,
                                                       uint32_t onlyFace) {
    const auto against = [&](const auto& solid) -> std::optional<ShapeSweepHit> {
        const auto hit = SweepAgainst(volume, solid, path);
        return hit ? std::optional(ShapeSweepHit{*hit}) : std::nullopt;
    };
    switch (shape.getType()) {
        case PhShapeType::kPlane: return against(static_cast<const PlaneShape&>(shape).getWorldPlane());
        case PhShapeType::kSphere: return against(static_cast<const SphereShape&>(shape).getWorldSphere());
        case PhShapeType::kBox: return against(static_cast<const BoxShape&>(shape).getWorldOBB());
        case PhShapeType::kCapsule: return against(static_cast<const CapsuleShape&>(shape).getWorldCapsule());
        case PhShapeType::kWheel: return std::nullopt;
        case PhShapeType::kConvex:
        case PhShapeType::kTriangleMesh:
        case PhShapeType::kHeightField: break;
    }

    const PhMat34& pose = shape.getGlobalPose();
    const Volume local = volume.transformed(pose.inverse());
    const SweepPath localPath{pose.inverseRotate(path.direction), path.length};
    gatherTriangles(shape, local.bounds(), localPath);
    if (onlyFace != PhSweepQueryHit::kNoFace) {
        const auto found = std::ranges::find(features, onlyFace);
        if (found == features.end()) return std::nullopt;
        triangles = {triangles[static_cast<size_t>(found - features.begin())]};
        features = {onlyFace};
    }
    const std::optional<TriangleSweepHit> hit = sweepGathered(local, localPath);
    if (!hit) return std::nullopt;

    const uint32_t feature = features[hit->triangle];
    const bool isHull = shape.getType() == PhShapeType::kConvex;
    return ShapeSweepHit{hit->transformed(pose), feature,
                         isHull ? PhSweepQueryHit::kNoFace : shape.getOriginalFeature(feature)};
}

void ShapeSweeper::gatherTriangles(const Shape& shape, const PhBounds3& volume, const SweepPath& path) {
    triangles.clear();
    features.clear();
    const auto add = [&](uint32_t feature, const PhTriangle& triangle) {
        triangles.push_back(triangle);
        features.push_back(feature);
        return true;
    };

    if (shape.getType() == PhShapeType::kHeightField) {
        const LowHeightField& field = static_cast<const HeightFieldShape&>(shape).getSurface();
        VisitHeightFieldTriangles(field, volume.swept(path.motion()), [&](uint32_t feature) {
            return add(feature, GetHeightFieldFace(field, feature).triangle);
        });
        return;
    }
    const Spatial::BaseModel& model = static_cast<const CookedMeshShape&>(shape).getModel();
    const Spatial::PreparedSweep way(volume, path.motion());
    model.Walk([&](const Spatial::NodeBox& box) { return way.touches(box); },
               [&](uint32_t feature) { return add(feature, model.GetMesh()->GetTriangle(feature)); });
}

std::optional<TriangleSweepHit> ShapeSweeper::sweepGathered(const PhBox& box, const SweepPath& path) {
    const PhMat34 toBox = box.pose().inverse();
    for (PhTriangle& triangle : triangles) triangle = triangle.transformed(toBox);
    const auto hit =
        SweepBoxVsTriangles(box.localBounds(), triangles, {}, {}, {toBox.rotate(path.direction), path.length});
    return hit ? std::optional(TriangleSweepHit{hit->transformed(box.pose()), hit->triangle}) : std::nullopt;
}

std::optional<TriangleSweepHit> ShapeSweeper::sweepGathered(const PhCapsule& capsule, const SweepPath& path) const {
    return SweepCapsuleVsTriangles(capsule, triangles, path);
}

}  // namespace ph
