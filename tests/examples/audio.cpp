/*
 * Plays a short tone through an echo on the master group. The system must be initialised before it
 * creates anything, and being declared first it is destroyed last, after the sound and the echo.
 */
#include <chrono>
#include <cmath>
#include <cstdio>
#include <thread>

#include "audio/System.h"
#include "audio/effects/EchoDSP.h"

int main() {
    using namespace Chime;
    System system;
    if (system.init(/*maxChannels=*/8) != kOk) return 1;

    // A tenth of a second of 880 Hz. For a WAV, MPEG or XM file, its path would do.
    std::vector<float> samples(4410);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = 0.3f * std::sin(2 * M_PI * 880 * i / 44100);
    // Raw samples carry no header, so their layout is spelled out. The length is in bytes: 4410 *
    // 4 = 17640.
    const CHIME_CREATESOUNDEXINFO layout{.length = 4410 * sizeof(float),
                                         .channels = 1,
                                         .defaultFrequency = 44100,
                                         .format = CHIME_SOUND_FORMAT::kPcmFloat};
    std::unique_ptr<Sound> blip;
    if (system.createSound(samples.data(), kModeMemory | kModeRaw, layout, blip) != kOk) return 1;

    std::unique_ptr<DSP> echo;
    if (system.createDSPByType(CHIME_DSP_TYPE::kEcho, echo) != kOk) return 1;
    echo->setParameter(EchoDSP::kDelay, 200);
    system.getMasterChannelGroup()->addDSP(*echo);

    Channel channel;
    if (system.playSound(*blip, /*paused=*/false, channel) != kOk) return 1;
    // The clock must reach 44100, ten times the tone's 4410 samples, so that the echoes can
    // follow.
    while (system.getDSPClock() < 44100) {
        system.update();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    std::puts("blip, blip, blip");
}
