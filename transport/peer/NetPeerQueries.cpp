/*
 * Answers questions about connections, addresses, pings and statistics. Most of them go through
 * Ask, which finds a system's record under the lock, reads one value from it and falls back to a
 * given answer if there is none. OnlyActive limits the search to systems in use, while AlsoClosed
 * serves values worth reading after the end, such as pings and final statistics. In several
 * queries an unassigned address stands for this peer itself, and in GetStatistics for all active
 * systems together. Queries made of several steps hold the lock across them, so that the steps see
 * the same moment.
 */
#include "transport/peer/NetPeer.h"

namespace vexil::net {
namespace {

using enum RemoteSystemTable::Include;
using Record = RemoteSystemRecord;

}  // namespace

// The reader may be a lambda, a member function or a data member, as std::invoke takes them all.
// The value is copied into Result before the lock goes, so no reference to a record gets out.
// Result follows the type of the fallback: -1 makes it int.
template <class Result, class Reader>
Result NetPeer::Ask(const PeerTarget& target, RemoteSystemTable::Include include, Reader read, Result otherwise) const {
    const LockedState state = Locked();
    const Record* remote = state->remoteSystems.FindRemote(target, include);
    return remote ? Result(std::invoke(read, *remote)) : otherwise;
}

bool NetPeer::IsConnected(const PeerTarget& target, bool includeInProgress, bool includeDisconnecting) const {
    // Held across all the checks, so that a system moving from the attempts to the table between
    // two of them is not missed.
    const auto lock = m_State.Lock();
    if ((includeInProgress && m_Attempts.Contains(target.address)) || m_State.IsSelf(target)) return true;
    // An active system is connected, closing or still on its way in, and each of the last two has
    // its own flag. With includeInProgress alone, a closing system gives false.
    const auto counts = [&](const Record& remote) {
        return remote.IsConnected() || (remote.IsClosing() ? includeDisconnecting : includeInProgress);
    };
    return Ask(target, OnlyActive, counts, false);
}

bool NetPeer::IsConnectionPending(const SystemAddress& address) const {
    const auto lock = m_State.Lock();
    return m_Attempts.Contains(address) || Ask(address, OnlyActive, &Record::IsConnecting, false);
}

// Counts all active systems, including those still connecting or closing, so it can exceed what
// GetConnectedLists returns. SayGoodbye relies on this to wait for closing ones.
uint16_t NetPeer::CountConnections() const {
    return static_cast<uint16_t>(std::ranges::count_if(Locked()->remoteSystems, &Record::IsActive));
}

// Returns how many are connected, not how many were copied: with 10 connected and room for 4, it
// copies 4 and returns 10. An empty span just asks for the number.
size_t NetPeer::GetConnectedAddresses(std::span<SystemAddress> addresses) const {
    std::vector<SystemAddress> all;
    std::vector<NetGUID> guids;
    GetConnectedLists(all, guids);
    std::copy_n(all.begin(), std::min(all.size(), addresses.size()), addresses.begin());
    return all.size();
}

// The lists run in parallel: entries at the same position belong to the same system. Their former
// content is discarded.
void NetPeer::GetConnectedLists(std::vector<SystemAddress>& addresses, std::vector<NetGUID>& guids) const {
    addresses.clear();
    guids.clear();
    const LockedState state = Locked();
    for (const Record& remote : state->remoteSystems) {
        if (!remote.IsConnected()) continue;
        addresses.push_back(remote.address);
        guids.push_back(remote.guid);
    }
}

// Compares the connection times of the packet and of the present connection at its address. A
// packet marked 5000 is from a former one if the record now says 9000. A time of 0, or no active
// system at the address, gives false.
bool NetPeer::IsFromFormerConnection(const Packet& packet) const {
    const auto isAnother = [&](const Record& remote) { return remote.connectionTime != packet.connectionTime; };
    return packet.connectionTime != 0 && Ask(packet.systemAddress, OnlyActive, isAnother, false);
}

int NetPeer::GetIndexFromAddress(const SystemAddress& address) const {
    return Ask(address, AlsoClosed, [](const Record& remote) { return remote.address.systemIndex; }, -1);
}

SystemAddress NetPeer::GetAddressFromIndex(size_t index) const {
    const LockedState state = Locked();
    const Record* remote = state->remoteSystems.At(index);
    // A slot may be in use without being connected, and such a slot gives the unassigned address
    // too.
    return remote && remote->IsConnected() ? remote->address : UNASSIGNED_SYSTEM_ADDRESS;
}

NetGUID NetPeer::GetGUIDFromIndex(size_t index) const {
    const auto lock = m_State.Lock();
    // GetGUIDFromAddress would not do here: an index without a connection gives the unassigned
    // address, for which it answers with this peer's own GUID.
    return Ask(GetAddressFromIndex(index), OnlyActive, &Record::guid, UNASSIGNED_NET_GUID);
}

NetGUID NetPeer::GetGUIDFromAddress(const SystemAddress& address) const {
    if (!address.IsAssigned()) return m_State.identity.GetGUID();
    return Ask(address, OnlyActive, &Record::guid, UNASSIGNED_NET_GUID);
}

SystemAddress NetPeer::GetAddressFromGUID(const NetGUID& guid) const {
    if (guid == m_State.identity.GetGUID()) return m_State.identity.FirstLocalAddress();
    return Ask(guid, OnlyActive, &Record::address, UNASSIGNED_SYSTEM_ADDRESS);
}

// An index past the end gives the unassigned address, so a caller can count up from 0 until it
// gets one.
SystemAddress NetPeer::GetInternalAddress(const SystemAddress& address, size_t index) const {
    const AddressList addresses = address.IsAssigned()
                                      ? Ask(address, OnlyActive, &Record::internalAddresses, AddressList{})
                                      : m_State.identity.GetLocalAddresses();
    return index < addresses.size() ? addresses[index] : UNASSIGNED_SYSTEM_ADDRESS;
}

SystemAddress NetPeer::GetExternalAddress(const SystemAddress& address) const {
    if (!address.IsAssigned()) return m_State.identity.GetExternalAddress();
    return Ask(address, AlsoClosed, &Record::myExternalAddress, UNASSIGNED_SYSTEM_ADDRESS);
}

size_t NetPeer::GetMTU(const SystemAddress& address) const {
    return Ask(address, OnlyActive, &Record::mtu, Record::kDefaultMTU);
}

TimeMS NetPeer::GetTimeout(const SystemAddress& address) const {
    const auto timeout = [](const Record& remote) { return remote.Layer().GetTimeoutTime(); };
    // The default also answers for an address without an active system. It is read in any case, as
    // arguments are evaluated before the call.
    return Ask(address, OnlyActive, timeout, Locked()->settings.defaultTimeout);
}

std::optional<ConnectionStatistics> NetPeer::GetStatistics(const SystemAddress& address) {
    // An active system is measured now, while a closed one gives the figures kept from its end.
    const auto read = [](const Record& remote) {
        return remote.IsActive() ? remote.Layer().GetStatistics(GetTimeUS()) : remote.finalStatistics;
    };
    std::optional<ConnectionStatistics> sum;
    if (address.IsAssigned()) return Ask(address, AlsoClosed, read, sum);

    const LockedState state = Locked();
    for (const Record& remote : state->remoteSystems) {
        // The first active system sets the sum and each later one is added to it.
        if (remote.IsActive()) sum = sum ? * sum += read(remote) : read(remote);
    }
    // With no active system the total is a default-constructed set of figures, so a question about
    // everyone does not end in nullopt.
    return sum.value_or(ConnectionStatistics());
}

std::optional<ConnectionStatistics> NetPeer::GetStatisticsByIndex(size_t index) {
    const LockedState state = Locked();
    const Record* remote = state->remoteSystems.At(index);
    // Closed systems give nullopt here, though GetStatistics would still answer for them by
    // address.
    return remote && remote->IsActive() ? GetStatistics(remote->address) : std::nullopt;
}

int NetPeer::GetAveragePing(const PeerTarget& target) const {
    return Ask(target, AlsoClosed, [](const Record& remote) { return remote.pings.GetAverage(); }, -1);
}

int NetPeer::GetLastPing(const PeerTarget& target) const {
    return Ask(target, AlsoClosed, [](const Record& remote) { return remote.pings.GetLast(); }, -1);
}

int NetPeer::GetLowestPing(const PeerTarget& target) const {
    return Ask(target, AlsoClosed, [](const Record& remote) { return remote.pings.GetLowest(); }, -1);
}

size_t NetPeer::CountLocalAddresses() const {
    return std::ranges::count_if(m_State.identity.GetInterfaces(), &SystemAddress::IsAssigned);
}

std::string NetPeer::GetLocalAddressText(size_t index) {
    // While the peer runs, the list stays as Start found it.
    if (!IsRunning()) m_State.identity.FindInterfaces();
    // Counts the assigned entries but indexes the whole list, so it relies on the assigned ones
    // coming first.
    return index < CountLocalAddresses() ? m_State.identity.GetInterfaces()[index].ToString(false) : "";
}

bool NetPeer::IsLocalAddressText(std::string_view ip) const {
    const auto matches = [ip](const SystemAddress& local) { return local.IsAssigned() && local.ToString(false) == ip; };
    // Compares text, so an address matches only in the very form that ToString gives.
    return ip == "127.0.0.1" || std::ranges::any_of(m_State.identity.GetInterfaces(), matches);
}

SocketPtr NetPeer::GetSocket(const SystemAddress& address) const {
    return address.IsAssigned() ? Ask(address, OnlyActive, &Record::socket, SocketPtr()) : Locked()->GetSocket(0);
}

std::vector<SocketPtr> NetPeer::GetSockets() const {
    const LockedState state = Locked();
    // Copies the shared pointers, so the socket objects outlive a Stop for as long as the caller
    // keeps them.
    return {state->sockets.begin(), state->sockets.end()};
}

std::vector<uint8_t> NetPeer::GetUnconnectedPingReply() const {
    const LockedState state = Locked();
    return {state->settings.unconnectedPingReply.begin(), state->settings.unconnectedPingReply.end()};
}

std::optional<FrequencyTable> NetPeer::GetOutgoingFrequencyTable() const {
    const LockedState state = Locked();
    return !IsRunning() && state->settings.trackFrequency ? std::optional(state->frequencyTable) : std::nullopt;
}

}  // namespace vexil::net
