#include "engine/network/servers/OutsideServer.h"

namespace vexil {

bool OutsideServer::Resolve() {
    // The system's resolver would ask a name server even about those.
    if (address.ip == 0 && !host.ends_with(".invalid")) {
        address = SystemAddress::Resolve(host, address.port).value_or(address);
    }
    return address.ip != 0;
}

bool ConnectTo(net::NetPeerInterface& peer, const SystemAddress& address, const std::string& password) {
    return address.ip != 0 && peer.Connect(address.ToString(false), address.port, {.password = password});
}

}  // namespace vexil
