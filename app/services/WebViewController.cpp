#include "app/services/WebViewController.h"

#include "app/PlayerEntryPoints.h"
#include "platform/services/webview/WebView.h"

namespace vexil {

WebViewController::WebViewController()
    : m_WebView(std::make_unique<WebView>([] { PlayerSetPaused(PauseReason::kWebView, false); })) {}

WebViewController::~WebViewController() {
    if (m_WebView->IsPresented()) PlayerSetPaused(PauseReason::kWebView, false);
}

void WebViewController::Load(const std::string& url) {
    m_WebView->Load(url, GetMainWindow());
    // Last, because whoever hears of it may drop the page.
    if (m_WebView->IsPresented()) PlayerSetPaused(PauseReason::kWebView, true);
}

}  // namespace vexil
