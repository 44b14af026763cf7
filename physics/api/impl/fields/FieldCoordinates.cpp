/*
 * Converts points of a field's frame to spherical, cylindrical or toroidal coordinates, and
 * carries kernel queries from the world to those coordinates and back. Each conversion returns the
 * local axes along with the position; the evaluator projects velocity onto them and later uses
 * them to turn the kernel's force and torque back.
 */
#include "physics/api/impl/fields/FieldCoordinates.h"

#include "physics/api/impl/fields/ApiForceFieldLinearKernel.h"

namespace ph {
namespace {

struct Outward {
    float distance = 0;
    PhVec3 direction{};
};

/// All zero for an offset that is too short to have a direction.
Outward outwardAlong(const PhVec3& offset) {
    constexpr float kShortest = 1e-4f;
    const float length = offset.length();
    return length > kShortest ? Outward{length, offset / length} : Outward{};
}

// A quarter turn about y: (1, 0, 0) becomes (0, 0, 1). A zero input stays zero.
PhVec3 aroundY(const PhVec3& outward) {
    return {-outward.z, 0, outward.x};
}

}  // namespace

CurvedPoint toSpherical(const PhVec3& point) {
    const auto [radius, outward] = outwardAlong(point);
    return {{radius, 0, 0}, PhMat33::fromColumns(outward, {}, {})};
}

// The point (3, 7, 4) becomes radius 5 and height 7, with (0.6, 0, 0.8) as its outward axis.
CurvedPoint toCylindrical(const PhVec3& point) {
    const auto [radius, outward] = outwardAlong({point.x, 0, point.z});
    return {{radius, point.y, 0}, PhMat33::fromColumns(outward, kAxisY, aroundY(outward))};
}

CurvedPoint toToroidal(const PhVec3& point, float ringRadius) {
    const PhVec3 towardRing = outwardAlong({point.x, 0, point.z}).direction;
    // Measures from the nearest point of the ring: with ring radius 5, the point (7, 0, 0) has
    // radius 2.
    const auto [radius, outward] = outwardAlong(point - towardRing * ringRadius);
    // On the ring's axis or on the ring itself a direction is missing, so all axes are zeroed.
    if (towardRing.isZero() || outward.isZero()) return {{}, PhMat33::zero()};
    const PhVec3 alongRing = aroundY(towardRing);
    return {{radius, 0, 0}, PhMat33::fromColumns(outward, alongRing, cross(outward, alongRing))};
}

FieldEvaluator::FieldEvaluator(const PhMat34& fieldFrame, PhForceFieldCoordinates coordinates,
                               PhForceFieldKernel& kernelCopy)
    : frame(fieldFrame), coordinates(coordinates), kernel(kernelCopy) {
    // The setting stays in the copy until another evaluator is built on it. Kernels of other
    // classes are not told the coordinates.
    if (auto* linear = dynamic_cast<ApiForceFieldLinearKernel*>(&kernelCopy)) linear->setCoordinates(coordinates);
}

/// Toroidal coordinates are left to the kernel, which alone knows the ring.
CurvedPoint FieldEvaluator::toKernelCoordinates(const PhVec3& point) const {
    switch (coordinates) {
        case PhForceFieldCoordinates::kSpherical: return toSpherical(point);
        case PhForceFieldCoordinates::kCylindrical: return toCylindrical(point);
        default: return {point, {}};
    }
}

ForceAndTorque FieldEvaluator::evaluate(const PhVec3& position, const PhVec3& velocity) const {
    const auto [point, axes] = toKernelCoordinates(frame.inverseTransform(position));
    PhVec3 force;
    PhVec3 torque;
    // A kernel that returns false yields no force and no torque.
    if (!kernel.evaluate(force, torque, point, axes.transposeMultiply(frame.inverseRotate(velocity)))) return {};
    return {frame.rotate(axes * force), frame.rotate(axes * torque)};
}

}  // namespace ph
