/*
 * Carries boxes through matrices and poses by mapping the centre directly and rebuilding the
 * extent from the transformed axes.
 */
#include "base/math/AABB.h"

#include "base/math/Matrix3x3.h"
#include "base/math/Matrix4x4.h"

namespace vexil {
namespace {

/// The extent of a box whose axes have become `x`, `y` and `z`.
Vector3f TransformExtent(const Vector3f& extent, const Vector3f& x, const Vector3f& y, const Vector3f& z) {
    // Abs keeps opposite signs from cancelling. Extent (1, 2, 3) under a quarter turn about z,
    // where x = (0, 1, 0) and y = (-1, 0, 0), gives (2, 1, 3).
    return Abs(x) * extent.x + Abs(y) * extent.y + Abs(z) * extent.z;
}

}  // namespace

AABB AABB::Transform(const Matrix4x4f& matrix) const {
    return {matrix.MultiplyPoint3(m_Center),
            TransformExtent(m_Extent, matrix.GetAxisX(), matrix.GetAxisY(), matrix.GetAxisZ())};
}

AABB AABB::Transform3x3(const Matrix3x3f& matrix) const {
    return {matrix.MultiplyVector3(m_Center),
            TransformExtent(m_Extent, matrix.GetColumn(0), matrix.GetColumn(1), matrix.GetColumn(2))};
}

AABB AABB::TransformByPose(const Quaternionf& rotation, const Vector3f& position) const {
    return Transform(Matrix4x4f().SetTR(position, rotation));
}

AABB AABB::InverseTransformByPose(const Quaternionf& rotation, const Vector3f& position) const {
    Matrix3x3f matrix;
    QuaternionToMatrix(Inverse(rotation), matrix);
    // The position comes off before the turn is undone, the reverse of the order in
    // TransformByPose.
    return AABB{m_Center - position, m_Extent}.Transform3x3(matrix);
}

}  // namespace vexil
