#pragma once

#include "physics/api/fields/PhForceFieldKernel.h"
#include "physics/foundation/math/Mat34.h"

namespace ph {

/// A point of a field's frame in curved coordinates.
struct CurvedPoint {
    PhVec3 position;
    /// The columns are the directions in which the coordinates run there. One that is not defined is zero, so no force
    /// acts along it.
    PhMat33 axes;
};

CurvedPoint toSpherical(const PhVec3& point);
CurvedPoint toCylindrical(const PhVec3& point);
CurvedPoint toToroidal(const PhVec3& point, float ringRadius);

struct ForceAndTorque {
    PhVec3 force;
    PhVec3 torque;
};

/// Asks a kernel about points of the world, and gives its answers in the world.
class FieldEvaluator {
public:
    FieldEvaluator(const PhMat34& fieldFrame, PhForceFieldCoordinates coordinates, PhForceFieldKernel& kernelCopy);

    ForceAndTorque evaluate(const PhVec3& position, const PhVec3& velocity) const;

private:
    CurvedPoint toKernelCoordinates(const PhVec3& point) const;

    PhMat34 frame;
    PhForceFieldCoordinates coordinates;
    const PhForceFieldKernel& kernel;
};

}  // namespace ph
