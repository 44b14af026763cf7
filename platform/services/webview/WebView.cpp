#include "platform/services/webview/WebView.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "platform/Device.h"
#include "platform/overlay/Canvas.h"
#include "platform/services/web/URL.h"
#include "platform/services/webview/PageProcess.h"
#include "platform/window/Window.h"

namespace vexil {
namespace {

constexpr ColorRGBA32 kWhite{255, 255, 255, 255};

/// Where the view's parts lie on a screen of the given size.
struct Layout {
    explicit Layout(Vector2f screen)
        : statusBar{0, 0, screen.x, 16},
          page{0, 16, screen.x, screen.y - 48},
          closeButton{0, screen.y - 32, screen.x, 32} {}

    Rectf statusBar;
    Rectf page;
    Rectf closeButton;
};

/// The number of the game's window; 0 if that is not X11's.
unsigned long FindX11Window() {
    SDL_SysWMinfo own;
    SDL_VERSION(&own.version);
    const bool isX11 = SDL_GetWindowWMInfo(SDL_GL_GetCurrentWindow(), &own) && own.subsystem == SDL_SYSWM_X11;
    return isX11 ? own.info.x11.window : 0;
}

}  // namespace

WebView::WebView(std::function<void()> onClose) : m_OnClose(std::move(onClose)) {}

WebView::~WebView() = default;

void WebView::Load(const std::string& url, const Window& window) {
    m_Address = SplitOffCredentials(EscapeURL(url)).url;
    const unsigned long number = FindX11Window();
    if (number == 0) return OpenURL(m_Address);

    m_Window = &window;
    if (!m_Page) {
        m_Page = std::make_unique<PageProcess>(number);
        m_HasStarted = false;
    }
    m_Place = DescribePlace();
    m_Page->Send(m_Place + EscapeURL(url));
    Present();
}

/// For `PageProgram.cpp`: the page's left, top, width and height in the window's pixels, and its width in points.
std::string WebView::DescribePlace() const {
    const Vector2f screen = m_Window->GetPicture().GetSize();
    const Rectf picture = m_Window->GetPicture().FitInto(m_Window->GetSize());
    const float scale = picture.height / screen.y;
    const Rectf page = Layout(screen).page;
    return Format("%d %d %d %d %d ", RoundToInt(picture.x), RoundToInt(picture.y + scale * page.y),
                  RoundToInt(picture.width), RoundToInt(scale * page.height), RoundToInt(screen.x));
}

void WebView::Poll() {
    if (!m_Page) return;
    if (std::string place = DescribePlace(); place != m_Place) m_Page->Send(m_Place = std::move(place));
    while (const std::optional address = m_Page->Receive()) {
        m_Address = SplitOffCredentials(*address).url;
        m_HasStarted = true;
        Invalidate();
    }
    if (!m_Page->HasEnded()) return;
    if (!m_HasStarted) {
        LogWarning("The browser shows " + m_Address + ", as the game's program \"webpage\" did not start.");
        OpenURL(m_Address);
    }
    Close();
}

void WebView::Close() {
    m_Page.reset();
    Withdraw();
    m_OnClose();
}

void WebView::Draw(Canvas& canvas) const {
    using namespace overlay_style;
    const Layout layout(canvas.GetSize());
    canvas.Fill(layout.statusBar, kBar);
    canvas.DrawLabel(m_Address, layout.statusBar, Canvas::Align::kCenter, {kSmallSize, kFaintText});
    canvas.Fill(layout.page, kWhite);
    canvas.Fill(layout.closeButton, kBar);
    canvas.DrawButton("Close", layout.closeButton);
}

bool WebView::HandleTap(Vector2f point, Vector2f screen) {
    if (Layout(screen).closeButton.Contains(point)) Close();
    return true;
}

void WebView::HandleKey(OverlayKey key) {
    if (key == OverlayKey::kEscape) Close();
}

}  // namespace vexil
