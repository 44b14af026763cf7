#pragma once

#include <memory>
#include <string>

namespace vexil {

class WebView;

/// Shows web pages over the game, which is paused until the user closes them.
class WebViewController {
public:
    WebViewController();
    ~WebViewController();

    /// May be called again, while a page is open or after it was closed.
    void Load(const std::string& url);

    const WebView& GetView() const { return *m_WebView; }

private:
    std::unique_ptr<WebView> m_WebView;
};

}  // namespace vexil
