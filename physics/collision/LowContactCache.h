#pragma once

#include "physics/collision/LowGenericCache.h"
#include "physics/collision/VertexStamps.h"

namespace ph {

/// The scratch memory of the contact methods. Every narrow-phase thread owns one and shares it with nobody.
struct LowContactCache {
    static constexpr size_t kRingSize = 65536;

    VertexStamps vertexStamps;
    LowGenericCache ring{kRingSize};
};

}  // namespace ph
