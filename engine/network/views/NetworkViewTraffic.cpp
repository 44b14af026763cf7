// What a network view sends and receives: its state, and the calls to its scripts.

#include "engine/animation/Animation.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/calls/PackMonoRPC.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/state/StatePackers.h"
#include "engine/network/views/NetworkView.h"
#include "engine/physics/PhysicsManager.h"

namespace vexil {
namespace {

/// Views of neighbouring IDs share a channel, as they share a datagram. On a channel for all, each datagram that
/// overtakes another would cost every view in that one a round.
net::Delivery LatestOnly(const NetworkViewID& id) {
    // The division groups eight numbers: 16 to 23 all give 2, and 24 starts the next group. The
    // remainder wraps large numbers back into the range of channels.
    constexpr uint32_t kViewsOfOneChannel = 8;
    const auto channel = static_cast<uint8_t>(id.number / kViewsOfOneChannel % net::NUMBER_OF_ORDERED_STREAMS);
    return {net::SendPriority::High, net::ReliabilityKind::UnreliableSequenced, channel};
}

void SendDelta(const PlayerRecord& player, const BitStream& message, net::Delivery delivery) {
    if (!GetNetworkManager().SendToPlayer(player, message, delivery)) {
        NetLogError("%s", player.relayed ? "Failed to send relayed state update" : "Failed to send state update");
    } else if (player.relayed) {
        NetLogFull("Sending state update relay message through proxy, destination is %s", player.address);
    }
}

// Sent in order, as reliable deltas are, because the deltas that follow build on this state.
void SendFullState(const PlayerRecord& player, const BitStream& message) {
    if (!GetNetworkManager().SendToPlayer(player, message, kInOrder)) {
        NetLogError("%s", player.relayed ? "Failed to send relayed initial update" : "Failed to send initial update");
    } else if (player.relayed) {
        NetLogFull("Sending initial state relay message through proxy, destination is %s", player.address);
    }
}

/// Passes on a call that one client has aimed at another.
void Forward(const net::RpcCallContext& call, ViewCallHeader header, BitStream& arguments) {
    NetworkManager& manager = GetNetworkManager();
    if (!manager.IsServer() || !manager.FindPlayerByAddress(call.caller)) {
        return NetLogError("Refused to relay RPC call '%s' for %s", call.functionName, call.caller);
    }

    // The target is removed before the header is written again, so the player who gets the call
    // runs it instead of passing it on. The caller has checked that there is one.
    const int playerID = *std::exchange(header.forwardTo, std::nullopt);
    BitStream payload;
    header.Write(payload);
    // The header has been read off already, so what is left is just the arguments, copied bit for
    // bit.
    payload.WriteFromStream(arguments, arguments.GetUnreadBits());
    manager.RelayRPCToPlayer(call.functionName, payload, playerID);
}

}  // namespace

// Sorts the players into those who can follow a change and those who need everything first, then
// packs once for each group rather than once for each player.
void NetworkView::SendState(const SystemAddress& address, bool broadcast) {
    NetworkManager& manager = GetNetworkManager();
    Recipients upToDate, newcomers;
    for (const PlayerRecord& player : manager.GetPlayers()) {
        // A client means every player it lists. On a server with players A, B and C, a broadcast
        // with A's address means B and C, and without broadcast only A; the group must also be
        // enabled for sending to that player.
        const bool isMeant = !manager.IsServer() || ((player.address != address) == broadcast &&
                                                     manager.IsSendingEnabled(player.address, m_Group));
        const bool hasState = HasInitialStateSent(player.scopeIndex);
        if (isMeant && IsInScope(player.scopeIndex)) {
            if (hasState) {
                upToDate.push_back(player);
            } else if (!player.isBehind) {
                newcomers.push_back(player);
                SetInitialStateSent(player.scopeIndex, true);
            }
        } else if (hasState && UsesDeltas()) {
            // The base moves on without this player, who must then start over.
            SetInitialStateSent(player.scopeIndex, false);
        }
    }

    // False means that the view is gone, so no member may be touched after it.
    if (!upToDate.empty() && !PackAndSend(ID_VIEW_DELTA, upToDate, broadcast)) return;
    if (!newcomers.empty()) PackAndSend(ID_VIEW_FULL_STATE, newcomers, broadcast);
}

// Packs the state once and sends the same message to all the recipients. The time stamp, the
// message ID and the view ID come first, and the state follows them.
bool NetworkView::PackAndSend(uint8_t id, const Recipients& recipients, bool broadcast) {
    BitStream message = BeginMessage(net::ID_TIME_STAMP);
    message.WriteUInt64(net::GetTimeMS());
    message.WriteUInt8(id);
    m_ViewID.Write(message);

    // The serializer must outlive the view, should a script destroy that, so it works on copies.
    const bool isDelta = id == ID_VIEW_DELTA;
    // A full state is packed against an empty base, so it can be read without any earlier message.
    const std::vector<uint8_t> base = isDelta ? m_LastSentState : std::vector<uint8_t>();
    std::vector<uint8_t> record;
    StateSerializer serializer(message, UsesDeltas() ? &record : nullptr, base, StateSerializer::kWriting);

    // Looks the view up again after the packer has run, where the raw `this` might point to a
    // destroyed object.
    const PPtr<NetworkView> self = this;
    Component* observed = m_Observed.Dereference();
    if (observed && !SerializeComponent(*observed, serializer, {.viewID = m_ViewID})) {
        NetLogError(GetInstanceID(),
                    "Network View synchronization of a %s is not supported. Pack its state from a script instead.",
                    observed->GetClassName());
    }
    if (!self.GetIfLoaded()) return false;
    // Nobody gets this message, so the readers keep their base and the sender must keep its own.
    // Without deltas, writing any value counts as a change, so only an empty state is held back
    // here.
    if (isDelta && !serializer.HasChanged()) return true;

    const char* onOrOff = broadcast ? "on" : "off";
    if (isDelta) {
        for (const PlayerRecord& player : recipients) {
            if (!player.isBehind) {
                SendDelta(player, message, UsesDeltas() ? kInOrder : LatestOnly(m_ViewID));
            } else if (UsesDeltas()) {
                // This player misses a change that later deltas will take for granted, so a full
                // state must come first. In the unreliable mode the next message holds everything,
                // and skipping one does no harm.
                SetInitialStateSent(player.scopeIndex, false);
            }
        }
        NetLogFull("Sending generic state update, broadcast %s, view ID '%s'\n", onOrOff, m_ViewID);
    } else {
        for (const PlayerRecord& player : recipients) SendFullState(player, message);
        NetLogFull("Sending generic initial state update, broadcast %s, view ID '%s'\n", onOrOff, m_ViewID);
    }
    // Replaced only after packing, since the delta had to be compared with the old state. Without
    // deltas the record is empty, and so is this.
    m_LastSentState = std::move(record);
    return true;
}

// Mirrors PackAndSend: the same choice of base and record, and the same packer, now reading. The
// new base is stored only if the view still exists and the message was complete.
void NetworkView::ReceiveState(BitStream& stream, const NetworkMessageInfo& info, uint8_t id, bool mayApply) {
    const bool isDelta = id == ID_VIEW_DELTA;
    // A delta says only what differs from a base, and until a full state has come there is none.
    if (isDelta && UsesDeltas() && !m_InitialStateReceived) {
        return NetLogError(
            GetInstanceID(),
            "Received state update for view ID %s but no initial state has ever been sent. Ignoring message.\n",
            m_ViewID);
    }

    Component* observed = m_Observed.Dereference();
    // Only a script can read what a script has packed, and this one is not to be called.
    const auto* script = ObjectCast<MonoBehaviour>(observed);
    if (script && !(mayApply && script->IsAwake())) return;

    const std::vector<uint8_t> base = isDelta ? m_LastReceivedState : std::vector<uint8_t>();
    std::vector<uint8_t> record;
    StateSerializer serializer(stream, UsesDeltas() ? &record : nullptr, base, StateSerializer::kReading);
    // The packer still reads every value when this is off, so the record is filled just the same.
    serializer.SetMayApply(mayApply);

    // A joint is at rest where its bodies are when it is made, which the state may change.
    GetPhysicsManager().MakeNewJoints();
    const PPtr<NetworkView> self = this;
    if (!observed) {
        NetLog("Receiving state for an object whose network view exists but the observed object no longer exists");
    } else if (!SerializeComponent(*observed, serializer, info)) {
        NetLogError(GetInstanceID(),
                    "Network View synchronization error. Received packet but the observed class is not supported as a "
                    "synchronization type");
    }
    // Checked before anything else, since even the log lines below read members of the view.
    if (!self.GetIfLoaded()) return;
    if (!serializer.IsOk()) {
        return NetLogError(GetInstanceID(), "Received an incomplete state update for view ID %s", m_ViewID);
    }

    NetLogFull("Received state update for view ID %s\n", m_ViewID);
    // Without deltas every message holds the whole state, so any of them counts as the initial
    // one.
    m_InitialStateReceived |= !isDelta || !UsesDeltas();
    m_LastReceivedState = std::move(record);
}

void NetworkView::CatchUp(LevelStates& states, const NetworkMessageInfo& info, bool mayApply) {
    // In the unreliable mode all comes again anyway, and only a script can read what a script has packed.
    const Component* observed = m_Observed.Dereference();
    if (!UsesDeltas() || !observed || ObjectCast<MonoBehaviour>(observed)) return;
    if (std::optional<BitStream> state = states.Take(m_ViewID, ObjectCast<Animation>(observed) != nullptr)) {
        // Handled as a full state, so it needs no base, and once read in full it lets the deltas
        // that follow be accepted.
        ReceiveState(*state, info, ID_VIEW_FULL_STATE, mayApply);
    }
}

// Settles first whether the call is for this peer at all, then whether the view and its group
// accept it, then relays it, and runs it last.
void NetworkView::ReceiveRPC(const net::RpcCallContext& call) {
    const std::string_view name = call.functionName;
    BitStream payload(call.arguments.Bytes());
    ViewCallHeader header;
    if (!header.Read(payload)) return NetLogError("Received an incomplete RPC '%s' from %s", name, call.caller);

    NetLogFull("Received RPC '%s'- mode %d - sender %s", name, header.mode.target, call.caller);
    NetworkManager& manager = GetNetworkManager();
    // Comes before the search for the view, so a call can be passed on even if this peer does not
    // have that view.
    if (header.forwardTo && *header.forwardTo != manager.GetOwnPlayerID()) return Forward(call, header, payload);

    NetworkView* view = manager.FindNamedView(header.viewID);
    if (!view) {
        return NetLogError("Could't invoke RPC function '%s' because the networkView '%s' doesn't exist", name,
                           header.viewID);
    }
    // Stands before the relay, so a disabled group stops the call for the other players as well.
    if (!manager.IsReceivingEnabled(call.caller, view->m_Group)) {
        return NetLogInfo("RPC %s is ignored since the group of the network view is disabled.", name);
    }

    const NetworkViewID id = view->m_ViewID;
    // Done before the check below, because a view that is disabled here may well be enabled on
    // other peers.
    manager.RelayAndBuffer(name, header.mode, id, view->m_Group, call.timeStamp, call.caller, payload);
    if (!view->IsAddedToManager()) {
        return NetLogInfo("RPC %s is not run since the network view is disabled or inactive.", name);
    }
    // Nothing may use the view after this, since the scripts that are called may destroy it.
    InvokeRPCOnScripts(*view->GetGameObject(), name, payload, manager.DescribeMessage(call.timeStamp, call.caller, id),
                       view->GetInstanceID());
}

}  // namespace vexil
