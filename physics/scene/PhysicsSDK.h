#pragma once

#include <memory>

#include "physics/scene/MemoryTags.h"
#include "physics/scene/Parameters.h"

namespace ph {

class Scene;
struct SceneDesc;

/// The root of the scene core: it looks after the parameters and makes scenes. The foundation and the low-level layer
/// must be running while it exists.
class PhysicsSDK : public PhAllocateable<memoryTag::kPhysicsSdk> {
public:
    /// Every SDK starts from the default parameters.
    PhysicsSDK() { sdkParameters.reset(); }
    /// Reports collision structures that are still alive.
    ~PhysicsSDK();

    bool setParameter(PhParameter parameter, float value) { return sdkParameters.set(parameter, value); }
    float getParameter(PhParameter parameter) const { return sdkParameters.get(parameter); }

    /// Null, after a report, when the low-level layer has no context left.
    std::unique_ptr<Scene> createScene(const SceneDesc& desc);
};

}  // namespace ph
