#pragma once

#include "physics/foundation/math/Float4.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

/// A box in the frame of another.
struct RelativeBox {
    std::array<Float4, 3> rotation;  ///< By rows.
    Float4 center;
    Float4 extents;
};

/// The fifteen axes that can separate two oriented boxes. Each query gives the gap between the boxes' shadows on one
/// axis: positive when they are apart, negative by the depth of their overlap.
class BoxPairAxes {
public:
    /// Added to every |cosine| between the boxes' axes, so that the vanishing cross product of two parallel edges
    /// cannot separate them through rounding.
    static constexpr float kCosineSlack = 1e-6f;
    static constexpr int kFaceCount = 6;

    BoxPairAxes(const PhBox& a, const PhBox& b, float slack = kCosineSlack)
        : extentsA(toFloat4(a.extents)), extentsB(toFloat4(b.extents)) {
        const Rows rotA = rowsOf(a.rot);
        const Rows rotB = rowsOf(b.rot);
        const Float4 offset = toFloat4(b.center) - toFloat4(a.center);
        offsetInA = combine(rotA, offset);
        offsetInB = combine(rotB, offset);
        const Float4 slacks{slack, slack, slack, 0};
        const auto cosinesOf = [&](int i) {
            return rotB[0] * rotA[0][i] + rotB[1] * rotA[1][i] + rotB[2] * rotA[2][i];
        };
        cosines = {cosinesOf(0), cosinesOf(1), cosinesOf(2)};
        sizes = {absolute(cosines[0]) + slacks, absolute(cosines[1]) + slacks, absolute(cosines[2]) + slacks};
    }

    RelativeBox bSeenFromA() const { return {cosines, offsetInA, extentsB}; }

    RelativeBox aSeenFromB() const {
        const auto columns = transposed(cosines[0], cosines[1], cosines[2], Float4{});
        return {{columns[0], columns[1], columns[2]}, -offsetInB, extentsA};
    }

    /// The gaps on the three axes of a, then on those of b.
    std::array<float, kFaceCount> faceGaps() const {
        const auto columns = transposed(sizes[0], sizes[1], sizes[2], Float4{});
        const Float4 onA = absolute(offsetInA) - (extentsA + combine({columns[0], columns[1], columns[2]}, extentsB));
        const Float4 onB = absolute(offsetInB) - (extentsB + combine(sizes, extentsA));
        return {onA[0], onA[1], onA[2], onB[0], onB[1], onB[2]};
    }

    /// From the centre of a to the centre of b, along face axis 0 to 5.
    float centerOffset(int face) const { return face < 3 ? offsetInA[face] : offsetInB[face - 3]; }

    /// The cosine of the angle between two face axes, without its sign.
    float cosineBetween(int face, int other) const {
        if (face / 3 == other / 3) return face == other ? 1 : 0;
        const auto [ofA, ofB] = std::minmax(face, other);
        return sizes[ofA][ofB - 3];
    }

    /// The axes at right angles to axis i of a and to each axis of b; lane j belongs to axis j.
    struct EdgeAxes {
        Float4 gaps;  ///< In units of the length of each cross product.
        Float4 lengthsSquared;
    };

    EdgeAxes edgeAxes(int i) const {
        const int i1 = (i + 1) % 3;
        const int i2 = (i + 2) % 3;
        const Float4 offsets = offsetInA[i2] * cosines[i1] - offsetInA[i1] * cosines[i2];
        const Float4 radiiA = extentsA[i1] * sizes[i2] + extentsA[i2] * sizes[i1];
        const Float4 radiiB = yzx(extentsB * yzx(sizes[i]) + yzx(extentsB) * sizes[i]);
        return {absolute(offsets) - (radiiA + radiiB), cosines[i1] * cosines[i1] + cosines[i2] * cosines[i2]};
    }

    bool separatedByEdges() const {
        return any((edgeAxes(0).gaps > 0) | (edgeAxes(1).gaps > 0) | (edgeAxes(2).gaps > 0));
    }

private:
    using Rows = std::array<Float4, 3>;

    static Rows rowsOf(const PhMat33& m) { return {toFloat4(m.rows[0]), toFloat4(m.rows[1]), toFloat4(m.rows[2])}; }

    /// The transposed matrix times a vector.
    static Float4 combine(const Rows& rows, Float4 v) { return rows[0] * v[0] + rows[1] * v[1] + rows[2] * v[2]; }

    Float4 extentsA;
    Float4 extentsB;
    Float4 offsetInA;
    Float4 offsetInB;
    Rows cosines;  ///< [i][j] is the dot product of axis i of a and axis j of b.
    Rows sizes;    ///< Their magnitudes plus the slack.
};

/// 0 when the boxes overlap, else the axis with the widest gap (the lowest on a tie; touching counts as apart):
/// 1 to 3 the axes of a, 4 to 6 those of b, and with `fullTest` 7 + 3i + j for the edge pair (i, j).
int separatingAxisOfBoxes(const PhBox& a, const PhBox& b, bool fullTest);

}  // namespace ph
