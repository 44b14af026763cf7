/*
 * Implements what public shapes of all kinds have in common, on top of a core shape that does the
 * simulation and query work. `loadFromDesc` makes the core shape and has to succeed first, since
 * the other methods use it without a null check. Changes from the public setters pass through
 * `lockForWriting` and are dropped when it refuses, except for the scene query flag; geometric
 * queries pass through a read guard. The pose relative to the actor, the name, the mass and the
 * density are kept here, while groups, material, flags and skin width live in the core shape.
 */
#include "physics/api/impl/shapes/ApiShape.h"

#include "physics/api/impl/RefCountable.h"
#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/ccd/ApiCCDSkeleton.h"
#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/compartments/MirrorManager.h"

namespace ph {

// The core shape goes first, while the mesh and skeleton it was made with still count as used.
// After a failed load all three pointers are null and nothing is done.
ApiShape::~ApiShape() {
    if (core) core->release();
    if (resource) resource->removeShape(*this);
    useSkeleton(nullptr);
}

bool ApiShape::loadFromDesc(const PhShapeDesc& desc) {
    userData = desc.userData;
    name = desc.name;
    density = desc.density;
    mass = desc.mass;
    // Must be set before the core description is filled in, because `computeCorePose` reads it.
    localPose = desc.localPose;

    // The default is a marker value, replaced here by the current parameter, so the core shape
    // receives an actual width.
    const bool defaultSkin = desc.skinWidth == PhShapeDesc::kDefaultSkinWidth;
    // `getGeometry` is virtual, which is why this work cannot move into the constructor: the
    // derived class is not there yet at that point.
    const CoreShapeDesc coreDesc{.geometry = getGeometry(desc),
                                 .publicShape = this,
                                 .localPose = computeCorePose(),
                                 .group = desc.group,
                                 .materialIndex = desc.materialIndex,
                                 .flags = desc.shapeFlags,
                                 .skinWidth = defaultSkin ? sdkParameters[PhParameter::kSkinWidth] : desc.skinWidth,
                                 .groupsMask = desc.groupsMask,
                                 .nonInteractingCompartmentTypes = desc.nonInteractingCompartmentTypes,
                                 .ccdSkeleton = ApiCCDSkeleton::coreOf(desc.ccdSkeleton)};
    core = actor.getCoreScene().createShape(actor.getCoreActor(), coreDesc);
    // Leaves before the mesh and skeleton are counted as used, so the destructor has no use to
    // take back.
    if (!core) return false;
    actor.getCoreActor().recordChangeBits(MirrorChange::kShapes);

    resource = findResource(desc);
    if (resource) resource->addShape(*this);
    useSkeleton(desc.ccdSkeleton);
    return true;
}

void ApiShape::resourceDidChange() const {
    core->onMeshChanged();
    if (MirrorManager* mirrors = core->getScene().getMirrorHook()) mirrors->onMeshChanged(*core);
}

void ApiShape::saveCommonFields(PhShapeDesc& desc) const {
    desc.userData = userData;
    desc.name = name;
    desc.localPose = localPose;
    // The scene query flag is held apart from the others, as `setFlag` writes it separately, so
    // both sets are joined to give the full flags.
    desc.shapeFlags = core->getFlags() | core->getSceneQueryFlags();
    desc.group = core->getGroup();
    desc.materialIndex = core->getMaterial();
    desc.skinWidth = core->getSkinWidth();
    desc.density = density;
    desc.mass = mass;
    desc.groupsMask = core->getGroupsMask();
    desc.ccdSkeleton = skeleton;
    desc.nonInteractingCompartmentTypes = core->getNonInteractingCompartmentTypes();
}

WriteLockGuard ApiShape::lockForWriting(Operation operation) const {
    return actor.lockForChange(operation, MirrorChange::kShapes);
}

std::optional<MassProperties> ApiShape::computeMassProperties() const {
    const std::optional<MassProperties> solid = getSolid();
    if (!solid) return std::nullopt;
    // The solid is computed at density 1, so its mass equals its volume. With a volume of 8, an
    // own mass of 4 scales it by 0.5; with no own mass, a density of 2 scales it by 2, to a mass
    // of 16. An own mass takes precedence over density, and the test against 0 keeps the division
    // valid.
    const bool hasOwnMass = mass > 0 && solid->mass != 0;
    return solid->transformed(localPose).scaled(hasOwnMass ? mass / solid->mass : density);
}

void ApiShape::visualize(DebugGeometryBuffer& buffer) const {
    constexpr std::array<uint32_t, 3> kAxisColors{0xCF0000, 0x00CF00, 0x0000CF};
    constexpr uint32_t kSphereColor = 0xFFFF00FF;

    const PhMat34 pose = getGlobalPose();
    if (const float length = sdkParameters.getDrawingSize(PhParameter::kVisualizeShapeAxes); length != 0) {
        for (int axis = 0; axis < 3; ++axis)
            buffer.addLine(pose.t, pose.t + pose.M.column(axis) * length, kAxisColors[axis]);
    }
    if (sdkParameters.isOn(PhParameter::kVisualizeShapeSpheres)) {
        const PhSphere sphere = core->computeWorldSphere();
        // The centre comes from the core's sphere and need not be the origin of the shape's pose;
        // only the orientation is taken from the pose.
        buffer.addSphere({pose.M, sphere.center}, sphere.radius, kSphereColor);
    }
}

PhActor& ApiShape::getActor() const {
    return actor.getOwner();
}

PhShapeType ApiShape::getType() const {
    return core->getType();
}

void ApiShape::setName(const char* newName) {
    if (const auto guard = lockForWriting("setName")) name = newName;
}

const char* ApiShape::getName() const {
    return name;
}

PhPose ApiShape::computeCorePose() const {
    // With an unrotated actor at x = 10 and a local x of 1, the core shape is placed at 1 if the
    // actor has a body and at 11 if it is static. `localPose` is 1 in both cases.
    return toRigidPose(actor.getBody() ? localPose : actor.getGlobalPose() * localPose);
}

// Takes no lock itself, so that `placeLocally` can use it under the lock its callers hold. It
// records the change for the compartment copies on its own, as it can also be called from outside
// this class.
void ApiShape::updateCorePose() {
    core->setLocalPose(computeCorePose());
    actor.getCoreActor().recordChangeBits(MirrorChange::kShapes);
}

// The public pose setters all end here. `localPose` has to change first, since the core pose is
// derived from it.
void ApiShape::placeLocally(const PhMat34& pose) {
    localPose = pose;
    updateCorePose();
}

void ApiShape::setLocalPose(const PhMat34& pose) {
    if (const auto guard = lockForWriting("setLocalPose")) placeLocally(pose);
}

void ApiShape::setLocalPosition(const PhVec3& position) {
    if (const auto guard = lockForWriting("setLocalPosition")) placeLocally({localPose.M, position});
}

void ApiShape::setLocalOrientation(const PhMat33& orientation) {
    if (const auto guard = lockForWriting("setLocalOrientation")) placeLocally({orientation, localPose.t});
}

PhMat34 ApiShape::getLocalPose() const {
    return localPose;
}

void ApiShape::setGlobalPose(const PhMat34& pose) {
    // Moves the shape within its actor, not the actor: it solves actor pose * local pose = `pose`
    // for the local pose. With an unrotated actor at x = 10, a target of x = 12 gives a local x of
    // 2.
    if (const auto guard = lockForWriting("setGlobalPose")) placeLocally(actor.getGlobalPose().inverseTimes(pose));
}

void ApiShape::setGlobalPosition(const PhVec3& position) {
    if (const auto guard = lockForWriting("setGlobalPosition"))
        placeLocally({localPose.M, actor.getGlobalPose().inverseTransform(position)});
}

void ApiShape::setGlobalOrientation(const PhMat33& orientation) {
    // The transpose stands in for the inverse, which holds only while the actor's matrix is a pure
    // rotation. The local position stays, so the shape turns about its own origin.
    if (const auto guard = lockForWriting("setGlobalOrientation"))
        placeLocally({actor.getGlobalPose().M.transposed() * orientation, localPose.t});
}

PhMat34 ApiShape::getGlobalPose() const {
    return actor.getGlobalPose() * localPose;
}

PhBounds3 ApiShape::getWorldBounds() const {
    // The guard tests false when the read is refused, and the shape is then reached through the
    // guard, not through `core`. Here a refusal gives default bounds.
    const ShapeReadGuard shape(*core, "getWorldBounds");
    return shape ? shape->getWorldBounds() : PhBounds3();
}

void ApiShape::setFlag(PhShapeFlags flags, bool value) {
    // Hiding a shape from queries does not touch the step, so it works while the step holds the scene.
    constexpr PhShapeFlags kQueryFlag = PhShapeFlag::kDisableSceneQueries;
    // This part has its own refusal test, and a refusal does not stop the remaining flags from
    // being tried below.
    if (flags.has(kQueryFlag) && !CompartmentThread::refuses(core->getScene(), "setFlag"))
        core->setSceneQueryFlags(value ? kQueryFlag : PhShapeFlags());
    // With no other flag to change, the write lock is not needed.
    if (flags == kQueryFlag) return;

    if (const auto guard = lockForWriting("setFlag")) {
        // Starts from the present flags, so those not named by the caller keep their values.
        PhShapeFlags updated = core->getFlags();
        updated.set(flags.without(kQueryFlag), value);
        core->setFlags(updated);
    }
}

// Gives back those of the requested flags that are set. When several are asked for, a result that
// is not empty means at least one of them, not all.
PhShapeFlags ApiShape::getFlag(PhShapeFlags flags) const {
    return (core->getFlags() | core->getSceneQueryFlags()) & flags;
}

void ApiShape::setGroup(uint16_t group) {
    if (const auto guard = lockForWriting("setGroup")) core->setGroup(group);
}

uint16_t ApiShape::getGroup() const {
    return core->getGroup();
}

void ApiShape::setGroupsMask(const PhGroupsMask& mask) {
    if (const auto guard = lockForWriting("setGroupsMask")) core->setGroupsMask(mask);
}

PhGroupsMask ApiShape::getGroupsMask() const {
    return core->getGroupsMask();
}

void ApiShape::setMaterial(uint16_t materialIndex) {
    if (const auto guard = lockForWriting("setMaterial")) core->setMaterial(materialIndex);
}

uint16_t ApiShape::getMaterial() const {
    return core->getMaterial();
}

void ApiShape::setSkinWidth(float width) {
    if (const auto guard = lockForWriting("setSkinWidth")) core->setSkinWidth(width);
}

float ApiShape::getSkinWidth() const {
    return core->getSkinWidth();
}

void ApiShape::setTriggerSize(const TriggerSize& size) {
    if (const auto guard = lockForWriting("setTriggerSize")) core->setTriggerSize(size);
}

void ApiShape::setCCDSkeleton(PhCCDSkeleton* value) {
    if (const auto guard = lockForWriting("setCCDSkeleton")) {
        // The core shape and its mirrors are switched over before `useSkeleton` gives up the
        // former skeleton, so that it still counts as used until they have let go of it.
        core->setCCDSkeleton(ApiCCDSkeleton::coreOf(value));
        if (MirrorManager* mirrors = core->getScene().getMirrorHook()) mirrors->onSkeletonChanged(*core);
        useSkeleton(value);
    }
}

PhCCDSkeleton* ApiShape::getCCDSkeleton() const {
    return skeleton;
}

void ApiShape::useSkeleton(PhCCDSkeleton* value) {
    ApiCCDSkeleton* former = std::exchange(skeleton, static_cast<ApiCCDSkeleton*>(value));
    // The new use is added before the old one is removed. Setting the same skeleton again takes a
    // count of 1 to 2 and back to 1; the other order would pass through 0.
    if (skeleton) skeleton->addUse();
    if (former) former->removeUse();
}

void ApiShape::setNonInteractingCompartmentTypes(PhCompartmentKinds kinds) {
    if (const auto guard = lockForWriting("setNonInteractingCompartmentTypes"))
        core->setNonInteractingCompartmentTypes(kinds);
}

PhCompartmentKinds ApiShape::getNonInteractingCompartmentTypes() const {
    return core->getNonInteractingCompartmentTypes();
}

bool ApiShape::raycast(const PhRay& ray, float maxDistance, PhRaycastFlags hints, PhRaycastHit& hit,
                       bool firstHit) const {
    const ShapeReadGuard shape(*core, "raycast");
    // False means either a miss or a refused read; the two cannot be told apart here. The overlap
    // checks below work the same way.
    return shape && shape->raycast(ray, maxDistance, hints, hit, firstHit);
}

bool ApiShape::checkOverlapSphere(const PhSphere& sphere) const {
    const ShapeReadGuard shape(*core, "checkOverlapSphere");
    return shape && shape->checkOverlapSphere(sphere);
}

bool ApiShape::checkOverlapOBB(const PhBox& box) const {
    const ShapeReadGuard shape(*core, "checkOverlapOBB");
    return shape && shape->checkOverlapOBB(box);
}

bool ApiShape::checkOverlapAABB(const PhBounds3& bounds) const {
    const ShapeReadGuard shape(*core, "checkOverlapAABB");
    return shape && shape->checkOverlapAABB(bounds);
}

bool ApiShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    const ShapeReadGuard shape(*core, "checkOverlapCapsule");
    return shape && shape->checkOverlapCapsule(capsule);
}

bool ApiShape::reportAABBTriangles(const PhBounds3& bounds, PhTriangleQueryFlags flags,
                                   PhUserEntityReport<uint32_t>& report) const {
    const ShapeReadGuard shape(*core, "overlapAABBTriangles");
    if (!shape) return false;
    // Opened only after the guard has admitted the call, and kept until the caller's report has
    // received its last batch.
    const SceneQueries::ReportScope scope(shape->getScene().getQueries());
    return shape->overlapAABBTriangles(bounds, flags, report);
}

std::span<const uint32_t> ApiShape::emulateOverlapAABBTriangles(const PhBounds3& bounds,
                                                                PhTriangleQueryFlags flags) const {
    struct Collector final : PhUserEntityReport<uint32_t> {
        // Clearing here means that each admitted call starts with an empty list, and that indices
        // from the call before are gone.
        explicit Collector(PhArray<uint32_t>& list) : found(list) { found.clear(); }

        bool reportBatch(std::span<const uint32_t> batch) override {
            found.insert(found.end(), batch.begin(), batch.end());
            return true;
        }

        PhArray<uint32_t>& found;
    };

    const ShapeReadGuard shape(*core, "overlapAABBTriangles");
    if (!shape) return {};
    CompartmentThread* thread = CompartmentThread::current;
    // A compartment thread fills its own list and other callers share the scene's, so a
    // compartment's query does not overwrite theirs.
    Collector collector(thread ? thread->triangleList : actor.getScene().getTriangleList());
    shape->overlapAABBTriangles(bounds, flags, collector);
    // The span views the shared list, not the collector, so it outlives this call but holds only
    // until the list is next filled. Callers that need the indices longer must copy them.
    return collector.found;
}

}  // namespace ph
