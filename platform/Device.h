#pragma once

#include <string>

// The phone that this host stands in for. Environment variables take the place of its hardware:
//
//     VEXIL_DEVICE_MODEL   the model name; "iPhone2,1" if unset
//     VEXIL_SCREEN_SCALE   pixels per point, 1 or 2; 1 if unset

namespace vexil {

/// The sides of the screen, in points.
constexpr int kScreenShortSide = 320;
constexpr int kScreenLongSide = 480;

/// The value of an environment variable; `fallback` if it is unset or empty.
std::string GetHostSetting(const char* name, const std::string& fallback = {});

/// Pixels per point.
int GetScreenScale();

/// 1 to 9; 0, with a line on the console, for an unknown model.
int GetGenerationOfModel(const std::string& model);
int GetDeviceGeneration();

/// Whether the screen saver may start.
void SetScreenCanDarken(bool canDarken);

/// Hands a URL to the desktop's browser or mail program. A text without a scheme opens nothing.
void OpenURL(const std::string& url);

constexpr int GetSystemLanguage() {
    return 40;
}

constexpr int GetProcessorCount() {
    return 1;
}

}  // namespace vexil
