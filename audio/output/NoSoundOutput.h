#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace Chime {

class Mixer;
class StreamFeeder;

/// Runs the mixer without a device or a thread, so that sounds still play to their end. What it mixes depends on
/// nothing but the calls made and the times that `TimeSinceLaunch` gives.
class NoSoundOutput {
public:
    /// Receives interleaved frames, with a sample for each speaker.
    using Tap = std::function<void(std::span<const float> samples)>;

    NoSoundOutput(Mixer& mixer, StreamFeeder& streams);

    /// Mixes the frames that a device would have played since the last call.
    void update();
    /// Mixes this many frames, whatever the time.
    void advance(uint32_t frames);

    /// Shows everything that is mixed from now on to `tap`, which may be empty.
    void setTap(Tap tap) { m_Tap = std::move(tap); }

private:
    Mixer& m_Mixer;
    StreamFeeder& m_Streams;
    std::vector<float> m_Block;
    Tap m_Tap;
    double m_LastTime;       ///< In seconds.
    double m_FramesDue = 0;  ///< The remainder of rounding.
};

}  // namespace Chime
