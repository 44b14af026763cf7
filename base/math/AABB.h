#pragma once

#include "base/math/Quaternion.h"
#include "base/math/Vector3.h"

namespace vexil {

/// An axis-aligned box by its corners, the form for growing bounds. It starts empty.
struct MinMaxBox {
    Vector3f m_Min = Vector3f::kInfinite;
    Vector3f m_Max = -Vector3f::kInfinite;

    void Init() { *this = {}; }
    bool IsEmpty() const { return m_Min.x > m_Max.x; }

    void Encapsulate(const Vector3f& point) { *this = {Min(m_Min, point), Max(m_Max, point)}; }
    void Encapsulate(const MinMaxBox& box) { *this = {Min(m_Min, box.m_Min), Max(m_Max, box.m_Max)}; }
    /// Moves every face outward by `distance`.
    void Expand(float distance) { *this = {m_Min - Vector3f::kOne * distance, m_Max + Vector3f::kOne * distance}; }
};

/// An axis-aligned box by its centre, the form for transforming and testing bounds.
struct AABB {
    Vector3f m_Center;
    Vector3f m_Extent;  ///< Half the size on each axis.

    static AABB FromMinMaxBox(const MinMaxBox& box) {
        return {(box.m_Max + box.m_Min) * 0.5f, (box.m_Max - box.m_Min) * 0.5f};
    }
    MinMaxBox ToMinMax() const { return {m_Center - m_Extent, m_Center + m_Extent}; }
    bool operator==(const AABB&) const = default;

    /// Each gives the smallest axis-aligned box around the transformed one.
    AABB Transform(const Matrix4x4f& matrix) const;
    AABB Transform3x3(const Matrix3x3f& matrix) const;
    AABB TransformByPose(const Quaternionf& rotation, const Vector3f& position) const;
    AABB InverseTransformByPose(const Quaternionf& rotation, const Vector3f& position) const;
};

}  // namespace vexil
