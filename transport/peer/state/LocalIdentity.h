#pragma once

#include <array>

#include "transport/address/NetGUID.h"
#include "transport/system/NetThread.h"

namespace vexil::net {

/// A host's addresses on its own networks, filled up with unassigned ones.
using AddressList = std::array<SystemAddress, kMaxLocalAddresses>;

/// What a peer knows of itself. Any thread may ask.
class LocalIdentity {
public:
    const NetGUID& GetGUID() const { return m_GUID; }
    uint32_t GuidSeed() const { return static_cast<uint32_t>(m_GUID.value ^ m_GUID.value >> 32); }

    /// Asks the system for its interfaces.
    void FindInterfaces();
    AddressList GetInterfaces() const;

    /// From now on the peer is at this port of every interface.
    void SetPort(uint16_t port);
    AddressList GetLocalAddresses() const;
    SystemAddress FirstLocalAddress() const { return GetLocalAddresses()[0]; }

    /// How the system that connected last says that it sees us.
    SystemAddress GetExternalAddress() const;
    void SetExternalAddress(const SystemAddress& address);

    /// Whether an address leads back to this peer or, without `comparePort`, to this host.
    bool IsLoopbackAddress(const SystemAddress& address, bool comparePort) const;

private:
    const NetGUID m_GUID = NetGUID::Generate();
    mutable LazyMutex m_Mutex;
    AddressList m_Interfaces;
    AddressList m_LocalAddresses;
    SystemAddress m_ExternalAddress;
};

}  // namespace vexil::net
