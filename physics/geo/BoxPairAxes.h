#pragma once

#include "physics/foundation/math/Float4.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

/// The fifteen axes that can separate two oriented boxes. Each query gives the gap between the boxes' shadows on one
/// axis: positive when they are apart, negative by the depth of their overlap.
class BoxPairAxes {
public:
    /// Added to every |cosine| between the boxes' axes, so that the vanishing cross product of two parallel edges
    /// cannot separate them through rounding.
    static constexpr float kCosineSlack = 1e-6f;
    static constexpr int kFaceCount = 6;

    BoxPairAxes(const PhBox& a, const PhBox& b, float slack = kCosineSlack)
        : extentsA(a.extents),
          extentsB(b.extents),
          offsetInA(a.toLocal(b.center)),
          offsetInB(b.rot.transposeMultiply(b.center - a.center)),
          cosines(a.rot.transposed() * b.rot),
          sizes(absolute(cosines) + PhMat33::fromRows(PhVec3(slack), PhVec3(slack), PhVec3(slack))) {}

    /// The gaps on the three axes of a, then on those of b.
    std::array<float, kFaceCount> faceGaps() const {
        const PhVec3 onA = absolute(offsetInA) - (extentsA + sizes * extentsB);
        const PhVec3 onB = absolute(offsetInB) - (extentsB + sizes.transposeMultiply(extentsA));
        return {onA.x, onA.y, onA.z, onB.x, onB.y, onB.z};
    }

    /// From the centre of a to the centre of b, along face axis 0 to 5.
    float centerOffset(int face) const { return face < 3 ? offsetInA[face] : offsetInB[face - 3]; }

    /// The axes at right angles to axis i of a and to each axis of b; lane j belongs to axis j.
    struct EdgeAxes {
        Float4 gaps;  ///< In units of the length of each cross product.
        Float4 lengthsSquared;
    };

    EdgeAxes edgeAxes(int i) const {
        const int i1 = (i + 1) % 3;
        const int i2 = (i + 2) % 3;
        const Float4 cosines1 = toFloat4(cosines.rows[i1]);
        const Float4 cosines2 = toFloat4(cosines.rows[i2]);
        const Float4 ofB = toFloat4(extentsB);
        const Float4 own = toFloat4(sizes.rows[i]);
        const Float4 offsets = offsetInA[i2] * cosines1 - offsetInA[i1] * cosines2;
        const Float4 radiiA = extentsA[i1] * toFloat4(sizes.rows[i2]) + extentsA[i2] * toFloat4(sizes.rows[i1]);
        const Float4 radiiB = yzx(ofB * yzx(own) + yzx(ofB) * own);
        return {absolute(offsets) - (radiiA + radiiB), cosines1 * cosines1 + cosines2 * cosines2};
    }

    bool separatedByEdges() const {
        return any((edgeAxes(0).gaps > 0) | (edgeAxes(1).gaps > 0) | (edgeAxes(2).gaps > 0));
    }

private:
    PhVec3 extentsA;
    PhVec3 extentsB;
    PhVec3 offsetInA;
    PhVec3 offsetInB;
    PhMat33 cosines;  ///< (i, j) is the dot product of axis i of a and axis j of b.
    PhMat33 sizes;    ///< Their magnitudes plus the slack.
};

/// 0 when the boxes overlap, else the axis with the widest gap (the lowest on a tie; touching counts as apart):
/// 1 to 3 the axes of a, 4 to 6 those of b, and with `fullTest` 7 + 3i + j for the edge pair (i, j).
int separatingAxisOfBoxes(const PhBox& a, const PhBox& b, bool fullTest);

}  // namespace ph
