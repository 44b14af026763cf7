#include "engine/physics/MoveClock.h"

#include <algorithm>

namespace vexil {

double MoveClock::Step(double fixedTime) {
    constexpr double kSlack = 1e-6;
    constexpr double kMostAhead = 0.1;
    constexpr double kMostGrowth = 0.002;
    constexpr double kAddedShare = 0.05;
    constexpr int kMostSpareSteps = 50;
    constexpr double kRegainedShare = 0.01;

    // It adapts little by little: what lies on a body would slide if that slowed down for a moment. Hardly two frames
    // take the same time, so this would happen again and again.
    const double needed = fixedTime - m_LastUpdate;
    if (needed >= m_Delay - kSlack) {
        m_Delay = std::max(m_Delay + std::min(kAddedShare * (needed - m_Delay), kMostGrowth), needed - kMostAhead);
        m_SpareSteps = 0;
    } else if (++m_SpareSteps > kMostSpareSteps) {
        m_Delay -= (m_Delay - needed) * kRegainedShare;
    }
    return fixedTime - m_Delay + kSlack;
}

}  // namespace vexil
