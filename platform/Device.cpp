/*
 * Describes the emulated device from environment variables and a fixed model table, and passes
 * screen saver and URL requests on to SDL.
 */
#include "platform/Device.h"

#include <SDL.h>

#include <algorithm>
#include <cctype>
#include <string_view>

#include "base/Log.h"

namespace vexil {
namespace {

/// In the order of their generation numbers, from 1.
constexpr std::string_view kModels[] = {"iPhone1,1", "iPhone1,2", "iPhone2,1", "iPod1,1", "iPod2,1",
                                        "iPod3,1",   "iPad1,1",   "iPhone3,1", "iPod4,1"};

/// A scheme and no blanks or control characters, so that the opener cannot take it for an option or a file.
bool IsWellFormedURL(std::string_view url) {
    const size_t schemeEnd = url.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789+-.");
    // An empty text ends here too, which `front()` below depends on.
    if (schemeEnd == std::string_view::npos || url[schemeEnd] != ':') return false;
    return std::isalpha(static_cast<unsigned char>(url.front())) &&
           std::ranges::none_of(url, [](unsigned char c) { return c <= ' '; });
}

}  // namespace

std::string GetHostSetting(const char* name, const std::string& fallback) {
    const char* value = std::getenv(name);
    return value && *value ? value : fallback;
}

int GetScreenScale() {
    // Any value but "2", even "3", counts as 1.
    return GetHostSetting("VEXIL_SCREEN_SCALE") == "2" ? 2 : 1;
}

int GetGenerationOfModel(const std::string& model) {
    const auto found = std::ranges::find(kModels, model);
    // "iPhone2,1" is at index 2 and so gives generation 3.
    if (found != std::end(kModels)) return static_cast<int>(found - kModels) + 1;
    PrintConsole("UNRECOGNIZED device generation: %s\n", model.c_str());
    return 0;
}

int GetDeviceGeneration() {
    // The variable is read at the first call only, so later changes to it have no effect and an
    // unknown model is reported once here.
    static const int generation = GetGenerationOfModel(GetHostSetting("VEXIL_DEVICE_MODEL", "iPhone2,1"));
    return generation;
}

void SetScreenCanDarken(bool canDarken) {
    canDarken ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
}

void OpenURL(const std::string& url) {
    if (!IsWellFormedURL(url)) {
        LogWarning("Could not open \"" + url + "\": an address begins as in \"https://\", and has no blanks.");
    } else if (SDL_OpenURL(url.c_str()) != 0) {
        LogWarning("Could not open " + url + ": " + SDL_GetError());
    }
}

}  // namespace vexil
