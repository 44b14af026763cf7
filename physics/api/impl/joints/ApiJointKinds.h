#pragma once

#include "physics/api/impl/joints/ApiJoint.h"

namespace ph {

/// Makes the joint of a valid descriptor, whose actors are simulated in `coreScene`.
std::unique_ptr<ApiJoint> makeApiJoint(ApiScene& scene, Scene& coreScene, const PhJointDesc& desc);

}  // namespace ph
