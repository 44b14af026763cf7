/*
 * Finds the widest of up to fifteen gaps between two boxes and turns its place in the array into
 * an axis number.
 */
#include "physics/geo/BoxPairAxes.h"

namespace ph {

int separatingAxisOfBoxes(const PhBox& a, const PhBox& b, bool fullTest) {
    std::array<float, BoxPairAxes::kFaceCount + 9> gaps;
    gaps.fill(-kMaxFloat);
    // Slack would only shrink these gaps; the edge axes below need it.
    std::ranges::copy(BoxPairAxes(a, b, 0).faceGaps(), gaps.begin());
    if (fullTest) {
        const BoxPairAxes axes(a, b);
        for (int edge = 0; edge < 9; ++edge)
            gaps[BoxPairAxes::kFaceCount + edge] = axes.edgeAxes(edge / 3).gaps[edge % 3];
    }
    const auto widest = std::ranges::max_element(gaps);
    return *widest < 0 ? 0 : static_cast<int>(widest - gaps.begin()) + 1;
}

}  // namespace ph
