#include <gmock/gmock.h>

#include "tests/base/WaitUntil.h"
#include "tests/engine/network/processes/PlayerProcess.h"
#include "tests/engine/network/support/ServerDoubles.h"
#include "transport/NetPeerFactory.h"

namespace vexil {
namespace {

using testing::ElementsAre;

/// Three players in processes of their own, and the master server in this one. Nothing here depends on how long
/// anything takes: each step waits for what the one before must cause.
class Processes : public testing::Test {
protected:
    Processes() {
        m_Peer->SetIncomingConnectionLimit(8);
        m_Peer->SetTimeout(600'000);
        EXPECT_TRUE(m_Peer->Start(8, {.host = "127.0.0.1"}));
    }

    std::string GetMasterPort() const { return std::to_string(m_Peer->GetSocket()->boundAddress.port); }

    /// Throws, which ends the test, if the note never comes.
    void Await(PlayerProcess& player, const std::string& note) {
        const bool hasCome = WaitUntil([&] {
            while (const net::PacketPtr packet = m_Peer->Receive()) m_Master.OnPacket(*packet);
            return player.HasNoted(note);
        });
        if (!hasCome) throw std::runtime_error("no \"" + note + "\" in:\n" + player.GetOutput());
    }

    void FindAndJoin(PlayerProcess& client) {
        client.Tell("search " + GetMasterPort());
        Await(client, "OnMasterServerEvent 4");
        client.Tell("join 0");
        Await(client, "OnConnectedToServer");
    }

    PlayerProcess server, first, late;

private:
    net::PeerPtr m_Peer = net::NetPeerFactory::CreatePeer();
    MasterServerDouble m_Master{*m_Peer};
};

TEST_F(Processes, AServerAndTwoClientsPlayTogether) {
    server.Tell("host " + GetMasterPort());
    Await(server, "OnMasterServerEvent 3");
    FindAndJoin(first);
    Await(server, "OnPlayerConnected 1");
    EXPECT_NE(server.GetNotes("rolls"), first.GetNotes("rolls")) << "each game has its own random numbers";

    // State flows from the owner, and calls from anyone.
    server.Tell("move 5 Buoy");
    Await(first, "Buoy at 5");
    // Both go on to the next level, each by itself.
    for (const char* command : {"enter 1", "move 6 Buoy"}) server.Tell(command);
    Await(first, "Buoy at 6");
    first.Tell("enter 1");
    Await(first, "OnLevelWasLoaded 1");
    server.Tell("move 7 Buoy");
    Await(first, "Buoy at 7");
    for (const char* command : {"say 6 kept", "say 2 fleeting", "launch", "move 7 Ship(Clone)", "move 2 Sail"}) {
        first.Tell(command);
    }
    for (const char* note : {"Ship(Clone) made by 1", "Ship(Clone) at 7", "Sail at 2"}) Await(server, note);
    EXPECT_THAT(server.GetNotes("says"), ElementsAre("1 says kept", "1 says fleeting"));

    // A late joiner catches up. It hears everything through the server, and so takes that for the sender.
    FindAndJoin(late);
    for (const char* note : {"Buoy at 7", "Sail made by 0", "Ship(Clone) at 7", "Sail at 2"}) Await(late, note);
    for (const char* command : {"say 0 secret", "whisper 2 psst", "move 9 Ship(Clone)"}) first.Tell(command);
    Await(late, "Ship(Clone) at 9");
    EXPECT_THAT(late.GetNotes("says"), ElementsAre("0 says kept", "0 says psst"));

    first.Tell("sink 0 Sail");
    for (PlayerProcess* player : {&server, &first, &late}) Await(*player, "Sail is gone");

    // A call sends one alone to another level and back.
    late.Tell("order 1 0");
    Await(first, "OnLevelWasLoaded 0");
    server.Tell("move 3 Buoy");
    Await(late, "Buoy at 3");
    // It has been in that level before, so another note must tell that it is back.
    for (const char* command : {"order 1 1", "whisper 1 back"}) late.Tell(command);
    Await(first, "0 says back");
    server.Tell("move 4 Buoy");
    Await(first, "Buoy at 4");

    // The others play on without one that dies. The call gives the server something to miss an answer to.
    first.Kill();
    server.Tell("stop-waiting-for 1");
    server.Tell("say 1 anyone");
    Await(server, "OnPlayerDisconnected 1");
    late.Tell("say 0 here");
    Await(server, "2 says here");

    EXPECT_TRUE(late.Quit()) << late.GetOutput();
    EXPECT_TRUE(server.Quit()) << server.GetOutput();
}

}  // namespace
}  // namespace vexil
