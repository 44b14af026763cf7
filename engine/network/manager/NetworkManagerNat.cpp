// Reaching a server behind a NAT router: through the facilitator, or at an address on the same side of the router.

#include "engine/network/NetworkLog.h"
#include "engine/network/NetworkMessages.h"
#include "engine/network/manager/NetworkManager.h"

namespace vexil {
namespace {

// Connects a client to a server that it cannot simply address, either by a punch-through with the
// facilitator's help or by waiting for a pong from the same side of the router. SetNatTarget has
// to come first for a punch-through, since OnFacilitatorConnected uses its GUID and
// OnPunchthroughEnded its password. For the other way, AwaitNatPong notes the addresses that may
// answer, OnPong joins the first that does, and CheckNatPongTimeout gives up after this many
// seconds.
constexpr int64_t kPongTimeoutSeconds = 5;

}  // namespace

void NetworkManager::SetNatEnabled(bool enabled) {
    if (enabled) {
        // The peer gets a pointer to the member and not a copy, so the member has to last while it
        // is plugged in.
        m_Peer->AddPlugin(&m_NatClient);
    } else {
        m_Peer->RemovePlugin(&m_NatClient);
    }
}

void NetworkManager::SetNatTarget(const net::NetGUID& server, const std::string& password) {
    m_NatTargetGUID = server;
    m_Session.connectPassword = password;
}

// The facilitator.

SystemAddress NetworkManager::ResolveFacilitatorAddress(bool resolve) {
    // A failed lookup is only logged, and the caller gets the address as it stands.
    if (resolve && !m_Settings.facilitator.Resolve()) {
        NetLogError(
            "Cannot resolve facilitator address, make sure you are connected to the internet before attempting "
            "operations which require access to the facilitator (like connection testing) or set the address to "
            "something accessible to you.");
    }
    return m_Settings.facilitator.address;
}

void NetworkManager::ChangeFacilitator(const SystemAddress& address) {
    if (address == m_Settings.facilitator.address) return;
    // The old address is kept so that OnConnectionEnded does not take the end of this connection
    // for a client that left.
    m_OldFacilitatorAddress = std::exchange(m_Settings.facilitator.address, address);

    // Asked first, because the peer's thread may act on the closing at any moment.
    const bool wasConnected = m_Peer->IsConnected(m_OldFacilitatorAddress);
    m_Peer->CloseConnection(m_OldFacilitatorAddress, true);
    // Without a former connection only the address changes, and nothing is opened to the new one.
    if (wasConnected && !ConnectTo(*m_Peer, address)) {
        NetLogError("Internal problem connecting to new facilitator address");
    }
}

void NetworkManager::OnFacilitatorConnected() {
    const SystemAddress& facilitator = m_Settings.facilitator.address;
    NetLogInfo("Connected to facilitator at %s\n", facilitator);
    m_NatClient.SetFacilitator(facilitator);
    // The client plugin knows its facilitator by now, which is all that a server needs. Only a
    // peer without a role goes on to open the way to a target.
    if (m_Session.role != NetworkRole::kNone) return;

    NetLogInfo("Doing NAT punch through to %s using %s\n", m_NatTargetGUID, facilitator);
    m_NatClient.OpenNAT(m_NatTargetGUID, facilitator);
}

void NetworkManager::ReconnectToFacilitator() {
    // Success means that the attempt is under way. Its outcome arrives later as a notice.
    if (ConnectTo(*m_Peer, m_Settings.facilitator.address)) {
        NetLog("Connection lost to NAT facilitator, reconnecting.\n");
    } else {
        NetLogError("Failed to reconnect to NAT facilitator at %s\n", m_Settings.facilitator.address);
    }
}

// The outcome of a punch-through.

bool NetworkManager::OnNatRefusal(IncomingMessage& message, const SystemAddress& sender) {
    net::NetGUID target;
    // A refusal from any other sender, or one without a GUID, counts as unhandled and is logged as
    // such by ProcessNetwork.
    if (sender != m_Settings.facilitator.address || !message.fields.ReadGUID(target)) return false;

    switch (message.id) {
        case net::ID_NAT_TARGET_NOT_CONNECTED:
            NetLogError("NAT target %s not connected to NAT facilitator %s\n", target, sender);
            break;
        case net::ID_NAT_TARGET_UNRESPONSIVE: NetLogError("NAT target %s does not respond\n", target); break;
        case net::ID_NAT_CONNECTION_TO_TARGET_LOST: NetLogError("Connection to target %s lost\n", target); break;
        // HandleNotice passes on four IDs, so this is ID_NAT_ALREADY_IN_PROGRESS.
        default: NetLogError("NAT target %s is already being contacted\n", target);
    }
    // A refusal can take seconds, and by then the player may have turned to another host.
    if (target == m_NatTargetGUID && m_Session.role == NetworkRole::kNone) {
        BroadcastNetworkMessage(messages::kOnFailedToConnect, message.id);
    }
    return true;
}

void NetworkManager::OnPunchthroughEnded(const net::Packet& packet, IncomingMessage& message) {
    const SystemAddress& other = packet.systemAddress;
    // Starts at 0, so a message without this byte is treated as one for the accepting side, which
    // opens no connection.
    uint8_t isInitiator = 0;
    message.fields.ReadUInt8(isInitiator);
    if (isInitiator && m_Session.role != NetworkRole::kNone) return;  // The player has joined another server meanwhile.

    if (message.id == net::ID_NAT_PUNCHTHROUGH_FAILURE) {
        // The accepting side asked for nothing, so its failure is logged but not broadcast.
        if (!isInitiator) return NetLogError("Receiving NAT punchthrough attempt from target %s failed\n", packet.guid);
        NetLogError("Initiating NAT punchthrough attempt to target %s failed\n", packet.guid);
        return BroadcastNetworkMessage(messages::kOnFailedToConnect, message.id);
    }

    if (!isInitiator) return NetLogInfo("Successfully accepted NAT punchthrough connection from %s\n", other);
    NetLogInfo("Successfully performed NAT punchthrough to %s\n", other);
    // Not ConnectToServer, which would unplug the NAT client and might go by way of the proxy.
    ConnectDirectly(other.ToString(false), other.port, m_Session.connectPassword);
}

// A server behind the same router.

void NetworkManager::AwaitNatPong(std::vector<SystemAddress> targets) {
    m_Session.natPongTargets = std::move(targets);
    // Each new list starts the wait afresh.
    m_Session.natPongStart = GetNetworkSeconds();
}

void NetworkManager::OnPong(const SystemAddress& sender) {
    NetLog("Received pong from %s", sender);
    // Anyone can send a pong, and the server that is joined learns the password.
    if (std::ranges::count(m_Session.natPongTargets, sender) == 0) return;

    // ConnectToServer empties the list first, so pongs from the other targets are ignored
    // afterwards.
    ConnectToServer(sender.ToString(false), sender.port, m_Session.connectPassword);
}

void NetworkManager::CheckNatPongTimeout() {
    // An empty list means that no pong is awaited. A wait begun at second 100 still goes on at 105
    // and is over at 106.
    if (m_Session.natPongTargets.empty() || GetNetworkSeconds() - m_Session.natPongStart <= kPongTimeoutSeconds) return;

    // Emptied before the broadcast, so the failure is told once, and a new wait begun in answer to
    // it is not wiped out.
    m_Session.natPongTargets.clear();
    NetLogError("Unable to connect internally to NAT target(s), no response.");
    BroadcastNetworkMessage(messages::kOnFailedToConnect, kNatTargetSilent);
}

}  // namespace vexil
