// A scene's force fields, their kernels and shape groups, and its table of scales.

#include "physics/api/impl/fields/ApiForceField.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

// Guards a scene's force-field calls and passes them to `forceFields`, which holds the fields,
// kernels, shape groups and scale table. Creation from a descriptor checks it before taking the
// write lock, then returns a pointer to the object that `forceFields` made. Changing calls do
// nothing, and return null or zero where they return a value, if the lock is not granted. Creating
// or releasing a field and releasing a shape group are also refused during a step or a joint-break
// report. The const members read without the lock.
template <class Desc>
bool checkValid(const Desc& desc, const char* descName, Operation operation) {
    // Null means the descriptor is valid; otherwise the text becomes the last part of the message.
    const char* fault = desc.findFault();
    if (!fault) return true;
    // Name and place come from the caller's `operation`, so the message speaks of the public
    // method: "Supplied PhForceFieldDesc is not valid. createForceField returns NULL." and then
    // the fault.
    PhFoundationReport({PhErrorCode::kInvalidParameter, operation.where},
                       "Supplied %s is not valid. %s returns NULL. %s", descName, operation.name, fault);
    return false;
}

}  // namespace

PhForceField* ApiScene::createForceField(const PhForceFieldDesc& desc) {
    const Operation operation = "createForceField";
    if (!checkValid(desc, "PhForceFieldDesc", operation)) return nullptr;
    // Must follow the validity check, as it dereferences `desc.kernel`. A foreign kernel is turned
    // away before the lock is taken, so nothing has to be undone.
    if (ApiForceField::isOfOtherScene(*desc.kernel, *this)) {
        reportRefusal("ApiScene", operation, "Kernel belongs to another scene!");
        return nullptr;
    }
    const WriteLockGuard guard(writeMutex, operation);
    // The guard is tested first because `refusesReentry` reads `isStepping`, which says something
    // about this caller only while the write lock is held.
    return guard && !refusesReentry() ? &forceFields.createField(desc) : nullptr;
}

void ApiScene::releaseForceField(PhForceField& field) {
    const WriteLockGuard guard(writeMutex, "releaseForceField");
    if (guard && !refusesReentry()) forceFields.releaseField(field);
}

std::span<PhForceField* const> ApiScene::getForceFields() const {
    return forceFields.getFields();
}

PhForceFieldLinearKernel* ApiScene::createForceFieldLinearKernel(const PhForceFieldLinearKernelDesc& desc) {
    const Operation operation = "createForceFieldLinearKernel";
    if (!checkValid(desc, "PhForceFieldLinearKernelDesc", operation)) return nullptr;
    const WriteLockGuard guard(writeMutex, operation);
    // Kernels need no reentry check, unlike fields; the lock alone decides.
    return guard ? &forceFields.createKernel(desc) : nullptr;
}

void ApiScene::releaseForceFieldLinearKernel(PhForceFieldLinearKernel& kernel) {
    if (const WriteLockGuard guard{writeMutex, "releaseForceFieldLinearKernel"}) forceFields.releaseKernel(kernel);
}

uint32_t ApiScene::getNbForceFieldLinearKernels() const {
    return static_cast<uint32_t>(forceFields.getKernels().size());
}

void ApiScene::resetForceFieldLinearKernelsIterator() {
    // An empty cursor makes the next walk start afresh. The scene has one kernel cursor, so this
    // also restarts a walk that another caller has begun.
    if (const WriteLockGuard guard{writeMutex, "resetForceFieldLinearKernelsIterator"}) forceFields.kernelCursor = {};
}

PhForceFieldLinearKernel* ApiScene::getNextForceFieldLinearKernel() {
    const WriteLockGuard guard(writeMutex, "getNextForceFieldLinearKernel");
    // Advances the shared cursor, hence the write lock for what looks like a read. Null also comes
    // back when the lock is refused, so it does not by itself prove that the list has ended.
    return guard ? forceFields.kernelCursor.next(forceFields.getKernels()) : nullptr;
}

PhForceFieldShapeGroup* ApiScene::createForceFieldShapeGroup(const PhForceFieldShapeGroupDesc& desc) {
    const Operation operation = "createForceFieldShapeGroup";
    if (!checkValid(desc, "PhForceFieldShapeGroupDesc", operation)) return nullptr;
    const WriteLockGuard guard(writeMutex, operation);
    return guard ? &forceFields.createGroup(desc) : nullptr;
}

void ApiScene::releaseForceFieldShapeGroup(PhForceFieldShapeGroup& group) {
    const WriteLockGuard guard(writeMutex, "releaseForceFieldShapeGroup");
    // Releasing a group is refused to callbacks of a step, although creating one is not.
    if (guard && !refusesReentry()) forceFields.releaseGroup(group);
}

uint32_t ApiScene::getNbForceFieldShapeGroups() const {
    return static_cast<uint32_t>(forceFields.getGroups().size());
}

void ApiScene::resetForceFieldShapeGroupsIterator() {
    if (const WriteLockGuard guard{writeMutex, "resetForceFieldShapeGroupsIterator"}) forceFields.groupCursor = {};
}

PhForceFieldShapeGroup* ApiScene::getNextForceFieldShapeGroup() {
    const WriteLockGuard guard(writeMutex, "getNextForceFieldShapeGroup");
    return guard ? forceFields.groupCursor.next(forceFields.getGroups()) : nullptr;
}

uint16_t ApiScene::createForceFieldVariety() {
    const WriteLockGuard guard(writeMutex, "createForceFieldVariety");
    // Zero is the answer when the lock is refused.
    return guard ? forceFields.getScales().createVariety() : 0;
}

void ApiScene::releaseForceFieldVariety(uint16_t variety) {
    const WriteLockGuard guard(writeMutex, "releaseForceFieldVariety");
    // The guard comes first, so a refused lock leaves the table alone and does not also report the
    // number as unused.
    if (guard && !forceFields.getScales().releaseVariety(variety)) {
        reportRefusal("ApiScene", "releaseForceFieldVariety", "variety is not in use!");
    }
}

uint16_t ApiScene::getHighestForceFieldVariety() const {
    return forceFields.getScales().getHighestVariety();
}

uint16_t ApiScene::createForceFieldMaterial() {
    const WriteLockGuard guard(writeMutex, "createForceFieldMaterial");
    return guard ? forceFields.getScales().createMaterial() : 0;
}

void ApiScene::releaseForceFieldMaterial(uint16_t material) {
    const WriteLockGuard guard(writeMutex, "releaseForceFieldMaterial");
    if (guard && !forceFields.getScales().releaseMaterial(material)) {
        reportRefusal("ApiScene", "releaseForceFieldMaterial", "material is not in use!");
    }
}

uint16_t ApiScene::getHighestForceFieldMaterial() const {
    return forceFields.getScales().getHighestMaterial();
}

void ApiScene::setForceFieldScale(uint16_t variety, uint16_t material, float scale) {
    const WriteLockGuard guard(writeMutex, "setForceFieldScale");
    // `setScale` tells by its result whether it accepted the two numbers; a refused lock skips it
    // and this report.
    if (guard && !forceFields.getScales().setScale(variety, material, scale)) {
        reportRefusal("ApiScene", "setForceFieldMaterial", "force field ID is invalid.");
    }
}

float ApiScene::getForceFieldScale(uint16_t variety, uint16_t material) const {
    return forceFields.getScales().getScale(variety, material);
}

}  // namespace ph
