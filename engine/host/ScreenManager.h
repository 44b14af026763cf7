#pragma once

#include <optional>

#include "platform/Device.h"
#include "platform/ScreenOrientation.h"

namespace vexil {

struct Resolution {
    int width;
    int height;
    int refreshRate;  ///< In hertz.

    bool operator==(const Resolution&) const = default;
};

/// The size and orientation of the screen. It has one resolution; asking for another can at most turn it.
class ScreenManager {
public:
    static constexpr int kRefreshRate = 60;

    /// In pixels, as the picture is oriented now.
    int GetWidth() const { return IsLandscape(m_Orientation) ? m_LongSide : m_ShortSide; }
    int GetHeight() const { return IsLandscape(m_Orientation) ? m_ShortSide : m_LongSide; }
    /// That of the upright surface, in every orientation.
    Resolution GetCurrentResolution() const { return {m_ShortSide, m_LongSide, kRefreshRate}; }
    /// The game never takes over a desktop.
    bool IsFullscreen() const { return false; }
    /// Asking for the other mode sets the present resolution anew, and no more.
    void SetFullscreen(bool fullscreen);

    /// The size of the surface in pixels, in either order.
    void SetScreenSize(int width, int height);

    /// Pixels per point of the view.
    float GetContentScale() const { return static_cast<float>(m_ShortSide) / kScreenShortSide; }

    ScreenOrientation GetScreenOrientation() const { return m_Orientation; }
    /// Ignores a value that is no orientation.
    void SetScreenOrientation(ScreenOrientation orientation);

    /// Turns the screen to suit the shape asked for, tells the renderer and records the outcome in the preferences.
    void SetResolution(int width, int height);
    /// The same, at the end of the frame.
    void RequestResolution(int width, int height) { m_Request = {width, height, kRefreshRate}; }
    void ApplyPendingRequests();

    /// Runs whenever the size or the orientation was set.
    void SetChangeHook(void (*hook)()) { m_OnChange = hook; }

    bool IsCursorInsideWindow() const { return m_IsCursorInsideWindow; }
    void SetCursorInsideWindow(bool inside) { m_IsCursorInsideWindow = inside; }

private:
    ScreenOrientation ChooseOrientation(int width, int height) const;

    int m_LongSide = kScreenLongSide;
    int m_ShortSide = kScreenShortSide;
    ScreenOrientation m_Orientation = ScreenOrientation::kPortrait;
    std::optional<Resolution> m_Request;
    void (*m_OnChange)() = nullptr;
    bool m_IsCursorInsideWindow = false;
};

ScreenManager& GetScreenManager();

}  // namespace vexil
