/*
 * Keeps a shape's pose, filter data and material in step with whatever depends on them: the
 * low-level layer, the broad phase, the query pruners and the interactions with other shapes.
 * Setters such as setLocalPose and setMaterial store the value first, then notify those it
 * concerns, and pairs are marked dirty rather than recomputed. World poses are cached and, for a
 * shape with a body, checked against the body's pose stamp on reading. The base constructor leaves
 * the low-level handles empty; createLowLevel fills them and releaseLowLevel clears them.
 */
#include "physics/scene/shapes/Shape.h"

#include "physics/dynamics/DynShape.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/ccd/SkeletonDrawing.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/scene/pairs/NPhaseCore.h"
#include "physics/scene/pairs/ShapeInstancePair.h"

namespace ph {

Shape::Shape(PhShapeType shapeType, RbActor& owner, const CoreShapeDesc& desc)
    : FwVolume(VolumeKind::kShape),
      actor(owner),
      body(owner.getBody()),
      publicShape(desc.publicShape),
      type(shapeType),
      flags(desc.flags.without(PhShapeFlag::kDisableSceneQueries)),
      sceneQueryFlags(desc.flags & PhShapeFlag::kDisableSceneQueries),
      shapeId(owner.getScene().shapeIds.acquire()),
      localPose(desc.localPose),
      materialIndex(desc.materialIndex),
      skinWidth(desc.skinWidth),
      groupsMask(desc.groupsMask),
      nonInteractingCompartmentTypes(desc.nonInteractingCompartmentTypes),
      mirrorSource(desc.mirrorSource) {
    constexpr size_t kUsualInteractions = 4;
    interactions.reserve(kUsualInteractions);
    SetDynamic(body != nullptr);
    SetSection(Spatial::PruningSection::kMedium);
    // The member group is still 0 here, so a refused desc.group leaves the shape in group 0.
    setGroup(desc.group);
    refreshGlobalPose();
}

Shape::~Shape() {
    // The id is given back here and not in release, so a released shape keeps it for as long as
    // its memory lives.
    getScene().shapeIds.release(shapeId);
}

Scene& Shape::getScene() const {
    return actor.getScene();
}

void Shape::release() {
    if (std::exchange(released, true)) return;
    setCCDSkeleton(nullptr);
    getScene().onShapeReleased(*this);
}

bool Shape::createLowLevel() {
    if (!hasLowLevelShape()) return true;
    const DynHandle context = getScene().getFwScene().getContext();
    geometry = DynShapeCreate(context, DynShapeDesc{.geometry = getLowGeometry()});
    if (geometry == kDynNoHandle) return false;
    // The body shape refers to the geometry, which therefore comes first. If this second creation
    // fails, the geometry stays behind for releaseLowLevel.
    bodyShape = DynShapeCreate(context, DynBodyShapeDesc{.atom = body != nullptr ? body->getAtom() : kDynNoHandle,
                                                         .shape = geometry,
                                                         .localPose = computeLowLevelPose()});
    return bodyShape != kDynNoHandle;
}

void Shape::releaseLowLevel() {
    // The reverse order of creation. Handles are cleared as they go, so a repeated call or a
    // half-finished createLowLevel is handled too.
    for (DynHandle* handle : {&bodyShape, &geometry}) {
        if (*handle != kDynNoHandle) DynShapeDestroy(std::exchange(*handle, kDynNoHandle));
    }
}

// The atom sits at the centre of mass, not at the actor's origin.
PhPose Shape::computeLowLevelPose() const {
    // With an unrotated centre of mass at (0, 1, 0) and the geometry at (0, 3, 0) in the actor's
    // frame, the result is (0, 2, 0).
    return body != nullptr ? body->getMassLocalPose().inverseTimes(getLowGeometryPose()) : getLowGeometryPose();
}

void Shape::updateLowLevelPose(DynShift shift) {
    if (hasLowLevelShape()) DynBodyShapeSetPose(bodyShape, computeLowLevelPose(), shift);
}

void Shape::setLocalPose(const PhPose& pose) {
    localPose = pose;
    // Must precede invalidateBounds, whose wakeWhatTouches asks isArriving.
    if (body == nullptr) arrivalStamp = getScene().getStepStamp();
    // getGlobalPose would not notice the new local pose: it recomputes when the body's stamp
    // differs, and not at all for a static actor.
    refreshGlobalPose();
    updateLowLevelPose();
    invalidateBounds();
    onLocalPoseChanged();
}

const PhMat34& Shape::getGlobalPose() const {
    if (body != nullptr && body->getPoseStamp(getScene().getPoseView()) != globalPoseStamp) refreshGlobalPose();
    return globalPose;
}

void Shape::refreshGlobalPose() const {
    if (body == nullptr) {
        globalPose = localPose.toMatrix();
        return;
    }
    const PoseView view = getScene().getPoseView();
    globalPose = (body->getActorPose(view) * localPose).toMatrix();
    globalPoseStamp = body->getPoseStamp(view);
}

// The pruners keep this until they are told otherwise, which is when the results are published.
PhBounds3 Shape::ComputeWorldBox() const {
    const Scene::PoseViewScope view(getScene(), PoseView::kPublished);
    return getWorldBounds();
}

PhSphere Shape::ComputeWorldSphere() const {
    const Scene::PoseViewScope view(getScene(), PoseView::kPublished);
    return computeWorldSphere();
}

void Shape::invalidateBounds() {
    // Pruners, broad phase and triggers are told separately, as each keeps its own record of where
    // the shape is.
    getScene().getQueries().updateShape(*this);
    getScene().getBroadPhase().queueShape(*this);
    getScene().getNPhaseCore().retestTriggers(*this);
    wakeWhatTouches();
}

bool Shape::isTouchingBeyond(float reach, const PhVec3& direction) const {
    return std::ranges::any_of(interactions, [&](const ElementInteraction* interaction) {
        if (!isShapePair(interaction->getType()) || !static_cast<const ShapeInstancePair*>(interaction)->isTouching())
            return false;
        const PhBounds3 other = interaction->getOtherShape(*this).getWorldBounds();
        // The farthest point of the other's bounds along the direction. Centre (0, 2, 0) and
        // extents (1, 0.5, 1) reach 2.5 along (0, 1, 0), which is beyond 2 but not beyond 2.5.
        return dot(other.center(), direction) + dot(other.extents(), absolute(direction)) > reach;
    });
}

bool Shape::isTouchingDynamicBody() const {
    return std::ranges::any_of(interactions, [&](const ElementInteraction* interaction) {
        if (!isShapePair(interaction->getType()) || !static_cast<const ShapeInstancePair*>(interaction)->isTouching())
            return false;
        const Body* other = interaction->getOtherShape(*this).getBody();
        return other != nullptr && !other->isKinematic();
    });
}

bool Shape::isArriving() const {
    // Nothing resets the stamp; the answer lapses by itself once the scene's step stamp moves on.
    return arrivalStamp == getScene().getStepStamp() && !isTrigger();
}

void Shape::wakeWhatTouches() const {
    for (const ElementInteraction* interaction : interactions) {
        if (!isShapePair(interaction->getType())) continue;
        Body* other = interaction->getOtherShape(*this).getBody();
        // A static shape that was just moved may now lie in a body it did not touch before, so any
        // shape pair will do; otherwise the two must be touching.
        if (other != nullptr && (isArriving() || static_cast<const ShapeInstancePair*>(interaction)->isTouching()))
            other->wakeIfDynamic();
    }
}

bool Shape::meetsByTriggerVolume(const Shape& other) const {
    return (triggerVolume && other.isTrigger()) || (other.triggerVolume && isTrigger());
}

void Shape::onOverlapCreated(FwVolume& other) {
    auto& shape = static_cast<Shape&>(other);
    // Two shapes that meet by a TriggerVolume ignore the overlap of their ordinary volumes, here
    // and in onOverlapRemoved alike.
    if (!meetsByTriggerVolume(shape)) getScene().getNPhaseCore().onOverlapCreated(*this, shape);
}

void Shape::onOverlapRemoved(FwVolume& other) {
    auto& shape = static_cast<Shape&>(other);
    if (!meetsByTriggerVolume(shape)) getScene().getNPhaseCore().onOverlapRemoved(*this, shape);
}

void Shape::setFlags(PhShapeFlags value) {
    const PhShapeFlags newFlags = value.without(PhShapeFlag::kDisableSceneQueries);
    const bool wasTrigger = isTrigger();
    // Compared after the query flag is stripped, so a value that differs in that flag alone has no
    // effect here.
    if (std::exchange(flags, newFlags) == newFlags) return;
    onFilterChanged();
    if (isTrigger() != wasTrigger) getScene().getBroadPhase().reregisterShape(*this);
}

void Shape::setSceneQueryFlags(PhShapeFlags value) {
    const std::lock_guard lock(getScene());
    sceneQueryFlags = value & PhShapeFlag::kDisableSceneQueries;
    getScene().getQueries().setShapeListed(*this, !sceneQueryFlags.any());
}

/// Kept results of queries may have this shape for its former flags, or lack it.
void Shape::onFilterChanged() {
    markInteractions();
    getScene().getQueries().updateShape(*this);
}

void Shape::setGroup(uint16_t value) {
    if (value < kGroupCount) {
        group = value;
    } else {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "group ID must be < 32!");
    }
    // Also reached with a refused value, and then the former group is set again. Each group is one
    // bit: group 5 gives 32.
    SetGroups(1u << group);
    onFilterChanged();
}

void Shape::setGroupsMask(const PhGroupsMask& mask) {
    groupsMask = mask;
    onFilterChanged();
}

void Shape::setMaterial(uint16_t index) {
    materialIndex = index;
    markInteractions();
}

const Material& Shape::resolveMaterial() const {
    return getScene().getMaterials().resolve(getPairMaterial());
}

void Shape::setSkinWidth(float width) {
    skinWidth = width;
    markInteractions();
    // The pruners are not told, because the bounds they ask for leave out the skin.
    getScene().getBroadPhase().queueShape(*this);
}

void Shape::setTriggerSize(const TriggerSize& size) {
    // The first call makes the volume and registers the shape again; later ones just resize it.
    if (!triggerVolume) {
        triggerVolume = std::make_unique<TriggerVolume>(*this);
        getScene().getBroadPhase().reregisterShape(*this);
    }
    triggerVolume->setSize(size);
    invalidateBounds();
}

void Shape::setCCDSkeleton(const SourceCCDSkeleton* skeleton) {
    // The body hears of real changes alone, so release may pass null for a shape that has no
    // skeleton.
    if (std::exchange(ccdSkeleton, skeleton) != skeleton && body != nullptr) body->onSkeletonsChanged();
}

void Shape::markInteractions(const Shape* other) {
    for (ElementInteraction* interaction : interactions) {
        if (other == nullptr || &interaction->getOtherShape(*this) == other) interaction->setDirty();
    }
}

float Shape::getPlaceRounding() const {
    const PhVec3 place = absolute(getGlobalPose().t);
    // Float spacing grows with the coordinate, so the largest one decides: an origin at (3, -800,
    // 20) gives 1600 * kFloatEpsilon.
    return 2 * kFloatEpsilon * place[largestAxis(place)];
}

PhSphere Shape::checked(const PhSphere& sphere) {
    if (sphere.radius < 0) PhReportAssertFailure("dest.radius>=0.0f");
    return sphere;
}

bool Shape::raycast(const PhRay& ray, float maxDistance, PhRaycastFlags hints, PhRaycastHit& hit, bool firstHit) const {
    using enum PhRaycastBit;
    // A caller that asks for both kinds of normal gets that of the face.
    const bool smoothNormal = hints.has(kNormal) && !hints.has(kFaceNormal);
    const std::optional<SurfaceHit> surface = intersectRay({ray, maxDistance, firstHit, smoothNormal});
    // intersectRay may return a hit beyond maxDistance, as PlaneShape's does, so the limit is
    // enforced here. On a miss, hit is left untouched.
    if (!surface || surface->distance > maxDistance) return false;

    hit = {};
    hit.shape = publicShape;
    hit.point = surface->point;
    hit.distance = surface->distance;
    hit.flags = {kShape, kPoint, kDistance};
    PhRaycastFlags normalKinds{kNormal, kFaceNormal};  // Without faces the two are the same.
    if (const std::optional<FacePoint>& face = surface->face) {
        hit.faceIndex = getOriginalFeature(face->feature);
        hit.internalFaceIndex = face->feature;
        hit.u = face->u;
        hit.v = face->v;
        hit.flags.set(kFaceIndex);
        hit.flags.set(kUv, face->hasWeights);
        // On a triangle the two normals differ, so the flags name just the one that was computed.
        normalKinds = smoothNormal ? kNormal : kFaceNormal;
    }
    if (hints.has({kNormal, kFaceNormal})) {
        hit.normal = surface->normal;
        hit.flags.set(normalKinds);
    }
    if (hints.has(kMaterial)) {
        // Takes the shape's own feature number, not the user's faceIndex.
        hit.materialIndex = getFeatureMaterial(hit.internalFaceIndex);
        hit.flags.set(kMaterial);
    }
    return true;
}

void Shape::visualize(DebugGeometryBuffer& buffer) const {
    constexpr uint32_t kTriggerColor = 0xFFFF00FF;
    constexpr uint32_t kSolidColor = 0xFFFFFFFF;
    if (!flags.has(PhShapeFlag::kVisualization)) return;
    if (ccdSkeleton != nullptr) drawSkeleton(buffer, *ccdSkeleton, getGlobalPose());
    // This parameter governs the outline alone; the skeleton and the details are drawn without it.
    if (sdkParameters.isOn(PhParameter::kVisualizeShapes))
        drawOutline(buffer, isTrigger() ? kTriggerColor : kSolidColor);
    drawDetails(buffer);
}

}  // namespace ph
