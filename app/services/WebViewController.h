#pragma once

#include "platform/services/webview/WebView.h"

namespace vexil {

/// Shows web pages over the game, which is paused until the user closes them.
class WebViewController {
public:
    WebViewController();
    ~WebViewController();

    /// May be called again, while a page is open or after it was closed.
    void Load(const std::string& url);

    const WebView& GetView() const { return m_WebView; }

private:
    WebView m_WebView;
};

}  // namespace vexil
