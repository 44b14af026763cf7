/*
 * Follows a session from the first request to join until its end, with the engine as server and as
 * client. Remotes send raw messages, `Run` lets frames handle them, and the scripts' journal, the
 * manager's state and the log show what came of it. In the messages, 131 asks to join and 129
 * answers with a player ID, a batch size and a list of batches; batch n of size 50 begins at view
 * ID 50 * n. Several tests pass time without a frame, so that events which normally come apart are
 * handled together.
 */
#include <filesystem>

#include "engine/assets/PersistentManager.h"
#include "engine/assets/TransferUtility.h"
#include "engine/assets/loading/PreloadLevelOperation.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/host/QuitRequest.h"
#include "engine/network/servers/MasterServerInterface.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "tests/engine/network/session/NetworkFixture.h"

namespace vexil {
namespace {

using Session = NetworkFixture;

/// Its threads and its open files, sockets among them.
std::pair<ptrdiff_t, ptrdiff_t> CountProcessResources() {
    // Reading the folder opens a file itself. That adds one to both counts of files, so they can
    // still be compared.
    const auto count = [](const char* folder) {
        return std::distance(std::filesystem::directory_iterator(folder), {});
    };
    return {count("/proc/self/task"), count("/proc/self/fd")};
}

TEST(UnusedNetwork, OpensNoSocketAndStartsNoThread) {
    ScriptTestEngine engine;
    const auto before = CountProcessResources();
    NetworkManager manager;
    MasterServerInterface master;
    manager.ProcessNetwork();
    master.ProcessNetwork();
    // A thread that an earlier test has joined may leave the kernel's list meanwhile.
    EXPECT_THAT(CountProcessResources(), testing::Pair(testing::Le(before.first), before.second));
}

TEST_F(Session, SettingsAndViewsAreStoredInThisOrder) {
    // Each value becomes four bytes, the lowest first.
    const auto words = [](std::initializer_list<int64_t> values) {
        net::Bytes bytes;
        for (const int64_t value : values) bytes = net::operator+(bytes, net::LittleEndian(value, 4));
        return bytes;
    };
    // A reference takes two words.
    GameObject& owner = *board.GetGameObject();
    const InstanceID id = owner.GetInstanceID();
    manager.SetDebugLevel(2);
    manager.AddPrefab({{0x80000000, 0, 0, 0}}, nullptr);
    manager.AddPrefab({{1, 2, 3, 4}}, &owner);

    std::vector<uint8_t> stored;
    WriteObjectToVector(manager, stored);
    // The entry added last comes first: prefabs are stored in the order of their GUIDs, compared
    // without a sign. With a sign, 0x80000000 would be negative and stand before 1. Its missing
    // object is stored as two zeros.
    EXPECT_EQ(stored, words({2, std::bit_cast<int32_t>(15.0f), 2, 1, 2, 3, 4, id, 0, 0x80000000, 0, 0, 0, 0, 0}));

    ReadObjectFromVector(manager, words({0, 0, 1, 9, 9, 9, 9, id, 0}));
    manager.AwakeAfterLoad(AwakeMode::kLoaded);
    // Reading replaces the list. The same object was known under 1, 2, 3, 4 before.
    EXPECT_EQ(manager.FindPrefabGUID(&owner), (AssetGUID{{9, 9, 9, 9}}));

    board.SetViewID(NetworkViewID::Scene(5, 3));
    WriteObjectToVector(board, stored);
    // The 3 given to `Scene` is not among the stored words; the 5 is.
    EXPECT_EQ(stored, words({id, 0, 1, 0, owner.FindComponent<Transform>()->GetInstanceID(), 0, 5, 1}));
}

TEST_F(Session, APrefabThatOnlyTheListNamesIsUnloaded) {
    PersistentManager persistent;
    GameObject& prefab = *AddView({}, "Prefab").GetGameObject();
    MakePrefab(prefab);
    prefab.SetPersistent(true);
    // A reference that does not keep its object loaded, so it can tell whether the collection has
    // taken the prefab away.
    const PPtr<GameObject> reference = &prefab;
    GarbageCollectSharedAssets();
    EXPECT_FALSE(reference.GetIfLoaded());
}

TEST_F(Session, AClientGetsItsPlayerIDAndEnoughBatches) {
    address = StartServer();
    EXPECT_EQ(TakeJournal(), Lines{"OnServerInitialized 0"});

    int player = 0;
    int nextBatch = 1;
    // The wanted number of view IDs is rounded up to batches of 50: 100 takes two, 1 and 50 take
    // one, 51 takes two. Batch numbers run on from player to player, so the four get 1 and 2, then
    // 3, then 4, then 5 and 6.
    for (const auto& [viewIDs, batches] : {std::pair{100, 2}, {1, 1}, {50, 1}, {51, 2}}) {
        manager.GetSettings().initialViewIDCount = viewIDs;
        Remote& client = AddStranger(address);
        // The second request is ignored.
        for (int i = 0; i < 2; ++i) client.Send(Fields().Byte(131).Int(1));
        Run();

        Fields answer = Fields().Byte(129).Int(1).Int(0).Int(++player).Int(50).Int(batches);
        for (int i = 0; i < batches; ++i) answer.Int(nextBatch++);
        EXPECT_EQ(client.TakeMessages(), Lines{answer.ToText()}) << viewIDs;
        EXPECT_EQ(TakeJournal(), Lines{"OnPlayerConnected " + std::to_string(player)});
        EXPECT_EQ(manager.GetPlayers().back().guid, client.peer.Guid().ToString());
    }
    EXPECT_EQ(manager.GetPlayerCount(), 4);
}

TEST_F(Session, ThoseWhoLeaveFreeTheirScopeIndexButNotTheirID) {
    Host();
    Remote& first = AddClient();
    Remote& second = AddClient();
    AddClient();
    first->Stop(100);
    // The second leaves without the time for a farewell that the first gets. The 20 seconds are
    // there for the server to notice that it is gone.
    second->Stop();
    Run(20'000);
    EXPECT_EQ(TakeJournal(), (Lines{"OnPlayerDisconnected 1", "OnPlayerDisconnected 2"}));

    for (int i = 0; i < 3; ++i) AddClient();
    std::vector<std::pair<int, size_t>> players;
    for (const PlayerRecord& player : manager.GetPlayers()) players.emplace_back(player.playerID, player.scopeIndex);
    // Players 1 to 3 had the indexes 0 to 2. Player 3 keeps his, 4 and 5 take the freed 0 and 1,
    // and 6 gets a new one. The IDs 1 and 2 are not given again.
    EXPECT_EQ(players, (decltype(players){{3, 2}, {4, 0}, {5, 1}, {6, 3}}));
}

TEST_F(Session, MoreViewIDsGoOnlyToPlayersAndComeOnlyFromTheServer) {
    Host();
    Remote& client = AddClient();
    Remote& stranger = AddStranger(address);
    // The stranger is connected but has not joined, so his request gets no answer and uses up no
    // batch.
    for (Remote* remote : {&stranger, &client}) remote->CallRPC(kRequestViewIDBatchRPC, {});
    Run();
    EXPECT_EQ(stranger.TakeCallNames(), Lines{});
    ASSERT_EQ(client.calls.size(), 1u);
    // Batches 1 and 2 went out when the client joined. Batch 3 begins at 150, which now belongs to
    // player 1.
    EXPECT_EQ(client.calls[0].payload, Fields().Int(3).ToBytes());
    EXPECT_EQ(manager.GetViewIDOwner(NetworkViewID::Allocated(150)), 1);

    manager.CloseSession(100, true);
    TakeJournal();
    Remote& server = JoinServer();
    // Makes the allocator expect one batch. The short payload must not be taken for it, while
    // batch 9 gives the IDs from 450 and settles the request.
    manager.GetViewIDAllocator().CountRequest();
    server.CallRPC(kReceiveViewIDBatchRPC, Fields().Short(8));
    server.CallRPC(kReceiveViewIDBatchRPC, Fields().Int(9));
    Run();
    EXPECT_EQ(engine.log.Count("Failed receiving RPC batch index"), 1);
    EXPECT_TRUE(manager.IsViewIDMine(NetworkViewID::Allocated(450)));
    EXPECT_EQ(manager.GetViewIDAllocator().GetFreeRanges().back().first, 450u);
    EXPECT_EQ(manager.GetViewIDAllocator().GetPendingRequests(), 0);
}

TEST_F(Session, AClientTakesOnlyASoundAnswerFromTheServerThatItAsked) {
    const auto answer = [](int batchSize, int count) {
        return Fields().Byte(129).Int(1).Int(0).Int(7).Int(batchSize).Int(count);
    };
    Remote& server = AddRemote();
    server.partner = address = StartPeer();
    EXPECT_EQ(manager.ConnectToServer("127.0.0.1", server.address.port), 0);
    Run();

    // An answer that is cut off, batch sizes of 0 and -1, a count of -1, and a count of 2 with a
    // single batch behind it. Each is logged, and none makes the engine a client.
    for (const Fields& bad :
         {Fields().Byte(129).Int(1).Int(0).Int(7), answer(0, 0), answer(-1, 0), answer(50, -1), answer(50, 2).Int(1)}) {
        server.Send(bad);
    }
    Remote& stranger = AddRemote();
    stranger.partner = address;
    // It answers the first packet that it gets, so its sound answer is there as soon as it is
    // connected. The clock then runs without a frame, and the engine meets the connection and the
    // answer together.
    stranger.peer.onPacket = [&](const net::Packet&) { stranger.Send(answer(50, 1).Int(1)); };
    stranger->Connect("127.0.0.1", address.port);
    network.clock.Run(200);
    Run();
    EXPECT_EQ(engine.log.Count("malformed initialization"), 5);
    EXPECT_TRUE(engine.log.Contains("New incoming connection but not a server."));
    EXPECT_TRUE(engine.log.Contains("Unhandled message 129"));
    EXPECT_EQ(manager.GetOwnPlayerID(), -1);

    // The second answer must not let the player in again, and a client ignores the request to join
    // that follows. Batch 4 of size 10 holds the IDs 40 to 49.
    for (int i = 0; i < 2; ++i) server.Send(answer(10, 1).Int(4));
    server.Send(Fields().Byte(131).Int(1));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnConnectedToServer"});
    EXPECT_EQ(manager.GetOwnPlayerID(), 7);
    EXPECT_EQ(manager.GetPlayerCount(), 1);
    EXPECT_TRUE(manager.IsViewIDMine(NetworkViewID::Allocated(49)));
}

TEST_F(Session, ScriptsLearnWhyAConnectionWasNotMade) {
    EXPECT_EQ(manager.ConnectToServer("127.0.0.1", 1), -3);
    StartPeer();

    // Turns the server's reply to the opening into a refusal: 25 bytes with the given ID in front,
    // and one more byte after the ID for a protocol mismatch. Other datagrams pass unchanged.
    const auto refuseWith = [this](uint8_t id) {
        return [this, id](Remote&) {
            network.link.tap = [id](net::Datagram& datagram) {
                if (datagram.bytes[0] != net::ID_OPEN_REPLY) return true;
                datagram.bytes.resize(25);
                datagram.bytes[0] = id;
                if (id == net::ID_PROTOCOL_MISMATCH) datagram.bytes.insert(datagram.bytes.begin() + 1, 12);
                return true;
            };
        };
    };
    // The tap is not removed between the cases, so those that install one have to come last.
    const std::pair<std::function<void(Remote&)>, const char*> cases[] = {
        {[](Remote& server) { server->Stop(); }, "OnFailedToConnect 15"},
        {[](Remote& server) { server->SetIncomingConnectionLimit(0); }, "OnFailedToConnect 18"},
        {[](Remote& server) { server->BanAddress("127.*"); }, "OnFailedToConnect 22"},
        {[](Remote& server) { server->SetConnectionPassword("other"); }, "OnFailedToConnect 23"},
        {refuseWith(net::ID_ALREADY_LINKED), "OnFailedToConnect 16"},
        {refuseWith(net::ID_PROTOCOL_MISMATCH), "OnFailedToConnect 24"},
        {refuseWith(net::ID_RECONNECT_TOO_SOON), "OnFailedToConnect 25"},
    };
    for (const auto& [spoil, expected] : cases) {
        Remote& server = AddRemote();
        spoil(server);
        // A result of 0 means only that the attempt has begun. The reason for its failure reaches
        // the scripts later, and for a silent server only when the attempts have run out.
        EXPECT_EQ(manager.ConnectToServer("127.0.0.1", server.address.port, "mine"), 0);
        Run(7000);
        EXPECT_EQ(TakeJournal(), Lines{expected});
    }
}

TEST_F(Session, APlayerWhoIsInOneCannotJoinAnother) {
    Remote& other = AddRemote();
    const std::function<void()> beginnings[] = {[this] { Host(); }, [this] { JoinServer(); }};
    for (const auto& begin : beginnings) {
        begin();
        // Refused at once, for a server as for a client, and nothing is sent: the other host sees
        // no connection.
        EXPECT_EQ(manager.ConnectToServer("127.0.0.1", other.address.port), -3);
        Run();
        EXPECT_EQ(other->CountConnections(), 0);
        manager.CloseSession(100, true);
        TakeJournal();
    }
}

TEST_F(Session, APlayerWhoTurnsToAnotherServerHearsNoMoreOfTheFirst) {
    Remote& dead = AddRemote();
    dead->Stop();
    Remote& loading = AddRemote();  // It lets him in, and takes its time to answer his request to join.
    for (const auto& [first, isWithinAFrame] : {std::pair(&dead, false), {&loading, false}, {&loading, true}}) {
        Remote& second = AddRemote();
        first->partner = second.partner = StartPeer();
        const auto accept = [](int player) {
            return Fields().Byte(129).Int(1).Int(0).Int(player).Int(50).Int(1).Int(2);
        };
        // Ends with the second server each time. Across frames he turns to it, to the first twice,
        // and back; within one frame he calls the first three times before it.
        for (const Remote* server : {isWithinAFrame ? first : &second, first, first, &second}) {
            EXPECT_EQ(manager.ConnectToServer("127.0.0.1", server->address.port), 0);
            // A late answer from the first server, which would make him player 7. It is sent just
            // as he turns away.
            if (server == &second) first->Send(accept(7));
            // Without a frame, the outcomes of the earlier attempts are still unread when the next
            // one begins.
            isWithinAFrame ? network.clock.Run(200) : Run();
        }
        Run();
        second.Send(accept(3));
        // Long enough for the attempts at the dead server to run out. That must not reach the
        // scripts as a failure, since he has been let in elsewhere.
        Run(10'000);
        EXPECT_EQ(TakeJournal(), Lines{"OnConnectedToServer"});
        EXPECT_EQ(manager.GetOwnPlayerID(), 3);
        EXPECT_FALSE((*first)->IsConnected(second.partner));
        manager.CloseSession(100, true);
        TakeJournal();
    }
}

TEST_F(Session, NobodyCanMakeAServersScriptsBelieveThatItFailedToConnect) {
    Host();
    for (Remote* forger : {&AddClient(), &AddStranger(address)}) {
        // With these IDs the transport itself reports failed connections, as in the test of the
        // reasons above. Here they come as ordinary messages, from a player and from one who has
        // not joined.
        for (const uint8_t id : {15, 16, 18, 21, 22, 23, 24, 25}) forger->Send(Fields().Byte(id));
    }
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});
}

TEST_F(Session, OnlyTheEndOfTheServersConnectionEndsAClientsSession) {
    // A farewell gives 19. Without one the connection is lost after a while, which gives 20 and
    // needs the long `Run` below.
    for (const auto& [goodbye, expected] :
         {std::pair{100, "OnDisconnectedFromServer 19"}, {0, "OnDisconnectedFromServer 20"}}) {
        Remote& server = JoinServer();
        Remote& other = AddRemote();
        // Connects the transport directly, past the manager, so this host is no server to the
        // session. Its farewell must not end it.
        manager.GetPeer().Connect("127.0.0.1", other.address.port);
        Run();
        other->Stop(100);
        Run();
        EXPECT_TRUE(manager.IsClient());

        server->Stop(goodbye);
        Run(20'000);
        EXPECT_EQ(TakeJournal(), Lines{expected});
        EXPECT_FALSE(manager.IsClient());
        EXPECT_EQ(manager.GetPlayerCount(), 0);
        EXPECT_EQ(manager.GetOwnPlayerID(), -1);
        manager.CloseSession(0, true);
    }

    // A former client may host the next one.
    Host();
    AddClient();
    // The IDs begin anew: the first client of the new server owns 50, whatever the former session
    // gave out.
    EXPECT_EQ(manager.GetViewIDOwner(NetworkViewID::Allocated(50)), 1);
}

TEST_F(Session, APlayerWhoHearsThatItIsOverMayHostTheNextOneAtOnce) {
    // The plus turns the lambda into a plain function pointer. It can capture nothing, and
    // therefore asks for the manager. The script's call closes the session while that session is
    // already ending, so this has to work from within.
    mono_add_internal_call("Heir::TakeOver", reinterpret_cast<const void*>(+[] {
                               EXPECT_NE(GetNetworkManager().GetOwnPlayerID(), kNoPlayer) << "his things are still his";
                               GetNetworkManager().CloseSession(0, true);
                               StartServer();
                           }));
    engine.AddScript("Heir", board.GetGameObject());
    Remote& server = JoinServer();
    // First the server leaves. By the second round the engine is itself the server that `TakeOver`
    // started, and closes that session. The scripts must see the same both times.
    for (const bool isServerGone : {true, false}) {
        isServerGone ? server->Stop(100) : manager.CloseSession(0, true);
        Run();
        EXPECT_EQ(TakeJournal(), (Lines{"OnDisconnectedFromServer 19", "OnServerInitialized 0"}));

        // The new server may have another port, and `AddClient` connects to this address.
        address = manager.GetOwnAddress();
        AddClient();
        EXPECT_EQ(manager.GetPlayerCount(), 1);
        TakeJournal();
    }
}

TEST_F(Session, QuittingSaysGoodbyeAndForgetsEverything) {
    Host();
    Remote& client = AddClient();
    // Mode 4 keeps the call for those who join later. The client of the next session must not get
    // it.
    client.CallRPC("Say", CallTo(kBoard, 4).Text("kept"));
    Run();
    TakeJournal();
    manager.SetIncomingPassword("secret");
    manager.GetSettings().proxyEnabled = true;

    // Nothing happens as long as no quit has been requested.
    manager.NotifyQuit();
    EXPECT_TRUE(manager.IsServer());

    // The link is dark at first, and the farewell has to be repeated.
    const net::TimeMS lightAgain = net::GetTimeMS() + 150;
    network.link.tap = [&](const net::Datagram&) { return net::GetTimeMS() > lightAgain; };
    SetQuitRequested(true);
    manager.NotifyQuit();
    SetQuitRequested(false);
    Run();
    network.link.tap = nullptr;
    EXPECT_EQ(TakeJournal(), Lines{"OnDisconnectedFromServer 19"});
    EXPECT_TRUE(client.peer.Find(net::ID_DISCONNECT_NOTICE));
    EXPECT_EQ(manager.GetOwnPort(), 0);
    EXPECT_EQ(manager.GetOwnPlayerID(), -1);
    EXPECT_FALSE(manager.HasIncomingPassword());

    Host();
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{});
    // Player IDs begin at 1 again, as if there had been no earlier session.
    EXPECT_EQ(manager.GetPlayers().at(0).playerID, 1);
}

TEST_F(Session, PacketsWaitWhileReceivingIsOff) {
    Host();
    Remote& client = AddClient();
    // Receiving is turned off from within a call. The "Say" behind it may have arrived already,
    // but has to stay unread until receiving is on again.
    manager.RegisterRPCName("Pause", [&](const net::RpcCallContext&) { manager.SetReceivePackets(false); });
    client.CallRPC("Pause", {});
    client.CallRPC("Say", CallTo(kBoard, 0).Text("hello"));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});

    manager.SetReceivePackets(true);
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"1 says hello"});
}

TEST_F(Session, AClientThatRejoinsFromItsPortWhilePacketsWaitIsOnePlayer) {
    Host();
    // The transport goes on connecting and disconnecting meanwhile, only the manager reads
    // nothing. It then finds a request, a farewell and a second request from the same address all
    // at once, and must make one player and one answer of them.
    manager.SetReceivePackets(false);
    const Fields request = Fields().Byte(131).Int(1);
    Remote& client = AddStranger(address);
    client.Send(request);
    client->CloseConnection(address, true);
    Run();
    client->Connect("127.0.0.1", address.port);
    Run();
    client.Send(request);
    Run();

    manager.SetReceivePackets(true);
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnPlayerConnected 1"});
    EXPECT_EQ(client.TakeMessages().size(), 1u);
}

TEST_F(Session, APacketAfterACallThatChangesTheLevelWaitsForTheNewOne) {
    PersistentManager persistent;
    Host();
    Remote& client = AddClient();
    LevelLoadMode mode;
    bool isAtOnce;
    // The call takes `mode` and `isAtOnce` by reference, so `race` has to set them before it is
    // sent.
    manager.RegisterRPCName(
        "Race", [&](const net::RpcCallContext&) { PreloadLevelOperation::LoadLevel("track", "", 1, mode, isAtOnce); });
    const auto race = [&](LevelLoadMode newMode, bool isNowAtOnce) {
        mode = newMode;
        isAtOnce = isNowAtOnce;
        client.CallRPC("Race", {});
        client.CallRPC("Say", CallTo(kBoard, 0).Text("go"));
        Run();
        // What was said before the loading is finished, and after it. In each pair "go" may appear
        // on one side only: a call that was held back must still run, and run once.
        const Lines before = TakeJournal();
        GetPreloadManager().WaitForAllAsyncOperationsToComplete();
        Run();
        return std::pair(before, TakeJournal());
    };
    const Lines go = {"1 says go"};
    EXPECT_EQ(race(LevelLoadMode::kSingle, false), std::pair(Lines(), go));
    EXPECT_EQ(race(LevelLoadMode::kAdditive, true), std::pair(Lines(), go)) << "it may be for what is added";
    EXPECT_EQ(race(LevelLoadMode::kAdditive, false), std::pair(go, Lines())) << "the rest of the level plays on";
    DeletePreloadManager();
}

TEST_F(Session, AFrameStartsAPingThatWaits) {
    manager.GetPingQueue().Add(std::make_shared<PingTime>(""));
    Run(10);
    // The ping has a thread of its own, so the log is read only when that has ended.
    manager.GetPingQueue().WaitForRunningPing();
    EXPECT_TRUE(engine.log.Contains("No IP present in PingTime structure."));
}

TEST_F(Session, APlayerWhoRejoinsAtOnceIsLetInThoughHeLeftWithoutAWord) {
    Remote& server = JoinServer();
    // After a farewell a second is enough. Without one the server still holds the former
    // connection, and the player is given 4.5 seconds, in which no failure may be reported.
    for (const auto& [goodbye, patience] : {std::pair{100, 1000}, {0, 4500}}) {
        manager.CloseSession(goodbye, true);
        StartPeer();
        TakeJournal();
        manager.ConnectToServer("127.0.0.1", server.address.port);
        Run(patience);
        EXPECT_EQ(TakeJournal(), Lines{});
        EXPECT_TRUE(manager.GetPeer().IsConnected(server.address)) << goodbye;
    }
}

TEST_F(Session, APlayerWhoCallsFasterThanTheCallsRunDoesNotHoldUpTheFrame) {
    Host();
    Remote& client = AddClient();
    int calls = 0;
    manager.RegisterRPCName("Work", [&](const net::RpcCallContext&) {
        // Each call sends for the next and then takes 5 ms, in which that one can arrive. Handled
        // to the end, the thousand would take 5 seconds of the clock in a single frame.
        if (++calls < 1000) client.CallRPC("Work", {});
        network.clock.Run(5);
    });
    client.CallRPC("Work", {});
    network.clock.Run(50);
    manager.ProcessNetwork();
    // One frame may therefore spend between 50 and 250 ms on calls, and leaves the rest for later
    // ones.
    EXPECT_THAT(calls, testing::AllOf(testing::Gt(10), testing::Lt(50)));
}

TEST_F(Session, NobodyCanFillTheLog) {
    Host();
    Remote& client = AddClient();
    engine.log.Clear();
    // A time stamp with nothing behind it is unhandled and would be logged each time. Of the
    // thousand, a few entries must appear, but fewer than 30.
    for (int i = 0; i < 1000; ++i) client.Send(Fields().Stamp());
    Run();
    EXPECT_THAT(engine.log.Count("Unhandled message 27"), testing::AllOf(testing::Gt(0), testing::Lt(30)));

    engine.log.Clear();
    // The limit on entries must not silence the message for good, so it has to show up again after
    // a minute.
    network.clock.Run(60'000);
    client.Send(Fields().Stamp());
    Run();
    EXPECT_TRUE(engine.log.Contains("Unhandled message 27")) << "a minute later";
}

TEST_F(Session, TheDebugLevelDecidesWhatIsLogged) {
    Host();
    // Each round adds a client, so level 2 meets player 3. Unhandled messages are logged at each
    // level, the answer to a join from level 1, and the batches at level 2.
    for (int level = 0; level <= 2; ++level) {
        manager.SetDebugLevel(level);
        engine.log.Clear();
        AddClient().Send(Fields().Stamp());
        Run();
        EXPECT_TRUE(engine.log.Contains("Unhandled message 27 from 127.0.0.1:"));
        EXPECT_EQ(engine.log.Contains("Sent initalization to player"), level >= 1);
        EXPECT_EQ(engine.log.Contains("Allocated 2 batches of size 50 for player 3"), level == 2);
    }
}

}  // namespace
}  // namespace vexil
