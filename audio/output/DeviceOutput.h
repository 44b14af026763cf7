#pragma once

#include <cstdint>

#include "audio/core/Result.h"

namespace Chime {

class Mixer;

/// The host's sound devices, through SDL. The device's thread pulls blocks from the mixer.
class DeviceOutput {
public:
    DeviceOutput();
    ~DeviceOutput();
    DeviceOutput(const DeviceOutput&) = delete;
    DeviceOutput& operator=(const DeviceOutput&) = delete;

    /// Driver 0 is the host's default device.
    int getDriverCount() const;

    /// Keeps the device that was open if the new one cannot be. `mixer` must last until `close`.
    CHIME_RESULT open(int driver, Mixer& mixer);
    void close();

private:
    bool m_IsAvailable;
    uint32_t m_Device = 0;  ///< 0 while closed.
};

}  // namespace Chime
