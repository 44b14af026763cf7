#include "engine/physics/MoveClock.h"

namespace vexil {

double MoveClock::Step(double fixedTime) {
    constexpr double kSlack = 1e-6;
    constexpr int kMostSpareSteps = 50;
    constexpr double kRegainedShare = 0.01;

    const double needed = fixedTime - m_LastUpdate;
    if (needed >= m_Delay - kSlack) {
        m_Delay = needed;
        m_SpareSteps = 0;
    } else if (++m_SpareSteps > kMostSpareSteps) {
        // After a long frame it catches up little by little.
        m_Delay -= (m_Delay - needed) * kRegainedShare;
    }
    return fixedTime - m_Delay + kSlack;
}

}  // namespace vexil
