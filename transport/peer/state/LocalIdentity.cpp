#include "transport/peer/state/LocalIdentity.h"

#include <algorithm>

#include "transport/socket/SocketLayer.h"

namespace vexil::net {

void LocalIdentity::FindInterfaces() {
    const Vector<SystemAddress> found = SocketLayer::GetMyIP();
    const std::lock_guard lock(m_Mutex);
    m_Interfaces = {};
    std::ranges::copy(found, m_Interfaces.begin());
}

AddressList LocalIdentity::GetInterfaces() const {
    const std::lock_guard lock(m_Mutex);
    return m_Interfaces;
}

void LocalIdentity::SetPort(uint16_t port) {
    const std::lock_guard lock(m_Mutex);
    m_LocalAddresses = m_Interfaces;
    for (SystemAddress& address : m_LocalAddresses) {
        if (address.IsAssigned()) address.port = port;
    }
    // The address that others saw was that of the former socket.
    m_ExternalAddress = UNASSIGNED_SYSTEM_ADDRESS;
}

AddressList LocalIdentity::GetLocalAddresses() const {
    const std::lock_guard lock(m_Mutex);
    return m_LocalAddresses;
}

SystemAddress LocalIdentity::GetExternalAddress() const {
    const std::lock_guard lock(m_Mutex);
    return m_ExternalAddress;
}

void LocalIdentity::SetExternalAddress(const SystemAddress& address) {
    const std::lock_guard lock(m_Mutex);
    m_ExternalAddress = address;
}

bool LocalIdentity::IsLoopbackAddress(const SystemAddress& address, bool comparePort) const {
    if (!address.IsAssigned()) return false;

    const auto leadsTo = [&](const SystemAddress& local) {
        const bool isSameHost = address.ip == local.ip || address.ip == SystemAddress::kLoopbackIp;
        return isSameHost && (!comparePort || address.port == local.port);
    };
    const std::lock_guard lock(m_Mutex);
    return address == m_ExternalAddress || std::ranges::any_of(m_LocalAddresses, leadsTo);
}

}  // namespace vexil::net
