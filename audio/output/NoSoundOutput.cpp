/*
 * Stands in for a device by turning elapsed time into frames and mixing them on the caller's
 * thread. The block is overwritten each time, so the tap must use or copy it during its call.
 */
#include "audio/output/NoSoundOutput.h"

#include <cmath>
#include <utility>

#include "audio/core/mixing/Mixer.h"
#include "audio/core/sounds/StreamFeeder.h"
#include "base/Clock.h"

namespace Chime {
namespace {

/// After a long pause nobody should have to wait while unheard minutes are mixed.
constexpr double kMaxCatchUpSeconds = 2;

}  // namespace

NoSoundOutput::NoSoundOutput(Mixer& mixer, StreamFeeder& streams)
    : m_Mixer(mixer),
      m_Streams(streams),
      m_Block(mixer.getFormat().blockFrames * mixer.getFormat().channels),
      m_LastTime(vexil::TimeSinceLaunch()) {}

void NoSoundOutput::update() {
    const double now = vexil::TimeSinceLaunch();
    // Time beyond the limit is dropped, not made up later, because `m_LastTime` moves on
    // regardless.
    m_FramesDue += std::clamp(now - std::exchange(m_LastTime, now), 0.0, kMaxCatchUpSeconds) * m_Mixer.getFormat().rate;
    const double frames = std::floor(m_FramesDue + 0.5);
    // The remainder may be negative: 100.6 frames due mix 101 and leave -0.4, so rounding errors
    // do not add up.
    m_FramesDue -= frames;
    advance(static_cast<uint32_t>(frames));
}

void NoSoundOutput::advance(uint32_t frames) {
    while (frames > 0) {
        const uint32_t count = std::min(frames, m_Mixer.getFormat().blockFrames);
        const std::span block = std::span(m_Block).first(count * m_Mixer.getFormat().channels);
        // Streams are refilled before every block, as no other thread is relied on here.
        m_Streams.fillAll();
        m_Mixer.mix(block);
        if (m_Tap) m_Tap(block);
        frames -= count;
    }
}

}  // namespace Chime
