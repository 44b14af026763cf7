#include "platform/services/webview/WebView.h"

#include <utility>

#include "platform/services/web/URL.h"

namespace vexil {
namespace {

constexpr float kStatusBarHeight = 16;
constexpr float kButtonHeight = 32;
constexpr float kScrollStep = 40;
/// A finger that moves less than this, in points, still means the link below it.
constexpr float kTapRadius = 10;
constexpr int kMostForwardings = 5;

/// Where the part of an address begins that names a place in its page.
size_t FindAnchor(const std::string& url) {
    return std::min(url.find('#'), url.size());
}

std::string GetAnchor(const std::string& url) {
    return UnescapeURL(url.substr(std::min(FindAnchor(url) + 1, url.size())));
}

}  // namespace

WebView::Layout::Layout(Vector2f screen)
    : statusBar{0, 0, screen.x, kStatusBarHeight},
      page{0, kStatusBarHeight, screen.x, screen.y - kStatusBarHeight - kButtonHeight},
      closeButton{0, screen.y - kButtonHeight, screen.x, kButtonHeight} {}

void WebView::Load(const std::string& url) {
    m_Address = SplitOffCredentials(url).url;
    m_Request = std::make_unique<WebDownload>(url);
    m_Forwardings = 0;
    Present();
}

void WebView::Poll() {
    if (m_Page && m_Page->Update()) Invalidate();
    const std::string link = m_Page ? m_Page->TakeLink() : "";
    if (!link.empty()) FollowLink(link);
    if (!m_Request || !m_Request->received.finished) return;
    Invalidate();
    m_TapOnPage.reset();  // It was meant for the former page.
    const std::unique_ptr request = std::move(m_Request);
    const ConnectionDelegate& received = request->received;
    if (received.error.empty()) {
        const std::string anchor = m_Address.substr(FindAnchor(m_Address));
        m_Address = request->connection.GetResponseURL();
        // Whoever sends the reader on mostly leaves the place to him.
        if (FindAnchor(m_Address) == m_Address.size()) m_Address += anchor;
        const std::string_view bytes(reinterpret_cast<const char*>(received.data.data()), received.data.size());
        const std::string page = MakePage(bytes, request->connection.GetContentType(), m_Address);
        const std::string forwarding = FindForwarding(page);
        const std::string next = forwarding.empty() ? "" : ResolveURL(m_Address, forwarding);
        if (!next.empty() && next != m_Address && m_Forwardings++ < kMostForwardings) {
            m_Request = std::make_unique<WebDownload>(next);
            return;
        }
        m_Page = std::make_unique<BackgroundPage>(page, m_Address);
        m_Page->GoTo(GetAnchor(m_Address));
    } else {
        m_Page = std::make_unique<BackgroundPage>(MakeErrorPage(received.error), "");
    }
}

void WebView::FollowLink(const std::string& link) {
    if (FindAnchor(link) == link.size() ||
        link.substr(0, FindAnchor(link)) != m_Address.substr(0, FindAnchor(m_Address)))
        return Load(link);
    m_Address = link;
    m_Page->GoTo(GetAnchor(link));
    Invalidate();
}

void WebView::Close() {
    m_Request.reset();
    m_Page.reset();
    Withdraw();
    m_OnClose();
}

void WebView::Draw(Canvas& canvas) const {
    using namespace overlay_style;
    const Layout layout(canvas.GetSize());
    canvas.Fill(layout.statusBar, kBar);
    canvas.DrawLabel(m_Address, layout.statusBar, Canvas::Align::kCenter, {kSmallSize, kFaintText});
    const Vector2f size{layout.page.width, layout.page.height};
    if (const Canvas* page = m_Page ? m_Page->GetPicture(size, canvas.GetSharpness()) : nullptr) {
        canvas.DrawPicture(*page, layout.page, layout.page);
    } else {
        canvas.Fill(layout.page, kPageColor);
    }
    canvas.Fill(layout.closeButton, kBar);
    canvas.DrawButton("Close", layout.closeButton);
}

bool WebView::HandleTap(Vector2f point, Vector2f screen) {
    const Layout layout(screen);
    if (layout.closeButton.Contains(point)) {
        Close();
    } else if (m_Page && layout.page.Contains(point)) {
        m_TapOnPage = {point.x, point.y - layout.page.y};
        m_Dragged = {};
    }
    return true;
}

void WebView::HandleDrag(Vector2f movement) {
    m_Dragged += movement;
    if (!m_Page || (m_TapOnPage && Magnitude(m_Dragged) < kTapRadius)) return;
    // The page catches up with the finger.
    m_Page->Scroll(m_TapOnPage ? -m_Dragged.y : -movement.y);
    m_TapOnPage.reset();
}

void WebView::HandleLift() {
    const std::optional tap = std::exchange(m_TapOnPage, std::nullopt);
    if (tap && m_Page) m_Page->Tap(*tap);
}

void WebView::HandleWheel(int notches) {
    if (m_Page) m_Page->Scroll(-kScrollStep * notches);
}

void WebView::HandleKey(OverlayKey key) {
    if (key == OverlayKey::kEscape) return Close();
    if (key == OverlayKey::kUp) HandleWheel(1);
    if (key == OverlayKey::kDown) HandleWheel(-1);
}

}  // namespace vexil
