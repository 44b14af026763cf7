/*
 * Keeps this host's row on the master server up to date and fetches the rows of other hosts.
 * Registrations and queries run over separate peers but take the same course: resolve the address,
 * send at once if connected, otherwise start a connection, set a pending flag and send when
 * ID_REQUEST_ACCEPTED arrives. HandlePacket() picks that up for registrations and
 * HandleQueryPacket() for queries; both pass table answers to HandleAnswer(). ProcessNetwork() has
 * to be called regularly, as it sends the automatic updates and reads the query peer.
 */
#include "engine/network/servers/MasterServerInterface.h"

#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/manager/NetworkManager.h"
#include "transport/table/TableSerializer.h"

namespace vexil {
namespace {

constexpr net::LightweightDatabaseClient::Version kTableProtocolVersion = {2, 0, 0};
constexpr uint8_t kUpdateOrAddRow = 1;
constexpr uint32_t kNoRowID = ~0u;

constexpr int64_t kSecondsBetweenRegistrations = 2;
constexpr int64_t kQueryPeerIdleSeconds = 20;

// How long the query peer waits for the master server to hear that it is leaving.
constexpr net::TimeMS kGoodbyeWhenIdle = 50;
constexpr net::TimeMS kQueryGoodbyeAtQuit = 100;
constexpr net::TimeMS kGoodbyeAtShutdown = 200;

void Report(MasterServerEvent event) {
    BroadcastNetworkMessage(messages::kOnMasterServerEvent, event);
}

void ReportFailure(int error) {
    BroadcastNetworkMessage(messages::kOnFailedToConnectToMasterServer, error);
}

// The text comes as a signed length and then its bytes. A length of zero or less, or bytes that
// cannot be read, drop the notice without a word.
void LogNotice(BitStream& fields) {
    int length = 0;
    net::ByteSpan text;
    if (!ReadInt(fields, length) || length <= 0 || !fields.ViewAlignedBytes(length, text)) return;
    NetLog("Message from master server: %s", std::string(text.begin(), text.end()));
}

}  // namespace

void MasterServerInterface::ProcessNetwork() {
    const bool isRegistered = m_Registration.isSent && !m_Registration.isPending;
    // The clock counts whole seconds, so a difference of 10 may be little more than 9 in truth.
    // With a rate of 10 the update is therefore due from a difference of 11. The wider type keeps
    // the addition from overflowing at the largest int.
    const bool isDue = isRegistered && m_Settings.updateRate > 0 &&
                       !WasUpdatedWithin(int64_t{m_Settings.updateRate} + 1) && m_Registration.gameName.size() > 1;
    // An unchanged row stays due, and building it asks the system for its addresses: once a second will do.
    if (isDue && m_LastCheckTime != GetNetworkSeconds()) {
        m_LastCheckTime = GetNetworkSeconds();
        SendHostUpdate();
    }

    if (!m_QueryPeer->IsRunning()) return;
    const bool isHosting = m_Registration.isSent || m_Registration.isPending;
    if (!isHosting && GetNetworkSeconds() - m_LastQueryTime > kQueryPeerIdleSeconds) StopQueryPeer(kGoodbyeWhenIdle);
    // The time is checked before a packet is taken, so none is removed from the queue unhandled;
    // the rest wait for the next call.
    const ReceiveTime time;
    while (const net::PacketPtr packet = time.IsLeft() ? m_QueryPeer->Receive() : nullptr) HandleQueryPacket(*packet);
}

void MasterServerInterface::OnQuit() {
    StopQueryPeer(kQueryGoodbyeAtQuit);
    m_HostList.clear();
    m_QueriedGameType.clear();
    m_Registration = {};
    m_Settings = {};
}

void MasterServerInterface::ResolveMasterServerAddress() {
    if (m_Settings.server.Resolve()) return;
    NetLogError(
        "Cannot resolve master server address, you must be connected to the internet before using it or set the "
        "address to something accessible to you.");
}

// Registration.

void MasterServerInterface::RegisterHost(const std::string& gameType, const std::string& gameName,
                                         const std::string& comment) {
    // Ignored calls raise no event. Automatic updates count here too, as SendHostRow() notes the
    // time for both: at a difference of 1 second a call is ignored, at 2 it goes through.
    if (m_Registration.isPending || WasUpdatedWithin(kSecondsBetweenRegistrations)) return;
    if (gameType.empty()) {
        NetLogError("Empty game type given during host registration, aborting");
        return Report(kRegistrationFailedGameType);
    }
    if (gameName.empty()) {
        NetLogError("Empty game name given during host registration, aborting");
        return Report(kRegistrationFailedGameName);
    }
    if (GetNetworkManager().GetOwnPort() == 0) {
        NetLogError("It's not possible to register a host until it is running.");
        return Report(kRegistrationFailedNoServer);
    }

    // A host that is registered already changes its name or its game type with this.
    if (m_Registration.rowID) RemoveHostRow();
    // The game type names the table to remove from, so it may change only after RemoveHostRow().
    // The checks come earlier still, so that a refused call leaves the existing registration as it
    // was.
    m_Registration.gameType = gameType;
    m_Registration.gameName = gameName;
    m_Registration.comment = comment;
    // The client sends through the peer it is plugged into, so this precedes any sending.
    GetNetworkManager().GetPeer().AddPlugin(&m_RegisterClient);
    if (EnsureConnected()) SendRegistration();
}

void MasterServerInterface::SendRegistration() {
    BuildHostRow();
    SendHostRow(std::nullopt);
    NetLogFull(
        "Sent host registration to master server, registering a %sNAT assisted game as\n \"%s\", %d, %d, %s, \"%s\"",
        m_HostRow.useNat ? "" : "non-", m_HostRow.gameName, m_HostRow.connectedPlayers, m_HostRow.playerLimit,
        m_HostRow.passwordProtected ? "password protected" : "not password protected", m_HostRow.comment);
}

void MasterServerInterface::SendHostUpdate() {
    if (m_Registration.gameType.empty()) return;
    if (m_Registration.isUpdatePending) {
        return NetLogInfo("Still waiting for a master server reponse to another host update, ignoring this update.");
    }
    if (!EnsureConnected()) {
        // EnsureConnected() has either begun to connect, with isPending set, or failed and cleared
        // both flags. Copying the flag makes the update wait only when there is a connection to
        // wait for.
        m_Registration.isUpdatePending = m_Registration.isPending;
        return;
    }
    if (!BuildHostRow()) return;

    SendHostRow(m_Registration.rowID);
    if (m_Registration.rowID) {
        NetLogInfo("Sent host update to master server with identifier %d", *m_Registration.rowID);
    } else {
        NetLogInfo("Sent new host update to master server");
    }
}

void MasterServerInterface::UnregisterHost() {
    // The removal needs the game type and identifier that are cleared below, and the client while
    // it is still plugged in. Without a network manager there is no peer to ask through, and only
    // the local record is cleared.
    if (NetworkManager* manager = FindNetworkManager()) {
        RemoveHostRow();
        manager->GetPeer().RemovePlugin(&m_RegisterClient);
    }
    m_Registration = {};
    // The next server may follow at once.
    m_LastUpdateTime.reset();
}

void MasterServerInterface::RemoveHostRow() {
    // Taken out even if no request can be sent, so that the next row goes out without the old
    // identifier.
    const std::optional<uint32_t> rowID = std::exchange(m_Registration.rowID, {});
    if (!GetNetworkManager().GetPeer().IsConnected(GetAddress())) return;
    m_RegisterClient.RemoveRow({.name = m_Registration.gameType, .server = GetAddress()}, rowID.value_or(kNoRowID));
}

// Clearing isSent stops the automatic updates until a row is sent again. The names and the
// identifier stay, so SendHostUpdate() can still register anew.
void MasterServerInterface::ClearPending() {
    m_Registration.isPending = m_Registration.isUpdatePending = m_Registration.isSent = false;
}

// True means that the caller may send now. False covers both an attempt under way and one that
// failed; isPending tells them apart.
bool MasterServerInterface::EnsureConnected() {
    ResolveMasterServerAddress();
    const net::NetPeerInterface& peer = GetNetworkManager().GetPeer();
    if (peer.IsRunning() && peer.IsConnected(GetAddress())) return true;
    ConnectToMasterServer();
    return false;
}

void MasterServerInterface::ConnectToMasterServer() {
    net::NetPeerInterface& peer = GetNetworkManager().GetPeer();
    if (!peer.IsConnectionPending(GetAddress()) && !ConnectTo(peer, GetAddress())) {
        // Otherwise the automatic update would try again in every frame.
        ClearPending();
        NetLogError("Internal error while attempting to connect to master server\n");
        return ReportFailure(kRegistrationConnectRefused);
    }
    NetLogInfo("Attempting to connect to master server at %s:%d", GetAddress().ToString(false), GetAddress().port);
    m_Registration.isPending = true;
}

// Stores the new row in m_HostRow at once, whatever it returns. A caller that gets true has to
// send it, since the next call compares with this row and would see no change.
bool MasterServerInterface::BuildHostRow() {
    const NetworkManager& manager = GetNetworkManager();
    // A server that also plays adds itself to both numbers: 3 connected players and a limit of 8
    // become 4 and 9. For a dedicated server they stay 3 and 8.
    const int itself = m_Settings.dedicatedServer ? 0 : 1;
    HostData row{.useNat = manager.GetNatEnabled(),
                 .gameName = m_Registration.gameName,
                 .connectedPlayers = manager.GetPlayerCount() + itself,
                 .playerLimit = manager.GetPlayerLimit() + itself,
                 .port = manager.GetOwnPort(),
                 .passwordProtected = manager.HasIncomingPassword(),
                 .comment = m_Registration.comment};

    LocalAddressList addresses;
    const int count = m_Settings.listAddresses(addresses);
    for (int i = 0; i < count; ++i) row.ip.emplace_back(addresses[i].data());
    if (count == 0) NetLogError("Could not retreive internal IP address. Host registration failed.");

    // A row without an address is of no use to anyone, so it is never up to date.
    return std::exchange(m_HostRow, row) != row || count == 0;
}

void MasterServerInterface::SendHostRow(std::optional<uint32_t> rowID) {
    m_RegisterClient.UpdateRow(kTableProtocolVersion, {.name = m_Registration.gameType, .server = GetAddress()},
                               kUpdateOrAddRow, rowID, m_HostRow.ToCells());
    m_LastUpdateTime = GetNetworkSeconds();
    m_Registration.isSent = true;
}

bool MasterServerInterface::WasUpdatedWithin(int64_t seconds) const {
    return m_LastUpdateTime && GetNetworkSeconds() - *m_LastUpdateTime < seconds;
}

void MasterServerInterface::HandlePacket(const net::Packet& packet) {
    IncomingMessage message(packet.data);
    if (message.id != net::ID_REQUEST_ACCEPTED) return HandleAnswer(message, packet.systemAddress);

    NetLogInfo("Connected to master server at %s", packet.systemAddress);
    // However recent the last one: that went to a connection or a server that has forgotten it.
    if (std::exchange(m_Registration.isPending, false)) SendRegistration();
    // The flag is cleared before the call, because SendHostUpdate() returns early while it is set.
    // When the registration above has just gone out, the row is normally unchanged and nothing
    // more is sent.
    if (std::exchange(m_Registration.isUpdatePending, false)) SendHostUpdate();
}

// Queries.

void MasterServerInterface::QueryHostList(const std::string& gameType) {
    // Noted ahead of the checks, so a call that is ignored still keeps the query peer from going
    // idle. While one query waits, another is dropped even for a different game type.
    m_LastQueryTime = GetNetworkSeconds();
    if (m_IsQueryPending) return;
    if (gameType.empty()) return NetLogError("Empty game type given in QueryHostList(), aborting query.");

    m_QueriedGameType = gameType;
    ResolveMasterServerAddress();
    if (m_QueryPeer->IsRunning() && m_QueryPeer->IsConnected(GetAddress())) {
        m_QueryClient.QueryTable(kTableProtocolVersion, {.name = m_QueriedGameType, .server = GetAddress()});
    } else {
        m_IsQueryPending = StartQueryConnection();
    }
}

bool MasterServerInterface::StartQueryConnection() {
    if (!m_QueryPeer->IsRunning() && !m_QueryPeer->Start(1)) {
        ReportFailure(kCannotStartQueryPeer);
        return false;
    }
    m_QueryPeer->AddPlugin(&m_QueryClient);
    if (ConnectTo(*m_QueryPeer, GetAddress())) return true;

    // Room left means that the attempt itself was refused, which raises an event. A peer with all
    // its connections in use is only logged.
    if (m_QueryPeer->CountConnections() < m_QueryPeer->GetMaximumPeers()) {
        NetLogError("Internal error while attempting to connect to master server.");
        ReportFailure(kConnectRefused);
    } else {
        NetLogError("Internal error while connecting to master server. Too many connected peers.");
    }
    return false;
}

void MasterServerInterface::ShutdownQueryPeer() {
    StopQueryPeer(kGoodbyeAtShutdown);
    m_QueryPeer->RemovePlugin(&m_QueryClient);
}

// The awaited connection cannot come any more. With the flag left set, QueryHostList() would go on
// ignoring calls.
void MasterServerInterface::StopQueryPeer(net::TimeMS goodbye) {
    m_QueryPeer->Stop(goodbye);
    m_IsQueryPending = false;
}

void MasterServerInterface::HandleQueryPacket(const net::Packet& packet) {
    const SystemAddress& sender = packet.systemAddress;
    IncomingMessage message(packet.data);
    const uint8_t id = message.id;
    if (packet.isUnconnected) return NetLogError("Unknown message from master server (%s) %d", sender, id);

    const bool hasEnded = IsFailedAttempt(id) || id == net::ID_DISCONNECT_NOTICE || id == net::ID_LINK_LOST;
    if (hasEnded) m_IsQueryPending = false;
    // Nobody hosts such a game, or no longer.
    if (id == net::ID_ROW_TABLE_NO_SUCH_TABLE) m_HostList.clear();
    // These events are handled before the sender is compared, since a connection to an earlier
    // address may still report its end.
    switch (id) {
        case net::ID_REQUEST_ACCEPTED:
            NetLogInfo("Connected to master server at %s", sender);
            if (std::exchange(m_IsQueryPending, false)) QueryHostList(m_QueriedGameType);
            return;
        case net::ID_CONNECT_FAILED:
            NetLogError("Failed to connect to master server at %s", sender);
            return ReportFailure(id);
        case net::ID_ADDRESS_BANNED: NetLogError("Temporarily banned from the master server"); return ReportFailure(id);
        case net::ID_DISCONNECT_NOTICE:
            NetLogInfo("Disconnected from master server");
            return BroadcastNetworkMessage(messages::kOnDisconnectedFromMasterServer, id);
        case net::ID_LINK_LOST:
            NetLogError("Connection with master server lost");
            return BroadcastNetworkMessage(messages::kOnDisconnectedFromMasterServer, id);
    }

    // The connection may lead to where the master server used to be.
    if (sender != GetAddress()) return NetLogError("Unknown message from master server (%s) %d", sender, id);
    if (id != ID_LOCATION_CHANGE) return HandleAnswer(message, sender);
    if (!Relocate(message.fields)) return;

    NetLogInfo("Redirecting master server host list queries to %s", GetAddress());
    NetLogInfo("Changing facilitator location to %s", GetNetworkManager().ResolveFacilitatorAddress(false));
    // The order counts: Relocate() has set the new address, this drops the connection to the old
    // one and any waiting query, and the query then connects afresh.
    ShutdownQueryPeer();
    QueryHostList(m_QueriedGameType);
}

// Answers.

void MasterServerInterface::HandleAnswer(IncomingMessage& message, const SystemAddress& sender) {
    switch (message.id) {
        case net::ID_ROW_TABLE_REPLY: return ReadHostList(message.bytes.subspan(1));
        case net::ID_ROW_TABLE_NO_SUCH_TABLE: return NetLogError("Unkown game type");
        case net::ID_ROW_TABLE_BAD_PASSWORD: return NetLogError("Incorrect master server password");
        case ID_SERVER_NOTICE: return LogNotice(message.fields);
        case ID_HOST_ROW_ID:
            // A message too short for the identifier leaves the switch and is logged as unknown,
            // with the known identifier untouched.
            if (uint32_t rowID; message.fields.ReadUInt32(rowID)) {
                NetLogInfo("Received identifier %u from master server", rowID);
                m_Registration.rowID = rowID;
                return Report(kRegistrationSucceeded);
            }
    }
    NetLogError("Unknown message from master server (%s) %d", sender, message.id);
}

void MasterServerInterface::ReadHostList(net::ByteSpan bytes) {
    NetLogInfo("Incoming host list query response from master server.");
    // Cleared before the table is read, so a reply that cannot be read leaves an empty list.
    m_HostList.clear();
    net::DS_Table table;
    if (!net::TableSerializer::DeserializeTable(bytes, table)) return;

    for (const auto& [id, row] : table.GetRows()) {
        if (std::optional<HostData> host = HostData::FromRow(table, row)) {
            host->gameType = m_QueriedGameType;
            m_HostList.push_back(std::move(*host));
            // Sent after the host has joined the list: three good rows give three events, at list
            // sizes of 1, 2 and 3. A malformed row is skipped without ending the loop.
            Report(kHostListReceived);
        } else {
            NetLogError("Received malformed data in the host list from the master server\n");
        }
    }
}

bool MasterServerInterface::Relocate(BitStream& fields) {
    SystemAddress master, facilitator;
    // Both addresses are read before either is applied, so a message cut short changes nothing.
    if (!fields.ReadSystemAddress(master) || !fields.ReadSystemAddress(facilitator)) {
        NetLogError("Received an incomplete location change from the master server");
        return false;
    }
    GetNetworkManager().ChangeFacilitator(facilitator);
    // The host name stays, but Resolve() keeps an address that has an ip, so the new one holds.
    m_Settings.server.address = master;
    ClearPending();
    return true;
}

}  // namespace vexil
