#pragma once

#include <gmock/gmock.h>

#include "app/PlayerEntryPoints.h"
#include "platform/Device.h"
#include "platform/window/Window.h"
#include "tests/support/TestApp.h"

namespace vexil {

/// What the window shows at a point, counted from the top left.
inline ColorRGBA32 GetShownColor(int x, int y) {
    const Vector2f size = GetMainWindow().GetSize();
    return GetMainWindow().Capture().at((RoundToInt(size.y) - 1 - y) * RoundToInt(size.x) + x);
}

/// Saves the window in the folder that VEXIL_TEST_PICTURES names, if it does.
inline void SaveShownPicture(TestApp& app, const std::string& name) {
    const std::string folder = GetHostSetting("VEXIL_TEST_PICTURES");
    if (!folder.empty()) app.SavePicture(folder + "/" + name + ".png");
}

MATCHER_P3(IsNearColor, red, green, blue, "") {
    *result_listener << +arg.r << " " << +arg.g << " " << +arg.b;
    return std::max({std::abs(arg.r - red), std::abs(arg.g - green), std::abs(arg.b - blue)}) < 20;
}

}  // namespace vexil
