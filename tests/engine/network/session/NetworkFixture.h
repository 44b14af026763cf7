#pragma once

#include <gmock/gmock.h>

#include "engine/network/views/NetworkView.h"
#include "tests/engine/network/support/LocalPlayer.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/transport/support/TestNetwork.h"

namespace vexil {

using Lines = std::vector<std::string>;

/// Another player, or any other system, whose every word the test dictates.
class Remote {
public:
    struct Call {
        std::string name;
        net::Bytes payload;
        net::TimeMS timeStamp;
    };

    Remote(net::TestNetwork& network, const char* ip);

    net::NetPeerInterface* operator->() const { return peer.operator->(); }

    void Send(const Fields& message);
    void CallRPC(std::string_view name, const Fields& payload, std::optional<net::TimeMS> timeStamp = {});

    /// The engine's own messages that have come, as zeros and ones, without their time stamps.
    Lines TakeMessages();
    Lines TakeCallNames();

    net::TestPeer& peer;
    SystemAddress address;
    SystemAddress partner;       ///< Whom it sends to.
    bool isBehindProxy = false;  ///< All that it sends asks to be forwarded.
    std::vector<Call> calls;
};

/// The engine with scripts, on a network that runs in memory on a driven clock. The game object "Board" has a `Witness`
/// and a view that sends no state.
class NetworkFixture : public testing::Test {
protected:
    static constexpr NetworkViewID kBoard = NetworkViewID::Scene(1);
    static constexpr auto kSame = Fields::kSame;

    NetworkFixture();

    /// Frames of 10 ms. The default is time enough for a message, its answer and a round of state.
    void Run(int milliseconds = 200);
    /// The scripts' notes since the last call.
    Lines TakeJournal();

    Remote& AddRemote(const char* ip = "127.0.0.1");
    /// One that is connected to that address, and has said nothing yet.
    Remote& AddStranger(const SystemAddress& partner, const char* ip = "127.0.0.1");

    /// Makes the engine a server.
    void Host();
    /// A client of that server. The first gets player ID 1 and the IDs 50 to 149. Its join answer is dropped.
    Remote& AddClient();
    /// Makes the engine a client with player ID 3 and the IDs 100 to 199.
    Remote& JoinServer();

    /// On a new game object, observing its transform.
    NetworkView& AddView(const NetworkViewID& id, std::string_view name = "Thing", Transform* parent = nullptr);
    /// Makes a game object a prefab.
    AssetGUID MakePrefab(GameObject& root);

    /// A call to a view with a mode of 0 to 7.
    static Fields CallTo(const NetworkViewID& id, uint8_t mode) { return Fields().View(id).Mode(mode); }
    /// Without its time stamp: the state of a transform at (x, 0, 0), and a move there.
    static Fields FullState(const NetworkViewID& id, float x);
    static Fields MoveTo(const NetworkViewID& id, float x);

    static float GetX(const Component& component) { return component.FindComponent<Transform>()->GetPosition().x; }
    static void SetX(const Component& component, float x) {
        component.FindComponent<Transform>()->SetLocalPosition({x, 0, 0});
    }

    net::TestNetwork network;
    ScriptTestEngine engine;
    NetworkManager& manager = GetNetworkManager();
    NetworkView& board = AddView(kBoard, "Board");
    SystemAddress address;  ///< The engine's, once it is started.

private:
    std::deque<Remote> m_Remotes;
};

}  // namespace vexil
