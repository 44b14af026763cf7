// A scene's joints and effectors.

#include "physics/api/effectors/PhEffector.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

// Creates and releases a scene's joints and effectors under its write lock. Joint calls are also
// refused while the scene steps. `createEffector` checks the descriptor and its type, then hands
// on to `createSpringAndDamperEffector`, which takes the lock and creates the only kind accepted.
bool refusesInvalid(const PhEffectorDesc& desc, Operation operation) {
    const char* fault = desc.findFault();
    if (fault) reportInvalidDesc("ApiScene", operation, "desc.isValid() fails!", fault);
    return fault != nullptr;
}

}  // namespace

PhJoint* ApiScene::createJoint(const PhJointDesc& desc) {
    const WriteLockGuard guard(writeMutex, "createJoint");
    // Looks at `isStepping` alone, not at joint-break reports, so a break callback is not refused
    // here as it would be by `refusesReentry`.
    return guard && !refusesDuringStep() ? joints.create(desc) : nullptr;
}

void ApiScene::releaseJoint(PhJoint& joint) {
    const WriteLockGuard guard(writeMutex, "releaseJoint");
    if (guard && !refusesDuringStep()) joints.release(joint);
}

uint32_t ApiScene::getNbJoints() const {
    // Joints are counted in the main scene and its compartments: 3 in one and 2 in another give 5.
    return sumOverCoreScenes([](Scene& coreScene) { return coreScene.getJoints().getNbJoints(); });
}

PhEffector* ApiScene::createEffector(const PhEffectorDesc& desc) {
    if (refusesInvalid(desc, "createEffector")) return nullptr;
    if (desc.type != PhEffectorType::kSpringAndDamper) {
        PhFoundationReport(PhErrorCode::kWarning, "PhScene::createEffector: invalid effector type!");
        return nullptr;
    }
    // The downcast relies on the type test above.
    return createSpringAndDamperEffector(static_cast<const PhSpringAndDamperEffectorDesc&>(desc));
}

PhSpringAndDamperEffector* ApiScene::createSpringAndDamperEffector(const PhSpringAndDamperEffectorDesc& desc) {
    const WriteLockGuard guard(writeMutex, "createSpringAndDamperEffector");
    // Checked again because this method can also be called directly.
    if (!guard || refusesInvalid(desc, "createSpringAndDamperEffector")) return nullptr;
    PhFoundationReport(PhErrorCode::kWarning,
                       "PhScene::createSpringAndDamperEffector: spring/damper effector is deprecated!");
    return effectors.create(desc);
}

void ApiScene::releaseEffector(PhEffector& effector) {
    if (const WriteLockGuard guard{writeMutex, "releaseEffector"}) effectors.release(effector);
}

}  // namespace ph
