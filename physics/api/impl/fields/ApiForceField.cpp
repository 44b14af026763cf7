/*
 * Holds the settings of a force field and guards changes to them. Most setters go through `set`,
 * which writes one member under the scene's write lock; the kernel and the shape groups have
 * checks of their own. The field evaluates a copy of its kernel, taken from the manager's table,
 * so each `acquire` is matched by a `release` when the kernel changes or the field goes. The
 * include group stays first in `groups`, and the code that lists the added groups relies on that.
 */
#include "physics/api/impl/fields/ApiForceField.h"

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {
namespace {

void refuse(Operation operation, const char* reason) {
    reportRefusal("ApiForceField", operation, reason);
}

}  // namespace

// Only a linear kernel knows its scene. For other kernels the cast gives null, and the answer is
// false.
bool ApiForceField::isOfOtherScene(const PhForceFieldKernel& kernel, const PhScene& scene) {
    const auto* linear = dynamic_cast<const PhForceFieldLinearKernel*>(&kernel);
    return linear && &linear->getScene() != &scene;
}

// The descriptor must have a kernel, as it is dereferenced here. `kernelCopy` is made from the
// member `kernel`, which therefore has to be declared before it.
ApiForceField::ApiForceField(ApiScene& scene, ForceFieldManager& manager, const PhForceFieldDesc& desc)
    : scene(scene),
      manager(manager),
      pose(desc.pose),
      coordinates(desc.coordinates),
      group(desc.group),
      groupsMask(desc.groupsMask),
      forceFieldVariety(desc.forceFieldVariety),
      fluidInteraction(desc.fluidInteraction),
      clothInteraction(desc.clothInteraction),
      softBodyInteraction(desc.softBodyInteraction),
      rigidBodyInteraction(desc.rigidBodyInteraction),
      flags(desc.flags),
      name(desc.name),
      kernel(desc.kernel),
      kernelCopy(&manager.getKernelCopies().acquire(*kernel)),
      includeGroup(scene, {.shapes = desc.includeGroupShapes}, this) {
    userData = desc.userData;
    // Through the checked setter: an actor of another scene is reported, and the field is built
    // without one. Shape groups are likewise refused one by one, without stopping the
    // construction.
    setActor(desc.actor);
    for (PhForceFieldShapeGroup* added : desc.shapeGroups) addShapeGroup(*added);
}

ApiForceField::~ApiForceField() {
    // The table is asked with the user's kernel, not with the copy, just as in `acquire`.
    manager.getKernelCopies().release(*kernel);
}

PhScene& ApiForceField::getScene() const {
    return scene;
}

void ApiForceField::saveToDesc(PhForceFieldDesc& desc) const {
    desc.pose = pose;
    desc.actor = actor;
    desc.coordinates = coordinates;
    desc.group = group;
    desc.groupsMask = groupsMask;
    desc.forceFieldVariety = forceFieldVariety;
    desc.fluidInteraction = fluidInteraction;
    desc.clothInteraction = clothInteraction;
    desc.softBodyInteraction = softBodyInteraction;
    desc.rigidBodyInteraction = rigidBodyInteraction;
    desc.flags = flags;
    desc.name = name;
    desc.userData = userData;
}

void ApiForceField::setForceFieldKernel(PhForceFieldKernel* value) {
    const WriteLockGuard guard(scene.getWriteMutex(), "setForceFieldKernel");
    if (!guard || scene.refusesReentry()) return;
    if (!value) return refuse("setForceFieldKernel", "bad kernel pointer!");
    if (isOfOtherScene(*value, scene)) return refuse("setForceFieldKernel", "Kernel belongs to another scene!");
    // `exchange` stores the new kernel and hands back the old one, whose copy is released.
    // `kernelCopy` must not be used until the next line has replaced it.
    manager.getKernelCopies().release(*std::exchange(kernel, value));
    kernelCopy = &manager.getKernelCopies().acquire(*kernel);
}

void ApiForceField::addShapeGroup(PhForceFieldShapeGroup& added) {
    const WriteLockGuard guard(scene.getWriteMutex(), "addShapeGroup");
    if (!guard || scene.refusesReentry()) return;
    // A group that names a force field is the include group of one, be it this field or another.
    if (added.getForceField()) {
        return refuse("addShapeGroup",
                      "Adding the include group of a force field to the force field shape groups is not supported!");
    }
    if (&added.getScene() != &scene) return refuse("addShapeGroup", "Group belongs to another scene!");
    if (std::ranges::count(groups, &added) != 0) {
        return refuse("addShapeGroup", "Group was already added to force field!");
    }
    groups.push_back(static_cast<ApiForceFieldShapeGroup*>(&added));
}

void ApiForceField::removeShapeGroup(const PhForceFieldShapeGroup& removed) {
    const WriteLockGuard guard(scene.getWriteMutex(), "removeShapeGroup");
    // The include group cannot be removed: `getAddedGroups` skips the first entry by its position,
    // and would then hide an added group instead.
    if (guard && !scene.refusesReentry() && &removed != &includeGroup) swapRemove(groups, &removed);
}

// If the lock is refused the member keeps its value. The operation's name goes to the guard.
template <class Value>
void ApiForceField::set(Operation operation, Value& field, const Value& value) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), operation}) field = value;
}

void ApiForceField::setName(const char* value) {
    if (value) name = value;
}

// Null detaches the field, whose pose then counts as a pose in the world.
void ApiForceField::setActor(PhActor* value) {
    // The field would never hear of the release of another scene's actor.
    if (value && &value->getScene() != &scene) return refuse("setActor", "Actor belongs to another scene!");
    set("setActor", actor, value);
}

// The last ordinary group is 31, so 32 is refused, while `kNoGroup` is let through as a special
// value.
void ApiForceField::setGroup(uint16_t value) {
    if (value >= kGroupCount && value != kNoGroup) return refuse("setGroup", "invalid params! Group must be <= 31!");
    set("setGroup", group, value);
}

// Relative to the actor if there is one. The new pose takes effect when `refreshBounds` next works
// out `frame`.
void ApiForceField::setPose(const PhMat34& value) {
    set("setPose", pose, value);
}

void ApiForceField::setCoordinates(PhForceFieldCoordinates value) {
    set("setCoordinates", coordinates, value);
}

void ApiForceField::setGroupsMask(const PhGroupsMask& value) {
    set("setGroupsMask", groupsMask, value);
}

void ApiForceField::setForceFieldVariety(uint16_t value) {
    set("setForceFieldVariety", forceFieldVariety, value);
}

void ApiForceField::setFluidInteraction(PhForceFieldInteraction value) {
    set("setFluidInteraction", fluidInteraction, value);
}

void ApiForceField::setClothInteraction(PhForceFieldInteraction value) {
    set("setClothInteraction", clothInteraction, value);
}

void ApiForceField::setSoftBodyInteraction(PhForceFieldInteraction value) {
    set("setSoftBodyInteraction", softBodyInteraction, value);
}

void ApiForceField::setRigidBodyInteraction(PhForceFieldInteraction value) {
    set("setRigidBodyInteraction", rigidBodyInteraction, value);
}

void ApiForceField::setFlags(PhForceFieldFlags value) {
    set("setFlags", flags, value);
}

}  // namespace ph
