/*
 * Tracks the screen's two side lengths and its orientation, and reduces a requested resolution to
 * a choice of orientation. A change updates the orientation first, then notifies the listener,
 * then stores the resulting size in the preferences.
 */
#include "engine/host/ScreenManager.h"

#include <algorithm>
#include <utility>

#include "engine/host/PlayerPrefs.h"

namespace vexil {

using enum ScreenOrientation;

void ScreenManager::SetScreenSize(int width, int height) {
    m_LongSide = std::max(width, height);
    m_ShortSide = std::min(width, height);
    if (m_OnChange) m_OnChange();
}

void ScreenManager::SetScreenOrientation(ScreenOrientation orientation) {
    // The range check relies on the order of the enumerators.
    if (orientation == m_Orientation || orientation < kUnknown || orientation > kLandscapeRight) return;
    m_Orientation = orientation;
    SetResolution(GetWidth(), GetHeight());
}

// With sides 800 and 480 and a current width of 480, a request for 800 x 480 gives kLandscapeLeft,
// while 480 x 800 keeps even an upside-down portrait. Sizes that are not the screen's own only
// turn a reversed orientation upright.
ScreenOrientation ScreenManager::ChooseOrientation(int width, int height) const {
    const auto isSide = [this](int length) { return length == m_LongSide || length == m_ShortSide; };
    if (isSide(width) && isSide(height)) {
        if (width != GetWidth()) return width > GetWidth() ? kLandscapeLeft : kPortrait;
    } else if (height < width && m_Orientation == kLandscapeRight) {
        return kLandscapeLeft;
    } else if (width < height && m_Orientation == kPortraitUpsideDown) {
        return kPortrait;
    }
    return m_Orientation;
}

void ScreenManager::SetResolution(int width, int height) {
    m_Orientation = ChooseOrientation(width, height);
    if (m_OnChange) m_OnChange();

    PlayerPrefs::SetInt("Screenmanager Resolution Width", GetWidth());
    PlayerPrefs::SetInt("Screenmanager Resolution Height", GetHeight());
    PlayerPrefs::SetInt("Screenmanager Is Fullscreen mode", IsFullscreen());
}

void ScreenManager::SetFullscreen(bool fullscreen) {
    if (fullscreen != IsFullscreen()) SetResolution(GetWidth(), GetHeight());
}

void ScreenManager::ApplyPendingRequests() {
    // The request is cleared before it is applied, so one made by the change callback waits for
    // the next call.
    if (const auto request = std::exchange(m_Request, std::nullopt)) SetResolution(request->width, request->height);
}

ScreenManager& GetScreenManager() {
    static ScreenManager screen;
    return screen;
}

}  // namespace vexil
