/*
 * Checks how the state of what network views observe is sent, taken in and smoothed. Tests host
 * and read what their Remotes got, or join a Remote that plays the server and sends messages
 * composed by hand. The first state a player gets for a view begins with byte 128 and is complete,
 * those with 127 usually build on it, and `kSame` or a 0 bit stands for an unchanged value. Run
 * moves the network and the engine together; where a message must arrive before the next frame,
 * the tests run `network.clock` alone and then call ProcessNetwork.
 */
#include "engine/assets/PersistentManager.h"
#include "engine/assets/TransferUtility.h"
#include "engine/assets/loading/PreloadLevelOperation.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/physics/ConstantForce.h"
#include "engine/physics/HingeJoint.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/physics/colliders/SphereCollider.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "tests/engine/animation/AnimationFixture.h"
#include "tests/engine/network/session/NetworkFixture.h"

namespace vexil {
namespace {

// What the tests share: two IDs with known owners, views as a level file would bring them, and the
// way of a state from one view through a client back to another.
class State : public NetworkFixture {
protected:
    static constexpr NetworkViewID kServers = NetworkViewID::Scene(2);
    // When this side hosts, its first client owns this ID. After JoinServer it is foreign, since
    // this player's own IDs are then those from 100 on.
    static constexpr NetworkViewID kFirstClients = NetworkViewID::Allocated(50);

    /// A view of the server's, and one of the first client's, that observe a `T` each.
    template <class T>
    std::pair<T&, T&> AddTwins() {
        const auto add = [&](const NetworkViewID& id) -> T& {
            NetworkView& view = AddView(id);
            T& observed = *AddComponent<T>(*view.GetGameObject());
            view.SetObserved(&observed);
            return observed;
        };
        return {add(kServers), add(kFirstClients)};
    }

    /// On a new game object, with its ID from a file as part of a level.
    NetworkView& LoadView(uint32_t number) {
        // A fresh view is written out, gets its ID in the stored bytes, and is read back and woken
        // as after loading. One byte holds the number, so it must stay below 256. LoadView(2)
        // comes up as NetworkViewID::Scene(2), with the level prefix that is set at that time.
        NetworkView& view = engine.Spawn<NetworkView>();
        std::vector<uint8_t> stored;
        WriteObjectToVector(view, stored);
        // The last two words.
        stored.end()[-8] = static_cast<uint8_t>(number);
        stored.end()[-4] = 1;
        ReadObjectFromVector(view, stored);
        view.AwakeAfterLoad(AwakeMode::kLoadedOnThread);
        return view;
    }

    /// Sends the state that a client got for the first twin back as that of the second.
    void Mirror(Remote& client) {
        // The text has one character for each bit: 8 for the kind of message, 16 for the view ID,
        // then the values. Replacing the characters 8 to 23 with the ID of the client's view makes
        // the server's own state look like one that the client sends.
        for (const std::string& bits : client.TakeMessages()) {
            client.Send(Fields().Bits(bits.substr(0, 8)).View(kFirstClients).Bits(bits.substr(24)));
        }
        network.clock.Run(50);
        // No frame runs here, so the copy can be compared with what was sent before physics or
        // animations move it on.
        manager.ProcessNetwork();
    }

    void SendState() {
        // This sends at once, outside the regular rounds. The tests that use it switch those off
        // with SetSendGroupMask(0), or the client would also get states of other moments to
        // mirror.
        manager.FindView(kServers)->SendStateToAll();
        network.clock.Run(50);
    }
};

TEST_F(State, EachPlayerGetsTheFullStateAndThenOnlyChanges) {
    Host();
    NetworkView& view = AddView(kServers);
    SetX(view, 1);
    Remote& first = AddClient();
    Run(1000);
    EXPECT_EQ(first.TakeMessages(), Lines{FullState(kServers, 1).ToText()});

    SetX(view, 2);
    Remote& late = AddClient();
    EXPECT_EQ(late.TakeMessages(), Lines{FullState(kServers, 2).ToText()});
    SetX(view, 3);
    Run();
    EXPECT_EQ(first.TakeMessages(), (Lines{MoveTo(kServers, 2).ToText(), MoveTo(kServers, 3).ToText()}));
    EXPECT_EQ(late.TakeMessages(), Lines{MoveTo(kServers, 3).ToText()});
    // Ten values, three for the place, four for the rotation and three for the scale, have a bit
    // each that tells whether they changed, and x adds its 32 bits as a float: 10 + 32 = 42.
    EXPECT_EQ(MoveTo(kServers, 3).ToText().size(), 8u + 16 + 42);

    late->CloseConnection(address, true);
    Run(2000);
    EXPECT_EQ(AddClient().TakeMessages(), Lines{FullState(kServers, 3).ToText()}) << "in the place of one who left";
}

// Else physics would move what he has been given from where it was made.
TEST_F(State, ComesToANewcomerTogetherWithTheAnswerToHisJoin) {
    Host();
    AddView(kServers);
    // With fifteen rounds a second, one is due about every 67 ms. The waits from 0 to 60 ms let
    // the request fall at different points between two rounds.
    for (int wait = 0; wait < 70; wait += 10) {
        Remote& client = AddStranger(address);
        Run(wait);
        client.Send(Fields().Byte(131).Int(1));
        while (!client.peer.Find(129)) Run(10);
        EXPECT_EQ(client.TakeMessages().back(), FullState(kServers, 0).ToText()) << wait;
    }
}

TEST_F(State, ACopyStaysOutOfItUntilItHasAnID) {
    Host();
    NetworkView& view = AddView(kServers);
    NetworkView& copy = *ObjectCast<GameObject>(CloneObjectNamed(*view.GetGameObject()))->FindComponent<NetworkView>();
    SetX(copy, 2);
    Remote& client = AddClient();
    EXPECT_EQ(client.TakeMessages(), Lines{FullState(kServers, 0).ToText()});

    // The copy doesn't take over the ID of the original, or two views would claim the same state.
    // Once it has one of its own, it starts with a full state that has the 2 set before.
    copy.SetViewID(NetworkViewID::Allocated(1));
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{FullState(copy.GetViewID(), 2).ToText()});
}

TEST_F(State, AMovingViewIsSentFifteenTimesASecondAlsoAfterTwoWeeks) {
    // One frame of 1,209,600 seconds. A float of that size moves in steps of 0.125 s, longer than
    // the 0.067 s between two rounds, so times kept as float would break the rhythm.
    engine.RunFrames(1, 14 * 86'400);
    Host();
    NetworkView& view = AddView(kServers);
    Remote& client = AddClient();
    client.TakeMessages();
    for (int frame = 1; frame <= 300; ++frame) {
        SetX(view, static_cast<float>(frame));
        Run(10);
    }
    EXPECT_NEAR(client.TakeMessages().size(), 45, 1);
    // No two frames take equally long, but each second one has its round.
    for (int frame = 1; frame <= 90; ++frame) {
        SetX(view, static_cast<float>(frame));
        network.clock.Run(33);
        // The frames last 33.3, 34.3 and 32.3 ms in turn, so that two are about the 66.7 ms of a
        // round without always meeting it exactly. The last millisecond of the clock lets the
        // message arrive before it is counted.
        engine.RunFrames(1, 1 / 30.0 + (frame % 3 - 1) * 0.001);
        network.clock.Run(1);
        const size_t messages = client.TakeMessages().size();
        if (frame > 4) {
            EXPECT_EQ(messages, frame % 2) << frame;
        }
    }
}

TEST_F(State, APlayerThatWasSkippedStartsOverWithTheFullState) {
    Host();
    NetworkView& view = AddView(kServers);
    view.SetGroup(5);
    Remote& client = AddClient();
    AddClient();

    // Two ways to leave out the first client, whose scope index is 0 and whose number is 1: by the
    // view, and by the groups that the server sends him.
    const std::function<void(bool)> switches[] = {
        [&](bool isOn) { view.SetScope(0, isOn); },
        [&](bool isOn) { manager.FindPlayerByID(1)->sendingGroups = isOn ? 1 << 5 : ~(1 << 5); },
    };
    for (const auto& turn : switches) {
        client.TakeMessages();
        turn(false);
        SetX(view, GetX(view) + 1);
        Run();
        EXPECT_EQ(client.TakeMessages(), Lines{});
        turn(true);
        Run();
        // A change would build on a state he doesn't have, because he missed the one between, so
        // he gets everything again.
        EXPECT_EQ(client.TakeMessages(), Lines{FullState(kServers, GetX(view)).ToText()});
    }

    // Nobody gets a group that is masked out, or one that no mask has.
    for (const auto& [group, mask] : {std::pair{5, ~(1u << 5)}, {32, ~0u}}) {
        view.SetGroup(group);
        // Group 5 is taken out of the mask first. Group 32 is past the last of the 32 bits, 0 to
        // 31, so not even a mask of ones has it. That mask stays set for the view added below.
        manager.SetSendGroupMask(mask);
        SetX(view, GetX(view) + 1);
        Run();
        EXPECT_EQ(client.TakeMessages(), Lines{});
    }

    // The others go on, also beside one that has no number yet.
    AddView(NetworkViewID());
    const NetworkViewID last = NetworkViewID::Allocated(7);
    NetworkView& other = AddView(last);
    // The second switch above has left the client with group 5 alone, so in another group this
    // view would not be sent to him.
    other.SetGroup(5);
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{FullState(last, GetX(other)).ToText()});
}

TEST_F(State, OverALinkTooThinForAllOfItStateComesMoreSeldomButNotLater) {
    network.link.faults = {.delay = 5, .rate = 30, .queue = 300};
    Host();
    std::map<NetworkView*, int> lastMoves;  // One after the other they come to rest.
    // View 1 rests after frame 2995, view 100 after frame 2500, and x is then that frame number. A
    // last state that got lost for good would leave the client with a smaller number.
    for (int number = 1; number <= 100; ++number)
        lastMoves[&AddView(NetworkViewID::Allocated(number))] = 3000 - 5 * number;
    Remote& client = AddClient();
    for (int frame = 1; frame <= 3000; ++frame) {
        for (const auto& [view, lastMove] : lastMoves) {
            if (frame <= lastMove) SetX(*view, static_cast<float>(frame));
        }
        if (frame == 150 || frame == 2500) CallOthers("Say", CallTo(kBoard, 1).Text("here"));
        if (frame == 250 || frame == 2600) {
            EXPECT_EQ(client.TakeCallNames(), Lines{"Say"});
        }
        Run(10);
    }
    Run(1000);
    const Lines messages = client.TakeMessages();
    for (const auto& [view, lastMove] : lastMoves) {
        const NetworkViewID id = view->GetViewID();
        const std::string ways[] = {FullState(id, lastMove).ToText(), MoveTo(id, lastMove).ToText()};
        EXPECT_NE(std::ranges::find_first_of(messages, ways), messages.end()) << id.number;
    }

    // In this mode all is sent each time, and never acknowledged.
    for (const auto& [view, lastMove] : lastMoves) view->SetStateSynchronization(StateSynchronization::kUnreliable);
    size_t callsUnderWay = 0, lateCalls = 0;
    for (int frame = 0; frame < 2000; ++frame) {
        for (const auto& [view, lastMove] : lastMoves) SetX(*view, static_cast<float>(frame));
        if (frame % 100 == 0) {
            CallOthers("Say", CallTo(kBoard, 1).Text("here"));
            ++callsUnderWay;
        }
        Run(10);
        callsUnderWay -= client.TakeCallNames().size();
        // 20 calls are made, one a second. 80 frames after each, those that haven't arrived are
        // added up, so one that hangs for long counts several times. Fewer than 5 may be late.
        if (frame % 100 == 80) lateCalls += callsUnderWay;
    }
    EXPECT_LT(lateCalls, 5u);
}

TEST_F(State, ComesAsOftenOverALongWay) {
    Host();
    NetworkView& view = AddView(kServers);
    Remote& near = AddClient();
    const auto countIn30Seconds = [&](Remote& client) {
        // The first 100 frames let the link settle, and what came in them is thrown away. The 3000
        // after them last 30 s, and 30 * 15 = 450.
        for (int frame = 0; frame <= 3100; ++frame) {
            if (frame == 100) client.TakeMessages();
            SetX(view, static_cast<float>(frame));
            if (frame % 10 == 0) CallOthers("Say", CallTo(kBoard, 1).Text("here"));
            Run(10);
        }
        return client.TakeMessages().size();
    };
    network.link.faults.delay = 300;
    EXPECT_NEAR(countIn30Seconds(near), 450, 5) << "where it has grown longer";
    EXPECT_GE(manager.GetPeer().GetLastPing(near.address), 600) << "which a list of players shows";

    network.link.faults = {.loss = 0.03, .delay = 180};
    Remote& far = AddRemote();
    far.partner = address;
    ConnectTo(*far.operator->(), address);
    Run(3000);
    far.Send(Fields().Byte(131).Int(1));
    EXPECT_NEAR(countIn30Seconds(far), 450, 10) << "where a little is lost";
}

TEST_F(State, AViewOfALaterLevelHasItsPrefixAndReachesAllPlayers) {
    Host();
    Remote& leaver = AddClient();
    Remote& first = AddClient();
    leaver->Stop(100);
    Run();
    // This one takes the lower scope index, but is asked about second.
    Remote& second = AddClient();

    // The prefix is set first, as on entering a level: the file has only the number 2, and the
    // view gets the 4 added as it loads.
    manager.SetLevelPrefix(4);
    const NetworkView& loaded = LoadView(2);
    Run();

    for (Remote* client : {&first, &second}) {
        EXPECT_EQ(client->TakeMessages(), Lines{FullState(NetworkViewID::Scene(2, 4), 0).ToText()});
    }
    EXPECT_EQ(manager.FindView(NetworkViewID::Scene(2, 4)), &loaded);
}

TEST_F(State, AnObjectFromAnEarlierLevelIsNotTakenForItsNamesake) {
    Host();
    AddClient();
    board.SetViewID(NetworkViewID::Allocated(70));
    EXPECT_EQ(manager.FindNamedView(kBoard), &board);
    const NetworkView& namesake = LoadView(kBoard.number);
    Run();
    DestroyObjectWithChecks(namesake.GetGameObject());
    // The loaded view took over the name from the board, which had gone by it until then. After
    // its end the name leads nowhere, and not back to the board.
    EXPECT_EQ(manager.FindNamedView(kBoard), nullptr);
}

TEST_F(State, AnUnusableSceneIDIsReplaced) {
    NetworkView& view = AddView(NetworkViewID::Scene(7));
    // An allocated ID doesn't count for the replacement: that is one above the highest scene
    // number in use, 7 + 1 = 8, and not 91.
    AddView(NetworkViewID::Allocated(90));
    EXPECT_EQ(manager.ValidateSceneViewID(view, NetworkViewID::Scene(7)), NetworkViewID::Scene(7));
    for (const NetworkViewID& id : {kBoard, NetworkViewID::Scene(0), NetworkViewID::Allocated(3)}) {
        EXPECT_EQ(manager.ValidateSceneViewID(view, id), NetworkViewID::Scene(8)) << id.ToString();
    }
}

TEST_F(State, TheServerTakesStateOnlyFromTheOwnerAndPassesItOn) {
    Host();
    Remote& owner = AddClient();
    Remote& other = AddClient();
    Remote& stranger = AddStranger(address);
    NetworkView& view = AddView(kFirstClients);
    Run();
    other.TakeMessages();

    // A change without a full state before it is refused with a message in the log, even from the
    // owner. The two others send a state that would be fine if the view were theirs, and then the
    // owner tries a view of the host's.
    owner.Send(MoveTo(kFirstClients, 9));
    for (Remote* forger : {&other, &stranger}) forger->Send(FullState(kFirstClients, 9));
    owner.Send(FullState(kBoard, 9));
    Run();
    EXPECT_TRUE(engine.log.Contains("but no initial state has ever been sent"));
    EXPECT_EQ(GetX(view), 0);
    EXPECT_EQ(GetX(board), 0);

    owner.Send(Fields().Stamp().Append(FullState(kFirstClients, 4)));
    Run();
    EXPECT_EQ(GetX(view), 4);
    EXPECT_EQ(other.TakeMessages(), Lines{MoveTo(kFirstClients, 4).ToText()});
    EXPECT_EQ(owner.TakeMessages(), Lines{});
}

TEST_F(State, AClientSendsItsOwnViewsAndTakesTheOthers) {
    constexpr NetworkViewID kOwn = NetworkViewID::Allocated(100);
    Remote& server = JoinServer();
    NetworkView& own = AddView(kOwn);
    NetworkView& foreign = AddView(kFirstClients);
    foreign.FindComponent<Transform>()->SetLocalScale({2, 2, 2});
    server.Send(FullState(kOwn, 5));
    server.Send(FullState(kFirstClients, 5));
    Run();

    EXPECT_EQ(GetX(own), 0);
    EXPECT_EQ(GetX(foreign), 5);
    EXPECT_EQ(foreign.FindComponent<Transform>()->GetLocalScale().x, 1);
    EXPECT_EQ(server.TakeMessages(), Lines{FullState(kOwn, 0).ToText()});

    // The server takes it over, moves it, and gives it back.
    own.SetViewID(kFirstClients);
    server.Send(FullState(kFirstClients, 5));
    Run();
    // While the view had another's ID, the state it had sent before was no longer what the server
    // has. So it starts with a full state, though x is 0 again as at the first sending.
    own.SetViewID(kOwn);
    SetX(own, 0);
    Run();
    EXPECT_EQ(server.TakeMessages(), Lines{FullState(kOwn, 0).ToText()});
}

TEST_F(State, AClientThatJoinsAgainStartsOver) {
    constexpr NetworkViewID kOwn = NetworkViewID::Allocated(100);
    constexpr NetworkViewID kLeftBehind = NetworkViewID::Allocated(101);
    Remote* server = nullptr;
    const std::function<void()> endings[] = {[&] { (*server)->CloseConnection(address, true); },
                                             [&] { manager.CloseSession(100, true), address = StartPeer(); }};
    for (const auto& end : endings) {
        server = &JoinServer();
        NetworkView& own = AddView(kOwn);
        NetworkView& leftBehind = AddView(kLeftBehind);
        Run();
        end();
        Run(2000);
        server->TakeMessages();

        // This time it gets the IDs 200 to 249, so its old ones are the server's.
        manager.ConnectToServer("127.0.0.1", server->address.port);
        Run();
        server->TakeMessages();
        server->partner = address;
        // The server's answer to the join, written by hand: in batches of 50, number 4 begins at 4
        // * 50 = 200.
        server->Send(Fields().Byte(129).Int(1).Int(0).Int(4).Int(50).Int(1).Int(4));
        server->Send(FullState(kLeftBehind, 5));
        Run();
        own.SetViewID(NetworkViewID::Allocated(200));
        Run();
        EXPECT_EQ(GetX(leftBehind), 5);
        EXPECT_EQ(server->TakeMessages(), Lines{FullState(NetworkViewID::Allocated(200), 0).ToText()});

        manager.CloseSession(100, true);
        for (NetworkView* view : {&own, &leftBehind}) DestroyObjectWithChecks(view->GetGameObject());
        TakeJournal();
    }
}

TEST_F(State, APlayerAtTheAddressOfOneWhoLeftGetsTheStateOfItsViews) {
    Host();
    Remote& client = AddClient();
    NetworkView& view = AddView(kFirstClients);
    SetX(view, 3);
    // This hides the view from scope index 0, that of the one who leaves. The newcomer may get the
    // same index and must not inherit it.
    view.SetScope(0, false);
    client->CloseConnection(address, true);
    Run(2000);

    client->Connect("127.0.0.1", address.port);
    Run();
    client.Send(Fields().Byte(131).Int(1));
    Run();
    EXPECT_EQ(TakeJournal(), (Lines{"OnPlayerDisconnected 1", "OnPlayerConnected 2"}));
    EXPECT_THAT(client.TakeMessages(), testing::Contains(FullState(kFirstClients, 3).ToText()));
}

TEST_F(State, APlayerWhoEntersALevelByHimselfFindsItAsItIsForTheServer) {
    PersistentManager persistent;
    Remote& server = JoinServer();
    NetworkView* view = nullptr;
    // Stands for the player changing the level by himself: the old view goes, one with the same ID
    // is loaded, and after 10 ms its x tells whether a kept state was applied. It stays 0 if not.
    const auto enterLevel = [&](bool isViewOn = true) {
        if (view) DestroyObjectWithChecks(view->GetGameObject());
        view = &LoadView(2);
        view->SetEnabled(isViewOn);
        Run(10);
        return GetX(*view);
    };
    server.Send(FullState(kServers, 1));
    server.Send(MoveTo(kServers, 2));
    Run();
    EXPECT_EQ(enterLevel(/*isViewOn=*/false), 0);
    EXPECT_EQ(enterLevel(), 2);
    // x comes as unchanged and must be 2 still: the view that was given the kept state goes on
    // from it as if it had heard everything itself.
    server.Send(Fields().Byte(127).View(kServers).Changes({kSame, kSame, 7}).Bits("0000000"));
    Run();
    EXPECT_EQ(view->FindComponent<Transform>()->GetPosition(), Vector3f(2, 0, 7));
    const auto loadTrack = [] {
        PreloadLevelOperation::LoadLevel("track", "", 1, LevelLoadMode::kSingle, /*mustCompleteNextFrame=*/false);
    };
    loadTrack();
    Run();
    GetPreloadManager().WaitForAllAsyncOperationsToComplete();
    EXPECT_EQ(enterLevel(), 2) << "he has been elsewhere meanwhile";
    manager.FindPlayerByID(0)->receivingGroups = 0;
    EXPECT_EQ(enterLevel(), 0);
    manager.FindPlayerByID(0)->receivingGroups = kAllGroups;
    manager.SetLevelPrefix(1);
    EXPECT_EQ(enterLevel(), 0);
    manager.SetLevelPrefix(0);

    // If the server orders the change, the new level has nothing to do with the old one. But a state for which this
    // player had no view was of the new level already.
    manager.RegisterRPCName("Race", [=](const net::RpcCallContext&) { loadTrack(); });
    // The call arrives from the server and its handler begins the load, which marks the change of
    // level as ordered. `loadTrack` outside of a call counts as the player's own.
    const auto race = [&] {
        server.CallRPC("Race", {});
        Run();
        GetPreloadManager().WaitForAllAsyncOperationsToComplete();
        return enterLevel();
    };
    EXPECT_EQ(race(), 0);
    server.Send(FullState(kServers, 9));
    Run();
    EXPECT_EQ(race(), 0);
    // With the view gone and the pointer null, the 3 arrives without a view. It counts for the
    // level to come, so the first race finds it. By the second race there was a view, and it is
    // dropped.
    DestroyObjectWithChecks(std::exchange(view, nullptr)->GetGameObject());
    server.Send(FullState(kServers, 3));
    Run();
    EXPECT_EQ(race(), 3);
    EXPECT_EQ(race(), 0);
    DeletePreloadManager();

    // Another session.
    server.Send(FullState(kServers, 4));
    Run();
    server->CloseConnection(address, true);
    Run(2000);
    manager.ConnectToServer("127.0.0.1", server.address.port);
    Run();
    server.Send(Fields().Byte(129).Int(1).Int(0).Int(4).Int(50).Int(1).Int(4));
    Run();
    EXPECT_TRUE(manager.IsClient());
    EXPECT_EQ(enterLevel(), 0);
}

TEST_F(State, APlayerWhoWasOrderedElsewhereAloneFindsTheLevelAsItIsForTheServer) {
    PersistentManager persistent;
    Remote& server = JoinServer();
    const NetworkViewID ids[] = {kServers, NetworkViewID::Scene(3)};
    std::vector<NetworkView*> views;
    manager.RegisterRPCName("Go", [](const net::RpcCallContext&) {
        PreloadLevelOperation::LoadLevel("level", "", 1, LevelLoadMode::kSingle, /*mustCompleteNextFrame=*/false);
    });
    // The file does not exist, so the test changes the level.
    const auto go = [&](int level) {
        server.CallRPC("Go", {});
        network.clock.Run(100);
        manager.ProcessNetwork();
        GetPreloadManager().WaitForAllAsyncOperationsToComplete();
        for (NetworkView* view : std::exchange(views, {})) DestroyObjectWithChecks(view->GetGameObject());
        GetLevelState().loadedLevel = level;
        for (const NetworkViewID& id : ids) views.push_back(&LoadView(id.number));
        Run(10);
    };
    const auto tell = [&](const Fields& state) {
        server.Send(state);
        Run();
        return std::pair(GetX(*views[0]), GetX(*views[1]));
    };
    go(1);
    for (const NetworkViewID& id : ids) tell(FullState(id, 1));

    // While he is away one thing moves. Once it does so again, he also sees where the other is.
    go(2);
    // The others are still in level 1, and the change is meant for that. So it moves nothing here,
    // but is kept for the way back.
    EXPECT_EQ(tell(MoveTo(ids[0], 2)), std::pair(0.f, 0.f));
    go(1);
    // The change names z alone. That x is 2 comes from the change during his absence, and the 1 of
    // the other view from the full state of his first stay.
    EXPECT_EQ(tell(Fields().Byte(127).View(ids[0]).Changes({kSame, kSame, 7}).Bits("0000000")), std::pair(2.f, 1.f));
    EXPECT_EQ(tell(MoveTo(ids[1], 5)), std::pair(2.f, 5.f));

    // The last changes before all begin the level anew are not for the new one.
    go(1);
    EXPECT_EQ(tell(MoveTo(ids[0], 3)), std::pair(0.f, 0.f));

    // All go elsewhere and come back.
    for (const NetworkViewID& id : ids) tell(FullState(id, 4));
    go(2);
    // A full state for an ID that is known already tells that the others have changed the level
    // too. What was kept of level 1 is then out of date, so the 7 finds no base, the full state
    // with 8 gives one, and the 9 builds on it.
    tell(FullState(ids[0], 6));
    go(1);
    EXPECT_EQ(tell(MoveTo(ids[0], 7)), std::pair(0.f, 0.f));
    EXPECT_EQ(tell(FullState(ids[0], 8)), std::pair(8.f, 0.f));
    EXPECT_EQ(tell(MoveTo(ids[0], 9)), std::pair(9.f, 0.f));
    DeletePreloadManager();
}

TEST_F(State, AnAnimationOfALevelThatIsEnteredLateGoesOnFromItsLastState) {
    Remote& server = JoinServer();
    const auto playback = [](int id, std::optional<float> weight, float time) {
        return Fields().Byte(id).View(kServers).Bits("1").Changes({weight, time});
    };
    server.Send(playback(128, 0.75f, 0.25f));
    server.Send(playback(127, kSame, 0.5f));
    Run();

    NetworkView& view = LoadView(2);
    Animation& animation = *AddComponent<Animation>(*view.GetGameObject());
    animation.SetClips({&MakeSlide("walk", 0, 10)});
    view.SetObserved(&animation);
    // No frame runs before the checks, so the time is exactly the 0.5 of the change, while the
    // weight of 0.75 comes from the full state.
    manager.ProcessNetwork();
    const AnimationState& walk = *animation.FindStateByName("walk");
    EXPECT_TRUE(walk.GetEnabled());
    EXPECT_EQ(walk.GetWeight(), 0.75f);
    EXPECT_EQ(walk.GetTime(), 0.5);

    server.Send(Fields().Stamp().Append(playback(127, kSame, 0.6f)));
    Run();
    EXPECT_NEAR(walk.GetTime(), 0.8, 0.03);
}

TEST_F(State, TheStateOfUnknownViewsDoesNotFillTheMemory) {
    LevelStates states;
    BitStream unchanged;
    // A megabyte of zero bits says of some eight million values that they are unchanged. Were each
    // written out in full, the result would be far larger than the message; it must stay below
    // 131,072 bytes, an eighth of it.
    unchanged.WriteBytes(net::Bytes(1 << 20));
    states.Receive(kServers, ID_VIEW_FULL_STATE, unchanged, /*hasView=*/false);
    for (const bool isAnimation : {false, true}) {
        EXPECT_LT(states.Take(kServers, isAnimation)->Bytes().size(), 1u << 17);
    }
}

TEST_F(State, AStateThatIsCutShortOrNotFiniteMovesNothing) {
    Remote& server = JoinServer();
    NetworkView& view = AddView(kServers);
    server.Send(FullState(kServers, 1));
    // The first two break off before all values are there, the third even before the view ID. The
    // values that did arrive, 2 and 3, must not be used, and not be kept as a base either.
    server.Send(Fields().Byte(127).View(kServers).Changes({2, 2}));
    server.Send(Fields().Byte(128).View(kServers).Changes({3}));
    server.Send(Fields().Byte(127).Byte(0));
    Run();
    EXPECT_EQ(engine.log.Count("incomplete state update"), 2);
    EXPECT_TRUE(engine.log.Contains("without a view ID"));
    EXPECT_EQ(GetX(view), 1);

    // The base is still the first state.
    server.Send(Fields().Byte(127).View(kServers).Changes({kSame, kSame, 7}).Bits("0000000"));
    server.Send(MoveTo(kServers, INFINITY));
    Run();
    EXPECT_EQ(view.FindComponent<Transform>()->GetPosition(), Vector3f(1, 0, 7));
}

TEST_F(State, AnUnnoticedChangeIsNotLostAndAHiddenObjectMovesAndEndsWithTheOthers) {
    Remote& server = JoinServer();
    NetworkView& view = AddView(kServers);
    GameObject& thing = *view.GetGameObject();
    server.Send(FullState(kServers, 1));
    Run();

    // How each case hides the view, how it comes back, and where the view is meanwhile. x is sent
    // as 5, 6 and 7: a deactivated object still follows to 5, a disabled view stays at 5, and
    // without groups it stays at 6.
    const std::tuple<std::function<void()>, std::function<void()>, float> cases[] = {
        {[&] { thing.DeactivateComponents(); }, [&] { thing.Activate(); }, 5},
        {[&] { view.SetEnabled(false); }, [&] { view.SetEnabled(true); }, 5},
        {[&] { manager.FindPlayerByID(0)->receivingGroups = 0; },
         [&] { manager.FindPlayerByID(0)->receivingGroups = ~0u; }, 6}};
    float x = 4, z = 7;
    for (const auto& [lookAway, lookAgain, xMeanwhile] : cases) {
        lookAway();
        server.Send(MoveTo(kServers, ++x));
        Run();
        EXPECT_EQ(GetX(view), xMeanwhile);
        lookAgain();
        // Only z is named in this change. If the x sent before had been thrown away, the view
        // would stay where it was last seen, and not reach (6, 0, 9) in the second case.
        server.Send(Fields().Byte(127).View(kServers).Changes({kSame, kSame, ++z}).Bits("0000000"));
        Run();
        EXPECT_EQ(thing.FindComponent<Transform>()->GetPosition(), Vector3f(x, 0, z));
    }

    thing.DeactivateComponents();
    server.CallRPC(kDestroyRPC, Fields().View(kServers));
    Run();
    EXPECT_EQ(manager.GetViews().all.size(), 1u);
}

TEST_F(State, TheUnreliableModeSendsPlainValuesEveryRound) {
    Host();
    Remote& client = AddClient();
    NetworkView& sent = AddView(kServers);
    NetworkView& received = AddView(kFirstClients);
    for (NetworkView* view : {&sent, &received}) view->SetStateSynchronization(StateSynchronization::kUnreliable);
    const auto state = [](int id, const NetworkViewID& view, float x) {
        // Plain floats without bits for what changed: place, rotation and scale. A lost one leaves
        // no gap, since the next has everything.
        return Fields().Byte(id).View(view).Floats({x, 0, 0, 0, 0, 0, 1, 1, 1, 1});
    };
    client.Send(state(127, kFirstClients, 6));
    Run(140);
    EXPECT_EQ(GetX(received), 6);
    EXPECT_EQ(client.TakeMessages(), (Lines{state(128, kServers, 0).ToText(), state(127, kServers, 0).ToText()}));

    // A lost state stays lost.
    network.link.faults.loss = 1;
    Run(500);
    // Some seven rounds were lost in the 500 ms. Disabled, the view sends no new ones, so whatever
    // came now would be old; one may still be on its way.
    sent.SetEnabled(false);
    network.link.faults.loss = 0;
    Run(2000);
    EXPECT_THAT(client.TakeMessages().size(), testing::Le(1u));
}

TEST_F(State, OfTheUnreliableModeLittleIsLostToDatagramsThatOvertakeOthers) {
    Host();
    Remote& client = AddClient();
    for (int i = 1; i <= 40; ++i) {
        AddView(NetworkViewID::Allocated(i)).SetStateSynchronization(StateSynchronization::kUnreliable);
    }
    Run();
    client.TakeMessages();
    network.link.faults = {.delay = 20, .jitter = 5};
    Run(10'000);
    // 40 views with 150 rounds in 10 s make 6000 states, of which more than 5700 must come. Jitter
    // changes the order of datagrams, so a late one must not be dropped just for that.
    EXPECT_GT(client.TakeMessages().size(), 0.95 * 40 * 150);
}

TEST_F(State, ACharacterIsPutWhereItsOwnerHasItWhateverIsInTheWay) {
    Remote& server = JoinServer();
    NetworkView& hero = AddView(kServers);
    AddComponent<CharacterController>(*hero.GetGameObject());
    GameObject& block = engine.CreateGameObject("Block");
    block.FindComponent<Transform>()->SetLocalPosition({3, 0, 0});
    AddComponent<BoxCollider>(block);
    server.Send(FullState(kServers, 0));
    Run();

    // Past the block, close up to it, and past it again.
    for (const float x : {6.0f, 4.3f, 1.0f}) {
        server.Send(MoveTo(kServers, x));
        Run();
        EXPECT_EQ(GetX(hero), x);
    }
}

// The state of the passengers comes together with how far the bus has got.
TEST_F(State, APlayerWhoJoinsLateFindsThePassengersInTheBusWhateverIsBehindIt) {
    Remote& server = JoinServer();
    std::vector<Transform*> passengers;
    std::vector<Fields> states;
    // A bare collider, a kinematic body, and one that physics moves.
    for (uint32_t i = 0; i < 3; ++i) {
        const auto z = static_cast<float>(10 * i);
        // The three buses stand in lanes 10 apart and have the IDs 2, 12 and 22; the passengers
        // follow with 3 and 4, 13 and 14, 23 and 24.
        NetworkView& bus = AddView(NetworkViewID::Scene(10 * i + 2), "Bus");
        Transform& place = *bus.FindComponent<Transform>();
        place.SetLocalPosition({0, 0, z});
        BoxCollider& floor = *AddComponent<BoxCollider>(*bus.GetGameObject());
        floor.SetCenter({0, -1.58f, 0});
        floor.SetSize({6, 1, 3});
        if (i > 0) {
            Rigidbody& body = *AddComponent<Rigidbody>(*bus.GetGameObject());
            body.SetKinematic(i == 1);
            body.SetUseGravity(false);
            if (i == 2) bus.SetObserved(&body);
        }
        // This refers to an element of the vector. The push_back for the passengers may move the
        // elements, so the reference must not be used from there on.
        Fields& state = states.emplace_back().Byte(128).View(bus.GetViewID());
        state.Changes({30, kSame, z, kSame, kSame, kSame, 1});
        // A transform ends with its scale. A body ends with its speed and its spin, three values
        // each, which six 0 bits leave at nothing.
        i < 2 ? state.Changes({1, 1, 1}) : state.Bits("000000");

        for (const float seat : {-1.5f, 1.5f}) {
            NetworkView& passenger = AddView(NetworkViewID::Scene(10 * i + (seat < 0 ? 3 : 4)), "Passenger", &place);
            AddComponent<CharacterController>(*passenger.GetGameObject());
            SetX(passenger, seat);
            passengers.push_back(passenger.FindComponent<Transform>());
            states.push_back(FullState(passenger.GetViewID(), seat));
        }
    }
    GameObject& house = engine.CreateGameObject("House");
    house.FindComponent<Transform>()->SetLocalPosition({15, 0, 0});
    AddComponent<BoxCollider>(house)->SetSize({1, 9, 90});
    Run(50);

    for (const Fields& state : states) server.Send(state);
    Run(2000);
    for (size_t i = 0; i < passengers.size(); ++i) {
        EXPECT_LT(Magnitude(passengers[i]->GetLocalPosition() - Vector3f(i % 2 ? 1.5f : -1.5f, 0, 0)), 0.05f) << i;
        EXPECT_NEAR(passengers[i]->GetPosition().x, 30, 1.6f) << i;
    }

    // The call by which one gets off comes before his place outside.
    passengers[0]->SetParent(nullptr);
    Run(300);
    // His last state said -1.5 within the bus. Once he has no parent, that must not be read as a
    // place in the world, so he stays at 30 - 1.5 = 28.5.
    EXPECT_NEAR(passengers[0]->GetPosition().x, 28.5f, 0.05f);
}

// A drone, a boat on a ship that is shown twice as large, and a hero on that boat, each with a load that is kinematic
// for as long as it is carried.
TEST_F(State, ACarriedObjectIsWithItsCarrierForAllWhereverThatIsPut) {
    Remote& server = JoinServer();
    NetworkView& drone = AddView(NetworkViewID::Scene(2), "Drone");
    Rigidbody& flying = *AddComponent<Rigidbody>(*drone.GetGameObject());
    flying.SetUseGravity(false);
    drone.SetObserved(&flying);
    NetworkView& ship = AddView(NetworkViewID::Scene(8), "Ship");
    AddComponent<BoxCollider>(*ship.GetGameObject());
    NetworkView& boat = AddView(NetworkViewID::Scene(3), "Boat", ship.FindComponent<Transform>());
    AddComponent<BoxCollider>(*boat.GetGameObject());
    NetworkView& hero = AddView(NetworkViewID::Scene(4), "Hero", boat.FindComponent<Transform>());
    AddComponent<CharacterController>(*hero.GetGameObject());
    std::vector<NetworkView*> loads;
    for (const NetworkView* carrier : {&drone, &boat, &hero}) {
        const auto number = static_cast<uint32_t>(5 + loads.size());
        NetworkView& load = AddView(NetworkViewID::Scene(number), "Load", carrier->FindComponent<Transform>());
        Rigidbody& body = *AddComponent<Rigidbody>(*load.GetGameObject());
        body.SetKinematic(true);
        load.SetObserved(&body);
        loads.push_back(&load);
    }
    Run(100);

    // A transform is told within its parent and a body in the world. `turn` is an angle about the
    // y axis, for which sin and cos of its half are the y and w of the rotation.
    const auto tell = [&](const NetworkView& view, Vector3f place, float turn, float scale = 1) {
        Fields state = Fields().Byte(128).View(view.GetViewID()).Changes({place.x, place.y, place.z, kSame});
        const bool isBody = ObjectCast<Rigidbody>(view.GetObserved().Dereference());
        state.Changes({std::sin(turn / 2), kSame, std::cos(turn / 2)});
        server.Send(isBody ? state.Bits("000000") : state.Changes({scale, scale, scale}));
    };
    // A far jump, a small step and a far jump back. For x = 30 the ship is at 15 and twice as
    // large, so the boat at 7.5 within it is at 15 + 2 * 7.5 = 30 in the world. The hero stands at
    // a height of 1 + 2 * 2.5 = 6, and his load, 1 above him in his own scale, at 6 + 2 = 8, which
    // is what its body is told.
    for (const float x : {30.0f, 30.3f, -50.0f}) {
        tell(drone, {x, 1, 40}, x);
        tell(ship, {x / 2, 1, 0}, 0, 2);
        tell(boat, {x / 4, 0, 0.5f}, x);
        tell(hero, {0, 2.5f, 0}, 1);
        tell(*loads[0], {x, 2, 40}, x);
        tell(*loads[1], {x, 3, 1}, x);
        tell(*loads[2], {x, 8, 1}, x + 1);
        Run(1000);
        for (const NetworkView* load : loads) {
            const Transform& seen = *load->FindComponent<Transform>();
            EXPECT_LT(Magnitude(seen.GetLocalPosition() - Vector3f(0, 1, 0)), 0.01f) << load->GetViewID().number << x;
            EXPECT_GT(std::abs(seen.GetLocalRotation().w), 0.9999f) << load->GetViewID().number << " at " << x;
        }
    }
}

// Such as the shield of a hero who looks to the left by a scale of -1.
TEST_F(State, AnObjectOnAMirroredParentIsTurnedAsForItsOwner) {
    Remote& server = JoinServer();
    Transform& hero = *engine.CreateGameObject("Hero").FindComponent<Transform>();
    hero.SetLocalScale({-1, 1, 1});
    Transform& arm = *engine.CreateGameObject("Arm", &hero).FindComponent<Transform>();
    arm.SetLocalRotation({0, 0, 0.6f, 0.8f});
    std::vector<const Transform*> shields;
    for (const auto& [isKinematic, observesBody] : {std::pair{true, true}, {false, true}, {false, false}}) {
        NetworkView& view = AddView(NetworkViewID::Scene(2 + static_cast<uint32_t>(shields.size())), "Shield", &arm);
        Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
        body.SetKinematic(isKinematic);
        body.SetUseGravity(false);
        if (observesBody) view.SetObserved(&body);
        const Fields state =
            Fields().Byte(128).View(view.GetViewID()).Changes({kSame, 1, kSame, kSame, kSame, 0.6f, 0.8f});
        server.Send(observesBody ? Fields(state).Bits("000000") : Fields(state).Changes({1, 1, 1}));
        shields.push_back(view.FindComponent<Transform>());
    }
    Run(2000);
    // A body is told as it is in the world, a transform as it is in its parent.
    EXPECT_NEAR(shields[0]->GetRotation().z, 0.6f, 0.01f);
    EXPECT_NEAR(shields[1]->GetRotation().z, 0.6f, 0.01f);
    EXPECT_NEAR(shields[2]->GetLocalRotation().z, 0.6f, 0.01f);
}

// By a call that comes between two states: a crate that slides onto a boat, one that a drone drops, and one that is let
// go in its hold.
TEST_F(State, AnObjectThatIsTakenOrLetGoOnItsWayStaysWhereItIs) {
    Remote& server = JoinServer();
    Transform& carrier = *engine.CreateGameObject("Carrier").FindComponent<Transform>();
    carrier.SetLocalPosition({100, 0, 0});
    const std::pair<Transform*, Transform*> parents[] = {
        {nullptr, &carrier}, {&carrier, nullptr}, {&carrier, &carrier}};
    for (const auto& [before, after] : parents) {
        NetworkView& crate = AddView(kServers, "Crate", before);
        Rigidbody& body = *AddComponent<Rigidbody>(*crate.GetGameObject());
        body.SetKinematic(true);
        body.SetUseGravity(false);
        server.Send(FullState(kServers, 0.3f));
        Run(50);
        const Transform& seen = *crate.FindComponent<Transform>();
        const float x = seen.GetPosition().x;
        crate.FindComponent<Transform>()->SetParent(after);
        // In the first case the crate stays kinematic; in the two others it is let go, and physics
        // has it from here on. Changing the parent keeps the place in the world, so a crate near
        // 0.3 on the carrier at 100 must stay near 100.3.
        body.SetKinematic(before == nullptr);
        Run(200);
        EXPECT_NEAR(seen.GetPosition().x, x, 0.01f);
        DestroyObjectWithChecks(crate.GetGameObject());
    }
}

TEST_F(State, OfACarrierComesBeforeThatOfWhatItCarries) {
    Host();
    NetworkView& load = AddView(NetworkViewID::Scene(2), "Load");
    NetworkView& carrier = AddView(NetworkViewID::Scene(3), "Carrier");
    // The load has the lower number and was made first, so neither order puts the carrier ahead;
    // only its being the parent does. A receiver that got the load first would place it against a
    // carrier that hasn't moved yet.
    load.FindComponent<Transform>()->SetParent(carrier.FindComponent<Transform>());
    Remote& client = AddClient();
    Run();
    EXPECT_EQ(client.TakeMessages(),
              (Lines{FullState(carrier.GetViewID(), 0).ToText(), FullState(load.GetViewID(), 0).ToText()}));
}

// A clip moves the ferry, whose view was made after that of the crate.
TEST_F(State, APlayerWhoEntersALevelByHimselfFindsTheCargoOnItsFerryWhereItStays) {
    StepAnimationsIn(engine);
    Remote& server = JoinServer();
    // Both states come before their views exist. The ferry's clip is at time 1, its end, where x
    // is 30; the crate's body is told its place in the world, also 30.
    server.Send(Fields().Byte(128).View(NetworkViewID::Scene(3)).Bits("1").Changes({1, 1}));
    server.Send(Fields().Byte(128).View(kServers).Changes({30, 2, kSame, kSame, kSame, kSame, 1}).Bits("000000"));
    Run();
    NetworkView& crate = LoadView(2);
    Rigidbody& body = *AddComponent<Rigidbody>(*crate.GetGameObject());
    body.SetKinematic(true);
    crate.SetObserved(&body);
    NetworkView& ferry = LoadView(3);
    Animation& crossing = *AddComponent<Animation>(*ferry.GetGameObject());
    crossing.SetAnimatePhysics(true);
    crossing.SetClips({&MakeSlide("crossing", 0, 30, WrapMode::kClampForever)});
    ferry.SetObserved(&crossing);
    crate.FindComponent<Transform>()->SetParent(ferry.FindComponent<Transform>());
    Run();
    EXPECT_EQ(GetX(ferry), 30);
    EXPECT_NEAR(GetX(crate), 30, 0.01f);

    // The ferry sets off anew.
    server.Send(Fields().Byte(127).View(NetworkViewID::Scene(3)).Bits("1").Changes({kSame, 0.5f}));
    // At half its time the clip is at 15, and the crate is told the same. While Run lasts the
    // ferry goes on by some 6, hence 18 with a margin of 3, and the crate has to go along.
    server.Send(
        Fields().Byte(127).View(kServers).Changes({15, kSame, kSame, kSame, kSame, kSame, kSame}).Bits("000000"));
    Run();
    EXPECT_NEAR(GetX(ferry), 18, 3);
    EXPECT_NEAR(GetX(crate), GetX(ferry), 0.01f);
}

TEST_F(State, CargoStaysInItsPlaceOnAFerryThoughItsStatesComeSeldom) {
    Remote& server = JoinServer();
    Animation& ferry = engine.Spawn<Animation>("Ferry");
    // From 0 to 3 in 2 s is 1.5 a second. The 13 rounds of 150 ms last 1.95 s, so the ferry is
    // under way all the time.
    ferry.SetClips({&MakeSlide("crossing", 0, 3, WrapMode::kClampForever, 2)});
    NetworkView& crate = AddView(kServers, "Crate", ferry.FindComponent<Transform>());
    Rigidbody& body = *AddComponent<Rigidbody>(*crate.GetGameObject());
    body.SetUseGravity(false);
    crate.SetObserved(&body);
    // It rolls aft as fast as the ferry goes.
    NetworkView& ball = AddView(NetworkViewID::Allocated(51), "Ball", ferry.FindComponent<Transform>());
    Rigidbody& rolling = *AddComponent<Rigidbody>(*ball.GetGameObject());
    rolling.SetUseGravity(false);
    ball.SetObserved(&rolling);
    ferry.Play("crossing");
    for (int round = 0; round < 13; ++round) {
        // The place is that in the world, but the speed is that against the carrier: the crate
        // lies still on the ferry and has 0, while the ball, still in the world at 2, has -1.5.
        const Fields state = Fields().Byte(128).View(kServers).Changes({GetX(ferry) + 1, 0, 0, 0, 0, 0, 1});
        server.Send(Fields(state).Bits("000000"));
        const Fields rolls = Fields().Byte(128).View(ball.GetViewID()).Changes({2, 0, 0, 0, 0, 0, 1});
        server.Send(Fields(rolls).Changes({-1.5f, 0, 0}).Bits("000"));
        for (int frame = 0; frame < 15; ++frame) {
            Run(10);
            EXPECT_NEAR(GetX(crate), GetX(ferry) + 1, 0.04f) << round << " " << frame;
            EXPECT_NEAR(GetX(ball), 2, 0.04f) << round << " " << frame;
        }
    }
}

// He is told how far a door stands open in the frame in which it is made, before the step that its hinge waits for.
TEST_F(State, APlayerWhoJoinsLateFindsDoorsThatStillCloseAndOpen) {
    Remote& server = JoinServer();
    for (const bool isBuilt : {false, true}) {
        NetworkView& original = isBuilt ? AddView({}) : LoadView(2);
        Rigidbody& body = *AddComponent<Rigidbody>(*original.GetGameObject());
        original.SetObserved(isBuilt ? static_cast<Component*>(&body) : original.FindComponent<Transform>());
        HingeJoint& made = *AddComponent<HingeJoint>(*original.GetGameObject());
        made.SetAxis(Vector3f::kYAxis);
        manager.ProcessNetwork();
        // Settings made by calls, such as a lock or another frame for it, change nothing about that.
        made.SetUseLimits(true);
        made.SetLimits({.min = 0, .max = 90});
        SetX(original, 5);
        const NetworkViewID id = isBuilt ? NetworkViewID::Allocated(1) : original.GetViewID();
        if (isBuilt) {
            server.CallRPC("Say", CallTo(kBoard, 0).Text("a door"));
            server.CallRPC(kInstantiateRPC, MakeInstantiation(MakePrefab(*original.GetGameObject()), 5, {id}));
        }

        // A y of 0.5 with a w of the root of 0.75 is a turn by 60 degrees about the y axis, as the
        // sine of 30 degrees is 0.5.
        Fields state = Fields().Byte(128).View(id).Changes({5, kSame, kSame, kSame, 0.5f, kSame});
        state.Changes({std::sqrt(0.75f)});
        isBuilt ? state.Bits("000000") : state.Changes({1, 1, 1});
        server.Send(state);
        network.clock.Run(50);
        // The state comes in before the first physics step. Did the hinge take this pose for its
        // closed one, its angle would be 0 and not 60.
        manager.ProcessNetwork();
        Run();
        const NetworkView* door = manager.FindView(id);
        ASSERT_TRUE(door) << isBuilt;
        EXPECT_NEAR(door->FindComponent<HingeJoint>()->GetAngle(), 60, 1) << isBuilt;
        EXPECT_NEAR(GetX(*door), 5, 0.1f) << isBuilt;
    }
}

// Its wheels have no view of their own, its gun has one only for calls, and of its seat nothing is told.
TEST_F(State, ACarThatIsPutBehindAHouseHasItsPartsThere) {
    Remote& server = JoinServer();
    NetworkView& car = AddView(kServers, "Car");
    Transform& whole = *car.FindComponent<Transform>();
    const auto addBody = [](GameObject& part) -> Rigidbody& {
        AddComponent<SphereCollider>(part)->SetRadius(0.4f);
        Rigidbody& body = *AddComponent<Rigidbody>(part);
        body.SetUseGravity(false);
        return body;
    };
    Rigidbody& chassis = addBody(*car.GetGameObject());
    car.SetObserved(&chassis);
    NetworkView& trailer = AddView(NetworkViewID::Scene(3), "Trailer", &whole);
    trailer.SetObserved(&addBody(*trailer.GetGameObject()));
    NetworkView& gun = AddView(NetworkViewID::Scene(4), "Gun");
    gun.SetStateSynchronization(StateSynchronization::kOff);
    gun.SetObserved(&addBody(*gun.GetGameObject()));
    NetworkView& hook = AddView(NetworkViewID::Scene(5), "Hook");
    addBody(*hook.GetGameObject());
    GameObject& wheel = engine.CreateGameObject("Wheel");
    NetworkView& seat = AddView(NetworkViewID::Scene(6), "Seat");
    seat.SetObserved(&addBody(*seat.GetGameObject()));
    seat.FindComponent<Rigidbody>()->SetKinematic(true);
    GameObject& wreck = engine.CreateGameObject("Wreck");
    const std::pair<Transform*, Vector3f> parts[] = {
        {trailer.FindComponent<Transform>(), {0, 0, -3}}, {wheel.FindComponent<Transform>(), {-1, 0, 0}},
        {seat.FindComponent<Transform>(), {0, 1, 0}},     {wreck.FindComponent<Transform>(), {0, 2, 0}},
        {gun.FindComponent<Transform>(), {0, 3, 0}},      {hook.FindComponent<Transform>(), {0, -1, 0}}};
    for (const auto& [part, place] : parts) {
        part->SetParent(&whole);
        part->SetLocalPosition(place);
    }
    addBody(wheel);
    AddComponent<HingeJoint>(wheel)->SetConnectedBody(&chassis);
    addBody(wreck);
    wreck.DeactivateComponents();
    GameObject& house = engine.CreateGameObject("House");
    house.FindComponent<Transform>()->SetLocalPosition({15, 0, 0});
    AddComponent<BoxCollider>(house)->SetSize({4, 9, 90});

    // A rotation with y and w of the root of 0.5 is a quarter turn, to the other side if y is
    // negative.
    const float half = std::sqrt(0.5f);
    const auto tell = [&](const NetworkView& view, float x, float turn, float speed) {
        Fields state = Fields().Byte(128).View(view.GetViewID()).Changes({x, 0, 0, kSame, turn, kSame, half});
        server.Send(state.Changes({speed, kSame, kSame}).Bits("000"));
    };
    const auto expectAllAt = [&](float x, const char* when) {
        EXPECT_NEAR(GetX(car), x, 0.1f) << when;
        for (const auto& [part, place] : parts) {
            EXPECT_LT(Magnitude(part->GetLocalPosition() - place), 0.1f) << part->GetName() << x << when;
            EXPECT_GT(std::abs(part->GetLocalRotation().w), 0.999f) << part->GetName() << x << when;
        }
    };
    for (const auto& [x, turn, trailersX] :
         {std::tuple{30.0f, half, 27.0f}, {0.0f, -half, 3.0f}, {0.0f, half, -3.0f}}) {
        // The trailer is told its place in the world. It hangs 3 behind, and a quarter turn points
        // that along x: 30 - 3 = 27, and with the turn to the other side 0 + 3 = 3.
        tell(car, x, turn, 0);
        tell(trailer, trailersX, turn, 0);
        server.Send(Fields().Byte(128).View(hook.GetViewID()).Changes({0, -1, 0, kSame, kSame, kSame, 1, 1, 1, 1}));
        Run(50);
        // Checked twice: after 50 ms, so that no part trails behind for a moment, and after 300
        // more, when joints and collisions would have pulled wrongly placed ones away.
        expectAllAt(x, " at once");
        Run(300);
        expectAllAt(x, " for good");
    }
    tell(car, 30, half, 10);
    Run(100);
    EXPECT_LT(Magnitude(seat.FindComponent<Transform>()->GetLocalPosition() - Vector3f::kYAxis), 0.01f) << "driving";
}

TEST_F(State, AnObjectThatACallReleasesFallsFromWhereItWasHeld) {
    Remote& server = JoinServer();
    const NetworkView& view = AddView(kServers);
    Rigidbody& crate = *AddComponent<Rigidbody>(*view.GetGameObject());
    crate.SetKinematic(true);
    server.Send(FullState(kServers, 5));
    Run(1500);
    crate.SetKinematic(false);
    // The last state told y as 0 while the crate was held. A free fall of 0.3 s covers about 0.44,
    // so a limit of -0.3 shows that nothing holds it there any more.
    Run(300);
    EXPECT_EQ(GetX(view), 5);
    EXPECT_LT(crate.GetPosition().y, -0.3f);
}

// The call that does it comes in the same frame as the last state, just before that.
TEST_F(State, AnObjectThatIsPutAboardOnItsWayEndsWhereItsOwnerHasIt) {
    Remote& server = JoinServer();
    NetworkView& chest = AddView(kServers);
    AddComponent<BoxCollider>(*chest.GetGameObject());
    Transform& transform = *chest.FindComponent<Transform>();
    server.Send(FullState(kServers, 0));
    Run(500);
    server.Send(MoveTo(kServers, 0.3f));
    Run(50);
    server.Send(MoveTo(kServers, 1));
    // The clock alone moves here, so the last state waits in the network when the chest gets its
    // new parent. The state is then taken as a place on the raft, while the way there had begun
    // without one.
    network.clock.Run(20);
    transform.SetParent(engine.CreateGameObject("Raft").FindComponent<Transform>());
    manager.ProcessNetwork();
    Run(500);
    EXPECT_EQ(transform.GetLocalPosition().x, 1);
}

TEST_F(State, AThrownObjectFliesOnFromTheHandUntilItsOwnerTellsMore) {
    Remote& server = JoinServer();
    GameObject& hand = engine.CreateGameObject("Hand");
    hand.FindComponent<Transform>()->SetPosition({10, 0, 0});
    NetworkView& ball = AddView(kServers, "Ball", hand.FindComponent<Transform>());
    Rigidbody* body = AddComponent<Rigidbody>(*ball.GetGameObject());
    server.Send(FullState(kServers, 1));
    Run();
    // Held, the ball has no body; a new one is added at the throw. The 1 of the last state was a
    // place in the hand, 10 + 1 = 11 in the world, and the throw must not bring the ball back to
    // 1.
    DestroyObjectWithChecks(body);
    Run(1500);
    ball.FindComponent<Transform>()->SetParent(nullptr);
    AddComponent<Rigidbody>(*ball.GetGameObject());
    Run(500);
    EXPECT_EQ(GetX(ball), 11);
}

TEST_F(State, ARigidbodyMakesTheRoundTrip) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Rigidbody>();
    const Quaternionf quarterTurn(0, std::sqrt(0.5f), 0, std::sqrt(0.5f));
    source.SetPosition({1, 2, 3});
    source.SetRotation(quarterTurn);
    source.SetVelocity({4, 0, 0});
    source.SetAngularVelocity({0, 0, 2});
    SendState();
    Mirror(client);

    EXPECT_EQ(copy.GetPosition(), Vector3f(1, 2, 3));
    EXPECT_NEAR(Dot(copy.GetRotation(), quarterTurn), 1, 1e-6f);
    EXPECT_EQ(copy.GetVelocity(), Vector3f(4, 0, 0));
    EXPECT_EQ(copy.GetAngularVelocity(), Vector3f(0, 0, 2));

    // It goes on from there: half a second at 2 radians a second, less a little drag.
    Run(500);
    const Quaternionf turned = copy.FindComponent<Transform>()->GetRotation();
    // The angle between two rotations is twice the arc cosine of their dot product. 0.5 s at 2
    // radians a second make 1, and x is at 1 + 4 * 0.5 = 3.
    EXPECT_NEAR(2 * std::acos(Dot(turned, quarterTurn)), 1, 0.08f);
    EXPECT_NEAR(GetX(copy), 3, 0.15f);

    // The parts of a rotation may come from different updates, and then do not have unit length.
    client.Send(Fields().Byte(128).View(kFirstClients).Changes({1, 2, 3, kSame, 2, kSame, kSame}).Bits("000000"));
    network.clock.Run(50);
    manager.ProcessNetwork();
    // The y of 2 beside zeros makes (0, 2, 0, 0), which has to be brought to length 1.
    EXPECT_EQ(copy.GetRotation(), Quaternionf(0, 1, 0, 0));
}

// None of that is held up, though it is about where it was told last.
TEST_F(State, AnObjectThatBouncesIsKickedFliesInSlowMotionOrTurnsOnAHingeGoesOnBetweenTwoStates) {
    Host();
    Remote& client = AddClient();
    NetworkView& view = AddView(kFirstClients);
    auto& box = *AddComponent<BoxCollider>(*view.GetGameObject());
    Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
    body.SetUseGravity(false);
    view.SetObserved(&body);
    // Sends the height, the speed upward and the spin about z, with a time stamp, and then lets 70
    // ms pass. The checks that follow show whether the speed told was kept or slowed down.
    const auto tell = [&](float y, float speed, float spin = 0) {
        client.Send(Fields()
                        .Stamp()
                        .Byte(128)
                        .View(kFirstClients)
                        .Changes({0, y, 0, kSame, kSame, kSame, 1, 0, speed, 0})
                        .Changes({0, 0, spin}));
        Run(70);
    };
    tell(1, -6);
    EXPECT_EQ(body.GetVelocity().y, -6) << "made in its fall";
    tell(1, 6);
    tell(1, -6);
    EXPECT_EQ(body.GetVelocity().y, -6) << "off a ceiling";
    GetTimeManager().SetTimeScale(0.2f);
    // In 70 ms at a fifth of the speed of time it falls 6 * 0.07 * 0.2 = 0.084, from 1 to about
    // 0.92.
    tell(0.92f, -6);
    EXPECT_EQ(body.GetVelocity().y, -6) << "in slow motion";
    GetTimeManager().SetTimeScale(1);
    tell(0.92f, 0);
    tell(0.9f, -0.65f);
    EXPECT_EQ(body.GetVelocity().y, -0.65f) << "dropped";
    tell(0.91f, 6);
    EXPECT_EQ(body.GetVelocity().y, 6) << "kicked";
    // The speed is that of the middle of a hatch, and its place that of the hinge.
    box.SetCenter({1, 0, 0});
    // With its middle 1 beside the hinge, a spin of -3 about z moves the middle at -3 along y,
    // though the place told, that of the hinge, stays at 1.
    for (int round = 0; round < 2; ++round) tell(1, -3, -3);
    Run(100);
    EXPECT_EQ(body.GetVelocity().y, -3) << "on a hinge";
}

// Its middle moves, though its place is at the post.
TEST_F(State, AGateTurnsOnForTheOthersBetweenTwoStates) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Rigidbody>();
    for (Rigidbody* gate : {&source, &copy}) {
        gate->SetUseGravity(false);
        AddComponent<BoxCollider>(*gate->GetGameObject())->SetCenter({2, 0, 0});
        AddComponent<HingeJoint>(*gate->GetGameObject())->SetAxis({0, 1, 0});
    }
    // They hang in the same place.
    GetPhysicsManager().IgnoreCollision(*source.FindComponent<BoxCollider>(), *copy.FindComponent<BoxCollider>(), true);
    Run(20);
    // A spin of 2 about the y axis moves the middle, 2 away from the hinge, at 2 * 2 = 4, along
    // -z.
    source.SetVelocity({0, 0, -4});
    source.SetAngularVelocity({0, 2, 0});
    for (int round = 0; round < 10; ++round) {
        Run(60);
        SendState();
        Mirror(client);
        EXPECT_NEAR(Magnitude(copy.GetVelocity()), 4, 0.3f) << round;
    }
}

TEST_F(State, AnAnimationMakesTheRoundTripThoughOnlyOneEndHasPlayed) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Animation>();
    const std::vector<PPtr<AnimationClip>> clips = {&MakeSlide("idle", 0, 0), &MakeSlide("walk", 0, 10)};
    // Both need the same clips in the same order, since the states of the clips are sent without
    // names.
    for (Animation* animation : {&source, &copy}) animation->SetClips(clips);
    source.Play("walk");
    Run(300);
    source.FindStateByName("walk")->SetWeight(0.75f);
    SendState();
    Mirror(client);

    const AnimationState& walk = *copy.FindStateByName("walk");
    EXPECT_TRUE(walk.GetEnabled());
    EXPECT_EQ(walk.GetWeight(), 0.75f);
    EXPECT_NEAR(walk.GetTime(), 0.3, 0.02);
    EXPECT_FALSE(copy.FindStateByName("idle")->GetEnabled());
}

TEST_F(State, OthersSeeWhatPlaysThoughMoreIsQueuedAndThenThatToo) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Animation>();
    const std::vector<PPtr<AnimationClip>> clips = {&MakeSlide("attack", 0, 1), &MakeSlide("idle", 0, 0)};
    for (Animation* animation : {&source, &copy}) animation->SetClips(clips);
    source.Play("attack");
    for (const char* next : {"attack", "idle"}) source.Play(next, PlayMode::kQueue);
    // The times start anew for each clip, though the second attack is one that was queued and not
    // the first still running. The others have to see it under the name `attack` all the same.
    for (const auto& [playing, milliseconds] : {std::pair{"attack", 200}, {"attack", 400}, {"idle", 300}}) {
        Run(milliseconds);
        SendState();
        Mirror(client);
        for (const auto& state : copy.GetStates()) EXPECT_EQ(state->GetEnabled(), state->GetName() == playing);
        EXPECT_NEAR(copy.FindStateByName(playing)->GetTime(), milliseconds * 0.001, 0.02);
        // Stopping ends the clip early, so that the queued one begins next. The loop goes over a
        // copy of the list, which thus may change meanwhile.
        for (const auto& state : AnimationStates(source.GetStates())) state->Stop();
    }

    // Once it is somebody else's, it plays what he says, and nothing that was queued before.
    copy.Play("attack");
    for (const char* next : {"attack", "idle"}) copy.Play(next, PlayMode::kQueue);
    source.Stop();
    SendState();
    Mirror(client);
    Run(1500);
    EXPECT_FALSE(copy.IsPlaying());
}

TEST_F(State, OthersSeeAClipInFullWhileItFadesIntoItself) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Animation>();
    for (Animation* animation : {&source, &copy}) animation->SetClips({&MakeSlide("shoot", 0, 1)});
    source.Play("shoot");
    Run(500);
    for (int shot = 0; shot < 2; ++shot) {
        source.QueueByName("shoot", 0.3f, QueueStart::kAtOnce);
        // After 100 ms of the fade of 300 the old shot still weighs more, 2/3 to 1/3, and its
        // time, 0.5 + 0.1, is shown. After 200 ms it is the other way round, and the new one is at
        // 0.2. 300 ms later it is at 0.5, where the second shot begins.
        for (const auto& [milliseconds, time] : {std::pair{100, 0.6}, {100, 0.2}, {300, 0.5}}) {
            Run(milliseconds);
            SendState();
            Mirror(client);
            EXPECT_NEAR(copy.FindStateByName("shoot")->GetWeight(), 1, 0.02f);
            EXPECT_NEAR(copy.FindStateByName("shoot")->GetTime(), time, 0.02);
        }
    }
}

TEST_F(State, AScriptPacksItsOwnState) {
    Host();
    Remote& client = AddClient();
    const auto addCounter = [&](const NetworkViewID& id) -> MonoBehaviour& {
        NetworkView& view = AddView(id);
        MonoBehaviour& counter = engine.AddScript("Counter", view.GetGameObject());
        view.SetObserved(&counter);
        return counter;
    };
    MonoBehaviour& source = addCounter(kServers);
    MonoBehaviour& copy = addCounter(kFirstClients);
    Run();
    CallScript(source, "Increment");
    Run();
    Mirror(client);
    EXPECT_EQ(TakeJournal(), (Lines{"count 7 from 1", "count 8 from 1"}));

    // A copy that is hidden for a while would never hear again of what changed meanwhile.
    copy.GetGameObject()->DeactivateComponents();
    CallScript(source, "Increment");
    Run();
    Mirror(client);
    EXPECT_EQ(TakeJournal(), Lines{"count 9 from 1"});
    // It is called neither for a disabled view nor before its Awake.
    manager.FindAnyView(kFirstClients)->SetEnabled(false);
    CallScript(source, "Increment");
    Run();
    Mirror(client);
    NetworkView& hidden = AddView(NetworkViewID::Allocated(51));
    hidden.GetGameObject()->DeactivateComponents();
    // The object is deactivated before the script is added, so the script hasn't had its Awake
    // when the state comes.
    hidden.SetObserved(&engine.AddScript("Counter", hidden.GetGameObject()));
    client.Send(Fields().Byte(128).View(hidden.GetViewID()).Changes({5}));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_EQ(CallScript(source, "IsKeptStreamBound"), "False");
}

TEST_F(State, WithAnApiThatLacksTheNetworkClassesScriptsPackAndAreCalledWithNothing) {
    Host();
    Remote& client = AddClient();
    auto& classes = const_cast<CommonClasses&>(GetCommonClasses());
    // These classes are shared by the whole program, so they are put back before the checks; a
    // test that ran later would otherwise lack them too.
    const CommonClasses whole = classes;
    classes.rpc = classes.bitStream = classes.networkPlayer = classes.networkViewID = classes.networkMessageInfo =
        nullptr;

    NetworkView& view = AddView(kServers);
    view.SetObserved(&engine.AddScript("Counter", view.GetGameObject()));
    client.CallRPC("Say", CallTo(kBoard, 0).Text("hello"));
    Run();
    classes = whole;
    EXPECT_EQ(client.TakeMessages(), Lines{Fields().Byte(128).View(kServers).ToText()});
    EXPECT_EQ(TakeJournal(), Lines{});
}

TEST_F(State, AViewWithNothingToPackSendsOnlyOneHeader) {
    Host();
    Remote& client = AddClient();
    AddView(kServers).SetObserved(nullptr);
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{Fields().Byte(128).View(kServers).ToText()});
    EXPECT_FALSE(engine.log.Contains("not supported"));

    // A view that observes a view: the server sends nothing for it, not even a header, and says so
    // in the log, and what a client sends for such a view is refused as well.
    manager.FindView(kServers)->SetObserved(&board);
    AddView(kFirstClients).SetObserved(&board);
    client.Send(FullState(kFirstClients, 1));
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{});
    EXPECT_TRUE(engine.log.Contains("synchronization of a NetworkView is not supported"));
    EXPECT_TRUE(engine.log.Contains("Received packet but the observed class is not supported"));
}

}  // namespace
}  // namespace vexil
