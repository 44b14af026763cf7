/*
 * Sets up the engine and lets tests play the network partners of its manager by hand. A Remote is
 * a bare peer that sends hand-made messages and records what it gets; the fixture joins it to the
 * manager as a client, as the server or without any greeting. Run steps network and engine
 * together. Messages, calls and journal are emptied as they are taken, and Host, AddClient and
 * JoinServer leave the journal empty for the test.
 */
#include "tests/engine/network/session/NetworkFixture.h"

#include "base/text/Strings.h"
#include "engine/animation/AnimationClasses.h"
#include "engine/animation/AnimationManager.h"
#include "engine/input/InputManager.h"
#include "engine/network/NetworkClasses.h"
#include "engine/network/state/StatePackers.h"
#include "engine/physics/PhysicsClasses.h"

namespace vexil {
namespace {

void UseClasses() {
    UseClass<InputManager>();
    UsePhysicsClasses();
    UseAnimationClasses();
    UseNetworkClasses();
}

// Serves both directions: when reading, the script's variable is overwritten in place. False means
// that the stream has no serializer bound to it.
MonoBoolean SerializeIntForScript(MonoObject* stream, int32_t* value) {
    StateSerializer* serializer = GetBoundSerializer(stream);
    if (serializer) serializer->SerializeInt(*value);
    return serializer != nullptr;
}

}  // namespace

Remote::Remote(net::TestNetwork& network, const char* ip) : peer(network.MakePeer()) {
    peer->SetIncomingConnectionLimit(8);
    EXPECT_TRUE(peer->Start(8, {.host = ip}));
    // Known only once the peer has started and its socket is bound.
    address = peer->GetSocket()->boundAddress;
    for (const char* name : {"Say", "Number", kInstantiateRPC, kDestroyRPC, kReceiveViewIDBatchRPC}) {
        // The handlers hold this, so a Remote must not move once it is built.
        peer->RegisterRPC(name, [this](const net::RpcCallContext& call) {
            calls.push_back({std::string(call.functionName), net::ToBytes(call.arguments.Bytes()), call.timeStamp});
        });
    }
}

void Remote::Send(const Fields& message) {
    peer->SendStream(isBehindProxy ? Fields().Byte(133).Append(message).stream : message.stream, {}, partner);
}

void Remote::CallRPC(std::string_view name, const Fields& payload, std::optional<net::TimeMS> timeStamp) {
    peer->CallRPCStreamEx(name, &payload.stream, partner, {.timeStamp = timeStamp},
                          isBehindProxy ? net::RelayPrefix{133, partner} : net::RelayPrefix{});
}

Lines Remote::TakeMessages() {
    Lines messages;
    for (const net::PacketPtr& packet : std::exchange(peer.received, {})) {
        // The network library's own messages lie below this ID and are left out.
        if (net::GetMessageID(packet->data) < net::ID_FIRST_FREE) continue;
        // The text has one character for each bit, so cutting kTimeStampBytes * 8 of them leaves
        // the message as it would be without a stamp.
        const size_t stampBits = packet->data[0] == net::ID_TIME_STAMP ? net::kTimeStampBytes * 8 : 0;
        messages.push_back(net::ToText(packet->data.Bits()).substr(stampBits));
    }
    return messages;
}

Lines Remote::TakeCallNames() {
    Lines names;
    for (const Call& call : std::exchange(calls, {})) names.push_back(call.name);
    return names;
}

NetworkFixture::NetworkFixture() : engine(UseClasses) {
    mono_add_internal_call("Counter::Serialize", reinterpret_cast<const void*>(SerializeIntForScript));
    engine.steps.afterUpdate = [] { GetAnimationManager().Update(); };
    // Keeps the board from sending states among those that a test expects.
    board.SetStateSynchronization(StateSynchronization::kOff);
    engine.AddScript("Witness", board.GetGameObject());
    TakeJournal();
}

void NetworkFixture::Run(int milliseconds) {
    // The network moves first, so the frame finds the packets of its own 10 ms. The length is
    // rounded up: Run(15) makes two steps.
    for (; milliseconds > 0; milliseconds -= 10) {
        network.clock.Run(10);
        engine.RunFrames(1, 0.01);
    }
}

Lines NetworkFixture::TakeJournal() {
    return SplitString(CallScript("Journal", "Take"), '\n');
}

Remote& NetworkFixture::AddRemote(const char* ip) {
    return m_Remotes.emplace_back(network, ip);
}

Remote& NetworkFixture::AddStranger(const SystemAddress& partner, const char* ip) {
    Remote& stranger = AddRemote(ip);
    stranger.partner = partner;
    ConnectTo(*stranger.operator->(), partner);
    Run();
    EXPECT_TRUE(stranger->IsConnected(partner));
    return stranger;
}

void NetworkFixture::Host() {
    address = StartServer();
    TakeJournal();
}

Remote& NetworkFixture::AddClient() {
    Remote& client = AddStranger(address);
    client.Send(Fields().Byte(131).Int(1));
    Run();
    // The host must answer the greeting exactly once; the answer is removed so that it does not
    // turn up in TakeMessages.
    EXPECT_EQ(std::erase_if(client.peer.received, [](const auto& packet) { return packet->data[0] == 129; }), 1u);
    TakeJournal();
    return client;
}

Remote& NetworkFixture::JoinServer() {
    Remote& server = AddRemote();
    server.partner = address = StartPeer();
    manager.ConnectToServer("127.0.0.1", server.address.port);
    Run();
    // The greeting of AddClient with the roles swapped: 131 comes from the manager, and the Remote
    // answers with 129.
    EXPECT_EQ(server.TakeMessages(), Lines{Fields().Byte(131).Int(1).ToText()});
    server.Send(Fields().Byte(129).Int(1).Int(0).Int(3).Int(50).Int(2).Int(2).Int(3));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnConnectedToServer"});
    return server;
}

NetworkView& NetworkFixture::AddView(const NetworkViewID& id, std::string_view name, Transform* parent) {
    NetworkView& view = engine.Spawn<NetworkView>(name, parent);
    view.SetViewID(id);
    return view;
}

AssetGUID NetworkFixture::MakePrefab(GameObject& root) {
    constexpr AssetGUID kAsset{{1, 2, 3, 0xFFFFFFFF}};
    for (std::vector<Transform*> left{root.FindComponent<Transform>()}; !left.empty();) {
        Transform& transform = *left.back();
        left.pop_back();
        // The loop reaches the root and every descendant, so no part of the prefab stays active
        // beside its copies.
        transform.GetGameObject()->DeactivateComponents();
        for (size_t i = 0; i < transform.GetChildCount(); ++i) left.push_back(transform.GetChild(i));
    }
    manager.AddPrefab(kAsset, &root);
    return kAsset;
}

Fields NetworkFixture::FullState(const NetworkViewID& id, float x) {
    // Counts from a base of zeros: an x of 0 goes as no change, while the four ones at the end are
    // always sent.
    const auto changeOfX = x != 0 ? std::optional(x) : kSame;
    return Fields().Byte(128).View(id).Changes({changeOfX, kSame, kSame, kSame, kSame, kSame, 1, 1, 1, 1});
}

Fields NetworkFixture::MoveTo(const NetworkViewID& id, float x) {
    // One change and nine zero bits cover the same ten values as FullState.
    return Fields().Byte(127).View(id).Changes({x}).Bits("000000000");
}

}  // namespace vexil
