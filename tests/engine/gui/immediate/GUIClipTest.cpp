/*
 * Checks how nested clip rectangles and a matrix change the mouse position, and how control IDs
 * stay stable between passes. The fixture begins a clip with the mouse at (100, 50), and each Push
 * or SetMatrix then rewrites that same pointer in place. The ID test replays lists of hints
 * against one IDList, resetting its index before each pass.
 */
#include <gmock/gmock.h>

#include "engine/gui/GUIClip.h"
#include "engine/gui/IDList.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

constexpr InputEvent::Type kDrag = InputEvent::Type::kMouseDrag;

class GUIClipTest : public testing::Test {
protected:
    GUIClipTest() { clip.Begin(pointer, kDrag); }

    CapturedLog log;
    GUIClip clip;
    GUIPointer pointer{{100, 50}, {2, 3}};
};

TEST_F(GUIClipTest, TheMouseFollowsTheInnermostRectangleAndTheMatrix) {
    clip.Push(pointer, kDrag, {10, 20, 100, 100}, {});
    EXPECT_EQ(pointer.position, (Vector2f{90, 30}));
    EXPECT_TRUE(clip.GetEnabled());

    // The matrix is undone before the rectangle's corner is subtracted: 100 / 0.5 - 10 = 190 and
    // 50 / 0.5 - 20 = 80. The delta is only scaled. At 190 the mouse is outside the rectangle,
    // which is 100 wide, so the clip is no longer enabled.
    clip.SetMatrix(pointer, kDrag, Matrix4x4f().SetScale({0.5f, 0.5f, 1}));
    EXPECT_EQ(pointer.position, (Vector2f{190, 80}));
    EXPECT_EQ(pointer.delta, (Vector2f{4, 6}));
    EXPECT_EQ(clip.Unclip(pointer.position), (Vector2f{100, 50}));
    EXPECT_FALSE(clip.GetEnabled());
}

TEST_F(GUIClipTest, AChildIsCutToItsParentButItsContentStaysPut) {
    clip.Push(pointer, kDrag, {101, 10, 100, 100}, {});
    // The child starts at 101 - 5 = 96, so the mouse is at 100 - 96 = 4 in its content. The
    // visible part starts only at the parent's edge, 101, so the mouse at 100 misses it.
    clip.Push(pointer, kDrag, {-5, 0, 50, 50}, {});
    EXPECT_EQ(pointer.position, (Vector2f{4, 40}));
    EXPECT_FALSE(clip.GetEnabled());
    EXPECT_EQ(clip.Unclip(pointer.position), (Vector2f{100, 50}));
}

TEST_F(GUIClipTest, MisuseIsReportedAndChangesNothing) {
    clip.Pop(pointer, kDrag);
    // A zero scale in z makes the matrix singular, so it is refused and the identity stays.
    clip.SetMatrix(pointer, kDrag, Matrix4x4f().SetScale({1, 1, 0}));
    EXPECT_EQ(clip.GetMatrix(), Matrix4x4f::kIdentity);
    clip.Push(pointer, kDrag, {0, 0, 1, 1}, {});
    clip.End(kDrag);

    EXPECT_TRUE(log.Contains("Invalid GUIClip stack popping"));
    EXPECT_TRUE(log.Contains("the matrix needs to be invertible"));
    EXPECT_TRUE(
        log.Contains("You are pushing more GUIClips than you are popping. Make sure they are balanced (type:3)"));
}

TEST(IDList, TheSameHintsGetTheSameIDsEvenWhenOthersComeAndGo) {
    IDList list;
    const auto pass = [&](std::vector<int32_t> hints) {
        list.ResetIdx();
        for (int32_t& hint : hints) hint = list.CalculateNextFromHintList(hint);
        return hints;
    };
    const std::vector<int32_t> ids = pass({'A', 'B', 'A'});
    EXPECT_EQ(ids, (std::vector{ids[0], ids[0] + 1, ids[0] + 2}));
    EXPECT_EQ(pass({'A', 'B', 'A'}), ids);
    // The search goes forward from the last match: B takes the second entry, so the A after it
    // gets the third ID and not the first.
    EXPECT_EQ(pass({'B', 'A'}), (std::vector{ids[1], ids[2]}));
    EXPECT_THAT(pass({'A', 'C', 'B', 'A'}), testing::ElementsAre(ids[0], testing::_, ids[1], ids[2]));

    list.ResetIdx();
    list.SkipToControlID(ids[2]);
    EXPECT_EQ(list.CalculateNextFromHintList('A'), ids[2]);
}

}  // namespace
}  // namespace vexil
