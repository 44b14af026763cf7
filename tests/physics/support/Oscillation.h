#pragma once

#include <vector>

namespace ph {

/// The time between the first and the third zero crossing of what `step` returns after each step of `dt` seconds;
/// 0 if there are not that many.
template <class Step>
float measurePeriod(float dt, Step step) {
    constexpr int kMostSteps = 2000;
    std::vector<float> crossings;
    float before = step();
    for (int i = 0; i < kMostSteps && crossings.size() < 3; ++i) {
        const float after = step();
        if ((before < 0) != (after < 0)) crossings.push_back((static_cast<float>(i) + before / (before - after)) * dt);
        before = after;
    }
    return crossings.size() == 3 ? crossings[2] - crossings[0] : 0;
}

}  // namespace ph
