/*
 * Brings a playback time into a clip's range by looping, bouncing or clamping, unless the mode
 * leaves it alone.
 */
#include "engine/animation/curves/WrapMode.h"

namespace vexil {

float WrapAnimationTime(float time, TimeRange range, WrapMode mode) {
    // The end itself is outside: looping over 0 to 2, time 2 gives 0.
    if (time >= range.start && time < range.end) return time;
    switch (mode) {
        case WrapMode::kLoop: return range.start + Repeat(time - range.start, range.GetLength());
        case WrapMode::kPingPong: return range.start + PingPong(time - range.start, range.GetLength());
        case WrapMode::kOnce:
        case WrapMode::kClampForever: return time >= range.end ? range.end : range.start;
        default: return time;
    }
}

}  // namespace vexil
