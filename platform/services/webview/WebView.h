#pragma once

#include <functional>

#include "platform/overlay/Overlay.h"
#include "platform/services/webview/BackgroundPage.h"

namespace vexil {

/// A web page over the whole screen, between a status bar and a Close button. It takes all input.
class WebView final : public Overlay, private RunLoopSource {
public:
    /// Where its parts lie on a screen of the given size.
    struct Layout {
        explicit Layout(Vector2f screen);

        Rectf statusBar;
        Rectf page;
        Rectf closeButton;
    };

    /// `onClose` runs after the button or Esc has taken the view off the screen.
    explicit WebView(std::function<void()> onClose) : m_OnClose(std::move(onClose)) {}

    /// Shows the view and starts loading. A page that fails to load is replaced by one that says why.
    void Load(const std::string& url);
    bool IsLoading() const { return m_Request || (m_Page && m_Page->IsLoading()); }

    void Draw(Canvas& canvas) const override;
    bool HandleTap(Vector2f point, Vector2f screen) override;
    void HandleDrag(Vector2f movement) override;
    void HandleLift() override;
    void HandleWheel(int notches) override;
    void HandleKey(OverlayKey key) override;

private:
    void Poll() override;
    void FollowLink(const std::string& link);
    void Close();

    std::function<void()> m_OnClose;
    std::string m_Address;  ///< Of the page that is shown or on its way, without credentials.
    std::unique_ptr<WebDownload> m_Request;
    int m_Forwardings = 0;  ///< By pages, since the user asked for one.
    std::unique_ptr<BackgroundPage> m_Page;
    std::optional<Vector2f> m_TapOnPage;  ///< Until its finger lifts or drags the page.
    Vector2f m_Dragged;                   ///< How far, in points, since that tap.
};

}  // namespace vexil
