#include "tests/engine/network/support/LocalPlayer.h"

#include <stdexcept>

namespace vexil {

SystemAddress StartPeer() {
    constexpr uint16_t kConnections = 8;
    net::NetPeerInterface& peer = GetNetworkManager().GetPeer();
    peer.SetIncomingConnectionLimit(kConnections);
    if (!peer.Start(kConnections, {.host = "127.0.0.1"})) throw std::runtime_error("the peer did not start");
    return peer.GetSocket()->boundAddress;
}

SystemAddress StartServer() {
    const SystemAddress address = StartPeer();
    GetNetworkManager().BeginServerSession();
    GetNetworkManager().GetViewIDAllocator().AllocateBatch(kServerPlayerID);
    return address;
}

int ListLoopbackAddress(LocalAddressList& list) {
    list = {AddressText{"127.0.0.1"}};
    return 1;
}

Fields MakeInstantiation(const AssetGUID& asset, float x, const std::vector<NetworkViewID>& ids, int group,
                         int componentIndex) {
    Fields payload;
    payload.Int(group);
    for (const uint32_t word : asset.data) payload.Int(word);
    payload.Byte(componentIndex).Floats({x, 0, 0}).Floats({0, 0, 0, 1}).Int(std::ssize(ids));
    for (const NetworkViewID& id : ids) payload.View(id);
    return payload;
}

void CallOthers(std::string_view name, const Fields& payload) {
    GetNetworkManager().BroadcastRPC(name, payload.stream, net::SendPriority::High, {}, net::GetTimeMS(), 0);
}

}  // namespace vexil
