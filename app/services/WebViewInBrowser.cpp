// Stands in for WebViewController.cpp where there is no web view.
#include "app/services/WebViewController.h"
#include "base/Log.h"
#include "platform/Device.h"

namespace vexil {

class WebView {};

WebViewController::WebViewController() = default;
WebViewController::~WebViewController() = default;

void WebViewController::Load(const std::string& url) {
    LogWarning("The browser shows " + url + ", as this game was built without the web view.");
    OpenURL(url);
}

}  // namespace vexil
