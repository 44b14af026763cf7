/*
 * Builds placement and projection matrices, applies them to points, multiplies them and inverts
 * them. Vectors are columns, so the right-hand factor of a product acts first, and m[12] to m[14]
 * hold the translation. Several setters build on another one and then adjust the entries it wrote,
 * so the order of those steps matters.
 */
#include "base/math/Matrix4x4.h"

#include <array>
#include <utility>

#include "base/math/Matrix3x3.h"

namespace vexil {
namespace {

constexpr Matrix4x4f kZeroMatrix{{0}};

/// A row of the matrix being inverted, followed by the same row of the inverse taking shape.
using AugmentedRow = std::array<float, 8>;

/// Subtracts the multiple of `pivot` that clears `column` of `row`.
void Eliminate(AugmentedRow& row, const AugmentedRow& pivot, int column) {
    const float factor = row[column] / pivot[column];
    if (factor == 0) return;
    // Entries left of column are already 0 in the pivot row, so they need no work. The cleared
    // entry is set to 0 outright, free of rounding.
    for (int i = column + 1; i < 8; ++i) row[i] -= factor * pivot[i];
    row[column] = 0;
}

}  // namespace

Matrix4x4f Matrix4x4f::FromMatrix3x3f(const Matrix3x3f& source) {
    const float* s = source.m;
    return {{s[0], s[1], s[2], 0, s[3], s[4], s[5], 0, s[6], s[7], s[8], 0, 0, 0, 0, 1}};
}

Matrix4x4f& Matrix4x4f::SetPosition(const Vector3f& t) {
    m[12] = t.x;
    m[13] = t.y;
    m[14] = t.z;
    return *this;
}

Matrix4x4f& Matrix4x4f::SetTRS(const Vector3f& t, const Quaternionf& q, const Vector3f& s) {
    SetTR(t, q);
    // Scaling the columns makes the scale act before the rotation; the translation in the fourth
    // column stays as it is.
    for (int row = 0; row < 3; ++row) {
        Get(row, 0) *= s.x;
        Get(row, 1) *= s.y;
        Get(row, 2) *= s.z;
    }
    return *this;
}

Matrix4x4f& Matrix4x4f::SetTR(const Vector3f& t, const Quaternionf& q) {
    QuaternionToMatrix(q, *this);
    return SetPosition(t);
}

Matrix4x4f& Matrix4x4f::SetTRInverse(const Vector3f& t, const Quaternionf& q) {
    QuaternionToMatrix(Inverse(q), *this);
    // Translate multiplies on the right, so a point first loses t and is then turned back.
    return Translate(-t);
}

Matrix4x4f& Matrix4x4f::SetOrtho(float left, float right, float bottom, float top, float zNear, float zFar) {
    const float width = right - left, height = top - bottom, depth = zFar - zNear;
    SetIdentity();
    Get(0, 0) = 2 / width;
    Get(1, 1) = 2 / height;
    // Looks along negative z, with depth mapped to -1 at zNear and 1 at zFar. For 1 and 3 the
    // factor is -1 and the offset -2, so z = -1 gives -1 and z = -3 gives 1.
    Get(2, 2) = -2 / depth;
    return SetPosition({-(right + left) / width, -(top + bottom) / height, -(zFar + zNear) / depth});
}

Matrix4x4f& Matrix4x4f::SetPerspective(float fovY, float aspect, float zNear, float zFar) {
    const float halfAngle = Deg2Rad(fovY * 0.5f);
    SetPerspectiveCotan(std::cos(halfAngle) / std::sin(halfAngle), zNear, zFar);
    // Has to follow SetPerspectiveCotan, which rewrites the whole matrix. A fovY of 90 degrees has
    // cotangent 1, so an aspect of 2 leaves 0.5 here.
    Get(0, 0) /= aspect;
    return *this;
}

Matrix4x4f& Matrix4x4f::SetPerspectiveCotan(float cotangent, float zNear, float zFar) {
    *this = kZeroMatrix;
    Get(0, 0) = Get(1, 1) = cotangent;
    Get(2, 2) = (zFar + zNear) / (zNear - zFar);
    Get(2, 3) = 2 * zNear * zFar / (zNear - zFar);
    // Makes w equal to -z, the distance in front of the camera. With planes 1 and 3, z = -3 gives
    // depth 6 - 3 = 3 and w = 3, hence 1 after the division.
    Get(3, 2) = -1;
    return *this;
}

Matrix4x4f& Matrix4x4f::Translate(const Vector3f& t) {
    for (int row = 0; row < 4; ++row) Get(row, 3) += Get(row, 0) * t.x + Get(row, 1) * t.y + Get(row, 2) * t.z;
    return *this;
}

Matrix4x4f& Matrix4x4f::Scale(const Vector3f& s) {
    // Includes the bottom row, which is not (0, 0, 0, 1) in a projection.
    for (int row = 0; row < 4; ++row) {
        Get(row, 0) *= s.x;
        Get(row, 1) *= s.y;
        Get(row, 2) *= s.z;
    }
    return *this;
}

// Far from the origin, the large places of a camera and of what it sees cancel out. Were they rounded before, the tiles
// of a floor would show gaps.
Matrix4x4f Matrix4x4f::operator*(const Matrix4x4f& b) const {
    Matrix4x4f product;
    for (int column = 0; column < 4; ++column) {
        for (int row = 0; row < 4; ++row) {
            const auto multiply = [&](int i) { return static_cast<double>(Get(row, i)) * b.Get(i, column); };
            product.Get(row, column) = static_cast<float>(multiply(0) + multiply(1) + multiply(2) + multiply(3));
        }
    }
    return product;
}

bool Matrix4x4f::PerspectiveMultiplyPoint3(const Vector3f& p, Vector3f& out) const {
    const float w = m[3] * p.x + m[7] * p.y + m[11] * p.z + m[15];
    // The sign does not matter: a point behind the camera has a negative w and is still projected.
    // Only a w close to 0 is refused.
    const bool isProjectable = std::abs(w) > 1e-7f;
    out = isProjectable ? MultiplyPoint3(p) / w : Vector3f::kZero;
    return isProjectable;
}

void Matrix4x4f::MultiplyPoint3Array(const Vector3f* in, Vector3f* out, size_t count) const {
    for (size_t i = 0; i < count; ++i) out[i] = MultiplyPoint3(in[i]);
}

void Matrix4x4f::MultiplyVector3Array(const Vector3f* in, Vector3f* out, size_t count) const {
    for (size_t i = 0; i < count; ++i) out[i] = MultiplyVector3(in[i]);
}

void MultiplyMatrixArrayWithBase(const Matrix4x4f& base, const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out,
                                 size_t count) {
    // Taking base first lets its large offsets cancel against those of a[i] before b[i] comes in.
    for (size_t i = 0; i < count; ++i) out[i] = (base * a[i]) * b[i];
}

// Gauss-Jordan elimination with partial pivoting.
bool InvertMatrix4x4_Full(const Matrix4x4f& source, Matrix4x4f& destination) {
    // The right half starts as the identity; the steps that reduce the left half turn it into the
    // inverse. Copying the source first lets both arguments be the same matrix, as in
    // Matrix3x3f::Invert.
    std::array<AugmentedRow, 4> rows{};
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) rows[row][column] = source.Get(row, column);
        rows[row][4 + row] = 1;
    }

    for (int column = 0; column < 4; ++column) {
        int pivot = column;
        for (int row = column + 1; row < 4; ++row) {
            // The largest candidate keeps the elimination factors within -1 and 1, which limits
            // the growth of rounding errors.
            if (std::abs(rows[row][column]) > std::abs(rows[pivot][column])) pivot = row;
        }
        // Only an exact 0 counts as singular; a nearly singular matrix is still inverted.
        if (rows[pivot][column] == 0) {
            destination = kZeroMatrix;
            return false;
        }
        std::swap(rows[column], rows[pivot]);
        for (int row = column + 1; row < 4; ++row) Eliminate(rows[row], rows[column], column);
    }

    // Going upward, each row has lost its entries right of the diagonal by its turn, so dividing
    // by the diagonal finishes it.
    for (int row = 3; row >= 0; --row) {
        for (int above = 0; above < row; ++above) Eliminate(rows[above], rows[row], row);
        for (int column = 0; column < 4; ++column)
            destination.Get(row, column) = rows[row][4 + column] / rows[row][row];
    }
    return true;
}

bool CompareApproximately(const Matrix4x4f& a, const Matrix4x4f& b, float tolerance) {
    for (int i = 0; i < 16; ++i) {
        // Entries are judged one by one; their differences do not add up.
        if (!CompareApproximately(a[i], b[i], tolerance)) return false;
    }
    return true;
}

}  // namespace vexil
