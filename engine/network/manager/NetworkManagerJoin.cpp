// Joining and leaving. Once the transport has connected them, the client asks to join, and the server answers with a
// player ID, the first batches of view IDs and the calls that it has buffered.

#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/views/NetworkView.h"

namespace vexil {
namespace {

struct JoinAccept {
    /// Nothing for an answer that is cut short or makes no sense.
    static std::optional<JoinAccept> Read(BitStream& fields) {
        JoinAccept answer;
        uint32_t version, batchCount;
        const bool isWhole = fields.ReadUInt32(version) && ReadInt(fields, answer.serverPlayerID) &&
                             ReadInt(fields, answer.ownPlayerID) && ReadInt(fields, answer.batchSize) &&
                             fields.ReadUInt32(batchCount) && batchCount <= fields.GetUnreadBits() / 32;
        if (!isWhole || answer.batchSize < 1) return std::nullopt;

        answer.batches.resize(batchCount);
        for (int& batch : answer.batches) ReadInt(fields, batch);
        return answer;
    }

    BitStream Write() const {
        BitStream message = BeginMessage(ID_JOIN_ACCEPT);
        message.WriteUInt32(kEngineProtocolVersion);
        for (const int field : {serverPlayerID, ownPlayerID, batchSize}) message.WriteUInt32(field);
        message.WriteUInt32(static_cast<uint32_t>(batches.size()));
        for (const int batch : batches) message.WriteUInt32(batch);
        return message;
    }

    int serverPlayerID;
    int ownPlayerID;  ///< The client's.
    int batchSize;
    std::vector<int> batches;
};

}  // namespace

// The client's side.

int NetworkManager::ConnectToServer(const std::string& host, uint16_t port, const std::string& password) {
    m_Session.natPongTargets.clear();
    if (m_Session.role != NetworkRole::kNone) {
        NetLogError("Cannot connect to a server during a session. Close that first.");
        return kConnectRefused;
    }
    SetNatEnabled(false);
    if (m_Settings.proxyEnabled) {
        ResolveProxyAddress();
        if (!ConnectTo(*m_Peer, m_Settings.proxy.address, m_Settings.proxyPassword)) {
            NetLogError("Failed to connect to proxy server at %s\n", m_Settings.proxy.address);
            return kCannotReachProxy;
        }
        NetLogInfo("Sent connect request to proxy at %s\n", m_Settings.proxy.address);
        m_Session.serverAddress = SystemAddress::Resolve(host, port).value_or(net::UNASSIGNED_SYSTEM_ADDRESS);
        m_Session.connectPassword = password;
    } else if (!ConnectDirectly(host, port, password)) {
        return kConnectRefused;
    }
    NetLogInfo("Running as client. No player ID set yet.");
    return kNoConnectionError;
}

bool NetworkManager::ConnectDirectly(const std::string& host, uint16_t port, const std::string& password) {
    const SystemAddress server = SystemAddress::Resolve(host, port).value_or(net::UNASSIGNED_SYSTEM_ADDRESS);
    const SystemAddress former = std::exchange(m_Session.serverAddress, server);
    if (server != former) {
        // An answer of the former one would still be taken, and its silence told as a failure of this one's.
        m_Session.askedToJoin = net::UNASSIGNED_SYSTEM_ADDRESS;
        m_Peer->CancelConnectionAttempt(former);
        m_Peer->CloseConnection(former, true);
    } else if (server.IsAssigned() && m_Peer->IsConnected(server, /*includeInProgress=*/true)) {
        return true;  // The attempt under way goes on.
    }
    if (ConnectTo(*m_Peer, server, password)) return true;
    NetLogError(
        "Failed to connect. This is caused by an incorrect parameters, internal error or too many existing "
        "connections.");
    return false;
}

void NetworkManager::SendJoinRequest(const SystemAddress& acceptor) {
    BitStream request;
    if (m_Settings.proxyEnabled) {
        request = MakeProxiedJoinRequest();
        m_Session.askedToJoin = m_Settings.proxy.address;
        NetLogInfo("Sending init req. to %s, relayed through proxy", m_Session.serverAddress);
    } else {
        request = BeginMessage(ID_JOIN_REQUEST);
        request.WriteUInt32(kEngineProtocolVersion);
        m_Session.askedToJoin = m_Session.serverAddress = acceptor;
    }
    if (!m_Peer->SendStream(request, kInOrder, m_Session.askedToJoin)) {
        NetLogError("Failed to send client init to server.");
    }
    NetLogInfo("Connected to %s\n", acceptor);
}

void NetworkManager::OnJoinAccept(const SystemAddress& sender, BitStream& fields) {
    const std::optional<JoinAccept> answer = JoinAccept::Read(fields);
    if (!answer) return NetLogError("Received a malformed initialization message from %s", sender);

    m_ViewIDAllocator.Reset(answer->batchSize, m_Settings.initialViewIDCount, answer->serverPlayerID,
                            answer->ownPlayerID);
    for (const int batch : answer->batches) m_ViewIDAllocator.AddBatch(batch);

    m_Session.role = NetworkRole::kClient;
    m_Session.ownPlayerID = answer->ownPlayerID;
    m_Session.players.push_back({.playerID = answer->serverPlayerID, .address = sender});
    m_Session.sendGroupMask = kAllGroups;
    m_Session.serverAddress = sender;

    BroadcastNetworkMessage(messages::kOnConnectedToServer);
    NetLogInfo("Set player ID to %d\n", answer->ownPlayerID);
}

void NetworkManager::OnServerDisconnected(uint8_t id) {
    if (!TellOfEnd(id)) return;
    m_Session.role = NetworkRole::kNone;
    m_Session.ownPlayerID = kNoPlayer;
    m_Session.players.clear();
    m_Session.levelStates = {};
    m_Session.askedToJoin = net::UNASSIGNED_SYSTEM_ADDRESS;
    // The peer runs on and may join again, as a new player of whom the server knows nothing.
    for (NetworkView& view : m_Views.all) view.ResetState();
    m_Session.viewsByFormerID.clear();
}

// The server's side.

void NetworkManager::OnJoinRequest(const net::Packet& packet, BitStream& fields, const SystemAddress& relayedFrom) {
    const bool isRelayed = relayedFrom.IsAssigned();
    const SystemAddress address = isRelayed ? relayedFrom : packet.systemAddress;
    // The answer to a request from before the present connection would be taken for that to the next one.
    if (FindPlayerByAddress(address) || m_Peer->IsFromFormerConnection(packet))
        return NetLogInfo("Ignoring a repeated join request from %s", address);

    uint32_t version = 0;
    fields.ReadUInt32(version);
    NetLogFull("Network protocol version %d connected", version);
    if (isRelayed) NetLogInfo("Registering new proxied client %s", address);

    const PlayerRecord player{.playerID = ++m_Session.lastIssuedPlayerID,
                              .scopeIndex = AllocateScopeIndex(),
                              .address = address,
                              .relayed = isRelayed,
                              .guid = packet.guid.ToString()};
    m_Session.players.push_back(player);
    SendJoinAccept(player);
    SendRPCBuffer(player);
    BroadcastNetworkMessage(messages::kOnPlayerConnected, player.playerID);
    // A round of states is due now: until it comes, the player's new objects stand where they were made.
    m_Session.lastStateSendTime = -1;
}

void NetworkManager::SendJoinAccept(const PlayerRecord& player) {
    JoinAccept answer{m_Session.ownPlayerID, player.playerID, m_ViewIDAllocator.GetBatchSize()};
    const int batchCount = (m_Settings.initialViewIDCount - 1) / answer.batchSize + 1;
    for (int i = 0; i < batchCount; ++i) answer.batches.push_back(m_ViewIDAllocator.AllocateBatch(player.playerID));
    NetLogFull("Allocated %d batches of size %d for player %d", batchCount, answer.batchSize, player.playerID);

    if (SendToPlayer(player, answer.Write(), kInOrder)) {
        NetLogInfo("Sent initalization to player %d", player.playerID);
    } else {
        NetLogError("Failed to send initialization message to new client");
    }
}

void NetworkManager::OnClientDisconnected(const SystemAddress& address) {
    PlayerRecord* player = FindPlayerByAddress(address);
    if (!player) return NetLogError("A client which was not in the connected player list disconnected. ???");

    player->disconnected = true;
    const size_t scopeIndex = player->scopeIndex;
    BroadcastNetworkMessage(messages::kOnPlayerDisconnected, player->playerID);

    if (scopeIndex < m_Session.scopeIndices.size()) m_Session.scopeIndices.reset(scopeIndex);
    std::erase_if(m_Session.players, [](const PlayerRecord& record) { return record.disconnected; });

    // The next player to come from that address does not own this one's views, and must be sent their state.
    for (NetworkView& view : m_Views.all) {
        if (view.GetOwnerAddress() == address) view.ForgetOwner();
    }
}

}  // namespace vexil
