#pragma once

#include <cstdint>

namespace Chime {

/// The mixer's clock jumps whenever the device asks for a block. This one counts on in between, so that sounds which
/// are started at even intervals are also heard so.
class SteadyClock {
public:
    explicit SteadyClock(int rate) : m_Rate(rate) {}

    /// Where it stands at `seconds`, in frames: between those `mixed` so far and `framesAhead` further. It is to be
    /// asked many times a second.
    uint64_t read(double seconds, uint64_t mixed, uint32_t framesAhead);

private:
    int m_Rate;
    double m_Seconds = 0;
    double m_Frames = 0;
};

}  // namespace Chime
