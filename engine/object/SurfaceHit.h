#pragma once

#include "base/math/Vector3.h"
#include "engine/object/ClassID.h"

namespace vexil {

/// Where a ray met a collider, for the modules that lie below physics.
struct SurfaceHit {
    Vector3f point;
    Vector3f normal;
    InstanceID gameObject = 0;
};

}  // namespace vexil
