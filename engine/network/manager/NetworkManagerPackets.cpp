// The network manager's frame: which part gets each packet, and which senders may send what.

#include "engine/assets/loading/PreloadManager.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/servers/MasterServerInterface.h"
#include "engine/scene/lifetime/Levels.h"

namespace vexil {
namespace {

/// Null unless the master server is at that address.
MasterServerInterface* FindMasterServerAt(const SystemAddress& address) {
    MasterServerInterface* master = FindMasterServerInterface();
    return master && master->GetAddress() == address ? master : nullptr;
}

// Whether the proxy refused matters for a wrong password alone. The other texts serve for both.
const char* DescribeRejection(uint8_t id, bool isFromProxy) {
    switch (id) {
        case net::ID_SERVER_FULL: return "The system we attempted to connect to is not accepting new connections.";
        case net::ID_KEY_MISMATCH:
            return "We preset an RSA public key which does not match what the system we connected to is using.";
        case net::ID_ADDRESS_BANNED: return "We are banned from the system we attempted to connect to.";
        case net::ID_WRONG_PASSWORD:
            return isFromProxy ? "The proxy server is using a password and has refused our connection because we did "
                                 "not set it correctly."
                               : "The remote system is using a password and has refused our connection because we did "
                                 "not set the correct password.";
        case net::ID_ALREADY_LINKED:
            return "The system we attempted to connect to still has our last connection. Try again in a few seconds.";
        case net::ID_PROTOCOL_MISMATCH:
            return "The system we attempted to connect to uses another version of the protocol.";
        case net::ID_RECONNECT_TOO_SOON:
            return "The system we attempted to connect to had another connection from this address a moment ago.";
        default: return "The system we attempted to connect to has refused our connection.";
    }
}

}  // namespace

// Does one round: timeouts and tests first, then the packets that have arrived, then this peer's
// own state. Receiving can be held up by a level load, but sending state does not depend on that.
void NetworkManager::ProcessNetwork() {
    CheckNatPongTimeout();
    if (m_ConnectionTester) m_ConnectionTesterStatus = m_ConnectionTester->Update();
    m_PingQueue.StartNext();

    if (MayReceive()) {
        // Runs once for each change, as the exchange empties the note. If a packet replaces level
        // 2 by level 3, 2 is noted below, and the first round that may receive again calls
        // ChangeLevel with 2 and 3.
        if (const std::optional<int> left = std::exchange(m_Session.levelToLeave, {})) {
            m_Session.levelStates.ChangeLevel(*left, GetLoadedLevel());
        }
        // Has to come before the packets, which may be meant for views of what was just loaded.
        CatchUpLoadedViews();
    }
    const ReceiveTime time;
    // Asked again before each packet, because the one before may have started a load. Packets not
    // fetched by then, or when the time is up, wait in the peer for a later round.
    while (const net::PacketPtr packet = MayReceive() && time.IsLeft() ? m_Peer->ReceiveWithoutRPC() : nullptr) {
        IncomingMessage message(packet->data);
        if (!HandlePacket(*packet, message)) {
            NetLogError("Unhandled message %d from %s", message.id, packet->systemAddress);
        }
        // Noted right after the packet that caused the change, while the old level still counts as
        // the loaded one.
        if (GetPreloadManager().WillReplaceScene()) m_Session.levelToLeave = GetLoadedLevel();
    }

    if (!m_Peer->IsRunning()) return;
    SendStateIfDue();
    net::NetSleep(0);
}

// Packets after a call that changes the level, or adds to it, are meant for objects that have yet to be loaded. Only a
// load over several frames does not hold them up.
bool NetworkManager::MayReceive() const {
    const PreloadManager& preloading = GetPreloadManager();
    return m_Session.receivePackets && !preloading.WillReplaceScene() && !preloading.MustCompleteNextFrame();
}

bool NetworkManager::HandlePacket(const net::Packet& packet, IncomingMessage& message) {
    // Without a connection, pings and pongs are all that is accepted, and a ping needs no action
    // here. Other packets stop here as unhandled and reach none of the handlers below.
    if (packet.isUnconnected) {
        if (packet.data[0] == net::ID_OFFLINE_PONG) OnPong(packet.systemAddress);
        return packet.data[0] == net::ID_OFFLINE_PONG || packet.data[0] == net::ID_OFFLINE_PING;
    }
    if (message.id == net::ID_RPC_CALL) {
        // A call that fails still counts as handled, since its error is logged here and a second
        // message would add nothing.
        if (const char* error = RunCall(message.bytes, packet.systemAddress)) NetLogError("%s", error);
        return true;
    }
    if (HandleEngineMessage(packet, message)) return true;

    // The rest is never stamped. The transport vouches for a notice only by its first byte.
    return !message.timeStamp && (HandleMasterServerMessage(packet, message) || HandleNotice(packet, message));
}

// False for an engine message from the wrong sender or in the wrong role. It then passes through
// the remaining handlers and, if none takes it, is logged as unhandled.
bool NetworkManager::HandleEngineMessage(const net::Packet& packet, IncomingMessage& message) {
    const SystemAddress& sender = packet.systemAddress;
    switch (message.id) {
        case ID_VIEW_DELTA:
        case ID_VIEW_FULL_STATE: OnStateMessage(sender, message); return true;
        case ID_JOIN_REQUEST:
            if (!IsServer()) return false;
            // The unassigned address marks the request as a direct one, so OnJoinRequest uses the
            // packet's own address.
            OnJoinRequest(packet, message.fields, net::UNASSIGNED_SYSTEM_ADDRESS);
            return true;
        case ID_JOIN_ACCEPT:
            // Only the address asked last may answer, and only while there is no role.
            // OnJoinAccept sets the role, so a second answer is turned down.
            if (m_Session.role != NetworkRole::kNone || sender != m_Session.askedToJoin) return false;
            OnJoinAccept(sender, message.fields);
            return true;
        case ID_PURGE_RPCS: return IsServer() && FindPlayerByAddress(sender) && OnPurgeRequest(message.fields);
        case ID_RELAYED_FROM_PLAYER: return IsFromProxy(sender) && OnRelayedMessage(packet, message);
        case ID_PROXY_REGISTER: return IsFromProxy(sender) && OnProxyAnswer(message.fields);
        default: return false;
    }
}

// Asked before HandleNotice because some IDs occur in both. The end of the master server's
// connection must not be taken for that of a client. What is not listed here, such as a failed
// attempt, goes on to HandleNotice.
bool NetworkManager::HandleMasterServerMessage(const net::Packet& packet, IncomingMessage& message) {
    MasterServerInterface* master = FindMasterServerAt(packet.systemAddress);
    if (!master) return false;
    switch (message.id) {
        case net::ID_REQUEST_ACCEPTED:
        case net::ID_ROW_TABLE_REPLY:
        case net::ID_ROW_TABLE_NO_SUCH_TABLE:
        case net::ID_ROW_TABLE_BAD_PASSWORD:
        case ID_HOST_ROW_ID:
        case ID_SERVER_NOTICE: master->HandlePacket(packet); return true;
        case ID_LOCATION_CHANGE: OnLocationChange(*master, message.fields); return true;
        case net::ID_DISCONNECT_NOTICE:
        case net::ID_LINK_LOST:
            NetLogInfo("Lost connection to master server, reconnecting and resending host info");
            // Comes before the update, so that nothing pending from the lost connection remains
            // when the new one is asked for.
            master->ClearPending();
            master->SendHostUpdate();
            return true;
        default: return false;
    }
}

bool NetworkManager::HandleNotice(const net::Packet& packet, IncomingMessage& message) {
    const SystemAddress& sender = packet.systemAddress;
    if (IsFailedAttempt(message.id)) {
        OnAttemptFailed(message.id, sender);
        return true;
    }
    switch (message.id) {
        case net::ID_REQUEST_ACCEPTED: OnConnectionAccepted(sender); return true;
        case net::ID_INCOMING_LINK: OnIncomingConnection(sender); return true;
        case net::ID_DISCONNECT_NOTICE:
        case net::ID_LINK_LOST: OnConnectionEnded(message.id, sender); return true;
        case net::ID_TAMPERED_MESSAGE: NetLogError("A packet has been tampered with in transit."); return true;
        case net::ID_NAT_TARGET_NOT_CONNECTED:
        case net::ID_NAT_TARGET_UNRESPONSIVE:
        case net::ID_NAT_CONNECTION_TO_TARGET_LOST:
        // The answer of OnNatRefusal is passed on, so a refusal that does not come from the
        // facilitator ends as unhandled.
        case net::ID_NAT_ALREADY_IN_PROGRESS: return OnNatRefusal(message, sender);
        case net::ID_NAT_PUNCHTHROUGH_FAILURE:
        case net::ID_NAT_PUNCHTHROUGH_SUCCESS: OnPunchthroughEnded(packet, message); return true;
        default: return false;
    }
}

void NetworkManager::OnConnectionAccepted(const SystemAddress& sender) {
    // With a proxy the client connects to that first, while serverAddress already names the server
    // behind it. The acceptance to wait for is then the proxy's.
    const SystemAddress& asked = m_Settings.proxyEnabled ? m_Settings.proxy.address : m_Session.serverAddress;
    // The same notice serves for facilitator, proxy and server, so the sender's address and the
    // own role decide what follows. An acceptance that fits none of the cases is ignored.
    if (sender == m_Settings.facilitator.address && (IsServer() || GetNatEnabled())) {
        OnFacilitatorConnected();
    } else if (sender == m_Settings.proxy.address && IsServer()) {
        RegisterWithProxy();
    } else if (m_Session.role == NetworkRole::kNone && sender == asked) {
        SendJoinRequest(sender);
    }
}

void NetworkManager::OnIncomingConnection(const SystemAddress& sender) {
    // Comes before the question of the role, as a test may run on a peer that is no server. The
    // tester's connection from outside shows that the address can be reached.
    if (sender == m_Settings.connectionTester.address) {
        if (!m_ConnectionTester) return;
        m_ConnectionTester->FinishWithConnectBack();
        m_ConnectionTesterStatus = ConnectionTesterStatus::kPublicAddressReachable;
    } else if (IsServer()) {
        NetLogInfo("New connection established (%s)", sender);
    } else {
        // A peer that is no server has no use for incoming connections and closes them at once.
        m_Peer->CloseConnection(sender, true);
        NetLogError("New incoming connection but not a server.");
    }
}

void NetworkManager::OnAttemptFailed(uint8_t id, const SystemAddress& sender) {
    MasterServerInterface* master = FindMasterServerAt(sender);
    if (master) master->ClearPending();

    if (id != net::ID_CONNECT_FAILED) {
        NetLogError("%s", DescribeRejection(id, sender == m_Settings.proxy.address));
    } else if (master && IsServer()) {
        NetLogError("The connection request to master server at %s failed. Are you sure it can be connected to?",
                    sender);
        return BroadcastNetworkMessage(messages::kOnFailedToConnectToMasterServer, id);
    } else {
        NetLogError("The connection request to %s failed. Are you sure the server can be connected to?", sender);
    }
    BroadcastNetworkMessage(messages::kOnFailedToConnect, id);
}

void NetworkManager::OnConnectionEnded(uint8_t id, const SystemAddress& sender) {
    if (sender == m_Settings.connectionTester.address) return;
    // Checked before the role, because clients and servers alike may depend on the proxy.
    if (sender == m_Settings.proxy.address) return OnProxyLost(id);

    if (!IsServer()) {
        // The end of other connections, such as one to a facilitator, does not end a client's
        // session.
        if (sender != m_Session.serverAddress) return;
        NetLog("The server has disconnected from the client. Most likely the server has shut down.");
        OnServerDisconnected(id);
    } else if (sender == m_Settings.facilitator.address) {
        ReconnectToFacilitator();
    } else if (sender != m_OldMasterServerAddress && sender != m_OldFacilitatorAddress) {
        // Logged first, as OnClientDisconnected erases the record that the player ID comes from.
        NetLogInfo("A client has disconnected from this server. Player ID %d, IP %s", GetPlayerIDFromAddress(sender),
                   sender);
        OnClientDisconnected(sender);
    }
}

void NetworkManager::OnLocationChange(MasterServerInterface& master, BitStream& fields) {
    // A copy, taken before Relocate changes the address.
    const SystemAddress former = master.GetAddress();
    if (!master.Relocate(fields)) return;

    // Set before the connection is closed, so that OnConnectionEnded can recognise the notice of
    // its end.
    m_OldMasterServerAddress = former;
    m_Peer->CloseConnection(former, true);
    NetLogInfo("Redirecting master server host updates to %s", master.GetAddress());
    NetLogInfo("Changing facilitator location to %s", m_Settings.facilitator.address);
    master.SendHostUpdate();
}

}  // namespace vexil
