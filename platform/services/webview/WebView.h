#pragma once

#include <functional>
#include <memory>
#include <string>

#include "base/math/Rect.h"
#include "platform/RunLoopSource.h"
#include "platform/overlay/Overlay.h"

namespace vexil {

class PageProcess;
class Window;

/// A web page over the whole screen, between a status bar and a Close button. The page itself belongs to a program of
/// its own, which has a window within the game's; the game draws and handles what lies around it.
class WebView final : public Overlay, private RunLoopSource {
public:
    /// `onClose` runs after the view has left the screen.
    explicit WebView(std::function<void()> onClose);
    ~WebView() override;

    /// Shows the view in the game's `window` and starts loading. A page that fails to load is replaced by one that says
    /// why. Where the window is not X11's, the browser shows the page, and the view stays off the screen.
    void Load(const std::string& url, const Window& window);
    /// Of the page that it shows, without credentials.
    const std::string& GetAddress() const { return m_Address; }

    void Draw(Canvas& canvas) const override;
    bool HandleTap(Vector2f point, Vector2f screen) override;
    void HandleKey(OverlayKey key) override;

private:
    void Poll() override;
    std::string DescribePlace() const;
    void Close();

    std::function<void()> m_OnClose;
    const Window* m_Window = nullptr;
    std::unique_ptr<PageProcess> m_Page;  ///< While the view is on the screen.
    std::string m_Place;                  ///< As the page was last told.
    std::string m_Address;
    bool m_HasStarted = false;  ///< The page has been heard of.
};

}  // namespace vexil
