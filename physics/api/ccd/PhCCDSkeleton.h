#pragma once

#include "physics/mesh/MeshDescs.h"

namespace ph {

/// A small closed mesh that stands for a shape in continuous collision. Any number of shapes may share it; the SDK
/// creates and releases it.
///
/// With `PhParameter::kContinuousCollision` on, a dynamic body is stopped where a skeleton of its would pass through a
/// static or kinematic mesh or hull, or, given `PhShapeFlag::kDynamicDynamicCCD`, through another body's skeleton.
/// Make it smaller than its shape by more than two skin widths: the shape then touches, and bounces or rests as usual.
class PhCCDSkeleton {
public:
    /// Writes what `PhPhysicsSDK::createCCDSkeleton` reads. Returns `getDataSize()`, or 0 when that does not fit.
    virtual uint32_t save(void* buffer, uint32_t size) const = 0;
    virtual uint32_t getDataSize() const = 0;

    /// Makes the description point at the skeleton's own arrays, and returns the number of triangles.
    virtual uint32_t saveToDesc(TriangleMeshCookDesc& desc) const = 0;

    /// The number of shapes that use it.
    virtual uint32_t getReferenceCount() const = 0;

protected:
    virtual ~PhCCDSkeleton() = default;
};

}  // namespace ph
