// By these calls, scripts play with friends. They do the same for the host, for who has joined him, and for who plays
// alone.

#include "engine/network/calls/PackMonoRPC.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/views/NetworkView.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scripting/bindings/GameCalls.h"
#include "transport/text/StringCompressor.h"

namespace vexil {

/// To the host or, from there, to all others.
void Send(const char* name, const BitStream& call) {
    GetNetworkManager().BroadcastRPC(name, call, net::SendPriority::High, {}, net::GetTimeMS(), {});
}

/// What scripts here are told of what this player does himself.
NetworkMessageInfo DescribeOwn(const NetworkViewID& id = {}) {
    return {static_cast<double>(net::GetTimeMS()) / 1000, GetNetworkManager().GetOwnPlayerID(), id};
}

/// The host keeps a buffered call for whoever joins later.
void Call(NetworkView& view, const std::string& name, const BitStream& arguments, RPCMode mode, int player) {
    NetworkManager& manager = GetNetworkManager();
    const NetworkViewID id = view.GetViewID();
    const bool isToOne = mode.target == RPCTarget::kOnePlayer;
    // A call to the host needs no network if this machine is the host or plays alone.
    const bool isForMeAlone =
        isToOne ? player == manager.GetOwnPlayerID() : mode.target == RPCTarget::kServer && !manager.IsClient();
    if (isToOne || mode.target == RPCTarget::kServer) mode.isBuffered = false;  // Whoever joins later is neither.

    BitStream call;
    // A client names the addressee for the host, which has to pass the call on. The host picks the
    // recipient itself below, so its header has none.
    ViewCallHeader{id, mode, manager.IsClient() ? std::optional(player) : std::nullopt}.Write(call);
    call.WriteBits(arguments.Bits());
    if (isToOne && !isForMeAlone && manager.IsServer()) {
        manager.RelayRPCToPlayer(name, call, player);
    } else if (!isForMeAlone) {
        manager.BroadcastRPC(name, call, net::SendPriority::High, {}, net::GetTimeMS(), view.GetGroup());
        // A client leaves this to the host, which learns of the wish from the mode in the header.
        if (mode.isBuffered && manager.IsServer()) {
            manager.AddToRPCBuffer(name, kServerPlayerID, id, view.GetGroup(), call);
        }
    }
    // A call for the others ends here. What goes on is for this player alone or for all, and
    // scripts get the bare arguments, without the header.
    if (!isForMeAlone && mode.target != RPCTarget::kAll) return;
    InvokeRPCOnScripts(*view.GetGameObject(), name, arguments, DescribeOwn(id), view.GetInstanceID());
}

/// The next of this player's own.
NetworkViewID TakeViewID() {
    NetworkManager& manager = GetNetworkManager();
    ViewIDAllocator& ids = manager.GetViewIDAllocator();
    std::vector<ViewIDAllocator::Range>& free = ids.GetFreeRanges();
    if (free.empty() && manager.IsServer()) {
        const uint32_t size = ids.GetBatchSize();
        // With a batch size of 100, batch 2 would give the 99 numbers from 201 to 299.
        free.push_back({ids.AllocateBatch(kServerPlayerID) * size + 1, size - 1});  // Number 0 is none.
    }
    // Without a player number, as when playing alone, the ID stays empty.
    if (manager.GetOwnPlayerID() == kNoPlayer) return {};
    if (free.empty()) throw std::runtime_error("A friend can create 100 views at once. The host can create more");

    const uint32_t number = free.front().first++;
    if (--free.front().count == 0) {
        free.erase(free.begin());
        // A client asks as soon as a range is used up, since the answer takes time. The host makes
        // its next batch above when it needs one.
        if (manager.IsClient()) Send(kRequestViewIDBatchRPC, {});
    }
    return NetworkViewID::Allocated(number);
}

// Writes an order, sends it, and then carries out the same bytes here, so that the object gets the
// same place and view IDs here and there.
GameObject* Create(GameObject& prefab, const Vector3f& place, const Quaternionf& turn) {
    NetworkManager& manager = GetNetworkManager();
    const std::optional<AssetGUID> asset = manager.FindPrefabGUID(&prefab);
    if (!asset) throw std::runtime_error("The project's m_AssetToPrefab lacks this prefab");

    BitStream order;
    // This machine reads the fields back below with InstantiateFromStream, so their order and
    // types must stay as that method expects them.
    order.WriteUInt32(0);  // The group.
    for (const uint32_t word : asset->data) order.WriteUInt32(word);
    order.WriteUInt8(Instantiation::kWholeGameObject);
    for (const float value : {place.x, place.y, place.z, turn.x, turn.y, turn.z, turn.w}) {
        order.WriteFloatBigEndian(value);
    }
    const size_t viewCount = CollectViewIDs(*prefab.FindComponent<Transform>()).size();
    order.WriteUInt32(static_cast<uint32_t>(viewCount));
    // If the IDs run out, this throws before the order is sent, so that no one is left with half
    // an object.
    for (size_t i = 0; i < viewCount; ++i) TakeViewID().Write(order);

    Send(kInstantiateRPC, order);
    // The host keeps it for those who join later.
    if (manager.IsServer()) manager.AddToRPCBuffer(kInstantiateRPC, kServerPlayerID, {}, 0, order);
    return ObjectCast<GameObject>(manager.InstantiateFromStream(order, DescribeOwn()));
}

void Remove(NetworkView& view) {
    BitStream order;
    view.GetViewID().Write(order);
    Send(kDestroyRPC, order);
    GetNetworkManager().BufferDestruction(view.GetViewID());
    DestroyObjectDelayed(view.GetGameObject());
}

/// For the host, when a player has left.
void RemoveAllOf(int player) {
    NetworkManager& manager = GetNetworkManager();
    // Gathered first, so that the removals do not disturb the walk through the manager's views.
    std::vector<NetworkView*> views;
    for (NetworkView& view : manager.GetViews().all) {
        const NetworkViewID id = view.GetViewID();
        const bool isOfPrefab = id.number == 0;
        if (!isOfPrefab && manager.GetViewIDOwner(id) == player) views.push_back(&view);
    }
    for (NetworkView* view : views) Remove(*view);
}

void Leave() {
    GetNetworkManager().CloseSession(500, true);
}

/// By which others in the same network reach this machine. Without a network, only this machine itself does.
std::string GetAddress() {
    for (size_t i = 0; i < net::kMaxLocalAddresses; ++i) {
        const SystemAddress address = GetNetworkManager().GetPeer().GetInternalAddress({}, i);
        // The first that fits is taken, even if the machine has several.
        if (address.IsAssigned() && address.ip != SystemAddress::kLoopbackIp)
            return address.ToString(/*withPort=*/false);
    }
    return "127.0.0.1";
}

const GameCalls kSharedCalls("Shared", [](InternalCalls& calls) {
    calls.Add("Host", [](int port, int friends) {
        Leave();
        NetworkManager& manager = GetNetworkManager();
        manager.GetPeer().SetIncomingConnectionLimit(friends);
        // If the peer does not start, as when the port is in use, no session begins and the answer
        // is false. Leave has ended an earlier one.
        if (manager.GetPeer().Start(friends, {.port = static_cast<uint16_t>(port)})) manager.BeginServerSession();
        return manager.IsServer();
    });
    calls.Add("Join", [](const std::string& address, int port) {
        Leave();
        NetworkManager& manager = GetNetworkManager();
        // One connection is enough, as a client talks to the host alone.
        return manager.GetPeer().Start(1) && manager.ConnectToServer(address, port) == 0;
    });
    calls.Add<&Leave>("Leave");
    calls.Add<&GetAddress>("GetAddress");
    calls.Add("IsHost", [] { return !GetNetworkManager().IsClient(); });
    calls.Add("IsMine", [](NetworkView& view) {
        NetworkManager& manager = GetNetworkManager();
        // Who plays alone has no player number and owns everything.
        return manager.GetOwnPlayerID() == kNoPlayer || manager.IsViewIDMine(view.GetViewID());
    });
    calls.Add("Call", [](NetworkView& view, const std::string& method, const std::string& words, RPCTarget to,
                         bool isBuffered, int player) {
        BitStream arguments;
        // The words are the sole argument, so scripts pack what they need into one string.
        net::StringCompressor::Reference()->EncodeString(words, 0, arguments);
        Call(view, method, arguments, {to, isBuffered}, player);
    });
    calls.Add<&Create>("Create");
    calls.Add<&Remove>("Remove");
    calls.Add<&RemoveAllOf>("RemoveAllOf");
});

}  // namespace vexil
