#pragma once

#include <string>

#include "platform/RunLoopSource.h"
#include "platform/services/web/ConnectionDelegate.h"

namespace vexil {

/// How far a connection's transfer is.
struct WebTransfer {
    enum class Phase { kWaiting, kUnderWay, kEnded };

    Phase phase = Phase::kWaiting;
    double startTime = 0;  ///< When it began to ask.
    int result = 0;        ///< libcurl's, at the end.
    std::string host;      ///< With its port; empty for a file.
};

/// One GET, from its construction until its delegate is finished. It follows redirects. An error page of the server's
/// is a response like any other, except for a refusal of the credentials. Main thread only.
class WebConnection final : private RunLoopSource {
public:
    /// A connection that brings nothing for so many seconds fails.
    static constexpr double kStallTimeout = 60;

    /// `delegate` must outlive the connection. The host's setting SSL_CERT_FILE names further certificates to trust.
    WebConnection(const std::string& url, ConnectionDelegate& delegate);
    ~WebConnection() override;

    /// The HTTP status; 0 before the response, and for a file.
    long GetStatus() const { return m_Status; }

private:
    static size_t Receive(char* bytes, size_t size, size_t count, void* connection);
    static size_t ReceiveHeadLine(char* bytes, size_t size, size_t count, void* connection);

    void Configure(const std::string& url);
    void Poll() override;
    /// Tells the delegate of the response, the first time. False if it is a refusal.
    bool AcceptResponse();
    /// With libcurl's result of the transfer.
    void EndWith(int result);
    /// Closes the connection and tells the delegate; an empty `error` is a success.
    void End(std::string error);
    void Close();

    ConnectionDelegate& m_Delegate;
    void* m_Transfer = nullptr;  ///< libcurl's easy handle; null once the connection is closed.
    WebTransfer m_State;
    double m_LastProgressTime;
    size_t m_BytesThisTurn = 0;
    bool m_IsPaused = false;  ///< Until the next turn.
    bool m_Unpacks = true;    ///< Until the server names an encoding that is none.
    long m_Status = 0;
    bool m_IsTooLong = false;
    bool m_IsWithinHead = false;  ///< A status line has come, and not yet the empty line after it.
};

/// A connection with a plain delegate.
struct WebDownload {
    explicit WebDownload(const std::string& url) : connection(url, received) {}

    ConnectionDelegate received;
    WebConnection connection;
};

}  // namespace vexil
