/*
 * Draws the main page at sharpness 1 and 2 and compares the pictures byte by byte, which works
 * because both are read back at 480 by 320. The mean difference must be small but not nil:
 * identical pictures would mean that the sharpness had no effect.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "app/PlayerEntryPoints.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/host/ScreenManager.h"
#include "platform/window/Window.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

/// A screenshot of the main page: models, pictures and two cameras.
ImageBuffer PhotographMainPage(int sharpness) {
    setenv("VEXIL_SHARPNESS", std::to_string(sharpness).c_str(), true);
    setenv("VEXIL_SCREEN_SCALE", "2", true);  // Which the game must ignore.
    TestApp app(HALVANE_BUNDLE);
    // Cleared once the application has started, so that the settings do not leak into whatever
    // this process starts next.
    unsetenv("VEXIL_SHARPNESS");
    unsetenv("VEXIL_SCREEN_SCALE");

    app.RunFrames(150);
    EXPECT_EQ(GetMainWindow().GetSharpness(), sharpness);
    EXPECT_EQ(GetScreenManager().GetWidth(), 480);
    return GetGfxDevice().ReadPicture(GetGfxDevice().GetTargetRect());
}

TEST(SharpPicture, ScaledDownIsThePlainOne) {
    const ImageBuffer plain = PhotographMainPage(1);
    const ImageBuffer sharp = PhotographMainPage(2);
    ASSERT_FALSE(sharp.NeedsReformat(480, 320, TextureFormat::kRGBA32));

    const int byteCount = plain.GetRowBytes() * plain.GetHeight();
    double difference = 0;
    for (int i = 0; i < byteCount; ++i) difference += std::abs(plain.GetData()[i] - sharp.GetData()[i]);
    // Only edges differ.
    EXPECT_GT(difference / byteCount, 0.1);
    EXPECT_LT(difference / byteCount, 1.2);
}

}  // namespace
}  // namespace vexil
