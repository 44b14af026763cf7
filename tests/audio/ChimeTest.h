#pragma once

#include <gmock/gmock.h>

#include "audio/System.h"
#include "base/Clock.h"
#include "tests/support/TestSounds.h"

namespace Chime {

using vexil::Signal;

/// A running system that mixes only when it is told to.
class ChimeTest : public testing::Test {
protected:
    static constexpr int kChannelCount = 8;

    ChimeTest() {
        system.setOutput(OutputType::kNoSound);
        system.init(kChannelCount);
    }

    /// The sound replaces `sound`, which first fades out.
    CHIME_RESULT open(const std::string& file, CHIME_MODE mode = 0, CHIME_CREATESOUNDEXINFO info = {}) {
        if (std::exchange(sound, nullptr)) system.getNoSoundOutput()->advance(kFadeFrames);
        m_File = file;
        info.length = static_cast<uint32_t>(file.size());
        return system.createSound(m_File.data(), mode | kModeMemory, info, sound);
    }

    Channel play() {
        Channel channel;
        EXPECT_EQ(system.playSound(*sound, false, channel), kOk);
        return channel;
    }

    Channel play(const Signal& samples, CHIME_MODE mode = 0) {
        EXPECT_EQ(open(vexil::MakeWav(samples), mode), kOk);
        return play();
    }

    /// Answers the left side; `heard` has both.
    const Signal& mix(uint32_t frames) {
        heard.Start(system);
        system.update();
        system.getNoSoundOutput()->advance(frames);
        return heard.left;
    }

    vexil::ManualClock clock;
    System system;
    vexil::Recording heard;

private:
    std::string m_File;

protected:
    std::unique_ptr<Sound> sound;
};

/// What a signal that comes up from silence must be once it is there.
inline Signal withoutFade(const Signal& signal) {
    return {signal.begin() + kFadeFrames, signal.end()};
}

/// Samples of `MakeRamp` as the frames that they came from, counted from 1; silence is 0.
inline std::vector<float> toFrameNumbers(Signal samples) {
    for (float& sample : samples) sample *= 32768;
    return samples;
}

}  // namespace Chime
