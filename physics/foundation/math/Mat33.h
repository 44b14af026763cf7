/*
 * Provides 3 x 3 matrix arithmetic on three stored rows, for rotations, reflections and symmetric
 * tensors. Most operations build their result through `fromRows`, and products are put together
 * from row dot products and weighted sums of rows. The operations do not check that a matrix is a
 * rotation; where a transpose serves as the inverse, the caller must know that it is one.
 */
#pragma once

#include "physics/foundation/math/Quat.h"

namespace ph {

/// A 3 x 3 matrix that multiplies column vectors, so the columns of a rotation are the turned axes.
/// The default is the identity.
struct PhMat33 {
    // Stored by row, so `rows[i]` is not the image of axis i; `column(i)` is.
    PhVec3 rows[3] = {kAxisX, kAxisY, kAxisZ};

    constexpr PhMat33() = default;

    /// The rotation of a unit quaternion.
    constexpr explicit PhMat33(const PhQuat& q)
        : rows{{1 - 2 * (q.y * q.y + q.z * q.z), 2 * (q.x * q.y - q.z * q.w), 2 * (q.x * q.z + q.y * q.w)},
               {2 * (q.x * q.y + q.z * q.w), 1 - 2 * (q.x * q.x + q.z * q.z), 2 * (q.y * q.z - q.x * q.w)},
               {2 * (q.x * q.z - q.y * q.w), 2 * (q.y * q.z + q.x * q.w), 1 - 2 * (q.x * q.x + q.y * q.y)}} {}

    static constexpr PhMat33 fromRows(const PhVec3& row0, const PhVec3& row1, const PhVec3& row2) {
        PhMat33 m;
        m.rows[0] = row0;
        m.rows[1] = row1;
        m.rows[2] = row2;
        return m;
    }

    static constexpr PhMat33 fromColumns(const PhVec3& column0, const PhVec3& column1, const PhVec3& column2) {
        // The columns are laid down as rows first, and the transpose then puts them upright.
        return fromRows(column0, column1, column2).transposed();
    }

    static constexpr PhMat33 fromDiagonal(const PhVec3& d) { return fromRows({d.x, 0, 0}, {0, d.y, 0}, {0, 0, d.z}); }
    // Sums must start from this, since a default matrix is the identity and would add 1 to each
    // diagonal element.
    static constexpr PhMat33 zero() { return fromDiagonal({}); }

    /// The matrix that takes `u` to cross(v, u).
    static constexpr PhMat33 crossProduct(const PhVec3& v) {
        return fromRows({0, -v.z, v.y}, {v.z, 0, -v.x}, {-v.y, v.x, 0});
    }

    /// a * transpose(b).
    static constexpr PhMat33 outerProduct(const PhVec3& a, const PhVec3& b) {
        // Row i is `b` scaled by component i of `a`, so swapping the arguments transposes the
        // result.
        return fromRows(b * a.x, b * a.y, b * a.z);
    }

    constexpr float& operator()(int row, int col) { return rows[row][col]; }
    constexpr float operator()(int row, int col) const { return rows[row][col]; }
    constexpr PhVec3 column(int col) const { return {rows[0][col], rows[1][col], rows[2][col]}; }
    constexpr PhVec3 diagonal() const { return {rows[0].x, rows[1].y, rows[2].z}; }
    constexpr bool operator==(const PhMat33&) const = default;

    constexpr PhVec3 operator*(const PhVec3& v) const { return {dot(rows[0], v), dot(rows[1], v), dot(rows[2], v)}; }

    /// transposed() * v: for a rotation, the vector turned back.
    constexpr PhVec3 transposeMultiply(const PhVec3& v) const { return rows[0] * v.x + rows[1] * v.y + rows[2] * v.z; }

    // Row i of the product is the sum of the rows of `m` weighted by row i of this matrix, which
    // is what `transposeMultiply` computes. Applied to a vector, the product acts as `m` first and
    // this matrix second.
    constexpr PhMat33 operator*(const PhMat33& m) const {
        return fromRows(m.transposeMultiply(rows[0]), m.transposeMultiply(rows[1]), m.transposeMultiply(rows[2]));
    }

    constexpr PhMat33 operator*(float s) const { return fromRows(rows[0] * s, rows[1] * s, rows[2] * s); }

    constexpr PhMat33 operator+(const PhMat33& m) const {
        return fromRows(rows[0] + m.rows[0], rows[1] + m.rows[1], rows[2] + m.rows[2]);
    }

    constexpr PhMat33 operator-(const PhMat33& m) const { return *this + m * -1.0f; }
    constexpr PhMat33& operator+=(const PhMat33& m) { return *this = *this + m; }

    // For a rotation this is also the inverse.
    [[nodiscard]] constexpr PhMat33 transposed() const { return fromRows(column(0), column(1), column(2)); }
    // The triple product of the rows: 1 for a rotation, -1 for a reflection, and 0 when the rows
    // lie in one plane. The diagonal matrix of 2, 3 and 4 gives 24.
    constexpr float determinant() const { return dot(rows[0], cross(rows[1], rows[2])); }
    bool isFinite() const { return rows[0].isFinite() && rows[1].isFinite() && rows[2].isFinite(); }

    /// The unit quaternion of a rotation.
    PhQuat toQuat() const;
};

// Multiplying the half-size of a box by the absolute rotation gives the half-size of the
// axis-aligned box around the turned one, as `PhBounds3::transformed` does.
inline PhMat33 absolute(const PhMat33& m) {
    return PhMat33::fromRows(absolute(m.rows[0]), absolute(m.rows[1]), absolute(m.rows[2]));
}

/// rotation * diag(diagonal) * transpose(rotation): a principal-axis tensor seen from the outer frame.
constexpr PhMat33 rotateDiagonalTensor(const PhMat33& rotation, const PhVec3& diagonal) {
    // Element (i, j) sums rotation(i, k) * diagonal[k] * rotation(j, k) over k, so the result is
    // symmetric. For a quarter turn about z and the diagonal 1, 2, 3, row 0 of the rotation is (0,
    // -1, 0), which scales to (0, -2, 0) and gives (2, 0, 0): the first two moments trade places.
    return PhMat33::fromRows(rotation * multiply(rotation.rows[0], diagonal),
                             rotation * multiply(rotation.rows[1], diagonal),
                             rotation * multiply(rotation.rows[2], diagonal));
}

}  // namespace ph
