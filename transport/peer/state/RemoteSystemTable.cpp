/*
 * Lends a fixed set of records to connections, and finds them by address through an index or by
 * GUID through a hint and a scan. A record without a link is free, but it stays filed under its
 * old address until it is claimed again, so a closed system can still be looked up. When the table
 * is full, a half-open record can be dropped, or a closing one waited for.
 */
#include "transport/peer/state/RemoteSystemTable.h"

namespace vexil::net {
namespace {

constexpr size_t kBucketsPerRecord = 8;
/// So many players behind one address may be joining a full server at once.
constexpr int kHalfOpenFromOneIp = 4;
constexpr TimeMS kPatienceWithClosing = 3000;

}  // namespace

void RemoteSystemTable::Create(uint16_t maximumPeers) {
    m_Records = Vector<RemoteSystemRecord>(maximumPeers);
    m_Index = Index(maximumPeers * kBucketsPerRecord);
}

RemoteSystemRecord* RemoteSystemTable::FindRemoteByAddress(const SystemAddress& address, Include include) {
    const auto found = m_Index.find(address);
    if (found == m_Index.end() || !address.IsAssigned()) return nullptr;
    RemoteSystemRecord& remote = m_Records[found->second];
    return remote.IsActive() || include == Include::AlsoClosed ? &remote : nullptr;
}

RemoteSystemRecord* RemoteSystemTable::FindRemoteByGUID(const NetGUID& guid) {
    if (!guid.IsAssigned()) return nullptr;
    // The index in a GUID is only a hint. The record there must have the same GUID, or else all
    // are scanned.
    if (RemoteSystemRecord* hinted = At(guid.systemIndex); hinted && hinted->guid == guid) return hinted;
    const auto found = std::ranges::find(m_Records, guid, &RemoteSystemRecord::guid);
    return found != m_Records.end() ? &*found : nullptr;
}

RemoteSystemRecord* RemoteSystemTable::FindRemote(const PeerTarget& target, Include include) {
    return target.guid.IsAssigned() ? FindRemoteByGUID(target.guid) : FindRemoteByAddress(target.address, include);
}

RemoteSystemRecord* RemoteSystemTable::Claim(const SystemAddress& address, const NetGUID& guid) {
    const auto free = std::ranges::find_if_not(m_Records, &RemoteSystemRecord::IsActive);
    if (free == m_Records.end()) return nullptr;

    // This must come before the record is overwritten, which wipes the address that its old entry
    // is found by.
    DereferenceRemoteSystem(*free);
    *free = {.guid = {guid.value, IndexOf(*free)}};
    ReferenceRemoteSystem(*free, address);
    return &*free;
}

void RemoteSystemTable::ReferenceRemoteSystem(RemoteSystemRecord& remote, const SystemAddress& address) {
    DereferenceRemoteSystem(remote);
    remote.address = {address.ip, address.port, IndexOf(remote)};
    m_Index[address] = IndexOf(remote);
}

// Say record 2 closed and its system returned as record 0: the address now leads to 0, so claiming
// 2 must leave that entry alone.
void RemoteSystemTable::DereferenceRemoteSystem(const RemoteSystemRecord& remote) {
    // The system may since have come back and been given another record.
    if (FindRemoteByAddress(remote.address, Include::AlsoClosed) == &remote) m_Index.erase(remote.address);
}

void RemoteSystemTable::Release(RemoteSystemRecord& remote) {
    // The statistics live in the link, so they are taken before it goes. The record must be
    // active.
    remote.finalStatistics = remote.Layer().GetStatistics(GetTimeUS());
    remote.link = nullptr;
    remote.socket = nullptr;
    remote.guid = UNASSIGNED_NET_GUID;
    remote.earlyMessages = Vector<Payload>();
}

void RemoteSystemTable::ReleaseNamesakes(const RemoteSystemRecord& connected) {
    for (RemoteSystemRecord& remote : m_Records) {
        if (&remote != &connected && remote.IsHalfOpen() && remote.guid == connected.guid) Release(remote);
    }
}

void RemoteSystemTable::MakeRoomFor(const SystemAddress& newcomer) {
    RemoteSystemRecord* oldest = nullptr;
    RemoteSystemRecord* oldestFromIp = nullptr;
    int countFromIp = 0;
    const auto keepOldest = [](RemoteSystemRecord*& best, RemoteSystemRecord& remote) {
        // A system that has been accepted is the last to go.
        const auto rank = [](const RemoteSystemRecord& r) { return std::pair(r.WasAccepted(), r.connectionTime); };
        // `false` sorts before `true`, so any record not yet accepted goes before an accepted one,
        // whatever their ages.
        if (!best || rank(remote) < rank(*best)) best = &remote;
    };
    for (RemoteSystemRecord& remote : m_Records) {
        // One free record is room enough, so nothing is dropped.
        if (!remote.IsActive()) return;
        if (!remote.IsHalfOpen()) continue;
        keepOldest(oldest, remote);
        if (remote.address.ip != newcomer.ip) continue;
        keepOldest(oldestFromIp, remote);
        ++countFromIp;
    }
    // With four half-open records from the newcomer's ip, one of those four goes, so that a single
    // address cannot push out everyone else's. With three, the choice is among all. If none is
    // half-open, the table stays full.
    if (oldest) Release(countFromIp >= kHalfOpenFromOneIp ? *oldestFromIp : *oldest);
}

bool RemoteSystemTable::WillHaveRoom() {
    const auto isStalled = [now = GetTimeMS()](const RemoteSystemRecord& remote) {
        // `IsClosing` comes first because it implies a link, which `Layer` needs.
        return remote.IsClosing() && HasElapsed(kPatienceWithClosing, remote.Layer().GetLastProgress(), now);
    };
    // At most one stalled connection is given up in each call, as one newcomer needs one place.
    const auto stalled = std::ranges::find_if(m_Records, isStalled);
    if (stalled != m_Records.end()) stalled->Layer().GiveUp();
    return std::ranges::any_of(m_Records, &RemoteSystemRecord::IsClosing);
}

}  // namespace vexil::net
