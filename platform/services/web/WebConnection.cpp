#include "platform/services/web/WebConnection.h"

#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <map>
#include <utility>
#include <vector>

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
/// More at once would overrun a small server. The others wait until these have ended.
constexpr int kMostTransfersPerHost = 8;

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

    void Add(CURL* transfer, WebTransfer& state) {
        curl_easy_setopt(transfer, CURLOPT_PRIVATE, &state);
        state.phase = WebTransfer::Phase::kWaiting;
        m_Waiting.push_back(transfer);
    }

    void Remove(CURL* transfer) {
        WebTransfer& state = GetState(transfer);
        if (state.phase == WebTransfer::Phase::kWaiting) {
            std::erase(m_Waiting, transfer);
        } else {
            curl_multi_remove_handle(m_Handle, transfer);
            if (state.phase == WebTransfer::Phase::kUnderWay) End(state, CURLE_ABORTED_BY_CALLBACK);
        }
    }

private:
    TransferDriver() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        m_Handle = curl_multi_init();
        curl_multi_setopt(m_Handle, CURLMOPT_MAXCONNECTS, kMostIdleConnections);
        // A transfer that waits for the next frame must not hold up others.
        curl_multi_setopt(m_Handle, CURLMOPT_PIPELINING, CURLPIPE_NOTHING);
    }

    static WebTransfer& GetState(CURL* transfer) {
        WebTransfer* state = nullptr;
        curl_easy_getinfo(transfer, CURLINFO_PRIVATE, &state);
        return *state;
    }

    void Poll() override {
        StartWaiting();
        Perform();
        // Those that take the place of others send their requests at once, and not in the next frame.
        if (StartWaiting()) Perform();
    }

    void Perform() {
        int count = 0;
        curl_multi_perform(m_Handle, &count);
        while (const CURLMsg* message = curl_multi_info_read(m_Handle, &count))
            End(GetState(message->easy_handle), message->data.result);
    }

    /// Whether any could start.
    bool StartWaiting() {
        return std::erase_if(m_Waiting, [this](CURL* transfer) {
                   WebTransfer& state = GetState(transfer);
                   // A file has no host.
                   if (!state.host.empty() && m_CountByHost[state.host] >= kMostTransfersPerHost) return false;
                   state.phase = WebTransfer::Phase::kUnderWay;
                   state.startTime = TimeSinceLaunch();
                   ++m_CountByHost[state.host];
                   if (curl_multi_add_handle(m_Handle, transfer) != CURLM_OK) End(state, CURLE_FAILED_INIT);
                   return true;
               }) > 0;
    }

    void End(WebTransfer& state, int result) {
        --m_CountByHost[state.host];
        state.phase = WebTransfer::Phase::kEnded;
        state.result = result;
    }

    CURLM* m_Handle;
    std::vector<CURL*> m_Waiting;
    std::map<std::string, int> m_CountByHost;  ///< Of the transfers under way.
};

}  // namespace

WebConnection::WebConnection(const std::string& url, ConnectionDelegate& delegate)
    : m_Delegate(delegate), m_LastProgressTime(TimeSinceLaunch()) {
    m_Delegate.startTime = m_LastProgressTime;
    TransferDriver& driver = TransferDriver::Get();
    if ((m_Transfer = curl_easy_init())) {
        Configure(url);
        driver.Add(m_Transfer, m_State);
    } else {
        m_State = {.phase = WebTransfer::Phase::kEnded, .result = CURLE_FAILED_INIT};
    }
}

WebConnection::~WebConnection() {
    Close();
}

void WebConnection::Configure(const std::string& url) {
    URLWithCredentials address = SplitOffCredentials(url);
    address.url = EscapeURL(address.url);
    curl_easy_setopt(m_Transfer, CURLOPT_URL, address.url.c_str());
    m_State.host = GetHost(address.url);
    curl_easy_setopt(m_Transfer, CURLOPT_PROTOCOLS_STR, "http,https,file");
    curl_easy_setopt(m_Transfer, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(m_Transfer, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(m_Transfer, CURLOPT_MAXREDIRS, kMostRedirects);
    // Some sites send whoever brings no cookie back to the same address. This keeps them for one request.
    curl_easy_setopt(m_Transfer, CURLOPT_COOKIEFILE, "");
    // Some large sites refuse whoever does not give a name.
    curl_easy_setopt(m_Transfer, CURLOPT_USERAGENT, "Vexil");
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

    curl_off_t length = 0;
    curl_easy_getinfo(m_Transfer, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    m_Delegate.startTime = m_State.startTime;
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
    self.m_IsTooLong = self.m_Delegate.data.size() + count > self.m_Delegate.mostBytes;
    if (self.m_IsTooLong) return CURL_WRITEFUNC_ERROR;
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
    if (m_State.phase == WebTransfer::Phase::kEnded) return EndWith(m_State.result);
    if (m_State.phase == WebTransfer::Phase::kWaiting) return;
    if (TimeSinceLaunch() - std::max(m_LastProgressTime, m_State.startTime) > kStallTimeout)
        return End("The request timed out.");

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
        return TransferDriver::Get().Add(m_Transfer, m_State);
    }
    // libcurl takes that for a response with an empty body.
    if (result == CURLE_OK && m_IsWithinHead) return End("The response ends within its head.");
    if (result == CURLE_OK) AcceptResponse();
    if (m_Status == kUnauthorized) return End("The server refused the user name and password.");
    if (m_IsTooLong) {
        return End(Format("The response is longer than %zu bytes, which is the most that this request takes.",
                          static_cast<size_t>(m_Delegate.mostBytes)));
    }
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
