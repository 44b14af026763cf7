/*
 * Runs the audio system against a test sound card with its mixer and feeder threads really going,
 * and checks what reaches the device, how devices come and go, and what a read callback may do on
 * the feeder. These threads keep their own pace, so the tests wait for the DSP clock to move or a
 * channel to stop, not for a number of frames. Device changes are noticed in update(), so those
 * tests first advance a manual clock. The last test needs no system: it feeds SteadyClock with the
 * positions of an imagined device.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <fstream>
#include <thread>

#include "audio/System.h"
#include "base/Clock.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestModule.h"
#include "tests/support/TestSoundCard.h"
#include "tests/support/TestSounds.h"

namespace Chime {
namespace {

/// A system on the sound driver that writes to a file, with its real threads.
class DeviceTest : public testing::Test {
protected:
    std::unique_ptr<Sound> load(const std::string& path, CHIME_MODE mode) {
        std::unique_ptr<Sound> sound;
        EXPECT_EQ(system.createSound(path.c_str(), mode, {}, sound), kOk);
        return sound;
    }

    vexil::TemporaryFolder folder;
    vexil::TestSoundCard card;
    System system;
};

TEST_F(DeviceTest, EverySampleOfAStreamReachesTheDeviceInOrder) {
    vexil::Signal ramp = vexil::MakeRamp(30000);
    ramp.insert(ramp.end(), 30000, 0.5f);  // More than fits into the stream's ring, so the feeder has to go on.
    const std::string path = folder.Write("ramp.wav", vexil::MakeWav(ramp));
    vexil::Signal heard;
    // On a busy machine the feeder may starve, which fades some samples. So it may try again.
    EXPECT_TRUE(vexil::WaitUntil([&] {
        if (system.init(4) != kOk || system.getNoSoundOutput()) return false;
        const std::unique_ptr sound = load(path, kModeStream);
        Channel channel;
        system.playSound(*sound, false, channel);
        while (channel.isPlaying()) std::this_thread::yield();
        // The clock has to move once more after the channel has stopped, so that the mixer is past
        // the sound's end before close().
        for (const uint64_t end = system.getDSPClock(); system.getDSPClock() == end;) std::this_thread::yield();
        system.close();

        heard.clear();
        std::ifstream output(card.GetOutputPath());
        for (float frame[2]; output.read(reinterpret_cast<char*>(frame), sizeof frame);) {
            // Drops the silence around the sound. A ramp sample that was lost to silence vanishes
            // too, which makes heard shorter than ramp and fails the attempt.
            if (frame[0] != 0) heard.push_back(frame[0]);
        }
        return heard == ramp;
    }));
}

// Chiefly for the thread sanitizer.
TEST_F(DeviceTest, SoundsGroupsAndEffectsComeAndGoWhileTheMixerRuns) {
    ASSERT_EQ(system.init(4), kOk);
    const std::string path = folder.Write("tone.wav", vexil::MakeWav(vexil::MakeSine(440, 20000)));
    // Declared after path, the thread is stopped and joined by its destructor while path and the
    // system still exist.
    std::jthread loader([&](std::stop_token stop) {
        while (!stop.stop_requested()) load(path, kModeStream);
    });

    for (int round = 0; round < 100; ++round) {
        const std::unique_ptr sound = load(path, kModeLoop | kMode3D | (round % 2 ? kModeStream : kModeSample));
        // Group, effect and reverb die at the end of each round while the looping sound is still
        // playing through them.
        std::unique_ptr<ChannelGroup> group;
        std::unique_ptr<DSP> lowpass;
        std::unique_ptr<Reverb> reverb;
        Channel channel;
        system.createChannelGroup("", group);
        system.createDSPByType(CHIME_DSP_TYPE::kLowpass, lowpass);
        system.createReverb(reverb);
        group->addDSP(*lowpass);
        ASSERT_EQ(system.playSound(*sound, false, channel), kOk);
        channel.setChannelGroup(*group);
        system.update();

        // Repeats the changes until the clock has moved, so that they meet a running mixer. The
        // last round seeks to 100 * 99 = 9900, still inside the 20000 frames.
        for (const uint64_t start = system.getDSPClock(); system.getDSPClock() == start;) {
            lowpass->setParameter(0, 100.0f * round);
            EXPECT_EQ(channel.setPosition(100 * round, kTimeFrames), kOk);
        }
    }
}

TEST_F(DeviceTest, ADeviceThatWillNotOpenLeavesTheSystemRunningSilently) {
    card.refusesToOpen = true;
    ASSERT_EQ(system.init(4), kOk);
    EXPECT_NE(system.getNoSoundOutput(), nullptr);
}

TEST_F(DeviceTest, EachDriverIsADeviceOfItsOwnWhereverTheDefaultOneStands) {
    vexil::ManualClock clock(10);
    ASSERT_EQ(system.init(4), kOk);
    card.deviceCount = 3;
    // One row for each default device, one column for each driver. After the first column come the
    // other devices in ascending order: if device 1 is the default, drivers 1 and 2 are devices 0
    // and 2.
    const std::vector<std::string> devices[] = {{"", "1", "2"}, {"", "0", "2"}, {"", "0", "1"}};
    for (card.defaultDevice = 0; card.defaultDevice < 3; ++card.defaultDevice) {
        for (int driver = 0; driver < 3; ++driver) {
            ASSERT_EQ(system.setDriver(driver), kOk);
            EXPECT_EQ(card.openedDevice, devices[card.defaultDevice][driver]);
            EXPECT_EQ(card.openDevices, 1) << "or the mixer would run at double speed";
        }
    }
    // Unplugged, it gives way to the default one.
    card.isUnplugged = true;
    clock.Advance(1);
    system.update();
    EXPECT_EQ(card.openedDevice, "");
}

TEST_F(DeviceTest, AChangeOfTheDeviceListIsToldOnceAndSoundGoesOnAfterASwitch) {
    // The callback captures nothing, so its counter is static and has to be set back for a
    // repeated run.
    static int changes;
    changes = 0;
    vexil::ManualClock clock(10);
    system.setCallback([](System& system, SystemEvent event) {
        changes += event == SystemEvent::kDeviceListChanged;
        return system.setDriver(0);
    });
    ASSERT_EQ(system.init(4), kOk);
    const std::unique_ptr sound = load(folder.Write("tone.wav", vexil::MakeWav(vexil::MakeSine(440, 500))), kModeLoop);
    Channel channel;
    system.playSound(*sound, false, channel);

    // The list is looked at once a second.
    const std::tuple<int, double, int> steps[] = {{0, 1, 0}, {1, 0.5, 0}, {1, 0.5, 1}, {1, 1, 1}, {0, 1, 2}};
    // A new device is not seen after half a second, is told once when the second is full, and is
    // not told again later. Unplugging counts as a change too, hence the 2.
    for (const auto& [pluggedIn, seconds, expectedChanges] : steps) {
        card.deviceCount = 1 + pluggedIn;
        clock.Advance(seconds);
        system.update();
        EXPECT_EQ(changes, expectedChanges);
    }
    // Another device may have taken its place before the list was looked at.
    card.isUnplugged = true;
    clock.Advance(1);
    system.update();
    EXPECT_FALSE(card.isUnplugged);
    for (const uint64_t start = system.getDSPClock(); system.getDSPClock() == start;) std::this_thread::yield();
    EXPECT_TRUE(channel.isPlaying());
}

TEST_F(DeviceTest, AStreamMayBeReleasedByItsOwnCallback) {
    static std::unique_ptr<Sound> sound;
    static std::atomic<bool> isPlaying;
    isPlaying = false;
    ASSERT_EQ(system.init(4), kOk);
    CHIME_CREATESOUNDEXINFO info{.channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcm16};
    // Releasing the sound in here must not wait for the feeder to finish, because the feeder is
    // the thread that runs this code.
    info.pcmRead = [](Sound&, void*, uint32_t) {
        // By now it is the feeder that calls.
        if (isPlaying) sound.reset();
        return kOk;
    };
    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
    Channel channel;
    ASSERT_EQ(system.playSound(*sound, false, channel), kOk);
    isPlaying = true;
    while (channel.isPlaying()) std::this_thread::yield();
    // reset() clears the pointer before it deletes the sound, so the pointer is already null when
    // the deletion stops the channel.
    EXPECT_EQ(sound, nullptr);
}

TEST_F(DeviceTest, AFileThatStallsSilencesNoOtherStreamAndIsLeftAfterOneRead) {
    static Channel stalled;
    static std::atomic<bool> hasStarted;
    static std::atomic<int> reads;
    static std::thread::id starter;
    hasStarted = false;
    reads = 0;
    starter = std::this_thread::get_id();
    ASSERT_EQ(system.init(4), kOk);
    CHIME_CREATESOUNDEXINFO info{.channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcm16};
    info.pcmRead = [](Sound&, void*, uint32_t) {
        // The thread that creates and starts the stream may read ahead freely. A call from another
        // thread is counted and then held until the channel ends.
        if (std::this_thread::get_id() == starter) return kOk;
        ++reads;
        while (!hasStarted || stalled.isPlaying()) std::this_thread::yield();
        return kOk;
    };
    std::unique_ptr<Sound> sound;
    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeStream, info, sound), kOk);
    ASSERT_EQ(system.playSound(*sound, /*paused=*/true, stalled), kOk);
    // The callback must not look at the handle while playSound() is still writing it, so this flag
    // is set afterwards.
    hasStarted = true;
    while (reads == 0) std::this_thread::yield();

    // Longer than what is decoded ahead.
    const std::unique_ptr other =
        load(folder.Write("tone.wav", vexil::MakeWav(vexil::Signal(60000, 0.5f))), kModeStream);
    Channel channel;
    system.playSound(*other, false, channel);
    const uint64_t start = system.getDSPClock();
    while (channel.isPlaying() && system.getDSPClock() < start + 5000000) std::this_thread::yield();
    EXPECT_FALSE(channel.isPlaying());

    // Ends the channel, which lets the held callback return. A feeder that then went on filling
    // this stream would count a second read.
    sound.reset();
    EXPECT_EQ(reads, 1);
}

TEST_F(DeviceTest, MusicAndEchoesAreSteeredWhileTheyPlay) {
    ASSERT_EQ(system.init(4), kOk);
    const std::unique_ptr music =
        load(folder.Write("song.xm", vexil::TestModule{.patterns = {{"C-4 01"}}}.ToBytes()), 0);
    std::unique_ptr<DSP> echo;
    system.createDSPByType(CHIME_DSP_TYPE::kEcho, echo);
    system.getMasterChannelGroup()->addDSP(*echo);
    Channel channel;
    system.playSound(*music, false, channel);

    for (int round = 0; round < 50 || system.getDSPClock() < 40000; ++round) {
        ASSERT_EQ(echo->setParameter(0, 1 + round % 50), kOk);
        ASSERT_EQ(music->setMusicSpeed(1 + round % 3), kOk);
        ASSERT_EQ(round % 20 == 0 ? channel.setPosition(0, kTimeOrder) : kOk, kOk);
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
}

TEST(SteadyClockTest, KeepsTimeThoughADeviceAsksForWholeBlocksAndSomewhatLate) {
    constexpr int kBlockFrames = 1024;
    // A device that is off by 0.05 percent drifts by 0.0005 * 60 * 44100 = 1323 frames in this
    // minute, more than a block, so the clock has to follow the device and not just the time.
    for (const double speed : {0.9995, 1.0, 1.0005}) {
        SteadyClock clock(vexil::kTestSampleRate);
        double earliest = HUGE_VAL;
        double latest = -HUGE_VAL;
        for (int frame = 0; frame < 60 * 60; ++frame) {
            const double seconds = frame / 60.0;
            const double played = speed * vexil::kTestSampleRate * (seconds - 0.001 * (frame % 2));
            // Rounds up to whole blocks: 690 played frames give 1024 mixed ones, 1500 give 2048.
            const uint64_t mixed = kBlockFrames * static_cast<uint64_t>(1 + played / kBlockFrames);
            const uint64_t now = clock.read(seconds, mixed, kBlockFrames);
            ASSERT_TRUE(mixed <= now && now <= mixed + kBlockFrames);
            const double lead = now - speed * vexil::kTestSampleRate * seconds;
            earliest = std::min(earliest, lead);
            latest = std::max(latest, lead);
        }
        // The lead may vary by 3 ms, about 132 frames, although the mixed count itself jumps by
        // 1024.
        EXPECT_LT(latest - earliest, 0.003 * vexil::kTestSampleRate) << speed;
    }
}

}  // namespace
}  // namespace Chime
