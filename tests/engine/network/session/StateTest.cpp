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

class State : public NetworkFixture {
protected:
    static constexpr NetworkViewID kServers = NetworkViewID::Scene(2);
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
        for (const std::string& bits : client.TakeMessages()) {
            client.Send(Fields().Bits(bits.substr(0, 8)).View(kFirstClients).Bits(bits.substr(24)));
        }
        network.clock.Run(50);
        manager.ProcessNetwork();
    }

    void SendState() {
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
    EXPECT_EQ(MoveTo(kServers, 3).ToText().size(), 8u + 16 + 42);

    late->CloseConnection(address, true);
    Run(2000);
    EXPECT_EQ(AddClient().TakeMessages(), Lines{FullState(kServers, 3).ToText()}) << "in the place of one who left";
}

// Else physics would move what he has been given from where it was made.
TEST_F(State, ComesToANewcomerTogetherWithTheAnswerToHisJoin) {
    Host();
    AddView(kServers);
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

    copy.SetViewID(NetworkViewID::Allocated(1));
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{FullState(copy.GetViewID(), 2).ToText()});
}

TEST_F(State, AMovingViewIsSentFifteenTimesASecondAlsoAfterTwoWeeks) {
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
        EXPECT_EQ(client.TakeMessages(), Lines{FullState(kServers, GetX(view)).ToText()});
    }

    // Nobody gets a group that is masked out, or one that no mask has.
    for (const auto& [group, mask] : {std::pair{5, ~(1u << 5)}, {32, ~0u}}) {
        view.SetGroup(group);
        manager.SetSendGroupMask(mask);
        SetX(view, GetX(view) + 1);
        Run();
        EXPECT_EQ(client.TakeMessages(), Lines{});
    }

    // The others go on, also beside one that has no number yet.
    AddView(NetworkViewID());
    const NetworkViewID last = NetworkViewID::Allocated(7);
    NetworkView& other = AddView(last);
    other.SetGroup(5);
    Run();
    EXPECT_EQ(client.TakeMessages(), Lines{FullState(last, GetX(other)).ToText()});
}

TEST_F(State, OverALinkTooThinForAllOfItStateComesMoreSeldomButNotLater) {
    network.link.faults = {.delay = 5, .rate = 30, .queue = 300};
    Host();
    std::map<NetworkView*, int> lastMoves;  // One after the other they come to rest.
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
        if (frame % 100 == 80) lateCalls += callsUnderWay;
    }
    EXPECT_LT(lateCalls, 5u);
}

TEST_F(State, ComesAsOftenOverALongWay) {
    Host();
    NetworkView& view = AddView(kServers);
    Remote& near = AddClient();
    const auto countIn30Seconds = [&](Remote& client) {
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

    manager.SetLevelPrefix(4);
    const NetworkView& loaded = LoadView(2);
    Run();

    for (Remote* client : {&first, &second}) {
        EXPECT_EQ(client->TakeMessages(), Lines{FullState(NetworkViewID::Scene(2, 4), 0).ToText()});
    }
    EXPECT_EQ(manager.FindView(NetworkViewID::Scene(2, 4)), &loaded);
}

TEST_F(State, WhatCameAlongFromAnEarlierLevelIsNotTakenForItsNamesake) {
    Host();
    AddClient();
    board.SetViewID(NetworkViewID::Allocated(70));
    EXPECT_EQ(manager.FindNamedView(kBoard), &board);
    const NetworkView& namesake = LoadView(kBoard.number);
    Run();
    DestroyObjectWithChecks(namesake.GetGameObject());
    EXPECT_EQ(manager.FindNamedView(kBoard), nullptr);
}

TEST_F(State, AnUnusableSceneIDIsReplaced) {
    NetworkView& view = AddView(NetworkViewID::Scene(7));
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

    // A platform glides here, and thus as evenly for the others.
    AddComponent<BoxCollider>(*view.GetGameObject());
    owner.Send(MoveTo(kFirstClients, 4.25f));
    Run(500);
    EXPECT_THAT(other.TakeMessages(),
                testing::AllOf(testing::SizeIs(2), testing::Contains(MoveTo(kFirstClients, 4.25f).ToText())));
    EXPECT_EQ(GetX(view), 4.25f);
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

TEST_F(State, WhoeverEntersALevelByHimselfFindsItAsItIsForTheServer) {
    PersistentManager persistent;
    Remote& server = JoinServer();
    NetworkView* view = nullptr;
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

TEST_F(State, WhoeverWasOrderedElsewhereAloneFindsTheLevelAsItIsForTheServer) {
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
    EXPECT_EQ(tell(MoveTo(ids[0], 2)), std::pair(0.f, 0.f));
    go(1);
    EXPECT_EQ(tell(Fields().Byte(127).View(ids[0]).Changes({kSame, kSame, 7}).Bits("0000000")), std::pair(2.f, 1.f));
    EXPECT_EQ(tell(MoveTo(ids[1], 5)), std::pair(2.f, 5.f));

    // The last changes before all begin the level anew are not for the new one.
    go(1);
    EXPECT_EQ(tell(MoveTo(ids[0], 3)), std::pair(0.f, 0.f));

    // All go elsewhere and come back.
    for (const NetworkViewID& id : ids) tell(FullState(id, 4));
    go(2);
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
    manager.ProcessNetwork();
    const AnimationState& walk = *animation.FindStateByName("walk");
    EXPECT_TRUE(walk.GetEnabled());
    EXPECT_EQ(walk.GetWeight(), 0.75f);
    EXPECT_EQ(walk.GetTime(), 0.5);

    server.Send(Fields().Stamp().Append(playback(127, kSame, 0.6f)));
    Run();
    EXPECT_NEAR(walk.GetTime(), 0.8, 0.03);
}

TEST_F(State, WhatAServerTellsOfUnknownViewsDoesNotFillTheMemory) {
    LevelStates states;
    BitStream unchanged;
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

TEST_F(State, WhatChangesUnnoticedIsNotLostAndAHiddenObjectMovesAndEndsWithTheOthers) {
    Remote& server = JoinServer();
    NetworkView& view = AddView(kServers);
    GameObject& thing = *view.GetGameObject();
    server.Send(FullState(kServers, 1));
    Run();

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
        return Fields().Byte(id).View(view).Floats({x, 0, 0, 0, 0, 0, 1, 1, 1, 1});
    };
    client.Send(state(127, kFirstClients, 6));
    Run(140);
    EXPECT_EQ(GetX(received), 6);
    EXPECT_EQ(client.TakeMessages(), (Lines{state(128, kServers, 0).ToText(), state(127, kServers, 0).ToText()}));

    // What is lost stays lost.
    network.link.faults.loss = 1;
    Run(500);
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
    EXPECT_GT(client.TakeMessages().size(), 0.95 * 40 * 150);
}

TEST_F(State, ACharacterIsWhereItsOwnerHasItAndStopsOnlyAtWhatIsClose) {
    Host();
    Remote& client = AddClient();
    Remote& watcher = AddClient();
    NetworkView& hero = AddView(kFirstClients);
    AddComponent<CharacterController>(*hero.GetGameObject());
    GameObject& block = *AddView(kServers).GetGameObject();
    block.FindComponent<Transform>()->SetLocalPosition({3, 0, 0});
    AddComponent<BoxCollider>(block);
    client.Send(FullState(kFirstClients, 0));
    Run();

    const auto send = [&](float x, float y) {
        client.Send(Fields().Byte(127).View(kFirstClients).Changes({x, y, kSame}).Bits("0000000"));
    };
    // Past the block; then only up to it; onto it, as onto a lift that is higher here; and down from it.
    const std::pair<Vector3f, Vector3f> goalsAndEnds[] = {
        {{6, 0, 0}, {6, 0, 0}}, {{4.3f, 0, 0}, {4.3f, 0, 0}},  {{3.9f, 0, 0}, {4.08f, 0, 0}},
        {{3, 2, 0}, {3, 2, 0}}, {{3, 0.5f, 0}, {3, 1.58f, 0}}, {{3, -2, 0}, {3, -2, 0}},
        {{5, 0, 0}, {5, 0, 0}},
    };
    for (const auto& [goal, end] : goalsAndEnds) {
        send(goal.x, goal.y);
        Run();
        EXPECT_LT(Magnitude(hero.FindComponent<Transform>()->GetPosition() - end), 1e-3f) << goal.x << ' ' << goal.y;
    }

    // In no frame is he seen inside of what stops him, nor when he tries again after a second.
    send(3.9f, 0);
    for (int frame = 0; frame < 150; ++frame) {
        Run(10);
        EXPECT_GT(GetX(hero), 4.07f) << frame;
    }
    watcher.TakeMessages();
    Run(2500);
    EXPECT_EQ(watcher.TakeMessages(), Lines()) << "nor does anyone see him try again";
    block.FindComponent<Transform>()->SetLocalPosition({3, 9, 0});
    Run(1500);
    EXPECT_NEAR(GetX(hero), 3.9f, 1e-3f) << "once the way is free";
    block.FindComponent<Transform>()->SetLocalPosition({3, 0, 0});

    for (const float x : {4.6f, 4.2f, 3.8f, 3.4f, 3.0f, 2.6f, 2.2f, 1.8f}) send(x, 0);
    Run();
    EXPECT_NEAR(GetX(hero), 1.8f, 1e-3f) << "after steps that come together";
}

// What they are told of their passengers comes together with how far the bus has got.
TEST_F(State, WhoeverJoinsLateFindsThePassengersInTheBusWhateverIsBehindIt) {
    Remote& server = JoinServer();
    std::vector<Transform*> passengers;
    std::vector<Fields> states;
    // A bare collider, a kinematic body, and one that physics moves.
    for (uint32_t i = 0; i < 3; ++i) {
        const auto z = static_cast<float>(10 * i);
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
        Fields& state = states.emplace_back().Byte(128).View(bus.GetViewID());
        state.Changes({30, kSame, z, kSame, kSame, kSame, 1});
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
    EXPECT_NEAR(passengers[0]->GetPosition().x, 28.5f, 0.05f);
}

// A drone, a boat on a ship that is shown twice as large, and a hero on that boat, each with a load that is kinematic
// for as long as it is carried.
TEST_F(State, WhatIsCarriedIsWithItsCarrierForAllWhereverThatIsPut) {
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

    const auto tell = [&](const NetworkView& view, Vector3f place, float turn, float scale = 1) {
        Fields state = Fields().Byte(128).View(view.GetViewID()).Changes({place.x, place.y, place.z, kSame});
        const bool isBody = ObjectCast<Rigidbody>(view.GetObserved().Dereference());
        state.Changes({std::sin(turn / 2), kSame, std::cos(turn / 2)});
        server.Send(isBody ? state.Bits("000000") : state.Changes({scale, scale, scale}));
    };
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
TEST_F(State, WhatAMirroredParentCarriesIsTurnedAsForItsOwner) {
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
TEST_F(State, WhatIsTakenOrLetGoOnItsWayStaysWhereItIs) {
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
    load.FindComponent<Transform>()->SetParent(carrier.FindComponent<Transform>());
    Remote& client = AddClient();
    Run();
    EXPECT_EQ(client.TakeMessages(),
              (Lines{FullState(carrier.GetViewID(), 0).ToText(), FullState(load.GetViewID(), 0).ToText()}));
}

// A clip moves the ferry, whose view was made after that of the crate.
TEST_F(State, WhoeverEntersALevelByHimselfFindsTheCargoOnItsFerryWhereItStays) {
    StepAnimationsIn(engine);
    Remote& server = JoinServer();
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
    server.Send(
        Fields().Byte(127).View(kServers).Changes({15, kSame, kSame, kSame, kSame, kSame, kSame}).Bits("000000"));
    Run();
    EXPECT_NEAR(GetX(ferry), 18, 3);
    EXPECT_NEAR(GetX(crate), GetX(ferry), 0.01f);
}

TEST_F(State, CargoStaysInItsPlaceOnAFerryThoughItsStatesComeSeldom) {
    Remote& server = JoinServer();
    Animation& ferry = engine.Spawn<Animation>("Ferry");
    ferry.SetClips({&MakeSlide("crossing", 0, 3, WrapMode::kClampForever, 2)});
    NetworkView& crate = AddView(kServers, "Crate", ferry.FindComponent<Transform>());
    Rigidbody& body = *AddComponent<Rigidbody>(*crate.GetGameObject());
    crate.SetObserved(&body);
    // It rolls aft as fast as the ferry goes.
    NetworkView& ball = AddView(NetworkViewID::Allocated(51), "Ball", ferry.FindComponent<Transform>());
    Rigidbody& rolling = *AddComponent<Rigidbody>(*ball.GetGameObject());
    rolling.SetUseGravity(false);
    ball.SetObserved(&rolling);
    ferry.Play("crossing");
    for (int round = 0; round < 13; ++round) {
        const Fields state = Fields().Byte(128).View(kServers).Changes({GetX(ferry) + 1, 0, 0, 0, 0, 0, 1});
        // Somebody holds it up: it falls a little before he puts it back.
        server.Send(Fields(state).Changes({0, -1, 0}).Bits("000"));
        const Fields rolls = Fields().Byte(128).View(ball.GetViewID()).Changes({2, 0, 0, 0, 0, 0, 1});
        server.Send(Fields(rolls).Changes({-1.5f, 0, 0}).Bits("000"));
        for (int frame = 0; frame < 15; ++frame) {
            Run(10);
            EXPECT_NEAR(GetX(crate), GetX(ferry) + 1, 0.04f) << round << " " << frame;
            if (round > 1) {
                EXPECT_NEAR(body.GetPosition().y, 0, 0.13f) << round << " " << frame;
            }
            EXPECT_NEAR(GetX(ball), 2, 0.04f) << round << " " << frame;
        }
    }
}

// He is told how far a door stands open in the frame in which it is made, before the step that its hinge waits for.
TEST_F(State, WhoeverJoinsLateFindsDoorsThatStillCloseAndOpen) {
    Remote& server = JoinServer();
    for (const bool isBuilt : {false, true}) {
        NetworkView& original = isBuilt ? AddView({}) : LoadView(2);
        Rigidbody& body = *AddComponent<Rigidbody>(*original.GetGameObject());
        original.SetObserved(isBuilt ? static_cast<Component*>(&body) : original.FindComponent<Transform>());
        HingeJoint& made = *AddComponent<HingeJoint>(*original.GetGameObject());
        made.SetAxis(Vector3f::kYAxis);
        manager.ProcessNetwork();
        // What calls set, such as a lock or another frame for it, changes nothing about that.
        made.SetUseLimits(true);
        made.SetLimits({.min = 0, .max = 90});
        SetX(original, 5);
        const NetworkViewID id = isBuilt ? NetworkViewID::Allocated(1) : original.GetViewID();
        if (isBuilt) {
            server.CallRPC("Say", CallTo(kBoard, 0).Text("a door"));
            server.CallRPC(kInstantiateRPC, MakeInstantiation(MakePrefab(*original.GetGameObject()), 5, {id}));
        }

        Fields state = Fields().Byte(128).View(id).Changes({5, kSame, kSame, kSame, 0.5f, kSame});
        state.Changes({std::sqrt(0.75f)});
        isBuilt ? state.Bits("000000") : state.Changes({1, 1, 1});
        server.Send(state);
        network.clock.Run(50);
        manager.ProcessNetwork();
        Run();
        const NetworkView* door = manager.FindView(id);
        ASSERT_TRUE(door) << isBuilt;
        EXPECT_NEAR(door->FindComponent<HingeJoint>()->GetAngle(), 60, 1) << isBuilt;
        EXPECT_NEAR(GetX(*door), 5, 0.1f) << isBuilt;
    }
}

// Its state comes with the call, after one that makes something else, or some steps later. What has only turned on its
// hinge still turns back as far, but not what somebody had turned across that before.
TEST_F(State, WhoeverJoinsLateFindsWhatACallHasHungUpWhereItHangs) {
    Remote& server = JoinServer();
    const AssetGUID prefab = MakePrefab(*AddView({}).GetGameObject());
    struct Case {
        int wait;
        float x, angle;
        bool observesBody;
        Vector3f turn = Vector3f::kXAxis * 0.5f;
    };
    uint32_t number = 2;
    for (const auto& [wait, x, angle, observesBody, turn] : {Case{0, 20, 0, true},
                                                             {60, 20, 0, true},
                                                             {60, 0.4f, 0, false},
                                                             {60, 0, 60, true},
                                                             {60, 0, 0, true, Vector3f::kYAxis * 0.5f}}) {
        NetworkView& lamp = AddView(NetworkViewID::Scene(++number));
        Rigidbody& body = *AddComponent<Rigidbody>(*lamp.GetGameObject());
        if (observesBody) lamp.SetObserved(&body);
        engine.AddScript("Callee", lamp.GetGameObject());
        server.CallRPC("HangUp", CallTo(lamp.GetViewID(), 0));
        server.CallRPC(kInstantiateRPC, MakeInstantiation(prefab, 5, {NetworkViewID::Allocated(number)}));
        Run(wait);
        const Quaternionf facing(turn.x, turn.y, 0, std::sqrt(0.75f));
        const auto tell = [&](float place) {
            Fields state = Fields().Byte(128).View(lamp.GetViewID());
            state.Changes({place, kSame, kSame, turn.x, turn.y, kSame, facing.w});
            server.Send(observesBody ? state.Bits("000000") : state.Changes({1, 1, 1}));
        };
        tell(x);
        network.clock.Run(50);
        manager.ProcessNetwork();
        for (int i = 0; i < 10; ++i) {
            Run(100);
            const Transform& seen = *lamp.FindComponent<Transform>();
            EXPECT_LT(Magnitude(seen.GetPosition() - Vector3f(x, 0, 0)), 0.1f) << number;
            EXPECT_GT(std::abs(Dot(seen.GetRotation(), facing)), 0.999f) << number;
        }
        EXPECT_NEAR(std::abs(lamp.FindComponent<HingeJoint>()->GetAngle()), angle, 1) << number;

        tell(x + 0.3f);
        Run(500);
        EXPECT_NEAR(GetX(lamp), x, 0.1f) << number << " is held from then on";
    }
}

// Its player has stayed in the level, where the session before had it elsewhere.
TEST_F(State, WhatACallHangsUpInTheNextSessionHangsWhereItIsToldToo) {
    NetworkView& lamp = AddView(kServers);
    AddComponent<Rigidbody>(*lamp.GetGameObject());
    engine.AddScript("Callee", lamp.GetGameObject());
    JoinServer().Send(FullState(kServers, 5));
    Run();
    manager.CloseSession(100, true);
    TakeJournal();

    Remote& next = JoinServer();
    next.CallRPC("HangUp", CallTo(kServers, 0));
    Run();
    next.Send(FullState(kServers, 20));
    Run(1000);
    EXPECT_NEAR(GetX(lamp), 20, 0.1f);
}

// Its wheels have no view of their own, and its gun has one only for calls. But where its trailer is comes first, and
// where its tow hook is, as the car sees it, comes last, and of its seat nothing is told.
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
        tell(trailer, trailersX, turn, 0);
        tell(car, x, turn, 0);
        server.Send(Fields().Byte(128).View(hook.GetViewID()).Changes({0, -1, 0, kSame, kSame, kSame, 1, 1, 1, 1}));
        Run(50);
        expectAllAt(x, " at once");
        Run(300);
        expectAllAt(x, " for good");
    }
    whole.SetPosition({30, 0, 0});
    Run(1500);
    expectAllAt(0, " as its owner has it there");

    DestroyObjectWithChecks(wheel.FindComponent<HingeJoint>());
    const Vector3f road = parts[1].first->GetPosition();
    for (const float x : {0.3f, 0.6f, 0.9f}) {
        tell(car, x, half, 0);
        Run(70);
    }
    EXPECT_LT(Magnitude(parts[1].first->GetPosition() - road), 0.01f) << "lost on the way";

    tell(car, 30, half, 10);
    Run(100);
    EXPECT_LT(Magnitude(seat.FindComponent<Transform>()->GetLocalPosition() - Vector3f::kYAxis), 0.01f) << "driving";
}

TEST_F(State, WhatACallReleasesFallsFromWhereItWasHeld) {
    Remote& server = JoinServer();
    const NetworkView& view = AddView(kServers);
    Rigidbody& crate = *AddComponent<Rigidbody>(*view.GetGameObject());
    crate.SetKinematic(true);
    server.Send(FullState(kServers, 5));
    Run(1500);
    crate.SetKinematic(false);
    Run(300);
    EXPECT_EQ(GetX(view), 5);
    EXPECT_LT(crate.GetPosition().y, -0.3f);
}

TEST_F(State, ADoorThatIsTakenOverWhileItMovesStaysWhereItsNewOwnerPutsIt) {
    Remote& server = JoinServer();
    NetworkView& door = AddView(kServers);
    AddComponent<BoxCollider>(*door.GetGameObject());
    AddComponent<Rigidbody>(*door.GetGameObject())->SetKinematic(true);
    const Quaternionf ajar = AngleAxis(0.5f, Vector3f::kYAxis);
    server.Send(
        Fields().Byte(128).View(kServers).Changes({50, kSame, kSame, kSame, ajar.y, kSame, ajar.w}).Changes({1, 1, 1}));
    // Even if a script on his screen has it elsewhere.
    engine.steps.afterUpdate = [&] { SetX(door, 1); };
    for (int frame = 0; frame < 5; ++frame) {
        Run(10);
        EXPECT_EQ(GetX(door), 50) << "Whoever joins late finds it there at once.";
        EXPECT_NEAR(door.FindComponent<Transform>()->GetRotation().y, ajar.y, 1e-4f);
    }
    engine.steps.afterUpdate = {};
    Run(500);
    server.Send(MoveTo(kServers, 50.5f));
    Run(50);
    EXPECT_THAT(GetX(door), testing::AllOf(testing::Gt(50), testing::Lt(50.5f)));
    door.SetViewID(NetworkViewID::Allocated(100));
    SetX(door, 3);
    Run(500);
    EXPECT_EQ(GetX(door), 3);
}

TEST_F(State, AShotThatComesBackFromItsPoolDoesNotFlyThereFromWhereItWent) {
    Remote& server = JoinServer();
    NetworkView& view = AddView(kServers);
    GameObject& shot = *view.GetGameObject();
    AddComponent<SphereCollider>(shot)->SetTrigger(true);
    AddComponent<Rigidbody>(shot)->SetKinematic(true);
    const auto tell = [&](float x) { server.Send(Fields().Stamp().Append(MoveTo(kServers, x))); };
    server.Send(FullState(kServers, 0));
    Run(500);
    for (const bool isParked : {false, true}) {
        for (int round = 1; round <= 6; ++round) {
            tell(0.7f * static_cast<float>(round));
            Run(70);
        }
        if (isParked) {
            tell(-50);
            network.clock.Run(20);
            SetX(view, -50);  // As a call does in the same frame.
            manager.ProcessNetwork();
        } else {
            shot.DeactivateComponents();
            Run(20);
            EXPECT_NEAR(GetX(view), 4.2f, 1e-4f) << "Hidden on its way, it ends where its owner has it.";
            SetX(view, 0);
        }
        Run(280);
        EXPECT_EQ(GetX(view), isParked ? -50 : 0);
        if (!isParked) {
            SetX(view, -7);
            shot.Activate();
        }
        for (int round = 0; round < 6; ++round) {
            const float x = -7 + 0.7f * static_cast<float>(round);
            tell(x);
            for (int frame = 0; frame < 7; ++frame) {
                const float before = GetX(view);
                Run(10);
                EXPECT_TRUE(round < 3 || GetX(view) - before < 0.15f) << "It flies evenly.";
                if (isParked && round + frame == 0) continue;  // Its state is under way.
                EXPECT_THAT(GetX(view), testing::AllOf(testing::Gt(-7.01f), testing::Lt(x + 0.01f))) << isParked;
            }
            EXPECT_GT(GetX(view), x - 1.5f) << "It does not wait there either.";
        }
        Run(1000);
    }

    // There and, after a step, back again. The step comes before the jump is seen.
    for (const float x : {-3.2f, -2.9f, -2.6f, -15.0f, -14.8f, -2.0f, -1.9f}) {
        tell(x);
        for (int frame = x == -15 ? 5 : 0; frame < 7; ++frame) {
            Run(10);
            EXPECT_THAT(GetX(view), testing::AnyOf(testing::Gt(-3.51f), testing::Lt(-14.79f))) << x;
        }
    }

    float farthest = -9;
    for (const float x : {-1.2f, -0.5f, 0.2f, 0.9f, 0.2f, -0.5f}) {
        tell(x);
        for (int frame = 0; frame < 7; ++frame) {
            Run(10);
            farthest = std::max(farthest, GetX(view));
        }
    }
    EXPECT_NEAR(farthest, 0.9f, 0.1f) << "It flies up to the wall before it turns about.";
}

// The call that does it comes in the same frame as the last state, just before that.
TEST_F(State, WhatIsPutAboardOnItsWayEndsWhereItsOwnerHasIt) {
    Remote& server = JoinServer();
    NetworkView& chest = AddView(kServers);
    AddComponent<BoxCollider>(*chest.GetGameObject());
    Transform& transform = *chest.FindComponent<Transform>();
    server.Send(FullState(kServers, 0));
    Run(500);
    server.Send(MoveTo(kServers, 0.3f));
    Run(50);
    server.Send(MoveTo(kServers, 1));
    network.clock.Run(20);
    transform.SetParent(engine.CreateGameObject("Raft").FindComponent<Transform>());
    manager.ProcessNetwork();
    Run(500);
    EXPECT_EQ(transform.GetLocalPosition().x, 1);
}

TEST_F(State, ALiftInTheUnreliableModeGlidesForWhoeverEntersItsLevelLast) {
    Remote& server = JoinServer();
    NetworkView& lift = AddView(kServers);
    lift.SetStateSynchronization(StateSynchronization::kUnreliable);
    AddComponent<BoxCollider>(*lift.GetGameObject());
    // The server has told the full state before, in the old level.
    for (int frame = 0; frame < 60; ++frame) {
        const float x = 0.02f * static_cast<float>(frame);
        if (frame % 6 == 0)
            server.Send(Fields().Stamp().Byte(127).View(kServers).Floats({x, 0, 0, 0, 0, 0, 1, 1, 1, 1}));
        const float before = GetX(lift);
        Run(10);
        EXPECT_LT(GetX(lift) - before, 0.05f) << frame;
    }
    EXPECT_GT(GetX(lift), 0.8f);
}

// Its owner tells its last place once.
TEST_F(State, ALiftArrivesThoughTheNextFrameTakesASecond) {
    Remote& server = JoinServer();
    NetworkView& lift = AddView(kServers);
    AddComponent<BoxCollider>(*lift.GetGameObject());
    for (const float x : {1.0f, 1.4f}) {
        server.Send(Fields().Stamp().Byte(128).View(kServers).Changes({x, 0, 0, 0, 0, 0, 1, 1, 1, 1}));
        Run(x == 1 ? 1000 : 50);
    }
    EXPECT_LT(GetX(lift), 1.4f) << "still on its way";
    engine.RunFrames(1, 1);
    Run();
    EXPECT_EQ(GetX(lift), 1.4f);
}

TEST_F(State, WhoThrowsWhatHeCarriedRunsOnEvenlyToWhereHisOwnerHasHim) {
    Remote& server = JoinServer();
    NetworkView& hero = AddView(kServers);
    Transform& ball = *engine.CreateGameObject("Ball", hero.FindComponent<Transform>()).FindComponent<Transform>();
    AddComponent<SphereCollider>(*ball.GetGameObject());
    server.Send(FullState(kServers, 0));
    for (int frame = 0; frame < 70; ++frame) {
        if (frame == 35) ball.SetParent(nullptr);
        if (frame % 7 == 0) server.Send(Fields().Stamp().Append(MoveTo(kServers, 0.02f * static_cast<float>(frame))));
        const float before = GetX(hero);
        Run(10);
        EXPECT_THAT(GetX(hero) - before, testing::AllOf(testing::Ge(0), testing::Lt(0.05f))) << frame;
    }
    Run(1000);
    EXPECT_NEAR(GetX(hero), 1.26f, 1e-5f);
}

TEST_F(State, WhatIsThrownFliesOnFromTheHandUntilItsOwnerTellsMore) {
    Remote& server = JoinServer();
    GameObject& hand = engine.CreateGameObject("Hand");
    hand.FindComponent<Transform>()->SetPosition({10, 0, 0});
    NetworkView& ball = AddView(kServers, "Ball", hand.FindComponent<Transform>());
    Rigidbody* body = AddComponent<Rigidbody>(*ball.GetGameObject());
    server.Send(FullState(kServers, 1));
    Run();
    DestroyObjectWithChecks(body);
    Run(1500);
    ball.FindComponent<Transform>()->SetParent(nullptr);
    AddComponent<Rigidbody>(*ball.GetGameObject());
    Run(500);
    EXPECT_EQ(GetX(ball), 11);
}

TEST_F(State, WhoIsPutAboardOnlyAfterHisStateHasComeIsSoonSeenInHisSeat) {
    Remote& server = JoinServer();
    GameObject& ship = engine.CreateGameObject("Ship");
    ship.FindComponent<Transform>()->SetPosition({10, 0, 0});
    NetworkView& passenger = AddView(kServers, "Passenger");
    NetworkView& trunk = AddView(kFirstClients, "Trunk");
    AddComponent<CharacterController>(*passenger.GetGameObject());
    AddComponent<Rigidbody>(*trunk.GetGameObject())->SetUseGravity(false);
    server.Send(FullState(kServers, 1));
    server.Send(FullState(kFirstClients, 5));
    Run();
    for (NetworkView* view : {&passenger, &trunk}) {
        view->FindComponent<Transform>()->SetParent(ship.FindComponent<Transform>());
    }
    Run(1500);
    EXPECT_NEAR(GetX(passenger), 11, 0.01f);
    EXPECT_NEAR(GetX(trunk), 15, 0.01f);
}

TEST_F(State, WhatStandsOnTheCopyOfAPlatformRidesAlong) {
    constexpr float kWay = 2.0f / 15;  // In a round, at 2 m/s.
    Remote& server = JoinServer();
    std::vector<NetworkView*> platforms;
    std::vector<Transform*> crates;
    // A bare collider, a kinematic body, and one that is observed itself and whose collider is a part of it.
    for (uint32_t i = 0; i < 3; ++i) {
        const auto z = static_cast<float>(10 * i);
        NetworkView& platform = *platforms.emplace_back(&AddView(NetworkViewID::Scene(i + 1)));
        GameObject& deck =
            i < 2 ? *platform.GetGameObject() : engine.CreateGameObject("Deck", platform.FindComponent<Transform>());
        AddComponent<BoxCollider>(deck)->SetSize({4, 1, 4});
        if (i > 0) AddComponent<Rigidbody>(*platform.GetGameObject())->SetKinematic(true);
        if (i > 1) platform.SetObserved(platform.FindComponent<Rigidbody>());
        platform.FindComponent<Transform>()->SetLocalPosition({0, 0, z});

        Rigidbody& crate = engine.Spawn<Rigidbody>("Crate");
        AddComponent<BoxCollider>(*crate.GetGameObject());
        crates.push_back(crate.FindComponent<Transform>());
        crates.back()->SetLocalPosition({0, 1, z});
    }
    Rigidbody& balloon = engine.Spawn<Rigidbody>("Balloon", platforms[1]->FindComponent<Transform>());
    balloon.SetUseGravity(false);
    balloon.FindComponent<Transform>()->SetLocalPosition({0, 9, 0});
    const auto makeStates = [](Vector3f way) {
        std::vector<Fields> states;
        for (uint32_t i = 0; i < 3; ++i) {
            Fields& state = states.emplace_back();
            state.Stamp().Byte(128).View(NetworkViewID::Scene(i + 1)).Changes({way.x, way.y, 10.0f * i});
            state.Changes({kSame, kSame, kSame, 1});
            i < 2 ? state.Changes({1, 1, 1}) : state.Bits("000000");
        }
        return states;
    };
    const auto send = [&](const std::vector<Fields>& states) {
        for (const Fields& state : states) server.Send(state);
    };

    Run(500);
    // Whoever joins late finds them in place at once, and their load is not thrown up.
    Vector3f place(0, 0.5f, 0);
    for (Transform* crate : crates) crate->SetLocalPosition(crate->GetLocalPosition() + place);
    send(makeStates(place));
    for (int frame = 0; frame < 50; ++frame) {
        Run(10);
        for (const Transform* crate : crates) EXPECT_NEAR(crate->GetPosition().y, place.y + 1, 0.1f) << frame;
    }
    // Thirty frames a second, and a state in each second one. A few are held up on their way, and come with the next.
    for (const Vector3f direction : {Vector3f(1, 0, 0), Vector3f(0, 1, 0)}) {
        std::vector<std::vector<Fields>> underWay;
        for (int frame = 0; frame < 120; ++frame) {
            if (frame % 2 == 0) underWay.push_back(makeStates(place += direction * kWay));
            if (frame % 14 < 10) std::ranges::for_each(std::exchange(underWay, {}), send);
            const Vector3f before = platforms[0]->FindComponent<Transform>()->GetPosition();
            network.clock.Run(33);
            engine.RunFrames(1, 1 / 30.0);
            // Faster than its owner's, it would slide away under its load.
            EXPECT_LT(Magnitude(platforms[0]->FindComponent<Transform>()->GetPosition() - before), 0.55f * kWay);
        }
        std::ranges::for_each(underWay, send);
        Run(1000);
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(platforms[i]->FindComponent<Transform>()->GetPosition().x, place.x, 1e-4f) << i;
            EXPECT_NEAR(crates[i]->GetPosition().x, place.x, 1) << i;
            EXPECT_NEAR(crates[i]->GetPosition().y, place.y + 1, 0.1f) << i;
        }
        EXPECT_NEAR(Magnitude(balloon.GetPosition() - place - Vector3f(0, 9, 10)), 0, 0.01f);
    }

    // Scripts that move them on every screen, here a little ahead, do not throw off their load, nor lift a hero off.
    auto& hero = *engine.Spawn<CharacterController>("Hero").FindComponent<Transform>();
    hero.SetLocalPosition(place + Vector3f(1, 1.6f, 0));
    const auto letHeroFall = [&] { hero.SetLocalPosition(hero.GetLocalPosition() - Vector3f(0, 0.06f, 0)); };
    bool usesBody = false;
    float ahead = 0;
    const auto moveAhead = [&] {
        ahead = std::min(ahead + 0.02f, 0.5f);
        for (const NetworkView* platform : platforms) {
            Transform& transform = *platform->FindComponent<Transform>();
            const Vector3f goal(place.x, place.y + ahead, transform.GetLocalPosition().z);
            auto* body = platform->FindComponent<Rigidbody>();
            if (body && usesBody) {
                body->MovePosition(goal);
                body->MoveRotation(AngleAxis(0.2f * ahead, Vector3f::kZAxis));
            } else {
                transform.SetLocalPosition(goal);
            }
        }
    };
    for (const int way : {0, 1, 2, 3}) {
        usesBody = way % 2 == 1;
        auto* step = way < 2 ? &engine.steps.afterUpdate : &engine.steps.fixedStep;
        *step = moveAhead;
        ahead = 0;
        for (int round = 0; round < 30; ++round) {
            // At first they stand still for their owner. Later, a few states are lost.
            if (round > 9) place.y += kWay;
            if (round % 8 < 6) send(makeStates(place));
            for (int frame = 0; frame < 7; ++frame) {
                letHeroFall();
                Run(10);
            }
            const float deck = platforms[0]->FindComponent<Transform>()->GetPosition().y;
            EXPECT_NEAR(hero.GetPosition().y - deck, 1.58f, 0.03f) << round;
            EXPECT_NEAR(crates[0]->GetPosition().y - deck, 1, 0.2f) << round;
        }
        *step = {};
        Run(1000);
        for (const Transform* crate : crates) EXPECT_NEAR(crate->GetPosition().y, place.y + 1, 0.1f);
    }

    // A long frame does not toss the load of a lift that sinks.
    for (int frame = 0; frame < 40; ++frame) {
        const int rounds = frame == 20 ? 4 : 1;
        for (int round = 0; round < rounds; ++round) {
            send(makeStates(place -= Vector3f(0, kWay, 0)));
            network.clock.Run(67);
        }
        engine.RunFrames(1, 0.067 * rounds);
        for (const Transform* crate : crates) EXPECT_LT(crate->GetPosition().y, place.y + 2.2f) << frame;
    }
    Run(1000);

    // What is sent far up while it moves leaves its load behind, also if a frame takes long.
    for (const Vector3f& way : {Vector3f(0, kWay, 0), Vector3f(0, kWay, 0), Vector3f(0, 50, 0)}) {
        send(makeStates(place += way));
        Run(10);
    }
    network.clock.Run(300);
    engine.RunFrames(1, 0.3);
    Run(100);
    for (const Transform* crate : crates) EXPECT_LT(crate->GetPosition().y, place.y - 45);

    // The link was dead for three seconds.
    std::vector<std::vector<Fields>> heldUp;
    for (int round = 0; round < 45; ++round) {
        heldUp.push_back(makeStates(place += Vector3f(0, kWay, 0)));
        Run(70);
    }
    std::ranges::for_each(heldUp, send);
    Run(600);
    EXPECT_NEAR(platforms[0]->FindComponent<Transform>()->GetPosition().y, place.y, 1e-4f);

    // What is sent elsewhere is there at once, and meets nobody on the way.
    send(makeStates({0, -50, 0}));
    Run(20);
    EXPECT_FLOAT_EQ(platforms[0]->FindComponent<Transform>()->GetPosition().y, -50);
}

TEST_F(State, TheCrateOfAnotherDoesNotSinkIntoHisLift) {
    constexpr float kSpeed = 3;  // Downwards.
    constexpr int kFrames = 24;  // In a second.
    Remote& server = JoinServer();
    NetworkView& lift = AddView(NetworkViewID::Scene(10));
    AddComponent<BoxCollider>(*lift.GetGameObject())->SetSize({4, 1, 4});
    NetworkView& crate = AddView(NetworkViewID::Scene(11));
    AddComponent<BoxCollider>(*crate.GetGameObject());
    crate.SetObserved(AddComponent<Rigidbody>(*crate.GetGameObject()));
    const auto getHeight = [](const NetworkView& view) { return view.FindComponent<Transform>()->GetPosition().y; };
    const auto makeState = [](const NetworkView& view, float height) {
        Fields state = Fields().Stamp().Byte(128).View(view.GetViewID()).Changes({0, height, 0});
        return state.Changes({kSame, kSame, kSame, 1});
    };
    for (int frame = 0; frame < 3 * kFrames; ++frame) {
        const float seconds = static_cast<float>(frame) / kFrames;
        const float speed = kSpeed * std::min(seconds, 1.0f);
        const float height = speed / 2 * std::min(seconds, 1.0f) + kSpeed * std::max(seconds - 1, 0.0f);
        if (frame % 2 == 0) {
            server.Send(makeState(lift, -height).Changes({1, 1, 1}));
            server.Send(makeState(crate, 1 - height).Changes({0, -speed, 0}).Bits("000"));
        }
        network.clock.Run(1000 / kFrames);
        engine.RunFrames(1, 1.0 / kFrames);
        EXPECT_GT(getHeight(crate) - getHeight(lift), 0.9f) << frame;
    }
}

TEST_F(State, TheCopyOfACatapultThrowsWhatLiesInIt) {
    constexpr float kRounds = 15;  // In a second.
    Remote& server = JoinServer();
    Transform& castle = *engine.CreateGameObject("Castle").FindComponent<Transform>();
    castle.SetLocalRotation(AngleAxis(2, Vector3f::kYAxis));
    for (uint32_t shot = 0; shot < 6; ++shot) {
        const bool isHatch = shot == 5;  // Which opens in a single frame.
        const float z = 10.0f * shot;
        const NetworkViewID id = NetworkViewID::Scene(10 + shot);
        NetworkView& arm = AddView(id, "Arm", shot % 2 == 1 ? &castle : nullptr);
        Rigidbody& body = *AddComponent<Rigidbody>(*arm.GetGameObject());
        body.SetKinematic(true);
        arm.SetObserved(&body);
        arm.FindComponent<Transform>()->SetPositionAndRotation({0, 0, z}, Quaternionf::kIdentity);
        const auto addBox = [&](const Vector3f& place, const Vector3f& size) {
            GameObject& part = engine.CreateGameObject("Part", arm.FindComponent<Transform>());
            part.FindComponent<Transform>()->SetLocalPosition(place);
            AddComponent<BoxCollider>(part)->SetSize(size);
        };
        addBox({-2, 0, 0}, {4, 0.3f, 1});
        addBox({-2.9f, 0.3f, 0}, {0.2f, 0.5f, 1});
        Rigidbody& stone = engine.Spawn<Rigidbody>("Stone");
        AddComponent<SphereCollider>(*stone.GetGameObject())->SetRadius(0.3f);
        stone.FindComponent<Transform>()->SetLocalPosition({-3.5f, 0.45f, z});

        float highest = 0;
        for (int frame = 0; frame < 60; ++frame) {
            if (frame % 2 == 0) {
                // It sets off at any time between two states.
                const float seconds = (static_cast<float>(frame / 2) - 5 + 0.2f * shot) / kRounds;
                const float angle = isHatch ? (seconds > 0 ? -1.6f : 0) : -std::clamp(7 * seconds, 0.0f, 1.3f);
                Fields state = Fields().Stamp().Byte(128).View(id).Changes({0, 0, z});
                server.Send(state.Changes({0, 0, std::sin(angle / 2), std::cos(angle / 2)}).Bits("000000"));
            }
            network.clock.Run(33);
            engine.RunFrames(1, 1 / 30.0);
            highest = std::max(highest, stone.GetPosition().y);
            const float turned = std::abs(arm.FindComponent<Transform>()->GetRotation().z);
            EXPECT_TRUE(!isHatch || turned < 0.01f || turned > 0.7f) << "It sweeps.";
        }
        if (isHatch) {
            EXPECT_LT(highest, 1);
        } else {
            EXPECT_THAT(highest, testing::AllOf(testing::Gt(10), testing::Lt(45))) << shot;
        }

        // Whoever pauses his game sees the others go on.
        GetTimeManager().SetTimeScale(0);
        server.Send(Fields().Stamp().Byte(128).View(id).Changes({0, 5, z}).Changes({0, 0, 0, 1}).Bits("000000"));
        Run(300);
        EXPECT_FLOAT_EQ(arm.FindComponent<Transform>()->GetPosition().y, 5);
        GetTimeManager().SetTimeScale(1);
    }
}

TEST_F(State, TheCopyOfAMillTakesItsRidersAlongAndHitsNoHarderIfAScriptTurnsItToo) {
    constexpr float kSpeed = 4;  // In radians per second.
    Remote& server = JoinServer();
    const auto turn = [](float angle) { return AngleAxis(angle, Vector3f::kYAxis); };
    for (const bool isScripted : {false, true}) {
        const NetworkViewID id = NetworkViewID::Scene(isScripted ? 11 : 10);
        const float height = isScripted ? 10 : 0;
        NetworkView& mill = AddView(id);
        Transform& transform = *mill.FindComponent<Transform>();
        transform.SetLocalPosition({0, height, 0});
        AddComponent<BoxCollider>(*mill.GetGameObject())->SetSize({6, 1, 0.2f});
        AddComponent<Rigidbody>(*mill.GetGameObject())->SetKinematic(true);
        Rigidbody& ball = engine.Spawn<Rigidbody>("Ball");
        AddComponent<SphereCollider>(*ball.GetGameObject())->SetRadius(0.3f);
        ball.FindComponent<Transform>()->SetLocalPosition({2, height, 2});
        Rigidbody& rider = engine.Spawn<Rigidbody>("Rider", isScripted ? nullptr : &transform);
        rider.FindComponent<Transform>()->SetLocalPosition({2, 2, 0});
        for (Rigidbody* body : {&ball, &rider}) body->SetUseGravity(false);

        for (int frame = 0; frame < 60; ++frame) {
            const float angle = kSpeed * static_cast<float>(frame) / 30;
            if (isScripted) engine.steps.afterUpdate = [&] { transform.SetLocalRotation(turn(angle + 0.5f)); };
            if (frame % 2 == 0) {
                const Quaternionf facing = turn(angle);
                Fields state = Fields().Stamp().Byte(128).View(id).Changes({0, height, 0});
                server.Send(state.Changes({facing.x, facing.y, facing.z, facing.w}).Changes({1, 1, 1}));
            }
            network.clock.Run(33);
            engine.RunFrames(1, 1 / 30.0);
        }
        EXPECT_THAT(Magnitude(ball.GetVelocity()), testing::AllOf(testing::Gt(5), testing::Lt(20))) << isScripted;
        EXPECT_LT(Magnitude(rider.FindComponent<Transform>()->GetLocalPosition() - Vector3f(2, 2, 0)), 0.01f);
    }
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
    EXPECT_NEAR(2 * std::acos(Dot(turned, quarterTurn)), 1, 0.08f);
    EXPECT_NEAR(GetX(copy), 3, 0.15f);

    // The parts of a rotation may come from different updates, and then do not have unit length.
    client.Send(Fields().Byte(128).View(kFirstClients).Changes({1, 2, 3, kSame, 2, kSame, kSame}).Bits("000000"));
    network.clock.Run(50);
    manager.ProcessNetwork();
    EXPECT_EQ(copy.GetRotation(), Quaternionf(0, 1, 0, 0));

    // What is as good as there takes only the speed: to put it there would shake what stands on it.
    struct Case {
        float x, w;
        bool isPut;
    };
    for (const auto& [x, w, isPut] : {Case{1.003f, 0.004f, false}, {1.006f, 0, true}, {1.006f, 0.02f, true}}) {
        const Vector3f before = copy.GetPosition();
        copy.SetVelocity({1, 0, 0});
        client.Send(Fields().Byte(128).View(kFirstClients).Changes({x, 2, 3, kSame, 2, kSame, w}).Bits("000000"));
        network.clock.Run(50);
        manager.ProcessNetwork();
        EXPECT_EQ(copy.GetPosition().x, isPut ? x : before.x);
        EXPECT_NEAR(copy.GetRotation().w, isPut ? w / 2 : 0, 1e-5f);
        EXPECT_EQ(copy.GetVelocity(), Vector3f::kZero);
    }
}

// Such as a car whose driver opens a menu.
TEST_F(State, ABodyStandsStillForTheOthersWhileTheTimeOfItsOwnerDoes) {
    Host();
    Remote& client = AddClient();
    Remote& other = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Rigidbody>();
    source.SetVelocity({4, 0, 0});
    for (const float pace : {1.0f, 0.001f, 0.0f, 1.0f}) {
        const bool standsStill = pace < 1;
        GetTimeManager().SetTimeScale(pace);
        SendState();
        Mirror(client);
        EXPECT_EQ(copy.GetVelocity(), Vector3f(standsStill ? 0 : 4, 0, 0)) << pace;
        SendState();
        EXPECT_EQ(client.TakeMessages().size(), standsStill) << "Its motors may run on there.";
    }
    GetTimeManager().SetTimeScale(0);
    source.SetVelocity(Vector3f::kZero);
    source.SetAngularVelocity({0, 0, 2});
    for (int round = 0; round < 3; ++round) SendState();
    EXPECT_EQ(client.TakeMessages().size(), 3u) << "A mill, too, has a motor.";
    source.SetAngularVelocity(Vector3f::kZero);
    for (int round = 0; round < 3; ++round) SendState();
    EXPECT_EQ(client.TakeMessages().size(), 0u) << "What rests is told once.";

    // That of another player goes on.
    other.TakeMessages();
    NetworkView& view = *copy.FindComponent<NetworkView>();
    for (const float pace : {1.0f, 0.0f}) {
        GetTimeManager().SetTimeScale(pace);
        view.SendStateToAll();
        network.clock.Run(50);
        EXPECT_EQ(other.TakeMessages().size(), pace) << "No change is told.";
    }
    GetTimeManager().SetTimeScale(1);
}

TEST_F(State, ACarGoesForwardWithoutAJerkThoughItsStatesComeUnevenly) {
    Host();
    Remote& client = AddClient();
    // It has another view for its script.
    NetworkView& view = *AddComponent<NetworkView>(*AddView(NetworkViewID::Allocated(52)).GetGameObject());
    view.SetViewID(kFirstClients);
    Rigidbody& car = *AddComponent<Rigidbody>(*view.GetGameObject());
    car.SetUseGravity(false);
    view.SetObserved(&car);
    NetworkView& cargoView = AddView(NetworkViewID::Allocated(51), "Cargo", car.FindComponent<Transform>());
    Rigidbody& cargo = *AddComponent<Rigidbody>(*cargoView.GetGameObject());
    cargo.SetKinematic(true);
    cargoView.SetObserved(&cargo);
    float fall = 0;
    const auto tell = [&](float x, float speed) {
        const auto begin = [](uint32_t number, float x) {
            return Fields()
                .Stamp()
                .Byte(128)
                .View(NetworkViewID::Allocated(number))
                .Changes({x, 0, 0, kSame, kSame, kSame, 1});
        };
        client.Send(begin(50, x).Changes({speed, -fall, 0}).Bits("000"));
        client.Send(begin(51, x - 1).Bits("000000"));
    };
    float owners = 0;
    tell(owners, 10);
    // What a lost datagram has held up comes all at once.
    Run(280);
    for (int round = 0; round < 4; ++round) tell(owners += 0.7f, 10);
    Run(20);
    EXPECT_NEAR(GetX(car), owners, 1);
    for (const float speed : {10.0f, 40.0f, 1.0f}) {
        for (int round = 0; round < 80; ++round) {
            // Then it hovers: its script takes away what it gains with each step.
            fall = round < 40 ? 0 : 0.2f;
            tell(owners, speed);
            // It comes up to three frames early or late, and now and then much later, together with the next one.
            for (int frame = round % 10 == 9 ? 0 : round % 2 ? 4 : 10; frame > 0; --frame) {
                const float before = GetX(car);
                Run(10);
                EXPECT_GE(GetX(car), before) << round;
                if (round > 4) {
                    EXPECT_NEAR(cargo.FindComponent<Transform>()->GetLocalPosition().x, -1, 0.01f) << round;
                }
            }
            owners += 0.07f * speed;
            EXPECT_NEAR(GetX(car), owners, speed / 10) << round;
        }
        fall = 0;
        tell(owners, 0);
        Run(100);
        EXPECT_EQ(GetX(car), owners);
    }

    // Somebody else takes the wheel on the way.
    tell(owners - 0.5f, 10);
    Run(20);
    view.SetViewID(NetworkViewID::Allocated(500));
    car.SetVelocity(Vector3f::kZero);
    tell(GetX(car), 0);
    Run(200);
    EXPECT_NEAR(cargo.FindComponent<Transform>()->GetLocalPosition().x, -1, 0.01f);
}

TEST_F(State, CarouselsAndGatesTurnWithoutAJerkThoughTheirStatesComeUnevenly) {
    Host();
    Remote& client = AddClient();
    NetworkView& view = AddView(kFirstClients);
    Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
    body.SetUseGravity(false);
    body.SetAngularDrag(0);
    view.SetObserved(&body);
    for (const float arm : {0.0f, 1.5f}) {
        float owners = 0;  // In radians, of which it turns one in a second. It is then put back to there.
        for (int round = 0; round < 60; ++round) {
            const float sine = std::sin(owners), cosine = std::cos(owners);
            client.Send(Fields()
                            .Stamp()
                            .Byte(128)
                            .View(kFirstClients)
                            .Changes({arm * cosine, arm * sine, 0, 0, 0, std::sin(owners / 2), std::cos(owners / 2)})
                            .Changes({-arm * sine, arm * cosine, 0, 0, 0, 1}));
            // Now and then one is lost.
            const int frames = round % 20 == 19 ? 30 : round % 2 ? 4 : 10;
            for (int frame = 0; frame < frames; ++frame) {
                const Quaternionf before = body.GetRotation();
                Run(10);
                const Quaternionf after = body.GetRotation();
                const float way = (after * Inverse(before)).z;
                EXPECT_TRUE(round == 0 || way > -0.005f) << way << " " << arm << " " << round << " " << frame;
                const Vector3f hinge = body.GetPosition() - RotateVectorByQuat(after, {arm, 0, 0});
                EXPECT_LT(Magnitude(hinge), frames > 10 ? 0.1f : 0.03f) << arm << " " << round << " " << frame;
            }
            owners += frames > 10 ? 0.3f : 0.07f;
            const float behind = 2 * (AngleAxis(owners, Vector3f::kZAxis) * Inverse(body.GetRotation())).z;
            EXPECT_LT(std::abs(behind), 0.1f) << arm << " " << round;
        }
    }
}

// None of that is held up, though it is about where it was told last.
TEST_F(State, WhatBouncesIsKickedFliesInSlowMotionOrTurnsOnAHingeGoesOnBetweenTwoStates) {
    Host();
    Remote& client = AddClient();
    NetworkView& view = AddView(kFirstClients);
    auto& box = *AddComponent<BoxCollider>(*view.GetGameObject());
    Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
    body.SetUseGravity(false);
    view.SetObserved(&body);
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
    for (int round = 0; round < 2; ++round) tell(1, -3, -3);
    Run(100);
    EXPECT_EQ(body.GetVelocity().y, -3) << "on a hinge";
}

// Its owner tells no more of what rests with him, though another player may have pushed the copy on his own screen.
TEST_F(State, WhatRestsWithItsOwnerComesBackToThatPlaceOnEveryScreen) {
    Host();
    Remote& client = AddClient();
    const auto add = [&](uint32_t number, bool isObserved) -> Rigidbody& {
        NetworkView& view = AddView(NetworkViewID::Allocated(number));
        Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
        body.SetUseGravity(false);
        if (isObserved) view.SetObserved(&body);
        return body;
    };
    const std::array bodies = {&add(50, false), &add(51, true), &add(52, true)};
    Rigidbody& toy = add(53, false);
    Transform& box = *AddView({}).FindComponent<Transform>();
    box.SetLocalScale({9, 9, 9});
    toy.FindComponent<Transform>()->SetParent(&box);
    Rigidbody& unheard = add(54, false);
    unheard.FindComponent<NetworkView>()->SetEnabled(false);
    unheard.SetVelocity({2, 0, 0});
    manager.SetSendGroupMask(0);
    const auto makeState = [](uint32_t number) {
        return Fields()
            .Stamp()
            .Byte(128)
            .View(NetworkViewID::Allocated(number))
            .Changes({1, 0, 0, kSame, kSame, kSame, 1});
    };
    for (const uint32_t number : {50, 53, 54}) client.Send(makeState(number).Changes({1, 1, 1}));
    client.Send(makeState(51).Bits("000000"));
    client.Send(makeState(52).Changes({2, 0, 0}).Bits("000"));
    Run(3000);
    for (const int turn : {0, 1}) {
        for (Rigidbody* body : {bodies[0], bodies[1]}) body->SetVelocity({0, 2, 0});
        toy.SetPosition({9, 1, 0});
        Run(600);
        for (Rigidbody* body : {bodies[0], bodies[1]}) EXPECT_NEAR(body->GetPosition().y, 1.2f, 0.1f) << turn;
        Run(1000);
        // Both where physics has it and where it is drawn.
        for (Rigidbody* body : {bodies[0], bodies[1], &toy}) {
            const Vector3f place(body == &toy ? 9 : 1, 0, 0);
            EXPECT_EQ(body->GetPosition(), place) << turn;
            EXPECT_EQ(body->FindComponent<Transform>()->GetPosition(), place) << turn;
        }
        // Knocked over on the spot.
        for (Rigidbody* body : {bodies[0], bodies[1]})
            body->SetRotation(Quaternionf(0, 0, std::sqrt(0.5f), std::sqrt(0.5f)));
        Run(1500);
        for (Rigidbody* body : {bodies[0], bodies[1]}) EXPECT_EQ(body->GetRotation(), Quaternionf()) << turn;
    }
    for (Rigidbody* body : {bodies[2], &unheard}) EXPECT_GT(body->GetPosition().x, 10) << "flies on";

    // Nobody is left to say where it belongs.
    client->CloseConnection(address, true);
    Run(500);
    bodies[0]->SetPosition({1, 5, 0});
    Run(2000);
    EXPECT_EQ(bodies[0]->GetPosition(), Vector3f(1, 5, 0));
}

// Between two states the server's copy falls, but the other players are to hear what the owner has said.
TEST_F(State, WhatAClientHoldsUpDoesNotFallForTheOthers) {
    Host();
    Remote& client = AddClient();
    Remote& other = AddClient();
    NetworkView& view = AddView(kFirstClients);
    Rigidbody& body = *AddComponent<Rigidbody>(*view.GetGameObject());
    view.SetObserved(&body);
    // Physics has made two steps since he put it back, or three.
    const std::array speeds = {-0.4f, -0.6f};
    const auto getHeight = [](float speed) { return 9 + speed / 50; };
    const auto changeOfHeight = [&](float speed) {
        return Fields().Changes({kSame, getHeight(speed)}).Bits("00000000000").ToText();
    };
    const Lines told = {changeOfHeight(speeds[0]), changeOfHeight(speeds[1])};
    for (int round = 0; round < 20; ++round) {
        const float speed = speeds[round % 2];
        client.Send(Fields()
                        .Stamp()
                        .Byte(128)
                        .View(kFirstClients)
                        .Changes({0, getHeight(speed), 0, kSame, kSame, kSame, 1, 0, speed, 0})
                        .Bits("000"));
        Run(round % 5 == 4 ? 400 : 70);
        const Lines messages = other.TakeMessages();
        if (round < 4) continue;
        EXPECT_NEAR(body.GetPosition().y, 9, 0.05f) << round;
        for (const std::string& message : messages) EXPECT_THAT(told, testing::Contains(message.substr(24))) << round;
    }
}

TEST_F(State, TheEndOfAChainThatSwingsInSomebodysHandsStaysThereThoughAStateIsLate) {
    Host();
    Remote& client = AddClient();
    NetworkView& view = AddView(kFirstClients);
    Rigidbody& held = *AddComponent<Rigidbody>(*view.GetGameObject());
    view.SetObserved(&held);
    Rigidbody& next = *AddComponent<Rigidbody>(*AddView(NetworkViewID::Allocated(51)).GetGameObject());
    held.SetPosition({0, 9, 0});
    next.SetPosition({0, 8, 0});
    AddComponent<HingeJoint>(*held.GetGameObject())->SetConnectedBody(&next);
    for (int round = 0; round < 20; ++round) {
        const float angle = round % 2 ? 0.05f : 0;
        client.Send(Fields()
                        .Stamp()
                        .Byte(128)
                        .View(kFirstClients)
                        .Changes({0, 9, 0, std::sin(angle / 2), 0, 0, std::cos(angle / 2)})
                        .Changes({0, -0.2f, 0, round % 2 ? -1.0f : 1.0f, 0, 0}));
        Run(round % 5 == 4 ? 200 : 70);
        EXPECT_NEAR(held.GetPosition().y, 9, 0.25f) << round;
    }
}

// Its speed is that of a ball that has hit it in somebody's hands.
TEST_F(State, WhatAScriptHoldsStaysThereForTheOthersWhateverItsSpeed) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Rigidbody>();
    Transform& place = *source.FindComponent<Transform>();
    source.SetPosition({0, 9, 0});
    source.SetVelocity({4, 0, 0});
    source.SetAngularVelocity({0, 2, 0});
    // In games with small things.
    GetPhysicsManager().SetGravity({0, -98.1f, 0});
    // Frames without a physics step, with one and with two.
    for (int frame = 0; frame < 60; ++frame) {
        Run(frame % 3 ? 10 : 30);
        // Each time to whoever is there, and then to who has just come.
        for (int time = 0; frame % 4 == 3 && time < 2; ++time) SendState();
        Mirror(client);
        place.SetPosition({0, 9, 0});
        if (frame < 12) continue;
        if (frame % 4 == 3) {
            EXPECT_NEAR(copy.GetAngularVelocity().y, 2, 0.2f) << "It turns in his hands.";
        }
        EXPECT_NEAR(copy.GetPosition().x, 0, 0.2f) << frame;
        EXPECT_NEAR(copy.GetPosition().y, 9, 0.08f) << "falls at " << frame;
        EXPECT_EQ(copy.GetVelocity().x, 0) << frame;
    }
    // He lets it go. It comes back on the other side of the screen, and then meets bumpers.
    for (const float speed : {4, 4, 4, -4, 4, -4}) {
        Run(30);
        source.SetVelocity({speed, 0, 0});
        Run(40);
        SendState();
        Mirror(client);
        EXPECT_NEAR(copy.GetVelocity().x, speed, 0.1f);
        if (speed > 0) place.SetPosition(place.GetPosition() - Vector3f(20, 0, 0));
    }
}

// Such as a ship at the edge of the screen.
TEST_F(State, WhatAScriptKeepsWithinABorderGoesOnAlongThatForTheOthers) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Rigidbody>();
    source.SetUseGravity(false);
    source.SetVelocity({4, 0, 3});
    for (int round = 0; round < 10; ++round) {
        Run(60);
        source.FindComponent<Transform>()->SetPosition({2, 0, source.GetPosition().z});
        SendState();
        Mirror(client);
        if (round < 2) continue;
        EXPECT_NEAR(Magnitude(copy.GetVelocity() - Vector3f(0, 0, 3)), 0, 0.05f) << round;
    }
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
        gate->SetPosition({0, gate == &copy ? 9.0f : 0.0f, 0});
        AddComponent<HingeJoint>(*gate->GetGameObject())->SetAxis({0, 1, 0});
    }
    Run(20);
    source.SetVelocity({0, 0, -4});
    source.SetAngularVelocity({0, 2, 0});
    for (int round = 0; round < 10; ++round) {
        Run(60);
        SendState();
        Mirror(client);
        EXPECT_NEAR(Magnitude(copy.GetVelocity()), 4, 0.3f) << round;
    }
}

// Such as a crate that somebody carries, who stands still or walks on.
TEST_F(State, WhatIsHeldInTheAirIsSeenThere) {
    Host();
    Remote& client = AddClient();
    Remote& onlooker = AddClient();
    const auto [byPlace, itself] = AddTwins<Rigidbody>();
    NetworkView& view = *byPlace.FindComponent<NetworkView>();
    view.SetViewID(NetworkViewID::Allocated(51));
    view.SetObserved(byPlace.FindComponent<Transform>());
    const auto tell = [&](float x, float speed = -0.3f) {
        const auto begin = [x](const NetworkViewID& id) {
            return Fields().Stamp().Byte(128).View(id).Changes({x, 9, 0, kSame, kSame, kSame, 1});
        };
        client.Send(begin(view.GetViewID()).Changes({1, 1, 1}));
        client.Send(begin(kFirstClients).Changes({kSame, speed, kSame}).Changes({0, 0, 1}));
    };
    // In games with small things, gravity is that strong.
    GetPhysicsManager().SetGravity({0, -98.1f, 0});
    tell(0, 0);
    Run(300);
    EXPECT_NEAR(itself.GetPosition().y, 9, 0.01f) << "to whoever joins late";
    for (int round = 0; round < 30; ++round) {
        // Here it was still falling when it was caught.
        byPlace.SetVelocity({0, -5, 0});
        // With what it gains in a step or two before it is put back.
        tell(0.1f * round, round % 3 ? -1.9f : -3);
        Run(70);
        if (round < 20) continue;
        for (Rigidbody* body : {&byPlace, &itself}) EXPECT_NEAR(body->GetPosition().y, 9, 0.01f) << round;
    }
    const std::string sinking = Fields().Changes({-0.3f}).ToText();
    const auto tellsSo = [&](const std::string& state) { return state.find(sinking) != std::string::npos; };
    EXPECT_TRUE(std::ranges::any_of(onlooker.TakeMessages(), tellsSo)) << "to who hears of it from the server";

    // A drone bears itself.
    ConstantForce& lift = *AddComponent<ConstantForce>(*byPlace.GetGameObject());
    lift.SetForce({0, 98.1f, 0});
    for (int round = 0; round < 5; ++round) {
        tell(3);
        Run(70);
        EXPECT_NEAR(byPlace.GetPosition().y, 9, 0.03f) << round;
    }
    DestroyObjectWithChecks(&lift);
    tell(3);
    // Time may run fast, and it then falls further until it is stopped.
    GetTimeManager().SetTimeScale(3);
    Run(300);
    EXPECT_NEAR(byPlace.GetPosition().y, 9, 0.01f);
    EXPECT_NEAR(itself.GetPosition().y, 9, 0.2f);
    GetTimeManager().SetTimeScale(1);
    for (const int seconds : {0, 1, 2, 5}) {
        // Once, something here knocks it down.
        if (seconds == 2) {
            byPlace.SetPosition({3, 5, 0});
            Run(300);
            EXPECT_LT(byPlace.GetPosition().y, 4);
        }
        Run(1000 * seconds);
        EXPECT_NEAR(byPlace.GetPosition().y, 9, 0.2f) << seconds;
        EXPECT_NEAR(itself.GetPosition().y, 9, 0.2f) << seconds;
    }

    tell(4);
    Run(900);
    EXPECT_NEAR(byPlace.GetPosition().y, 9, 0.01f) << "carried on";
    EXPECT_NEAR(itself.GetPosition().y, 9, 0.2f) << "carried on";

    // They are far from here, and off as a whole until this player comes back.
    for (Rigidbody* body : {&byPlace, &itself}) body->GetGameObject()->DeactivateComponents();
    Run(300);
    for (Rigidbody* body : {&byPlace, &itself}) body->GetGameObject()->Activate();
    Run(1500);
    for (Rigidbody* body : {&byPlace, &itself}) EXPECT_NEAR(body->GetPosition().y, 9, 0.2f) << "switched on again";

    // One is shot down, and now falls on each screen by itself.
    view.SetEnabled(false);
    Run(1500);
    EXPECT_LT(byPlace.GetPosition().y, 5) << "nobody tells where it is";
    view.SetEnabled(true);

    // One is handed to another player, and the owner of the other leaves.
    tell(4.1f);
    Run(50);
    view.SetViewID(NetworkViewID::Allocated(500));
    client->CloseConnection(address, true);
    Run(1500);
    for (Rigidbody* body : {&byPlace, &itself}) EXPECT_LT(body->GetPosition().y, 5) << "nobody holds it";
}

TEST_F(State, AnAnimationMakesTheRoundTripThoughOnlyOneEndHasPlayed) {
    Host();
    Remote& client = AddClient();
    manager.SetSendGroupMask(0);
    const auto [source, copy] = AddTwins<Animation>();
    const std::vector<PPtr<AnimationClip>> clips = {&MakeSlide("idle", 0, 0), &MakeSlide("walk", 0, 10)};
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

    source.FindStateByName("walk")->SetSpeed(0);
    for (int round = 0; round < 3; ++round) SendState();
    EXPECT_EQ(client.TakeMessages().size(), 1u) << "that it stands, and no more";
}

// Such as a lift that waits, or a bridge that its lever draws in again. The link holds up some states.
TEST_F(State, AClipPlaysOnAsFastAndEvenlyAsForItsOwner) {
    Remote& server = JoinServer();
    NetworkView& view = AddView(kServers);
    Animation& animation = *AddComponent<Animation>(*view.GetGameObject());
    animation.SetClips({&MakeSlide("cruise", 0, 10, WrapMode::kLoop)});
    view.SetObserved(&animation);
    const AnimationState& cruise = *animation.FindStateByName("cruise");
    double time = 0;
    const auto tell = [&](int delay, std::string_view isEnabled = "1") {
        Fields state;
        state.Stamp().Byte(128).View(kServers).Bits(isEnabled).Changes({1, static_cast<float>(time)});
        Run(delay);
        server.Send(state);
        Run(70 - delay);
    };
    // The first one counts below zero, as that of a hero who walks backwards.
    for (const double speed : {-1.0, 0.2, 0.0, 2.0, -1.0, 1.0}) {
        // Slow motion for all.
        if (speed == 0.2) GetTimeManager().SetTimeScale(0.2f);
        for (const int delay : {0, 40, 60}) {
            time += speed * 0.07;
            tell(delay);
        }
        Run(200);
        time += speed * 0.2;
        EXPECT_NEAR(cruise.GetTime(), time + speed * 0.07, 0.03) << speed;
        GetTimeManager().SetTimeScale(1);
    }

    for (const double start : {0.0, 0.07, 0.02}) {
        time = start;
        tell(0);
        EXPECT_NEAR(cruise.GetTime(), start + 0.07, 0.03) << "begun anew, and soon once more";
    }
    tell(0, "0");
    Run(2000);
    time = 0.1;
    tell(0);
    Run(200);
    EXPECT_NEAR(cruise.GetTime(), 0.37, 0.03) << "after a rest";

    // Such as a shot at the start of its clip, before anybody else can know of that.
    engine.AddScript("Callee", view.GetGameObject());
    cruise.GetClip()->m_Events = {{0, "Unlisted"}};
    tell(0, "0");
    time = 0.05;
    tell(60);
    tell(0);
    EXPECT_EQ(TakeJournal(), Lines{"unlisted"});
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
    for (const auto& [playing, milliseconds] : {std::pair{"attack", 200}, {"attack", 400}, {"idle", 300}}) {
        Run(milliseconds);
        SendState();
        Mirror(client);
        for (const auto& state : copy.GetStates()) EXPECT_EQ(state->GetEnabled(), state->GetName() == playing);
        EXPECT_NEAR(copy.FindStateByName(playing)->GetTime(), milliseconds * 0.001, 0.02);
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
