/*
 * Keeps a shared height field usable as a shape at two levels: `surface`, which the queries here
 * read, and the low-level shape behind the geometry handle. A change of grid, scale, hole material
 * or flags goes to both, and marks bounds or interactions as out of date where they depend on it.
 * Queries carry their bounds, sphere, box, capsule or ray into the shape's frame, ask the surface
 * there, and turn results back where the world frame is wanted. The hole material and the high
 * bits together settle which material a contact gets.
 */
#include "physics/scene/heightfield/HeightFieldShape.h"

#include "physics/collision/heightfield/HeightFieldQueries.h"
#include "physics/collision/overlap/HeightFieldOverlap.h"
#include "physics/foundation/Report.h"
#include "physics/mesh/heightfield/HeightField.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

constexpr size_t kTriangleBatchSize = 128;

// The default argument is evaluated at the call, so the report carries the caller's position. For
// the three scales that is `changeScale`, so the text has to name the setter.
void reportInvalid(const char* text, std::source_location where = std::source_location::current()) {
    PhFoundationReport({PhErrorCode::kInvalidParameter, where}, "HeightFieldShape::%s", text);
}

// Joins one flag of the shared grid with one of the shape's own, so the result has to be formed
// again when either changes. Other mesh flags are dropped here.
PhFlags<LowHeightFieldFlag> combineFlags(const HeightField& field, PhMeshShapeFlags meshFlags) {
    PhFlags<LowHeightFieldFlag> flags;
    flags.set(LowHeightFieldFlag::kNoBoundaryEdges, field.getLayout().flags.has(PhHeightFieldFlag::kNoBoundaryEdges));
    flags.set(LowHeightFieldFlag::kSmoothSphereCollisions, meshFlags.has(PhMeshShapeFlag::kSmoothSphereCollisions));
    return flags;
}

PhTriangleFlags flagsOf(const HeightFieldFace& face) {
    PhTriangleFlags flags;
    for (uint32_t k = 0; k < 3; ++k) {
        // Relies on the three edges having neighbouring bits in edge order: for k = 2 the first
        // edge's bit moves up by two and becomes the third's.
        const auto ofEdge = [k](PhTriangleFlags ofFirst) { return PhTriangleFlags::fromBits(ofFirst.bits() << k); };
        flags.set(ofEdge(PhTriangleFlag::kActiveEdge01), face.edges[k].isConvex);
        flags.set(ofEdge(PhTriangleFlag::kBoundaryEdge01), face.edges[k].isBoundary);
    }
    return flags;
}

}  // namespace

// Members are initialised in the order of their declaration, and `surface` reads `*field`, so
// `field` has to stay declared before it. `meshFlags` comes later still, hence the flags are taken
// from `geometry`.
HeightFieldShape::HeightFieldShape(RbActor& owner, const CoreShapeDesc& desc, const HeightFieldGeometry& geometry)
    : Shape(PhShapeType::kHeightField, owner, desc),
      field(geometry.field),
      surface(*field, {geometry.heightScale, geometry.rowScale, geometry.columnScale, geometry.holeMaterial,
                       combineFlags(*field, geometry.flags)}),
      materialIndexHighBits(geometry.materialIndexHighBits),
      meshFlags(geometry.flags) {}

// `onMeshChanged` passes the field that is already set, so an early return for an unchanged
// pointer would leave the low level with the old grid.
void HeightFieldShape::setHeightField(const HeightField& value) {
    field = &value;
    surface.setGrid(value);
    DynShapeSetHeightGrid(getGeometryHandle(), value);
    // Reads the boundary flag through `field`, so it has to come after the assignment.
    updateLowLevelFlags();
    invalidateBounds();
    markInteractions();
}

void HeightFieldShape::setHeightScale(float value) {
    const bool usable = LowHeightField::isUsableHeightScale(value);
    changeScale(&LowHeightFieldDesc::heightScale, DynShapeFloat::kHeightScale, value,
                usable ? nullptr : "setHeightScale: Height scale must be positive!");
}

void HeightFieldShape::setRowScale(float value) {
    changeScale(&LowHeightFieldDesc::rowScale, DynShapeFloat::kRowScale, value,
                LowHeightField::isUsableSpacing(value) ? nullptr : "setRowScale: Row scale must be non-zero!");
}

void HeightFieldShape::setColumnScale(float value) {
    changeScale(&LowHeightFieldDesc::columnScale, DynShapeFloat::kColumnScale, value,
                LowHeightField::isUsableSpacing(value) ? nullptr : "setColumnScale: Column scale must be non-zero!");
}

void HeightFieldShape::changeScale(float LowHeightFieldDesc::* scale, DynShapeFloat property, float value,
                                   const char* complaint) {
    LowHeightFieldDesc desc = surface.getDesc();
    // The exchange puts the new value into the copy and yields the old one. A difference below
    // `kFloatEpsilon` ends here, with nothing reported and both levels unchanged.
    if (std::fabs(std::exchange(desc.*scale, value) - value) < kFloatEpsilon) return;
    if (complaint != nullptr) reportInvalid(complaint);
    surface.setDesc(desc);
    invalidateBounds();
    DynShapeSetFloat(getGeometryHandle(), property, value);
}

void HeightFieldShape::setMaterialIndexHighBits(uint16_t bits) {
    if (bits & PhHeightFieldSample::kMaterialMask) {
        reportInvalid("setMaterialIndexHighBits: Only the upper nine bits may be set!");
    }
    materialIndexHighBits = bits;
    markInteractions();
}

void HeightFieldShape::setHoleMaterial(uint16_t material) {
    if (material > PhHeightFieldSample::kMaterialMask)
        reportInvalid("setHoleMaterial: Only the lower seven bits may be set!");
    LowHeightFieldDesc desc = surface.getDesc();
    desc.holeMaterial = material;
    surface.setDesc(desc);
    markInteractions();
    // The hole material decides which triangles are open, so a body asleep on one that has just
    // opened must wake to fall.
    wakeWhatTouches();
    DynShapeSetInt(getGeometryHandle(), DynShapeInt::kHoleMaterial, material);
}

void HeightFieldShape::setMeshFlags(PhMeshShapeFlags value) {
    if (std::exchange(meshFlags, value) == value) return;
    // Other flags are reported but stay in `meshFlags`; `combineFlags` keeps them from the surface
    // and the low level.
    if (value.without(PhMeshShapeFlag::kSmoothSphereCollisions).any()) {
        reportInvalid("setMeshFlags: The only allowed flag is PH_MESH_SMOOTH_SPHERE_COLLISIONS!");
    }
    updateLowLevelFlags();
}

// Uses `field` and `meshFlags` as they stand, so both must be set before the call. The surface
// goes first because the low level is given the bits read back from it.
void HeightFieldShape::updateLowLevelFlags() {
    surface.setFlags(combineFlags(*field, meshFlags));
    DynShapeSetInt(getGeometryHandle(), DynShapeInt::kHeightFieldFlags, surface.getDesc().flags.bits());
}

// With the pair 3 and 7, a hole material of 7 gives 3, and 3 gives 7. A hole material of 5 is not
// in the pair and comes back unchanged, which `hasFeatureMaterials` takes to mean that triangles
// differ.
uint16_t HeightFieldShape::getEffectiveHoleMaterial() const {
    const uint16_t hole = getHoleMaterial();
    if (const auto& pair = field->getMaterialPair()) {
        const auto [first, second] = *pair;
        if (hole == first || hole == second) return hole == first ? second : first;
    }
    return hole;
}

// The `|` binds tighter than the conditional, so the high bits join the field's single material
// but not the shape's own.
uint16_t HeightFieldShape::getPairMaterial() const {
    return hasFeatureMaterials() ? getMaterial() : getEffectiveHoleMaterial() | materialIndexHighBits;
}

// With high bits 0x80, a triangle of material 3 gives 0x83. A number that is no triangle falls
// back to the shape's material, without the high bits.
uint16_t HeightFieldShape::getFeatureMaterial(uint32_t feature) const {
    return surface.isValidTriangle(feature) ? surface.getTriangleMaterial(feature) | materialIndexHighBits
                                            : getMaterial();
}

float HeightFieldShape::getHeightAtShapePoint(float x, float z) const {
    return isShapePointOnHeightField(x, z) ? surface.getSurfaceHeight({x, 0, z}) : 0;
}

// Needs no test of the extents: a hole and a point beside the grid both yield no triangle.
uint16_t HeightFieldShape::getMaterialAtShapePoint(float x, float z) const {
    const std::optional<uint32_t> triangle = surface.getSolidTriangleAt({x, 0, z});
    return triangle ? surface.getTriangleMaterial(*triangle) : kNoMaterial;
}

PhVec3 HeightFieldShape::getNormalAtShapePoint(float x, float z) const {
    return isShapePointOnHeightField(x, z) ? surface.getSurfaceNormal({x, 0, z}) : PhVec3();
}

PhVec3 HeightFieldShape::getSmoothNormalAtShapePoint(float x, float z) const {
    return isShapePointOnHeightField(x, z) ? surface.getSmoothNormal({x, 0, z}) : PhVec3();
}

bool HeightFieldShape::getTriangle(PhTriangle& triangle, PhTriangle* edgeNormals, PhTriangleFlags* edgeFlags,
                                   uint32_t feature, bool translate, bool rotate) const {
    // Cleared before the index is checked, so the flags are defined even on failure; `triangle`
    // and `edgeNormals` are then left as they were.
    if (edgeFlags != nullptr) *edgeFlags = {};
    if (!surface.isValidTriangle(feature)) {
        reportInvalid("getTriangle: Invalid triangle index!");
        return false;
    }
    // The part that was not asked for is replaced by a neutral one, so the same transform serves
    // all four combinations. Edge normals are directions and take the rotation alone.
    const PhMat34 pose{rotate ? getGlobalPose().M : PhMat33(), translate ? getGlobalPose().t : PhVec3()};
    const HeightFieldFace face = GetHeightFieldFace(surface, feature);
    for (int k = 0; k < 3; ++k) {
        triangle.verts[k] = pose.transform(face.triangle.verts[k]);
        if (edgeNormals != nullptr) edgeNormals->verts[k] = pose.rotate(face.edges[k].normal);
    }
    if (edgeFlags != nullptr) *edgeFlags = flagsOf(face);
    // For a hole the outputs are filled in all the same; just the result tells it from solid
    // ground.
    return surface.isSolid(feature);
}

bool HeightFieldShape::overlapAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags queryFlags,
                                            PhUserEntityReport<uint32_t>& report) const {
    const bool inWorld = queryFlags.has(PhTriangleQueryFlag::kWorldSpace);
    const PhBounds3 localBounds = inWorld ? bounds.transformed(getGlobalPose().inverse()) : bounds;
    return getScene().getQueries().reportFeatures(report, kTriangleBatchSize, [&](PhArray<uint32_t>& features) {
        VisitHeightFieldTriangles(surface, localBounds, [&](uint32_t feature) {
            features.push_back(feature);
            // False ends the visit, so with `kFirstContact` a single triangle is collected.
            return !queryFlags.has(PhTriangleQueryFlag::kFirstContact);
        });
    });
}

// Centred on the box and reaching to its corners: extents of 2, 1 and 2 give a radius of 3. It
// follows the scales because the bounds are computed anew.
PhSphere HeightFieldShape::computeLocalSphere() const {
    const PhBounds3 bounds = computeLocalBounds();
    return {bounds.center(), bounds.extents().length()};
}

// Moving the sphere into the shape's frame spares moving the grid's many vertices; the box and the
// capsule are handled alike.
bool HeightFieldShape::checkOverlapSphere(const PhSphere& sphere) const {
    return OverlapSphereHeightField(sphere.transformed(getGlobalPose().inverse()), surface);
}

bool HeightFieldShape::checkOverlapOBB(const PhBox& box) const {
    return OverlapBoxHeightField(box.transformed(getGlobalPose().inverse()), surface);
}

bool HeightFieldShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return OverlapCapsuleHeightField(capsule.transformed(getGlobalPose().inverse()), surface);
}

// Unlike other solids, a height field is also hit from inside: where the ray comes out.
std::optional<Shape::SurfaceHit> HeightFieldShape::intersectRay(const RayCast& cast) const {
    // The pose only turns and shifts, so lengths agree in both frames and `maxDistance` can be
    // used unchanged.
    const PhMat34& pose = getGlobalPose();
    const PhRay ray{pose.inverseTransform(cast.ray.orig), pose.inverseRotate(cast.ray.dir)};
    const std::optional<HeightFieldHit> hit = IntersectRayWithHeightField(ray, cast.maxDistance, surface);
    if (!hit) return std::nullopt;

    // The projection onto the ray is a distance only if the direction has unit length. Rounding
    // may carry it just past an end, so with a maximum of 10 a result of 10.00001 becomes 10.
    const float distance = std::clamp(dot(hit->point - ray.orig, ray.dir), 0.0f, cast.maxDistance);
    const PhVec3 normal =
        cast.smoothNormal ? surface.getSmoothNormal(hit->point) : surface.getFaceNormal(hit->triangle);
    return SurfaceHit{distance, pose.transform(hit->point), pose.rotate(normal).unit(),
                      FacePoint{.feature = hit->triangle, .hasWeights = false}};
}

}  // namespace ph
