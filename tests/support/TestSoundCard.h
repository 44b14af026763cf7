#pragma once

#include <optional>
#include <string>

#include "tests/base/TemporaryFolder.h"

namespace vexil {

/// While it lives, the host's sound device is one that writes to a file from a real thread. It stands in front of some
/// of SDL's functions, since no driver that works without a sound card can gain a device or more speakers.
class TestSoundCard {
public:
    TestSoundCard();
    ~TestSoundCard();

    /// Interleaved floats.
    std::string GetOutputPath() const { return m_Folder / "output"; }

    int deviceCount = 1;  ///< They are called "0", "1" and so on.
    int defaultDevice = 0;
    int speakerCount = 2;
    bool refusesToOpen = false;
    bool isUnplugged = false;  ///< Until one is opened anew.

    // What it has been asked for.
    int timesOpened = 0;
    int openDevices = 0;
    std::string openedDevice;  ///< Empty for the default one.
    int openedChannels = 0;
    int openedBufferFrames = 0;

private:
    TemporaryFolder m_Folder;
    std::optional<std::string> m_FormerDriver;
};

}  // namespace vexil
