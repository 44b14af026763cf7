#include "physics/foundation/math/Frames.h"

namespace ph {
namespace {

constexpr double kParallelCosine = 0.9999990000000025;

PhVec3 mostOrthogonalAxis(const PhVec3& direction) {
    const PhVec3 size = absolute(direction);
    if (size.y <= size.x) return size.y < size.z ? kAxisY : kAxisZ;
    return size.z > size.x ? kAxisX : kAxisZ;
}

PhMat33 reflectionAlong(const PhVec3& v) {
    return PhMat33() - PhMat33::outerProduct(v, v) * (2 / v.lengthSquared());
}

}  // namespace

PhMat33 PhRotationBetweenVectors(const PhVec3& from, const PhVec3& to) {
    const float cosine = dot(from, to);
    if (static_cast<double>(std::fabs(cosine)) > kParallelCosine) {
        // The cross product gives no usable axis: mirror `from` onto a helper axis, and that onto `to`.
        const PhVec3 helper = mostOrthogonalAxis(from);
        return reflectionAlong(helper - to) * reflectionAlong(helper - from);
    }
    const PhVec3 axis = cross(from, to);
    // This is 1 + cosine, and keeps its digits where the vectors are nearly opposite.
    const float sum = (from + to).lengthSquared() / 2;
    return PhMat33::fromDiagonal(PhVec3(cosine)) + PhMat33::crossProduct(axis) +
           PhMat33::outerProduct(axis, axis) * (1 / sum);
}

}  // namespace ph
