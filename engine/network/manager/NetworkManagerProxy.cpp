// The relay proxy, which carries all traffic between a server and the clients that cannot reach it.

#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/manager/NetworkManager.h"

namespace vexil {
namespace {

// What "OnServerInitialized" brings in place of the server's player ID.
constexpr int kRelayReady = -2;
constexpr int kRelayUnavailable = -1;

}  // namespace

void NetworkManager::ResolveProxyAddress() {
    if (m_Settings.proxy.Resolve()) return;
    NetLogError(
        "Cannot resolve proxy address, make sure you are connected to the internet before connecting to a server.");
}

BitStream NetworkManager::MakeProxiedJoinRequest() const {
    const std::string& password = m_Session.connectPassword;
    BitStream request = BeginMessage(ID_JOIN_VIA_PROXY);
    request.WriteUInt32(kEngineProtocolVersion);
    request.WriteSystemAddress(m_Session.serverAddress);
    request.WriteBit(!password.empty());
    if (!password.empty()) {
        request.WriteUInt32(static_cast<uint32_t>(password.size()));
        request.WriteBytes(net::BytesOf(password));
    }
    request.WriteBit(GetNatEnabled());
    request.WriteUInt32(kEngineProtocolVersion);
    return request;
}

void NetworkManager::RegisterWithProxy() {
    if (!m_Settings.proxyEnabled) return NetLogError("Connected to proxy server but proxy support not enabled.");

    BitStream request = BeginMessage(ID_PROXY_REGISTER);
    request.WriteUInt32(kEngineProtocolVersion);
    if (m_Peer->SendStream(request, kInOrder, m_Settings.proxy.address)) {
        NetLogInfo("Sending init req. to proxy server at %s", m_Settings.proxy.address);
    } else {
        NetLogError("Failed to send server init to proxy server.");
    }
}

bool NetworkManager::IsFromProxy(const SystemAddress& sender) {
    // The proxy may relay from another port than it listens on. A player on the same host is still not the proxy.
    return IsServer() && m_Settings.proxyEnabled && sender.ip == m_Settings.proxy.address.ip &&
           !FindPlayerByAddress(sender);
}

bool NetworkManager::OnProxyAnswer(BitStream& fields) {
    uint32_t version;
    uint16_t port;
    if (!fields.ReadUInt32(version) || !fields.ReadUInt16(port)) return false;

    NetLogFull("Proxy version %d", version);
    if (port != 0) {
        m_RelayPort = port;
        NetLogFull("Successfully initialized relay service from proxy server. Using port %u.", port);
    } else {
        NetLogFull("Failed to initialize relay service from proxy server. No available ports reported.");
    }
    BroadcastNetworkMessage(messages::kOnServerInitialized, port != 0 ? kRelayReady : kRelayUnavailable);
    return true;
}

bool NetworkManager::OnRelayedMessage(const net::Packet& packet, IncomingMessage& frame) {
    SystemAddress client;
    if (!frame.fields.ReadSystemAddress(client) || !client.IsAssigned() || frame.fields.GetUnreadBits() == 0)
        return false;
    IncomingMessage message(frame.bytes.last(frame.fields.GetUnreadBits() / 8));

    // The proxy speaks only for its own clients.
    const PlayerRecord* player = FindPlayerByAddress(client);
    if (player ? !player->relayed : message.id != ID_JOIN_REQUEST) return false;
    m_Settings.proxy.address = packet.systemAddress;

    switch (message.id) {
        case net::ID_RPC_CALL:
            if (const char* error = RunCall(message.bytes, client)) NetLogError("Error receiving proxy RPC: %s", error);
            break;
        case net::ID_DISCONNECT_NOTICE:
            NetLogInfo("A proxied client has disconnected from this server. Player ID %d, IP %s", player->playerID,
                       client);
            OnClientDisconnected(client);
            break;
        case ID_VIEW_DELTA:
        case ID_VIEW_FULL_STATE:
            NetLogFull("State update from client %s, through proxy", client);
            OnStateMessage(client, message);
            break;
        case ID_JOIN_REQUEST:
            if (uint32_t version; message.fields.ReadUInt32(version)) NetLogFull("Proxy version %d", version);
            OnJoinRequest(packet, message.fields, client);
            break;
        default: NetLogInfo("Unhandled relayed message %d from %s", message.id, client);
    }
    return true;
}

void NetworkManager::OnProxyLost(uint8_t id) {
    NetLogFull("Lost connection to proxy server at %s", m_Settings.proxy.address);
    if (IsClient() && m_Session.serverAddress == m_Settings.proxy.address) return OnServerDisconnected(id);

    // The proxy can no longer say that its clients are gone.
    for (const PlayerRecord& player : PlayerList(m_Session.players)) {
        if (player.relayed) OnClientDisconnected(player.address);
    }
}

}  // namespace vexil
