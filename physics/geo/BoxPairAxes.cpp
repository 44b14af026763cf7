#include "physics/geo/BoxPairAxes.h"

namespace ph {

float BoxPairAxes::edgeGap(int i, int j) const {
    const int i1 = (i + 1) % 3;
    const int i2 = (i + 2) % 3;
    const int j1 = (j + 1) % 3;
    const int j2 = (j + 2) % 3;
    const float offset = offsetInA[i2] * cosines(i1, j) - offsetInA[i1] * cosines(i2, j);
    const float radiusA = extentsA[i1] * sizes(i2, j) + extentsA[i2] * sizes(i1, j);
    const float radiusB = extentsB[j1] * sizes(i, j2) + extentsB[j2] * sizes(i, j1);
    return std::fabs(offset) - (radiusA + radiusB);
}

bool BoxPairAxes::separatedByEdges() const {
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            if (edgeGap(i, j) > 0) return true;
        }
    }
    return false;
}

int separatingAxisOfBoxes(const PhBox& a, const PhBox& b, bool fullTest) {
    std::array<float, BoxPairAxes::kFaceCount + 9> gaps;
    gaps.fill(-kMaxFloat);
    std::ranges::copy(BoxPairAxes(a, b, 0).faceGaps(), gaps.begin());
    if (fullTest) {
        const BoxPairAxes axes(a, b);
        for (int edge = 0; edge < 9; ++edge) gaps[BoxPairAxes::kFaceCount + edge] = axes.edgeGap(edge / 3, edge % 3);
    }
    const auto widest = std::ranges::max_element(gaps);
    return *widest < 0 ? 0 : static_cast<int>(widest - gaps.begin()) + 1;
}

}  // namespace ph
