#pragma once

#include <string>

#include "engine/network/NetworkProtocol.h"
#include "transport/NetPeerInterface.h"

namespace vexil {

/// Where one of the servers is that help players to meet. None comes with the engine, so the default hosts lie under
/// ".invalid", where no name ever resolves.
struct OutsideServer {
    OutsideServer(std::string host, uint16_t port) : host(std::move(host)), address{0, port} {}

    /// Looks the host up, unless the address has an ip already. False if it still has none.
    bool Resolve();

    std::string host;
    SystemAddress address;  ///< Its ip is 0 until it is set or resolved.
};

/// Starts an attempt to connect. False if the peer refuses, and for an address without an ip.
bool ConnectTo(net::NetPeerInterface& peer, const SystemAddress& address, const std::string& password = {});

}  // namespace vexil
