#include "platform/services/web/WebConnection.h"

#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <utility>

#include "base/Clock.h"
#include "base/text/Strings.h"
#include "platform/Device.h"
#include "platform/services/web/URL.h"

namespace vexil {
namespace {

constexpr long kUnauthorized = 401;
constexpr long kMostRedirects = 16;
constexpr long kReceiveBufferSize = 256 * 1024;
/// After so much the rest waits for the next frame, however fast the server.
constexpr size_t kTurnBudget = 1024 * 1024;
constexpr long kMostIdleConnections = 8;

/// Whether a server has packed its response, and not just named an encoding that is none, such as "UTF-8".
bool IsPacked(CURL* transfer) {
    curl_header* encoding = nullptr;
    if (curl_easy_header(transfer, "Content-Encoding", 0, CURLH_HEADER, -1, &encoding) != CURLHE_OK) return false;
    const std::string name = ToLowerString(encoding->value);
    return std::ranges::any_of(std::array{"gzip", "deflate", "br", "zstd"},
                               [&](const char* packing) { return name.find(packing) != std::string::npos; });
}

/// Moves all transfers on, before each connection gets its own turn. They share connections that are still open, and
/// the certificates that the host trusts: reading those takes longer than a frame.
class TransferDriver final : private RunLoopSource {
public:
    static TransferDriver& Get() {
        static TransferDriver& driver = *new TransferDriver;
        return driver;
    }

    bool Add(CURL* transfer, std::optional<int>& result) {
        curl_easy_setopt(transfer, CURLOPT_PRIVATE, &result);
        return curl_multi_add_handle(m_Handle, transfer) == CURLM_OK;
    }
    void Remove(CURL* transfer) { curl_multi_remove_handle(m_Handle, transfer); }

private:
    TransferDriver() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        m_Handle = curl_multi_init();
        curl_multi_setopt(m_Handle, CURLMOPT_MAXCONNECTS, kMostIdleConnections);
        // A transfer that waits for the next frame must not hold up others.
        curl_multi_setopt(m_Handle, CURLMOPT_PIPELINING, CURLPIPE_NOTHING);
    }

    void Poll() override {
        int count = 0;
        curl_multi_perform(m_Handle, &count);
        while (const CURLMsg* message = curl_multi_info_read(m_Handle, &count)) {
            std::optional<int>* result = nullptr;
            curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &result);
            *result = message->data.result;
        }
    }

    CURLM* m_Handle;
};

}  // namespace

WebConnection::WebConnection(const std::string& url, ConnectionDelegate& delegate)
    : m_Delegate(delegate), m_LastProgressTime(TimeSinceLaunch()) {
    m_Delegate.startTime = m_LastProgressTime;
    TransferDriver& driver = TransferDriver::Get();
    if ((m_Transfer = curl_easy_init())) Configure(url);
    if (!m_Transfer || !driver.Add(m_Transfer, m_Result)) m_Result = CURLE_FAILED_INIT;
}

WebConnection::~WebConnection() {
    Close();
}

void WebConnection::Configure(const std::string& url) {
    URLWithCredentials address = SplitOffCredentials(url);
    // Such as in the name of a folder. libcurl refuses them.
    for (size_t at; (at = address.url.find(' ')) != std::string::npos;) address.url.replace(at, 1, "%20");
    curl_easy_setopt(m_Transfer, CURLOPT_URL, address.url.c_str());
    curl_easy_setopt(m_Transfer, CURLOPT_PROTOCOLS_STR, "http,https,file");
    curl_easy_setopt(m_Transfer, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(m_Transfer, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(m_Transfer, CURLOPT_MAXREDIRS, kMostRedirects);
    // Some servers store and send a file compressed, whatever they are asked for. This also has libcurl unpack it.
    curl_easy_setopt(m_Transfer, CURLOPT_ACCEPT_ENCODING, "identity");
    curl_easy_setopt(m_Transfer, CURLOPT_NOSIGNAL, 1L);
    // Closing must not wait until a slow name server has answered.
    curl_easy_setopt(m_Transfer, CURLOPT_QUICK_EXIT, 1L);
    curl_easy_setopt(m_Transfer, CURLOPT_BUFFERSIZE, kReceiveBufferSize);
    curl_easy_setopt(m_Transfer, CURLOPT_WRITEFUNCTION, Receive);
    curl_easy_setopt(m_Transfer, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(m_Transfer, CURLOPT_HEADERFUNCTION, ReceiveHeadLine);
    curl_easy_setopt(m_Transfer, CURLOPT_HEADERDATA, this);

    const std::string trusted = GetHostSetting("SSL_CERT_FILE");
    if (!trusted.empty()) curl_easy_setopt(m_Transfer, CURLOPT_CAINFO, trusted.c_str());
    // libcurl keeps the certificates only if they all come from one file.
    if (!trusted.empty() || curl_version_info(CURLVERSION_NOW)->cainfo) {
        curl_easy_setopt(m_Transfer, CURLOPT_CAPATH, nullptr);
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
    if (m_Delegate.aborted) return End("The request was cancelled.");
    if (m_Result) return EndWith(*m_Result);
    if (TimeSinceLaunch() - m_LastProgressTime > kStallTimeout) return End("The request timed out.");

    m_BytesThisTurn = 0;
    if (std::exchange(m_IsPaused, false)) {
        const CURLcode result = curl_easy_pause(m_Transfer, CURLPAUSE_CONT);
        if (result != CURLE_OK) EndWith(result);
    }
}

void WebConnection::EndWith(int result) {
    if (result == CURLE_BAD_CONTENT_ENCODING && !IsPacked(m_Transfer) && std::exchange(m_Unpacks, false)) {
        TransferDriver::Get().Remove(m_Transfer);
        curl_easy_setopt(m_Transfer, CURLOPT_ACCEPT_ENCODING, nullptr);
        m_Result.reset();
        if (TransferDriver::Get().Add(m_Transfer, m_Result)) return;
    }
    // libcurl takes that for a response with an empty body.
    if (result == CURLE_OK && m_IsWithinHead) return End("The response ends within its head.");
    if (result == CURLE_OK) AcceptResponse();
    if (m_Status == kUnauthorized) return End("The server refused the user name and password.");
    End(result == CURLE_OK ? "" : curl_easy_strerror(static_cast<CURLcode>(result)));
}

void WebConnection::End(std::string error) {
    Close();
    error.empty() ? m_Delegate.DidFinishLoading() : m_Delegate.DidFail(std::move(error));
}

void WebConnection::Close() {
    if (!m_Transfer) return;
    TransferDriver::Get().Remove(m_Transfer);
    curl_easy_cleanup(std::exchange(m_Transfer, nullptr));
}

}  // namespace vexil
