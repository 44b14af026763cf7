/*
 * Tests how a picture fits a window, how a canvas stretches, the keyboard and list overlays, and
 * two services of the device. Input goes to the overlay that has the key focus, and the outcome is
 * read from the keyboard's record, the rows chosen or the pixels drawn. A keyboard that was opened
 * is closed again before its test ends, by its button or by `HideKeyboard`.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "base/FileSystem.h"
#include "platform/Device.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/Keyboard.h"
#include "platform/overlay/ListView.h"
#include "platform/window/Picture.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/base/WaitUntil.h"

namespace vexil {
namespace {

constexpr Vector2f kLandscape{480, 320};

// Taps just inside the top left corner of a control; some overlay must have the focus.
void Tap(const Rectf& control) {
    Overlay::GetKeyFocus()->HandleTap({control.x + 1, control.y + 1}, kLandscape);
}

TEST(Picture, KeepsItsShapeInAnyWindow) {
    const Picture picture{ScreenOrientation::kLandscapeRight};
    // The scale is 1440 / 480 = 3, so the picture is 320 * 3 = 960 high, and the 240 left over are
    // split into 120 above and below.
    EXPECT_EQ(picture.FitInto({1440, 1200}), (Rectf{0, 120, 1440, 960}));
    // (30 / 3, (180 - 120) / 3) is (10, 20). The next point would be (500, -40) and is clamped to
    // the picture's edge.
    EXPECT_EQ(picture.FromWindow({30, 180}, {1440, 1200}), (Vector2f{10, 20}));
    EXPECT_EQ(picture.FromWindow({1500, 0}, {1440, 1200}), (Vector2f{480, 0}));
}

TEST(Canvas, SmoothsAPictureThatItStretches) {
    for (const auto& [width, height] : {std::pair{8, 1}, {1, 8}}) {
        // The source is 2 by 1 or 1 by 2, black at one end and white at the other, so both axes
        // must give the same shades.
        Canvas picture(std::min(width, 2), std::min(height, 2));
        picture.GetRow(0)[0] = {0, 0, 0, 255};
        picture.GetRow(picture.GetHeight() - 1)[picture.GetWidth() - 1] = {255, 255, 255, 255};
        Canvas canvas(width, height);
        const Rectf all{0, 0, canvas.GetSize().x, canvas.GetSize().y};
        canvas.DrawPicture(picture, all, all);
        std::vector<int> shades;
        for (const ColorRGBA32 pixel : canvas.GetPixels()) shades.push_back(pixel.r);
        // Pixel i has its centre at (i + 0.5) / 4 - 0.5 in the source. For i = 2 this is 0.125,
        // and 0.125 * 255 is cut to 31; centres outside 0 to 1 take the colour of the edge.
        EXPECT_THAT(shades, testing::ElementsAre(0, 0, 31, 95, 159, 223, 255, 255));
    }
}

TEST(Keyboard, ReturnAddsALineToATextViewWhichOnlyDoneCloses) {
    EXPECT_EQ(KeyboardLayout({320, 480}, false).input.width, 234);
    const KeyboardLayout layout(kLandscape, true);
    EXPECT_EQ(layout.input, (Rectf{0, 172, 480, 100}));

    const auto keyboard = OpenKeyboard({.text = "one", .placeholder = "", .multiline = true});
    Overlay::GetKeyFocus()->HandleKey(OverlayKey::kReturn);
    // This tap lies above the input field, which begins at y = 172. It is not taken, and the
    // keyboard stays open.
    EXPECT_FALSE(Overlay::GetKeyFocus()->HandleTap({5, 5}, kLandscape));
    EXPECT_FALSE(keyboard->done);

    Tap(layout.doneButton);
    EXPECT_TRUE(keyboard->done);
    EXPECT_EQ(keyboard->text, "one\n");
    EXPECT_EQ(Overlay::GetKeyFocus(), nullptr);
}

TEST(Keyboard, ChangesTheTextWhereTheCaretIs) {
    const auto keyboard = OpenKeyboard({.text = "für\nfür\nfür\nfür\nfür", .placeholder = "", .multiline = true});
    Overlay& view = *Overlay::GetKeyFocus();
    const auto press = [&view](std::initializer_list<OverlayKey> keys) {
        for (const OverlayKey key : keys) view.HandleKey(key);
    };
    // The caret starts at the end of the last line. Up and left put it before the "r" of the
    // fourth line, where backspace takes the "ü".
    press({OverlayKey::kUp, OverlayKey::kLeft, OverlayKey::kBackspace});
    view.HandleText("ä");
    // The second step to the right finds the end of the text and stays there, so backspace removes
    // the last "r".
    press({OverlayKey::kDown, OverlayKey::kRight, OverlayKey::kRight, OverlayKey::kBackspace});
    EXPECT_EQ(keyboard->text, "für\nfür\nfür\nfär\nfü");

    // Four lines fit, and those that are shown stay where they are under the finger.
    const Rectf input = KeyboardLayout(kLandscape, true).input;
    // With the caret in the fifth line, the second is the topmost one shown. Both taps must hit
    // its end; if the first had scrolled the view, "2" would land in another line.
    for (const char* typed : {"1", "2"}) {
        view.HandleTap({input.GetXMax() - 1, input.y + 10}, kLandscape);
        view.HandleText(typed);
    }
    EXPECT_EQ(keyboard->text, "für\nfür12\nfür\nfär\nfü");

    // Delete at the end of a line takes the line break and joins the next line; after Home it
    // takes the "f".
    press({OverlayKey::kEnd, OverlayKey::kDelete, OverlayKey::kHome, OverlayKey::kDelete});
    EXPECT_EQ(keyboard->text, "für\nür12für\nfär\nfü");
    press({OverlayKey::kDown, OverlayKey::kDown, OverlayKey::kEnd, OverlayKey::kDelete});
    EXPECT_EQ(keyboard->text, "für\nür12für\nfär\nfü") << "nothing lies behind the end";
    HideKeyboard();
}

TEST(Keyboard, TakesOnlyWhatFitsIntoItsField) {
    const auto keyboard = OpenKeyboard({.text = "ab"});
    KeepKeyboardForField(*keyboard, 5);
    // "ab" and "ä" use three of the five places and the line break becomes one space. The emoji
    // needs two UTF-16 units, so it no longer fits and is left out whole.
    Overlay::GetKeyFocus()->HandleText("ä\r\n😀");
    EXPECT_EQ(keyboard->text, "abä ") << "the last one counts twice";
    Overlay::GetKeyFocus()->HandleText("cd");
    EXPECT_EQ(keyboard->text, "abä c");
    HideKeyboard();
}

TEST(Keyboard, ShowsTheTextAroundTheCaretButOfASecretOnlyItsLength) {
    // Draws before and after the keys on the same canvas, so the second drawing must also cover
    // what the first left. The default key, right, changes nothing, as the caret is already at the
    // end.
    const auto picture = [](KeyboardOnScreen keyboard, OverlayKey key = OverlayKey::kRight, int presses = 1) {
        OpenKeyboard(std::move(keyboard));
        Canvas canvas(480, 320);
        Overlay::GetKeyFocus()->Draw(canvas);
        while (presses-- > 0) Overlay::GetKeyFocus()->HandleKey(key);
        Overlay::GetKeyFocus()->Draw(canvas);
        HideKeyboard();
        return canvas.GetPixels();
    };
    const auto row = [](int count) { return std::string(count, 'W'); };
    EXPECT_TRUE(picture({.text = "ä"}) != picture({.text = "ж"}));
    // Both have six characters, though "é" takes two bytes: what counts is characters, not bytes.
    EXPECT_TRUE(picture({.text = "sésame", .secure = true}) == picture({.text = "secret", .secure = true}));
    EXPECT_TRUE(picture({.text = row(500) + "\xFF"}) == picture({.text = row(900) + "\xFE"}))
        << "a long text shows its end, and a broken character is a box";
    EXPECT_TRUE(picture({.text = row(500) + "\xFF"}) != picture({.text = row(500)}));
    EXPECT_TRUE(picture({.text = row(2)}, OverlayKey::kLeft) != picture({.text = row(2)}));
    // After 50 deletions the view must have moved back with the caret, to look just like a fresh
    // text of 40 letters.
    EXPECT_TRUE(picture({.text = row(90)}, OverlayKey::kBackspace, 50) == picture({.text = row(40)}));
    EXPECT_TRUE(picture({.text = "\n", .multiline = true}, OverlayKey::kUp) == picture({.multiline = true}));
    EXPECT_TRUE(picture({.text = row(90), .multiline = true}) != picture({.text = row(91), .multiline = true}));
}

TEST(Keyboard, IsAsWideAsTheWindow) {
    OpenKeyboard({});
    Canvas canvas(960, 640);
    Overlay::GetKeyFocus()->Draw(canvas);
    HideKeyboard();
    const Rectf toolbar = KeyboardLayout(canvas.GetSize(), false).toolbar;
    // The last column is empty just above the toolbar and painted just below its top edge, so the
    // keyboard reaches the right side of a wider canvas.
    EXPECT_EQ(canvas.GetRow(static_cast<int>(toolbar.y) - 1)[959].a, 0);
    EXPECT_NE(canvas.GetRow(static_cast<int>(toolbar.y) + 1)[959].a, 0);
}

TEST(Keyboard, FollowsTheDeviceIntoEveryOrientationThatIsNotForbidden) {
    SetKeyboardAutorotation(ScreenOrientation::kLandscapeRight, false);
    // Values outside the enumeration, such as -1, are allowed too; only the one forbidden above is
    // refused.
    for (int value = -1; value <= 5; ++value) EXPECT_EQ(ShouldKeyboardAutorotate(ScreenOrientation{value}), value != 4);
    // The setting outlasts the test, so it is put back for the others.
    SetKeyboardAutorotation(ScreenOrientation::kLandscapeRight, true);
}

TEST(ListView, ScrollsByScreenfulsAndGoesBackBeforeItCloses) {
    ListView view;
    std::vector<size_t> chosen;
    ListView::Page page{"Long"};
    for (size_t row = 0; row < 9; ++row)
        page.rows.push_back({.label = "row", .action = [&, row] { chosen.push_back(row); }});
    view.Push(page);

    const ListView::Layout layout(kLandscape);
    // The first page has no button to go back.
    for (const Rectf& control : {layout.back, layout.next, layout.next, layout.GetRow(1), layout.GetRow(2),
                                 layout.previous, layout.GetRow(0)}) {
        ASSERT_TRUE(view.IsPresented());
        Tap(control);
    }
    // Three steps down and one up lead from row 0 to row 2, which Return chooses.
    view.HandleWheel(-3);
    view.HandleWheel(1);
    view.HandleKey(OverlayKey::kReturn);
    EXPECT_THAT(chosen, testing::ElementsAre(8, 0, 2));

    view.Push({"Empty"});
    // Return has nothing to choose on an empty page and must not close it. Escape goes back to the
    // first page, and only the key after that closes the view.
    view.HandleKey(OverlayKey::kReturn);
    view.HandleKey(OverlayKey::kEscape);
    EXPECT_TRUE(view.IsPresented());
    view.HandleKey(OverlayKey::kBackspace);
    EXPECT_FALSE(view.IsPresented());
}

TEST(Device, KnowsItsModels) {
    const CapturedLog log;
    EXPECT_EQ(GetGenerationOfModel("iPhone3,1"), 8);
    EXPECT_EQ(GetGenerationOfModel("toaster"), 0);
    EXPECT_EQ(log.Text(), "UNRECOGNIZED device generation: toaster\n");
}

TEST(Device, HandsTheDesktopOnlyWellFormedAddresses) {
    const CapturedLog log;
    setenv("TMPDIR", GetAppBundlePath().c_str(), true);  // A temporary folder may forbid to run programs.
    const TemporaryFolder folder;
    const std::string opened = folder.Path() + "/opened";
    // This script takes the place of the desktop's opener and appends its first argument to a
    // file.
    std::filesystem::permissions(folder.Write("xdg-open", "#!/bin/sh\necho \"$1\" >>'" + opened + "'"),
                                 std::filesystem::perms::owner_all);
    const std::string searchPath = GetHostSetting("PATH");
    // The search path holds nothing but the folder, so no real browser can start. The script still
    // runs, as its shell has an absolute path and `echo` is built in.
    setenv("PATH", folder.Path().c_str(), true);
    // The first four are refused. The last holds a ";" and must arrive as one argument, not be
    // split by a shell.
    for (const char* url : {"", "--help", "/etc/passwd", "http://a b", "https://example.org/?a=1;b"}) OpenURL(url);
    EXPECT_EQ(log.Count("Could not open"), 4);
    setenv("PATH", searchPath.c_str(), true);

    std::string text;
    // The script runs on its own, so the test waits until its whole line is in the file.
    ASSERT_TRUE(WaitUntil([&] { return ReadStringFromFile(text, opened) && text.ends_with(";b\n"); }));
    EXPECT_EQ(text, "https://example.org/?a=1;b\n");
}

}  // namespace
}  // namespace vexil
