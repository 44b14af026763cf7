/*
 * Hands out the time summed for each zone since the last read, in whole microseconds, and starts
 * again from zero. A zone that is still being timed adds its whole span to later sums.
 */
#include "physics/dynamics/context/SimProfiler.h"

#include <algorithm>

namespace ph {

void SimProfiler::read(std::span<DynProfileZone, kDynProfileZoneCount> zones) {
    // In the order of `Zone`, whose values index both arrays.
    static constexpr std::array kNames{"SIM_PROFILE_ZONE_BP", "SIM_PROFILE_ZONE_CM", "SIM_PROFILE_ZONE_DYNAMICS",
                                       "SIM_PROFILE_ZONE_ISLANDGEN"};
    for (size_t zone = 0; zone < zones.size(); ++zone) {
        const int64_t microseconds = std::chrono::duration_cast<std::chrono::microseconds>(totals[zone]).count();
        // Stops at UINT32_MAX, about 71 minutes, instead of wrapping.
        zones[zone] = {kNames[zone], static_cast<uint32_t>(std::min<int64_t>(microseconds, UINT32_MAX)),
                       zone == kIslandGeneration ? kDynamics : -1};
    }
    totals = {};
}

}  // namespace ph
