#pragma once

#include <cstdint>

#include "audio/core/Result.h"
#include "audio/core/mixing/Speakers.h"

namespace Chime {

class Mixer;
struct MixFormat;

/// The host's sound devices, through SDL. The device's thread pulls blocks from the mixer.
class DeviceOutput {
public:
    /// The host plays one buffer while the next is filled.
    static constexpr int kFewestBuffers = 2;

    DeviceOutput();
    ~DeviceOutput();
    DeviceOutput(const DeviceOutput&) = delete;
    DeviceOutput& operator=(const DeviceOutput&) = delete;

    /// Driver 0 is the host's default device. The others follow in the host's order.
    int getDriverCount() const;
    SpeakerMode getSpeakerMode(int driver) const;

    /// Keeps the device that was open if the new one cannot be. `mixer` must last until `close`. The host's two buffers
    /// share `bufferCount` blocks.
    CHIME_RESULT open(int driver, Mixer& mixer, int bufferCount);
    void close();
    /// Whether the device that was open is gone, as when it is unplugged or the host's sound server restarts.
    bool isLost() const;
    /// The frames that the host asks for at a time.
    static uint32_t getBufferFrames(const MixFormat& format, int bufferCount);

private:
    bool m_IsAvailable;
    uint32_t m_Device = 0;  ///< 0 while closed.
};

}  // namespace Chime
