/*
 * Checks when and how the manager opens its output device, with a fake sound card that counts the
 * openings and records their format. Awaken feeds stored settings to the manager; the tests then
 * change the card or a manual clock and call Update themselves. The last test holds the mixer
 * still to compare the start clock with the time that has passed.
 */
#include <gtest/gtest.h>

#include "audio/System.h"
#include "base/Clock.h"
#include "engine/assets/TransferUtility.h"
#include "engine/audio/AudioManager.h"
#include "tests/base/CapturedLog.h"
#include "tests/support/TestSoundCard.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

using enum Chime::SpeakerMode;

/// The manager by itself, since an engine's driven clock would keep it from the device.
class AudioDeviceTest : public testing::Test {
protected:
    void Awaken(Chime::SpeakerMode speakers, int32_t blockFrames = 0) {
        // The values have to keep the order and the types in which the manager reads them back.
        const std::string stored =
            BytesOf(std::array{1.0f, 347.0f, 1.0f}) + BytesOf(speakers) + BytesOf(1.0f) + BytesOf(blockFrames);
        ReadObjectFromVector(manager, std::vector<uint8_t>(stored.begin(), stored.end()));
        manager.AwakeAfterLoad(AwakeMode::kLoaded);
    }

    // The manager is declared last and so destroyed first, while the card and the log still exist.
    CapturedLog log;
    TestSoundCard card;
    AudioManager manager;
};

TEST_F(AudioDeviceTest, ItIsOpenedWithNoMoreSpeakersThanItHasAndFourBlocksAhead) {
    const std::tuple<int, Chime::SpeakerMode, Chime::SpeakerMode, int> cases[] = {
        {2, k7Point1, kStereo, 2},
        {2, kMatrixSurround, kMatrixSurround, 2},
        {8, kQuad, kQuad, 4},
        {6, k7Point1, k5Point1, 6}};
    for (const auto& [speakerCount, wanted, expected, channels] : cases) {
        card.speakerCount = speakerCount;
        Awaken(wanted, 256);
        EXPECT_EQ(manager.GetSystem().getSpeakerMode(), expected);
        EXPECT_EQ(card.openedChannels, channels);
        // Blocks of 256 frames call for an opened buffer of 512, as 2 * 512 = 4 * 256.
        EXPECT_EQ(2 * card.openedBufferFrames, 4 * 256);
    }
    Awaken(k7Point1, 256);
    EXPECT_EQ(card.timesOpened, 4) << "the same settings cause no restart";
}

TEST_F(AudioDeviceTest, AChangeOfTheListMovesTheSoundToTheDefaultDeviceIfThereIsOne) {
    Awaken(kStereo);
    ManualClock clock;
    const auto changeListTo = [&](int deviceCount) {
        card.deviceCount = deviceCount;
        clock.Advance(1);
        manager.Update();
        // The count starts from zero for each change, so the first result also holds any opening
        // by Awaken.
        return std::exchange(card.timesOpened, 0);
    };
    EXPECT_EQ(changeListTo(1), 1) << "at the start";
    EXPECT_EQ(changeListTo(2), 1);
    EXPECT_EQ(changeListTo(0), 0);
    EXPECT_EQ(log.Text(), "");

    card.refusesToOpen = true;
    changeListTo(1);
    EXPECT_TRUE(log.Contains("Chime failed to initialize default device...(Error initializing output device. )"));
    EXPECT_EQ(manager.GetLastResult(), Chime::kOk);
}

TEST_F(AudioDeviceTest, SoundsStartInTimeAndWithAllThatTheSameFramePlays) {
    Awaken(kStereo);
    ManualClock clock;
    // Under the lock the mixer stands still and only the clock moves the start: 0.01 s at 44100
    // frames a second are 441 frames.
    const std::unique_lock lock = manager.GetSystem().lockDSP();
    const uint64_t mixed = manager.GetSystem().getDSPClock();
    manager.Update();
    clock.Advance(0.01);
    EXPECT_NEAR(manager.GetStartClock() - mixed, 441, 1);
    // The start stays where it was first asked for until Update; then the whole 0.011 s count,
    // which are 485 frames.
    clock.Advance(0.001);
    EXPECT_NEAR(manager.GetStartClock() - mixed, 441, 1);
    manager.Update();
    EXPECT_NEAR(manager.GetStartClock() - mixed, 485, 1);
}

}  // namespace
}  // namespace vexil
