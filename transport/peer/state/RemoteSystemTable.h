#pragma once

#include <unordered_map>

#include "transport/address/SuperFastHash.h"
#include "transport/peer/state/RemoteSystemRecord.h"

namespace vexil::net {

/// A peer's connections: a fixed number of records that never move, and an index of them by address.
class RemoteSystemTable {
public:
    enum class Include { OnlyActive, AlsoClosed };

    void Create(uint16_t maximumPeers);
    void Destroy() { *this = RemoteSystemTable(); }

    size_t size() const { return m_Records.size(); }
    auto begin() { return m_Records.begin(); }
    auto end() { return m_Records.end(); }

    // These answer null when there is no such record.
    RemoteSystemRecord* At(size_t index) { return index < size() ? &m_Records[index] : nullptr; }
    RemoteSystemRecord* FindRemoteByAddress(const SystemAddress& address, Include include = Include::OnlyActive);
    /// A record loses its GUID when it is released.
    RemoteSystemRecord* FindRemoteByGUID(const NetGUID& guid);
    RemoteSystemRecord* FindRemote(const PeerTarget& target, Include include = Include::OnlyActive);

    /// The first free record, made as new and given this identity. It is active once it has a link.
    RemoteSystemRecord* Claim(const SystemAddress& address, const NetGUID& guid);
    /// Files a record under a new address.
    void ReferenceRemoteSystem(RemoteSystemRecord& remote, const SystemAddress& address);
    /// Ends the connection there and then.
    void Release(RemoteSystemRecord& remote);
    /// Drops the half-open records that claim the GUID of a system which has now connected.
    void ReleaseNamesakes(const RemoteSystemRecord& connected);
    /// Drops a half-open record if the table is full: the oldest from the newcomer's ip, if that has several, and
    /// otherwise the oldest of all.
    void MakeRoomFor(const SystemAddress& newcomer);
    /// Whether a connection that is closing will soon leave its place to a newcomer. One that no longer answers need
    /// not be waited for.
    bool WillHaveRoom();

private:
    using Index = std::unordered_map<SystemAddress, SystemIndex, SystemAddressHash, std::equal_to<>,
                                     HookAllocator<std::pair<const SystemAddress, SystemIndex>>>;

    SystemIndex IndexOf(const RemoteSystemRecord& remote) const {
        return static_cast<SystemIndex>(&remote - m_Records.data());
    }
    void DereferenceRemoteSystem(const RemoteSystemRecord& remote);

    Vector<RemoteSystemRecord> m_Records;
    Index m_Index;
};

}  // namespace vexil::net
