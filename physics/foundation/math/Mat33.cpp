#include "physics/foundation/math/Mat33.h"

namespace ph {

PhQuat PhMat33::toQuat() const {
    const PhMat33& m = *this;
    const float trace = m(0, 0) + m(1, 1) + m(2, 2);
    if (trace >= 0) {
        const float root = std::sqrt(trace + 1);
        const PhVec3 skew{m(2, 1) - m(1, 2), m(0, 2) - m(2, 0), m(1, 0) - m(0, 1)};
        return {skew * (0.5f / root), 0.5f * root};
    }

    // Near a half turn w vanishes, so solve for the largest vector component first.
    const int i = largestAxis(diagonal());
    const int j = (i + 1) % 3;
    const int k = (i + 2) % 3;
    const float root = std::sqrt(m(i, i) - (m(j, j) + m(k, k)) + 1);
    const float scale = 0.5f / root;
    PhVec3 v;
    v[i] = 0.5f * root;
    v[j] = (m(i, j) + m(j, i)) * scale;
    v[k] = (m(k, i) + m(i, k)) * scale;
    return {v, (m(k, j) - m(j, k)) * scale};
}

}  // namespace ph
