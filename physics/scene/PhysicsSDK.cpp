#include "physics/scene/PhysicsSDK.h"

#include "physics/dynamics/DynContext.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"
#include "physics/spatial/Signature.h"

namespace ph {

PhysicsSDK::~PhysicsSDK() {
    Spatial::Signature::ReleaseManager();
}

std::unique_ptr<Scene> PhysicsSDK::createScene(const SceneDesc& desc) {
    const DynHandle context =
        DynContextCreate({.dropPairsByChain = sdkParameters.isOn(PhParameter::kDropPairsByChain),
                          .compliantSprings = sdkParameters.isOn(PhParameter::kCompliantSprings)});
    if (context == kDynNoHandle) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Failed to create context; context number limit exceeded?");
        return nullptr;
    }
    return std::make_unique<Scene>(desc, context);
}

}  // namespace ph
