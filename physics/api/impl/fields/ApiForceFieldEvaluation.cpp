// The place of a force field, and its effect on the bodies in it.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/fields/ApiForceField.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {
namespace {

// An actor without a body has just one pose, so the view matters only for those with one.
PhMat34 poseOf(const PhActor& actor, PoseView view) {
    const Body* body = ApiActor::coreOf(actor).getBody();
    return body ? body->getActorPose(view).toMatrix() : actor.getGlobalPose();
}

}  // namespace

void ApiForceField::refreshBounds(PoseView view) {
    // With the actor at x = 10 and a pose at x = 2, neither turned, the frame is at x = 12. It
    // must be known before the include group is placed by it.
    frame = actor ? poseOf(*actor, view) * pose : pose;
    includeGroup.refreshShapes(frame);
    for (ApiForceFieldShapeGroup* added : getAddedGroups()) added->refreshShapes();
}

void ApiForceField::refreshVolumes() {
    refreshBounds(PoseView::kPublished);
    // The include group is among them, and each group is told of all core scenes, since bodies in
    // compartments are pushed too.
    for (ApiForceFieldShapeGroup* shapeGroup : groups) shapeGroup->refreshVolumes(manager.getCoreScenes());
}

bool ApiForceField::isExcluded(const PhVec3& point) const {
    return std::ranges::any_of(groups, [&](auto* g) { return g->isExcludeGroup() && g->containsPoint(point); });
}

// An exclude group always wins. Once `isExcluded` has said no, a group found to contain the point
// can only be one that includes.
bool ApiForceField::isInside(const PhVec3& point) const {
    return !isExcluded(point) && std::ranges::any_of(groups, [&](auto* g) { return g->containsPoint(point); });
}

void ApiForceField::execute(const Scene& coreScene) {
    if (rigidBodyInteraction == PhForceFieldInteraction::kNone) return;
    const FieldEvaluator evaluator(frame, coordinates, *kernelCopy);
    // A fresh number for each call, so marks left on bodies by earlier calls do not count.
    const uint64_t visit = manager.newVisit();
    for (const ApiForceFieldShapeGroup* included : groups) {
        for (const auto& volume : included->getVolumes()) {
            if (&volume->getScene() == &coreScene) pushBodiesIn(*included, *volume, evaluator, visit);
        }
    }
}

// Expects a shape with a body. Shapes without a public actor, the field's own actor and kinematic
// bodies are left alone. The filter rules come from the main core scene, even for a shape in a
// compartment.
bool ApiForceField::actsOn(const Shape& shape) const {
    const PhActor* owner = shape.getActor().getOwner();
    const PairFilter& filter = scene.getCoreScene().getPairFilter();
    return owner != nullptr && owner != actor && !shape.getBody()->isKinematic() &&
           filter.getGroupCollisionFlag(group, shape.getGroup()) &&
           filter.filterGroupsMasks(groupsMask, shape.getGroupsMask());
}

/// A body comes up once for each of its shapes and each group that they reach into, and is pushed only the first time.
void ApiForceField::pushBodiesIn(const ApiForceFieldShapeGroup& included, const RawBoundsVolume& volume,
                                 const FieldEvaluator& evaluator, uint64_t visit) {
    const std::lock_guard lock(volume.getScene());
    for (const Shape* shape : volume.getShapes()) {
        if (!actsOn(*shape)) continue;
        PhActor& owner = *shape->getActor().getOwner();
        Actor& target = ApiActor::coreOf(owner);
        if (target.lastFieldVisit == visit) continue;
        // Where the step has left it: a spring that pulled toward where it was before would feed every swing.
        const PhVec3 center = target.getBody()->getComPose().p;
        // The volume only brings up candidates; the center of mass decides. No mark is set yet on
        // a miss, as the body may still be inside another group.
        if (!included.containsPoint(center)) continue;

        // Marked before the exclusion test, which asks all groups and would give the same answer
        // again. A body of three shapes in two groups comes up six times at most, and is pushed
        // once.
        target.lastFieldVisit = visit;
        if (!isExcluded(center))
            push(target, evaluator.evaluate(center, target.getBody()->getStepPointVelocity(center)));
    }
}

void ApiForceField::push(const Actor& target, const ForceAndTorque& answer) const {
    // A body that its user has just put to sleep stays so, and must not gather forces meanwhile.
    Body& body = *target.getBody();
    // Has to come before `wakeUp`, after which the body's sleep could no longer be noticed.
    if (!body.isActive()) body.dropFieldForce();
    body.wakeUp();

    const bool isForce = rigidBodyInteraction == PhForceFieldInteraction::kForce;
    const bool isPerVolume = isForce && flags.has(PhForceFieldFlag::kRigidBodyVolumeScaling);
    const float scale = manager.getScales().getScale(forceFieldVariety, target.forceFieldMaterial);
    // Scaling by volume means force times volume over mass, which is force over density: 10 at a
    // density of 5 gives 2. The mass is then accounted for, so the last argument below is false. A
    // density of 0 counts as 1 to avoid the division.
    const float density = isPerVolume && target.getDensity() != 0 ? target.getDensity() : 1;
    body.addFieldForce(answer.force * scale / density, answer.torque * scale, isForce && !isPerVolume);
}

void ApiForceField::samplePoints(std::span<const PhVec3> positions, std::span<const PhVec3> velocities,
                                 std::span<PhVec3> forces, std::span<PhVec3> torques) {
    // An empty buffer is one the caller does without, and is never too short.
    const auto isTooShort = [&](const auto& buffer) { return !buffer.empty() && buffer.size() < positions.size(); };
    if (isTooShort(velocities) || isTooShort(forces) || isTooShort(torques)) {
        return reportRefusal("ApiForceField", "samplePoints", "a buffer is shorter than the positions!");
    }
    // A write lock even for sampling, because `frame` and the kernel copy are rewritten below.
    // Without a forces buffer nothing is computed, not even torques.
    const WriteLockGuard guard(scene.getWriteMutex(), "samplePoints");
    if (!guard || forces.empty()) return;

    refreshBounds(PoseView::kPublished);
    KernelCopyTable::refresh(*kernel, *kernelCopy);
    const FieldEvaluator evaluator(frame, coordinates, *kernelCopy);
    for (size_t i = 0; i < positions.size(); ++i) {
        // Without velocities each point is sampled with a default PhVec3. Points outside get a
        // default answer, so no entry up to the number of positions is left unwritten.
        const PhVec3 velocity = velocities.empty() ? PhVec3() : velocities[i];
        const ForceAndTorque answer =
            isInside(positions[i]) ? evaluator.evaluate(positions[i], velocity) : ForceAndTorque();
        forces[i] = answer.force;
        if (!torques.empty()) torques[i] = answer.torque;
    }
}

void ApiForceField::visualize(DebugGeometryBuffer& buffer) {
    constexpr uint32_t kBoundsColor = 0xFFFFFFFF;

    refreshBounds(PoseView::kPublished);
    PhBounds3 bounds;
    for (const ApiForceFieldShapeGroup* shapeGroup : groups) {
        // Exclude groups do not widen the box, but are still drawn below. If there are no others,
        // the box stays empty and is left out.
        if (!shapeGroup->isExcludeGroup()) bounds.include(shapeGroup->getBounds());
    }
    if (!bounds.isEmpty()) buffer.addAABB(bounds, kBoundsColor);
    for (const ApiForceFieldShapeGroup* shapeGroup : groups) shapeGroup->visualize(buffer);
}

}  // namespace ph
