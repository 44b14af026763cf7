/*
 * Keeps one pending attempt per address and sends its open requests at intervals, in falling
 * sizes, until the attempt is taken out or runs out of requests. QueueConnectionRequest only files
 * the attempt and ends the doze; the sending happens in Update.
 */
#include "transport/peer/handshake/ConnectionAttempts.h"

#include "transport/peer/handshake/UnconnectedFormats.h"

namespace vexil::net {
namespace {

constexpr std::array<size_t, 3> kMTUsToTry = {kMaximumMTU, 1200, RemoteSystemRecord::kDefaultMTU};

}  // namespace

bool ConnectionAttempts::QueueConnectionRequest(const SystemAddress& target, SocketPtr socket,
                                                const ConnectOptions& options) {
    if (!target.IsAssigned() || Contains(target) || m_State.remoteSystems.FindRemoteByAddress(target)) return false;
    // The first request is due at once, in the first Update with a later time.
    PendingConnection& attempt = m_Pending[target] = {target, std::move(socket), options, 0, GetTimeMS()};
    attempt.options.password = options.password.substr(0, PeerSettings::kMaxPasswordBytes);
    m_State.EndDoze();
    return true;
}

bool ConnectionAttempts::Contains(const SystemAddress& target) const {
    return m_Pending.contains(target);
}

std::optional<PendingConnection> ConnectionAttempts::Take(const SystemAddress& target) {
    auto node = m_Pending.extract(target);
    return node ? std::optional(std::move(node.mapped())) : std::nullopt;
}

void ConnectionAttempts::Update(TimeMS now) {
    // A plug-in that hears of a request may begin or cancel attempts, so each is looked up afresh.
    for (auto next = m_Pending.begin(); next != m_Pending.end();) {
        // Copied, because the entry may be gone by the time the notice is made or the next key is
        // looked up.
        const SystemAddress target = next->first;
        PendingConnection& attempt = next->second;
        if (attempt.nextRequestTime < now) {
            if (attempt.requestsMade <= attempt.options.attemptCount) {
                SendOpenRequest(attempt, now);
            } else {
                m_Pending.erase(next);
                m_State.receiveQueue.Push(MakeNotice(ID_CONNECT_FAILED, target));
            }
        }
        next = m_Pending.upper_bound(target);
    }
}

void ConnectionAttempts::SendOpenRequest(PendingConnection& attempt, TimeMS now) {
    // With 12 attempts each size gets 4 requests: 0 to 3 use the largest, 4 to 7 use 1200, and
    // later ones stay at the smallest. The minimum of 1 prevents a division by zero for counts
    // below 3.
    const size_t requestsPerSize = std::max<size_t>(attempt.options.attemptCount / kMTUsToTry.size(), 1);
    const size_t mtu = kMTUsToTry[std::min<size_t>(attempt.requestsMade / requestsPerSize, kMTUsToTry.size() - 1)];
    ++attempt.requestsMade;
    attempt.nextRequestTime = now + attempt.options.attemptInterval;

    // Local copies outlast the attempt if a plug-in cancels it during the send; its counters are
    // updated beforehand for the same reason.
    const SocketPtr socket = attempt.socket;
    const SystemAddress target = attempt.target;
    m_State.SendProbe(*socket, MakeOpenRequest(m_State.identity.GetGUID(), target, mtu - kUdpHeaderBytes), target);
}

}  // namespace vexil::net
