/*
 * Simulates seconds of frames and checks which multiple `Sharpness` picks. Each second asks
 * `Choose` once and then reports a full batch through `NoteFrame`, so a choice sets the load that
 * the next one is judged by. With room for 3, a 6 means 3 with smooth edges.
 */
#include "platform/window/Sharpness.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace vexil {
namespace {

/// The sharpness in each of so many seconds, in a window with room for 3, where a plain frame takes `cost` of its
/// period to draw, and `others` for scripts and physics.
std::vector<int> Play(Sharpness& sharpness, double cost, int seconds, double others = 0) {
    std::vector<int> chosen;
    for (int second = 0; second < seconds; ++second) {
        const int multiple = sharpness.Choose(3);
        chosen.push_back(multiple);
        for (int frame = 0; frame < Sharpness::kFramesPerBatch; ++frame)
            sharpness.NoteFrame(cost * multiple * multiple, others);
    }
    return chosen;
}

TEST(Sharpness, SettlesOnTheMostThatIsDrawnInTime) {
    for (const auto& [cost, expected] :
         {std::pair{0.01, 6}, {0.02, 3}, {0.1, 3}, {0.13, 2}, {0.2, 2}, {0.3, 1}, {2.0, 1}}) {
        Sharpness sharpness;
        Play(sharpness, cost, 2);
        // Up to 6 of the 200 seconds may go to trying another multiple.
        EXPECT_GE(std::ranges::count(Play(sharpness, cost, 200), expected), 194) << cost;
    }
}

TEST(Sharpness, ForgivesALoadAndRecoversFromABusySpell) {
    Sharpness sharpness;
    sharpness.Choose(3);
    for (int frame = 0; frame < Sharpness::kFramesPerBatch; ++frame) sharpness.NoteFrame(frame < 5 ? 20 : 0.3, 0);
    EXPECT_EQ(sharpness.Choose(3), 3);

    EXPECT_EQ(Play(sharpness, 2, 3).back(), 1);
    EXPECT_EQ(Play(sharpness, 0.02, 20).back(), 3);
    EXPECT_EQ(sharpness.Choose(2), 2) << "the window has shrunk";
}

TEST(Sharpness, GivesUpSmoothEdgesFirst) {
    Sharpness sharpness;
    EXPECT_EQ(Play(sharpness, 0.01, 3).back(), 6);
    // 0.06 * 36 = 2.16 is late, while 0.06 * 9 = 0.54 is in time.
    EXPECT_EQ(Play(sharpness, 0.06, 3).back(), 3);
}

TEST(Sharpness, YieldsToBusyScriptsOnlyWhereThatHelps) {
    Sharpness sharpness;
    EXPECT_EQ(Play(sharpness, 0.01, 9, 1.2).back(), 3) << "frames are late, but not for the picture";
    // At 3 a frame takes 0.54 + 0.7 = 1.24 periods, at 2 only 0.24 + 0.7 = 0.94.
    EXPECT_EQ(Play(sharpness, 0.06, 9, 0.7).back(), 2);
    EXPECT_EQ(Play(sharpness, 0.01, 20, 0.7).back(), 3);
}

}  // namespace
}  // namespace vexil
