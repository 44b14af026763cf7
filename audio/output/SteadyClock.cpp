/*
 * Adds the time since the last call, then clamps to the mixer's range, which also corrects any
 * drift between them.
 */
#include "audio/output/SteadyClock.h"

#include <algorithm>
#include <utility>

namespace Chime {

uint64_t SteadyClock::read(double seconds, uint64_t mixed, uint32_t framesAhead) {
    m_Frames += (seconds - std::exchange(m_Seconds, seconds)) * m_Rate;
    m_Frames = std::clamp(m_Frames, static_cast<double>(mixed), static_cast<double>(mixed + framesAhead));
    return static_cast<uint64_t>(m_Frames);
}

}  // namespace Chime
