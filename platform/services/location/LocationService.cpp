/*
 * Holds a TCP connection to gpsd and passes the positions and errors it reports to the delegate.
 * Start connects and queues the request; each Poll then sends what is left of it and reads once,
 * without blocking. When the connection fails, the socket is closed and the status says so, and
 * only another Start connects again.
 */
#include "platform/services/location/LocationService.h"

#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "platform/Device.h"

namespace vexil {
namespace {

constexpr std::string_view kWatchRequest = "?WATCH={\"enable\":true,\"json\":true}\n";
constexpr size_t kLongestLine = 65536;

// Looks at errno, so it must be asked right after the call that failed.
bool MustWait() {
    return errno == EAGAIN || errno == EINTR || errno == EINPROGRESS;
}

}  // namespace

void LocationService::Start() {
    if (m_Socket >= 0) return;
    m_Delegate.status = LocationStatus::kNone;
    m_Unsent = kWatchRequest;
    m_PartialLine.clear();
    if (Connect(GetHostSetting("VEXIL_GPSD", "127.0.0.1:2947"))) return;
    Stop();
    m_Delegate.DidFail();
}

void LocationService::Stop() {
    // The member becomes -1, so a second Stop does not close the descriptor again.
    if (m_Socket >= 0) close(std::exchange(m_Socket, -1));
}

bool LocationService::Connect(const std::string& address) {
    const size_t colon = address.rfind(':');
    if (colon == std::string::npos) return false;
    const addrinfo wanted{.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
    addrinfo* found = nullptr;
    if (getaddrinfo(address.substr(0, colon).c_str(), address.c_str() + colon + 1, &wanted, &found) != 0) return false;

    m_Socket = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const bool isUnderWay = m_Socket >= 0 && (connect(m_Socket, found->ai_addr, found->ai_addrlen) == 0 || MustWait());
    freeaddrinfo(found);
    // On failure the socket may still be open; Start closes it through Stop.
    return isUnderWay;
}

bool LocationService::SendRequest() {
    if (m_Unsent.empty()) return true;
    // Without MSG_NOSIGNAL, sending to a closed connection would raise SIGPIPE, which ends the
    // process by default.
    const ssize_t sent = send(m_Socket, m_Unsent.data(), m_Unsent.size(), MSG_NOSIGNAL);
    if (sent < 0) return MustWait();
    m_Unsent.remove_prefix(sent);
    return true;
}

bool LocationService::ReceiveReports() {
    char bytes[16384];
    const ssize_t count = recv(m_Socket, bytes, sizeof bytes, 0);
    // Zero means that the other side has closed the connection.
    if (count <= 0) return count < 0 && MustWait();

    m_PartialLine.append(bytes, count);
    // A read may end in the middle of a line, whose beginning then waits for the next one. Each
    // line is erased only after its report, which points into the buffer, has been used.
    for (size_t end; (end = m_PartialLine.find('\n')) != std::string::npos; m_PartialLine.erase(0, end + 1)) {
        const GpsdReport report(std::string_view(m_PartialLine).substr(0, end));
        if (report.IsError()) m_Delegate.DidFail();
        if (const std::optional fix = report.GetFix()) m_Delegate.DidUpdate(*fix);
    }
    // Gives up on a line that does not end, or the buffer would grow without limit.
    return m_PartialLine.size() <= kLongestLine;
}

void LocationService::Poll() {
    if (m_Socket < 0 || (SendRequest() && ReceiveReports())) return;
    Stop();
    m_Delegate.DidFail();
}

LocationService& GetLocationService() {
    static LocationService service;
    return service;
}

}  // namespace vexil
