#include "platform/services/web/WebConnection.h"

#include <curl/curl.h>

#include <algorithm>
#include <utility>

#include "base/Clock.h"
#include "platform/Device.h"
#include "platform/services/web/URL.h"

namespace vexil {
namespace {

constexpr long kUnauthorized = 401;
constexpr long kMostRedirects = 16;
constexpr long kReceiveBufferSize = 256 * 1024;
/// After so much the rest waits for the next frame, however fast the server.
constexpr size_t kTurnBudget = 1024 * 1024;

}  // namespace

WebConnection::WebConnection(const std::string& url, ConnectionDelegate& delegate)
    : m_Delegate(delegate), m_LastProgressTime(TimeSinceLaunch()) {
    static const bool isAvailable = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    m_Delegate.startTime = m_LastProgressTime;
    if (isAvailable && (m_Transfer = curl_easy_init()) && (m_Driver = curl_multi_init())) {
        Configure(url);
        curl_multi_add_handle(m_Driver, m_Transfer);
    }
}

WebConnection::~WebConnection() {
    Close();
}

void WebConnection::Configure(const std::string& url) {
    const URLWithCredentials address = SplitOffCredentials(url);
    curl_easy_setopt(m_Transfer, CURLOPT_URL, address.url.c_str());
    curl_easy_setopt(m_Transfer, CURLOPT_PROTOCOLS_STR, "http,https,file");
    curl_easy_setopt(m_Transfer, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(m_Transfer, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(m_Transfer, CURLOPT_MAXREDIRS, kMostRedirects);
    // Some servers store and send a file compressed, whatever they are asked for. This also has libcurl unpack it.
    curl_easy_setopt(m_Transfer, CURLOPT_ACCEPT_ENCODING, "identity");
    curl_easy_setopt(m_Transfer, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(m_Transfer, CURLOPT_BUFFERSIZE, kReceiveBufferSize);
    curl_easy_setopt(m_Transfer, CURLOPT_WRITEFUNCTION, Receive);
    curl_easy_setopt(m_Transfer, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(m_Transfer, CURLOPT_HEADERFUNCTION, ReceiveHeadLine);
    curl_easy_setopt(m_Transfer, CURLOPT_HEADERDATA, this);

    if (const std::string trusted = GetHostSetting("SSL_CERT_FILE"); !trusted.empty()) {
        curl_easy_setopt(m_Transfer, CURLOPT_CAINFO, trusted.c_str());
    }
    if (!address.user.empty()) {
        // With a choice of methods, libcurl waits to be asked. It never offers them to another host.
        curl_easy_setopt(m_Transfer, CURLOPT_HTTPAUTH, CURLAUTH_BASIC | CURLAUTH_DIGEST);
        curl_easy_setopt(m_Transfer, CURLOPT_USERNAME, address.user.c_str());
        curl_easy_setopt(m_Transfer, CURLOPT_PASSWORD, address.password.c_str());
    }
}

bool WebConnection::AcceptResponse() {
    if (m_Delegate.uploadFinished) return true;
    curl_easy_getinfo(m_Transfer, CURLINFO_RESPONSE_CODE, &m_Status);
    if (m_Status == kUnauthorized) return false;

    const char* url = "";
    const char* type = nullptr;
    curl_off_t length = 0;
    curl_easy_getinfo(m_Transfer, CURLINFO_EFFECTIVE_URL, &url);
    curl_easy_getinfo(m_Transfer, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    curl_easy_getinfo(m_Transfer, CURLINFO_CONTENT_TYPE, &type);
    m_ContentType = type ? type : "";
    m_ResponseURL = SplitOffCredentials(url).url;
    m_Delegate.DidReceiveResponse(std::max<curl_off_t>(length, 0));
    return true;
}

size_t WebConnection::Receive(char* bytes, size_t, size_t count, void* connection) {
    auto& self = *static_cast<WebConnection*>(connection);
    if (!self.AcceptResponse()) return CURL_WRITEFUNC_ERROR;
    // A file, which has no status, cannot pause.
    if (self.m_BytesThisTurn >= kTurnBudget && self.m_Status != 0) {
        self.m_IsPaused = true;
        return CURL_WRITEFUNC_PAUSE;
    }
    self.m_BytesThisTurn += count;
    try {
        self.m_Delegate.DidReceiveData({reinterpret_cast<const uint8_t*>(bytes), count});
    } catch (const std::bad_alloc&) {
        return CURL_WRITEFUNC_ERROR;
    }
    self.m_LastProgressTime = TimeSinceLaunch();
    return self.m_Delegate.aborted ? CURL_WRITEFUNC_ERROR : count;
}

size_t WebConnection::ReceiveHeadLine(char* bytes, size_t, size_t count, void* connection) {
    auto& self = *static_cast<WebConnection*>(connection);
    const std::string_view line(bytes, count);
    if (line.starts_with("HTTP/")) self.m_IsWithinHead = true;
    if (line == "\r\n" || line == "\n") self.m_IsWithinHead = false;
    return count;
}

void WebConnection::Poll() {
    if (m_Delegate.finished) return;
    m_BytesThisTurn = 0;
    if (std::exchange(m_IsPaused, false)) {
        const CURLcode result = curl_easy_pause(m_Transfer, CURLPAUSE_CONT);
        if (result != CURLE_OK && !m_Delegate.aborted) return End(curl_easy_strerror(result));
    }
    int count = 0;
    if (!m_Driver || curl_multi_perform(m_Driver, &count) != CURLM_OK) return End("The request could not be made.");
    if (m_Delegate.aborted) return End("The request was cancelled.");

    if (const CURLMsg* message = curl_multi_info_read(m_Driver, &count)) {
        const CURLcode result = message->data.result;
        // libcurl takes that for a response with an empty body.
        if (result == CURLE_OK && m_IsWithinHead) return End("The response ends within its head.");
        if (result == CURLE_OK) AcceptResponse();
        if (m_Status == kUnauthorized) return End("The server refused the user name and password.");
        End(result == CURLE_OK ? "" : curl_easy_strerror(result));
    } else if (TimeSinceLaunch() - m_LastProgressTime > kStallTimeout) {
        End("The request timed out.");
    }
}

void WebConnection::End(std::string error) {
    Close();
    error.empty() ? m_Delegate.DidFinishLoading() : m_Delegate.DidFail(std::move(error));
}

void WebConnection::Close() {
    if (m_Driver) curl_multi_remove_handle(m_Driver, m_Transfer);
    curl_easy_cleanup(std::exchange(m_Transfer, nullptr));
    curl_multi_cleanup(std::exchange(m_Driver, nullptr));
}

}  // namespace vexil
