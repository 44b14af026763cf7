/*
 * Checks how remote calls are run, passed on and kept for late joiners, mostly on a server in this
 * process with simulated clients. A test sends a call or a raw message from a client, lets the
 * network run, and compares the notes of the scripts with what the other clients received. Joining
 * a new client is the usual way to look into the buffer of kept calls, since he is sent its
 * contents. Later tests do the same with instantiation and destruction orders, whose views may
 * have changed their IDs in between, and the last one sends damaged messages.
 */
#include <random>

#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scripting/scripts/RPCRegistrationHook.h"
#include "tests/engine/animation/AnimationFixture.h"
#include "tests/engine/network/session/NetworkFixture.h"
#include "transport/rpc/RpcHeader.h"

namespace vexil {
namespace {

using ID = NetworkViewID;

/// A server with two clients, and a `Callee` and a `SecondCallee` on the board.
class Calls : public NetworkFixture {
protected:
    Calls() {
        // The order counts: a call goes to "Callee" first, and to "SecondCallee" if that one
        // throws.
        for (const char* script : {"Callee", "SecondCallee"}) engine.AddScript(script, board.GetGameObject());
    }

    // Sends to the server alone, which is mode 0, and empties the journal, so that each result
    // holds just the notes since the last one was taken.
    Lines Call(std::string_view name, const Fields& arguments) {
        caller.CallRPC(name, CallTo(kBoard, 0).Append(arguments));
        Run(50);
        return TakeJournal();
    }

    // One value of each kind: a bit, an integer, a fraction, a text beyond ASCII, three floats,
    // four floats, a view ID and another integer. Arrays come last, each as a count and its
    // content: three bytes, then an empty one.
    static Fields Everything() {
        Fields arguments = Fields().Bits("1").Int(-7).Floats({0.25f}).Text("h\xC3\xA9llo");
        arguments.Floats({1, 2, 3}).Floats({4, 5, 6, 7}).View(ID::Scene(2000, 3)).Int(12);
        return arguments.Int(3).Raw(net::Hex("00 80 FF")).Int(0);
    }

    // The comma makes the server start before its first client joins. Members are initialised in
    // order, so the caller is player 1, the other is player 2, and clients that a test adds go on
    // from 3.
    Remote& caller = (Host(), AddClient());
    Remote& other = AddClient();
};

TEST_F(Calls, AMethodGetsEveryKindOfArgument) {
    // The stamp is in milliseconds, so 42'500 is noted as 42 whole seconds.
    caller.CallRPC("Everything", CallTo(kBoard, 0).Append(Everything()), 42'500);
    Run();
    EXPECT_EQ(TakeJournal(),
              (Lines{"True -7 25 h\xC3\xA9llo 12", "1,2,3 4,7", "3:2000:1", "00-80-FF 0", "from 1 to 1 at 42"}));
    // A text is cut at 4095 characters rather than refused. One that is missing altogether arrives
    // as null.
    EXPECT_EQ(Call("Length", Fields().Text(std::string(5000, 'e'))), Lines{"length 4095"});
    EXPECT_EQ(Call("Length", {}), Lines{"null"});
    EXPECT_EQ(Call("Twice", {}), (Lines{"now", "later"}));
}

TEST_F(Calls, NothingRunsWithoutTheAttributeOrWithArgumentsThatDoNotFit) {
    constexpr const char* kMismatch = "the parameters didn't match the function declaration";
    // The mismatches are of size as well as of type. "Number" gets 16 bits where it needs 32,
    // "Bytes" announces three bytes but only two follow, or announces -1, and "Ints" announces
    // four numbers and brings one.
    const struct {
        const char* name;
        Fields arguments;
        const char* error;
    } cases[] = {
        {"Secret", {}, "the function 'Secret' in 'Callee' does not have the RPC attribute"},
        {"Unlisted", {}, "function not registered"},
        {"Number", Fields().Short(1), kMismatch},
        {"Bytes", Fields().Int(3).Short(1), kMismatch},
        {"Bytes", Fields().Int(-1).Short(1), kMismatch},
        {"Ints", Fields().Int(4).Int(1), kMismatch},
        {"Wide", Fields().Int(1).Int(1), kMismatch},
        {"ByReference", Fields().Int(1), kMismatch},
    };
    for (const auto& [name, arguments, error] : cases) {
        // Several cases expect the same text, so an earlier one's message must not be left to
        // satisfy a later one.
        engine.log.Clear();
        EXPECT_EQ(Call(name, arguments), Lines{}) << name;
        EXPECT_TRUE(engine.log.Contains(error)) << name << ": " << engine.log.Text();
    }

    AddView(ID::Scene(2), "Mute");
    // The first ID has a view but no script with that method, and the second has no view at all.
    // Each is reported in its own way.
    for (const ID& id : {ID::Scene(2), ID::Scene(3)}) caller.CallRPC("Number", CallTo(id, 0).Int(1));
    Run();
    EXPECT_TRUE(engine.log.Contains("'Number' does not exist in any script attached to'Mute'"));
    EXPECT_TRUE(engine.log.Contains("the networkView 'SceneID: 3 Level Prefix: 0' doesn't exist"));
}

TEST_F(Calls, OnlyTheFirstScriptRunsUnlessItThrows) {
    // The surplus 99 is ignored. A single note shows that the call ended with the first script
    // that accepted it.
    EXPECT_EQ(Call("Number", Fields().Int(5).Int(99)), Lines{"number 5"});
    // The exception of the first script is logged, and the call moves on to the second.
    EXPECT_EQ(Call("Picky", Fields().Int(6)), Lines{"second picked 6"});
    EXPECT_TRUE(engine.log.Contains("not for me"));
}

TEST_F(Calls, EachTargetReachesExactlyTheRightPeers) {
    Remote& third = AddClient();
    // The first number is the view, the second the mode. Mode 0 runs on the server, 1 and 2 also
    // reach the other clients, and 3 goes to one player, who is named after a set bit; without a
    // name, or with 0, that is the server. Adding 4 has a call kept for late joiners, but 7, which
    // names a player, is not kept.
    const struct {
        Fields header;
        bool runsOnServer;
        std::vector<Remote*> reached;
        // Defaults to the header as sent. It differs just where a call is relayed to a named
        // player: he gets a clear bit in place of his number.
        Fields asPassedOn = header;
    } cases[] = {
        {CallTo(kBoard, 0), true, {}},
        {CallTo(kBoard, 1), true, {&other, &third}},
        {CallTo(kBoard, 2), true, {&other, &third}},
        {CallTo(kBoard, 3).Bits("0"), true, {}},
        {CallTo(kBoard, 3).Bits("1").Int(0), true, {}},
        {CallTo(kBoard, 7).Bits("1").Int(3), false, {&third}, CallTo(kBoard, 7).Bits("0")},
        {CallTo(kBoard, 3).Bits("1").Int(9), false, {}},
    };
    for (const auto& [header, runsOnServer, reached, asPassedOn] : cases) {
        SCOPED_TRACE(header.ToText());
        caller.CallRPC("Number", Fields(header).Int(-2));
        Run();
        EXPECT_EQ(TakeJournal(), runsOnServer ? Lines{"number -2"} : Lines{});
        // The caller is in the list too, though no case expects him to be reached, which shows
        // that no call comes back to its sender.
        for (Remote* client : {&caller, &other, &third}) {
            const std::vector<Remote::Call> calls = std::exchange(client->calls, {});
            ASSERT_EQ(std::ssize(calls), std::ranges::count(reached, client));
            for (const Remote::Call& call : calls) EXPECT_EQ(call.payload, Fields(asPassedOn).Int(-2).ToBytes());
        }
    }
    EXPECT_TRUE(engine.log.Contains("Couldn't relay RPC call 'Number' because the player 9 is not connected"));
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{}) << "Nobody who joins later sees another player's cards.";

    caller.CallRPC("Number", CallTo(kBoard, 1).Int(1), 1234);
    Run();
    // Each hop converts the stamp by its estimate of the other clock.
    EXPECT_NEAR(other.calls.at(0).timeStamp, 1234, 5);
}

TEST_F(Calls, AServerPassesOnWhatIsForAnObjectThatItHasHidden) {
    // With its components off, the board runs nothing on the server. Relaying and keeping must
    // still work, since the object may well be active for the other players.
    board.GetGameObject()->DeactivateComponents();
    EXPECT_EQ(Call("Number", Fields().Int(1)), Lines{});
    caller.CallRPC("Number", CallTo(kBoard, 6).Int(1));
    Run();
    EXPECT_EQ(other.TakeCallNames(), Lines{"Number"});
    // The newcomer gets one call, not two: the first was sent in mode 0, which is not kept.
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{"Number"});
    board.GetGameObject()->Activate();
    EXPECT_EQ(Call("Number", Fields().Int(2)), Lines{"number 2"});
}

TEST_F(Calls, StrangersAndDisabledGroupsAreNeitherHeardNorPassedOn) {
    Remote& stranger = AddStranger(address);
    // The three messages would otherwise be run and kept, be relayed to player 2, and destroy the
    // board.
    stranger.CallRPC("Number", CallTo(kBoard, 6).Int(1));
    stranger.CallRPC("Number", CallTo(kBoard, 3).Bits("1").Int(2).Int(1));
    stranger.CallRPC(kDestroyRPC, Fields().View(kBoard));
    board.SetGroup(3);
    // The mask has a bit for each group. Clearing bit 3 for player 1 makes the server ignore what
    // he sends for the board, which has just been put in that group.
    manager.FindPlayerByID(1)->receivingGroups = ~(1 << 3);
    caller.CallRPC("Number", CallTo(kBoard, 6).Int(1));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_EQ(other.TakeCallNames(), Lines{});
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{});

    // The opposite direction: player 2's call still runs on the server, but is not sent on to
    // player 1.
    manager.FindPlayerByID(1)->sendingGroups = ~(1 << 3);
    other.CallRPC("Number", CallTo(kBoard, 2).Int(1));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"number 1"});
    EXPECT_EQ(caller.TakeCallNames(), Lines{});
}

TEST_F(Calls, LateJoinersGetTheBufferedCallsThatWereNotPurged) {
    constexpr ID kOtherView = ID::Scene(2);
    NetworkView& second = AddView(kOtherView);
    second.SetGroup(1);
    engine.AddScript("Callee", second.GetGameObject());
    // Each call carries its own index as argument, so the lists of what is left can name calls by
    // number. The senders alternate, the first two are for the board in group 0, and the last two
    // for the other view in group 1.
    const std::pair<Remote*, Fields> calls[] = {
        {&caller, CallTo(kBoard, 4).Int(0)},
        {&other, CallTo(kBoard, 6).Int(1)},
        {&caller, CallTo(kOtherView, 5).Int(2)},
        {&other, CallTo(kOtherView, 6).Int(3)},
    };
    for (const auto& [client, payload] : calls) {
        client->CallRPC("Number", payload);
        // Mode 2 is not kept, so a -1 must never turn up among what a newcomer gets.
        client->CallRPC("Number", CallTo(kBoard, 2).Int(-1));
        // Calls from different clients have no order between them unless each is handled before
        // the next is sent.
        Run();
    }

    Remote& stranger = AddStranger(address);
    // In a request, -1 stands for every player and an empty ID for every view. The mask chooses
    // the groups.
    const auto purge = [](int player, const ID& view, uint32_t mask) {
        return Fields().Byte(130).Int(player).View(view).Int(mask);
    };
    // The steps build on one another. The first three change nothing: one comes from a stranger,
    // one has a mask of half the length, one chooses no group. Then player 2's call for the board
    // goes, which is 1, then player 1's in group 1 (mask 2), which is 2, and finally the rest.
    const struct {
        Remote& sender;
        Fields request;
        std::vector<int> left;
    } steps[] = {
        {stranger, purge(-1, {}, ~0u), {0, 1, 2, 3}},
        {caller, Fields().Byte(130).Int(-1).View(ID()).Short(0xFFFF), {0, 1, 2, 3}},
        {caller, purge(-1, {}, 0), {0, 1, 2, 3}},
        {caller, purge(2, kBoard, ~0u), {0, 2, 3}},
        {caller, purge(1, {}, 2), {0, 3}},
        {caller, purge(-1, {}, ~0u), {}},
    };
    for (const auto& [sender, request, left] : steps) {
        sender.Send(request);
        // Kept calls are stamped anew when they are handed out, so none may be older than the
        // joining.
        const net::TimeMS joinTime = net::GetTimeMS();
        Remote& late = AddClient();
        ASSERT_EQ(late.calls.size(), left.size()) << request.ToText();
        for (size_t i = 0; i < left.size(); ++i) {
            EXPECT_EQ(late.calls[i].payload, calls[left[i]].second.ToBytes());
            EXPECT_GE(late.calls[i].timeStamp, joinTime);
        }
        late->Stop(100);
    }
}

TEST_F(Calls, EachPlayerHasHisShareOfTheBuffer) {
    manager.GetSettings().maxBufferedBytes = 2500;
    const auto say = [&](Remote& client, const char* letter) {
        client.CallRPC("Say", CallTo(kBoard, 6).Text(std::string(3000, *letter)));
        Run();
    };
    const auto countForNewcomer = [&] {
        Remote& late = AddClient();
        const size_t count = late.calls.size();
        late->Stop(100);
        return count;
    };
    // Only one of the caller's three long calls fits into his share. The other client's call is
    // kept all the same, which makes two.
    for (const char* letter : {"a", "b", "c"}) say(caller, letter);
    say(other, "d");
    EXPECT_EQ(countForNewcomer(), 2u);
    EXPECT_TRUE(engine.log.Contains("The buffer has no room for player 1's call"));

    // Purging a player's calls gives him his room back: "e" is kept next to the "d" that was
    // there.
    manager.RemoveRPCs(1, {}, kAllGroups);
    say(caller, "e");
    EXPECT_EQ(countForNewcomer(), 2u);

    // A player who leaves and comes back counts as another, but finds no more room.
    manager.GetSettings().maxBufferedBytesInAll = 9000;
    // Each guest has a new number and so a share of his own. The limit for all players together is
    // what keeps the eight calls from piling up.
    for (int i = 0; i < 8; ++i) {
        Remote& guest = AddClient();
        say(guest, "f");
        guest->Stop(100);
    }
    EXPECT_LT(countForNewcomer(), 6u);

    // Orders to destroy what only newcomers could still have are kept, too.
    manager.RemoveRPCs(-1, {}, kAllGroups);
    // The server has none of these hundred views, yet may not simply drop the orders. They fall
    // under a limit as well, so fewer than 25 are left.
    for (int number = 100; number < 200; ++number) caller.CallRPC(kDestroyRPC, Fields().View(ID::Scene(number)));
    Run();
    EXPECT_LT(countForNewcomer(), 25u);
}

using ClientCalls = NetworkFixture;

// This suite uses the plain fixture, without the server and the clients that Calls sets up.
TEST_F(ClientCalls, TheHookHearsOfEachMethodWithTheAttributeInOrderOfName) {
    // Static, so that the lambda can use it without a capture.
    static Lines names;
    names.clear();
    gRPCRegistrationHook = [](std::string_view name) { names.emplace_back(name); };
    GetTestScript("Callee");
    EXPECT_EQ(names,
              (Lines{"ByReference", "Bytes", "Everything", "Ints", "Length", "Number", "Picky", "Twice", "Wide"}));
}

TEST_F(ClientCalls, AClientRunsCallsButPassesNothingOn) {
    Remote& server = JoinServer();
    server.CallRPC("Say", CallTo(kBoard, 6).Text("hello"));
    // A client is not a relay: a call that names player 0 is neither run here nor sent back to the
    // server.
    server.CallRPC("Say", CallTo(kBoard, 3).Bits("1").Int(0).Text("echo"));
    // On a client this purges nothing by itself but sends the request to the server, as the last
    // check shows.
    manager.RemoveRPCs(3, kBoard, 5);
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"0 says hello"});
    EXPECT_EQ(server.TakeCallNames(), Lines{});
    EXPECT_EQ(server.TakeMessages(), Lines{Fields().Byte(130).Int(3).View(kBoard).Int(5).ToText()});
}

TEST_F(ClientCalls, AnObjectThatWasTakenOverBelongsToTheLevelAgainOnceTheSessionIsOver) {
    // The session ends once because the server goes and once because this side closes it. Both
    // must give the board its ID back.
    for (const bool isServerGone : {true, false}) {
        Remote& server = JoinServer();
        // Two changes in a row, so that going back by just one, to 70, would be noticed.
        for (int number = 70; number < 72; ++number) board.SetViewID(ID::Allocated(number));
        isServerGone ? server->Stop(100) : manager.CloseSession(0, true);
        Run();
        EXPECT_EQ(board.GetViewID(), kBoard);
        EXPECT_EQ(manager.FindNamedView(ID::Allocated(71)), nullptr);
        manager.CloseSession(0, true);
        TakeJournal();
    }
    board.SetViewID(ID::Allocated(70));
    // The board's first ID is now in use by another view, so the reset must leave it with 70.
    AddView(kBoard);
    board.ResetState();
    EXPECT_EQ(board.GetViewID(), ID::Allocated(70)) << "came along from another level";
}

/// The prefab "Ship" has two children, "Gun" with its child "Sight", and "Sail". All have a view, and two a `Pawn`.
class Prefabs : public Calls {
protected:
    Prefabs() {
        const auto add = [&](const char* name, Transform* parent) {
            // The views of a prefab have no IDs. Those come with the order that makes a copy.
            return AddView({}, name, parent).FindComponent<Transform>();
        };
        Transform* ship = add("Ship", nullptr);
        // The inner call runs first, so the "Gun" becomes the first child and the "Sail" the
        // second. Depth first, a copy's IDs are thus 50 for the "Ship", 51 for the "Gun", 52 for
        // the "Sight" and 53 for the "Sail".
        Transform* sight = add("Sight", add("Gun", ship));
        add("Sail", ship);
        for (Transform* part : {ship, sight}) engine.AddScript("Pawn", part->GetGameObject());
        asset = MakePrefab(*ship->GetGameObject());
    }

    static std::vector<ID> MakeIDs(int count) {
        std::vector<ID> ids;
        for (int i = 0; i < count; ++i) ids.push_back(ID::Allocated(50 + i));
        return ids;
    }

    /// Of the views that have those IDs, up to the first that is missing.
    Lines FindNames() {
        Lines names;
        // The number of names found so far is also the offset of the next ID, starting at 50.
        while (const NetworkView* view = manager.FindView(ID::Allocated(50 + names.size())))
            names.push_back(view->GetName());
        return names;
    }

    AssetGUID asset;
};

TEST_F(Prefabs, ACopyGetsItsIDsDepthFirstAndIsMadeAndDestroyedEverywhere) {
    const Fields order = MakeInstantiation(asset, 8, MakeIDs(4));
    caller.CallRPC(kInstantiateRPC, order);
    Run();
    EXPECT_EQ(FindNames(), (Lines{"Ship(Clone)", "Gun", "Sight", "Sail"}));
    EXPECT_EQ(TakeJournal(), (Lines{"Ship(Clone) made by 1", "Sight made by 1", "Ship(Clone) at 8"}));
    EXPECT_EQ(manager.FindView(ID::Allocated(53))->GetOwnerAddress(), caller.address);

    Remote& late = AddClient();
    // Whoever was there and whoever joins later get the order bit for bit as it was sent.
    for (Remote* client : {&other, &late}) EXPECT_EQ(client->calls.at(0).payload, order.ToBytes());

    // A view that the server does not know may still exist elsewhere.
    for (const int number : {51, 99}) caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(number)));
    Run();
    // ID 51 is the "Gun", which has no script to make a note. Its child "Sight" goes with it and
    // does.
    EXPECT_EQ(TakeJournal(), Lines{"Sight is gone"});
    EXPECT_EQ(other.TakeCallNames(), (Lines{kInstantiateRPC, kDestroyRPC, kDestroyRPC}));
    EXPECT_EQ(caller.TakeCallNames(), Lines{});
}

TEST_F(Prefabs, StartWithWhatTheirCreatorCallsRightAway) {
    GameObject& recruit = *AddView({}).GetGameObject();
    engine.AddScript("Recruit", &recruit);
    // No Run comes between the two messages. The note shows that the call was handled before the
    // new object's start, which already knows the team.
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(MakePrefab(recruit), 8, MakeIDs(1)));
    caller.CallRPC("Number", CallTo(ID::Allocated(50), 5).Int(2));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"starts in team 2"});
}

TEST_F(Prefabs, AnObjectMadeInAGroupIsOnlyForPlayersWhoAreSentThatGroup) {
    constexpr int kRed = 5;
    Remote& blue = AddClient();
    // With no group left that he is sent, player 3 must get neither the order, nor the call, nor
    // any state of the new views.
    manager.FindPlayerByID(3)->sendingGroups = 0;
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(4), kRed));
    caller.CallRPC("Say", CallTo(ID::Allocated(53), 6).Text("to arms"));
    Run();
    EXPECT_EQ(other.TakeCallNames(), (Lines{kInstantiateRPC, "Say"}));
    EXPECT_EQ(other.TakeMessages().size(), 4u);
    EXPECT_EQ(blue.TakeCallNames(), Lines{});
    EXPECT_EQ(blue.TakeMessages(), Lines{});

    // Empties the buffer of the group, so a newcomer to whom all groups are sent gets nothing
    // either.
    manager.RemoveRPCs(-1, {}, 1u << kRed);
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{});
    // Some may have had it before they changed sides.
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(50)));
    Run();
    EXPECT_EQ(blue.TakeCallNames(), Lines{kDestroyRPC});
}

TEST_F(Prefabs, LateJoinersDoNotGetWhatWasDestroyed) {
    // Each use adds another client and answers with what he was sent, in order.
    const auto destroy = [&](const ID& id) {
        caller.CallRPC(kDestroyRPC, Fields().View(id));
        Run();
        return AddClient().TakeCallNames();
    };
    constexpr int kRed = 5;
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(4), kRed));
    Run();
    caller.CallRPC("Number", CallTo(ID::Allocated(52), 5).Int(1));
    // The server has never known a view 99, so this order leaves no trace in the buffer.
    EXPECT_EQ(destroy(ID::Allocated(99)), (Lines{kInstantiateRPC, "Number"}));
    // A part cannot be taken out of the kept instantiation, so its destruction is kept behind it.
    // ID 53 adds one such order. ID 51 then adds two, for the "Gun" and the "Sight", and drops the
    // "Number" that was for the "Sight".
    EXPECT_EQ(destroy(ID::Allocated(53)), (Lines{kInstantiateRPC, "Number", kDestroyRPC}));
    // With the "Sight" on it.
    EXPECT_EQ(destroy(ID::Allocated(51)), (Lines{kInstantiateRPC, kDestroyRPC, kDestroyRPC, kDestroyRPC}));

    // An object of the level goes down with the ship that carries it, and does not return with anyone's purge.
    board.FindComponent<Transform>()->SetParent(GameObject::Find("Ship(Clone)"));
    // With the root gone, the instantiation and the three destructions of parts cancel out. What
    // is left is for the board, which every newcomer loads with the level and must be told to
    // remove.
    EXPECT_EQ(destroy(ID::Allocated(50)), Lines{kDestroyRPC});
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(4)));
    Run();
    EXPECT_EQ(destroy(ID::Allocated(53)), (Lines{kDestroyRPC, kInstantiateRPC, kDestroyRPC}));
    // Purges by player, by group or by view clear away the second ship, but not the board's
    // destruction, or the board would come back for newcomers.
    for (const int player : {kServerPlayerID, 1}) manager.RemoveRPCs(player, {}, ~0u);
    manager.RemoveRPCs(-1, {}, 1u << kRed);
    manager.RemoveRPCs(-1, kBoard, ~0u);
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{kDestroyRPC});
}

TEST_F(Prefabs, OnlyTheIDsThatViewsHaveGotAreRemembered) {
    // The order brings 100 IDs, 50 to 149, for a prefab with four views, so only 50 to 53 are
    // used. Destroying 60 to 149 therefore concerns nothing that was made, and none of it is kept.
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(100)));
    for (int number = 60; number < 150; ++number) {
        caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(number)));
    }
    Run();
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{kInstantiateRPC});
}

TEST_F(Prefabs, LateJoinersDoNotGetWhatWasHandedOverAndThenDestroyed) {
    const AssetGUID buoy = MakePrefab(*AddView({}).GetGameObject());
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(4)));
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(buoy, 8, {ID::Allocated(60)}));
    caller.CallRPC("Number", CallTo(ID::Allocated(50), 5).Int(1));
    Run();
    // From here on the orders to destroy use other IDs than the kept calls do. The server must
    // trace 70 back to 50 and 72 back to 60 to drop both instantiations and the "Number".
    manager.FindView(ID::Allocated(50))->SetViewID(ID::Allocated(70));
    manager.FindView(ID::Allocated(60))->SetViewID(ID::Allocated(72));
    board.SetViewID(ID::Allocated(71));
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(72)));
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(70)));
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(71)));
    Run();
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{kDestroyRPC}) << "of the level's board";
}

TEST_F(Prefabs, LateJoinersKnowWhatIsGoneByItsFirstID) {
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 8, MakeIDs(4)));
    Run();
    // One object comes with the level and one from a kept instantiation. A newcomer has each under
    // its first ID, so 71 would mean nothing to him.
    for (const ID& first : {kBoard, ID::Allocated(53)}) {
        // The second round still finds the view by its first ID, although it has 70 by then.
        for (int number = 70; number < 72; ++number) manager.FindNamedView(first)->SetViewID(ID::Allocated(number));
        // Two players may pick it up at the same time.
        for (int times = 0; times < 2; ++times) {
            // The second order finds the object gone. It must neither fail nor put 71 into the
            // buffer.
            caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(71)));
            Run();
            EXPECT_EQ(AddClient().calls.back().payload, Fields().View(first).ToBytes());
        }
    }

    // A purge of all players, views and groups at once drops the kept destructions too, so the
    // next check starts from an empty buffer.
    manager.RemoveRPCs(-1, {}, ~0u);
    AddView(ID::Scene(2)).SetViewID(ID::Allocated(72));
    // Another view now has the first ID of the one that is destroyed. An order kept under that ID
    // would hit the wrong object for a newcomer, so none is kept.
    AddView(ID::Scene(2), "Namesake in the next level");
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(72)));
    Run();
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{});
}

TEST_F(Calls, LateJoinersDoNotGetWhatTheServerHadAlreadyDestroyedForItself) {
    // The crate changes its ID in the first case and keeps it in the second. Either way the order
    // arrives when the server no longer has the object, and the newcomer must hear of it by its
    // first ID.
    for (const ID& last : {ID::Allocated(73), ID::Scene(2)}) {
        NetworkView& crate = AddView(ID::Scene(2));
        crate.SetViewID(last);
        caller.CallRPC("Number", CallTo(last, 5).Int(1));
        Run();
        DestroyObjectWithChecks(crate.GetGameObject());
        caller.CallRPC(kDestroyRPC, Fields().View(last));
        Run();
        const Remote& late = AddClient();
        ASSERT_FALSE(late.calls.empty());
        EXPECT_EQ(late.calls.back().payload, Fields().View(ID::Scene(2)).ToBytes());
    }
}

TEST_F(Calls, ReachWhatHasJustChangedHands) {
    board.SetViewID(ID::Allocated(70));
    board.SetViewID(ID::Allocated(71));
    // The caller has not heard of the changes and still uses the first ID. Calls under an earlier
    // ID are run and passed on.
    caller.CallRPC("Number", CallTo(kBoard, 6).Int(1));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"number 1"});
    EXPECT_EQ(other.TakeCallNames(), Lines{"Number"});

    // That ID has since been another one's.
    DestroyObjectWithChecks(AddView(ID::Allocated(70)).GetGameObject());
    caller.CallRPC(kDestroyRPC, Fields().View(ID::Allocated(70)));
    Run();
    EXPECT_NE(GameObject::Find("Board"), nullptr);
    caller.CallRPC(kDestroyRPC, Fields().View(kBoard));
    Run();
    EXPECT_EQ(GameObject::Find("Board"), nullptr);
    // The kept "Number" went with the board, and the order for 70 was not kept.
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{kDestroyRPC});
}

TEST_F(Calls, ACallForNoViewIsNotForViewsWithoutAnID) {
    board.SetViewID({});
    // The board has an empty ID now, equal to the one in these messages. They must not be matched
    // by that.
    caller.CallRPC("Number", CallTo({}, 6).Int(1));
    caller.CallRPC(kDestroyRPC, Fields().View(ID()));
    Run();
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_NE(GameObject::Find("Board"), nullptr);
}

TEST_F(Prefabs, AnObjectMadeWithoutAViewDoesNotGoWithAPartThatHasNoID) {
    // The flag goes down with the board and has no ID. The kept order above it names no IDs
    // either, and the two must not be taken for a pair, or the instantiation would be dropped.
    AddView({}, "Flag", board.FindComponent<Transform>());
    caller.CallRPC(kInstantiateRPC, MakeInstantiation({}, 8, {}));
    caller.CallRPC(kDestroyRPC, Fields().View(kBoard));
    Run();
    EXPECT_EQ(AddClient().TakeCallNames(), (Lines{kInstantiateRPC, kDestroyRPC}));
}

TEST_F(Calls, CallsOfANewObjectsScriptsReachItsCopies) {
    static constexpr ID kHerald = ID::Allocated(60);
    // The plus turns the lambda into a plain function pointer, which the runtime needs. It can
    // have no captures, hence the static ID.
    mono_add_internal_call("Herald::Announce", reinterpret_cast<const void*>(+[] {
                               EXPECT_TRUE(GetNetworkManager().FindAnyView(kHerald)) << "numbered before it wakes";
                               const Fields call = CallTo(kHerald, 6).Text("I am red");
                               CallOthers("Say", call);
                               // The call before this reaches those who are connected. This entry
                               // keeps it for those who join later.
                               GetNetworkManager().AddToRPCBuffer("Say", kServerPlayerID, kHerald, 0, call.stream);
                           }));
    GameObject& prefab = *AddView({}).GetGameObject();
    engine.AddScript("Herald", &prefab);
    caller.CallRPC(kInstantiateRPC, MakeInstantiation(MakePrefab(prefab), 0, {kHerald}));
    Run();
    // The script calls while the server is still making its own copy. The order must already have
    // been passed on by then, or the others would get a call for a view that they lack.
    EXPECT_EQ(other.TakeCallNames(), (Lines{kInstantiateRPC, "Say"}));
    EXPECT_EQ(AddClient().TakeCallNames(), (Lines{kInstantiateRPC, "Say", "Say"})) << "once more as he comes";
}

TEST_F(Prefabs, AFaultyOrderIsLoggedAndOnlyAWholeOneIsPassedOn) {
    // Cuts off the count of zero, the last 32 bits of an order without IDs, and puts another count
    // and a single ID in its place. A count of 2 thus promises more than follows.
    const auto withCount = [&](int count) {
        const std::string bits = MakeInstantiation(asset, 0, {}).ToText();
        return Fields().Bits(bits.substr(0, bits.size() - 32)).Int(count).View(ID::Allocated(50));
    };
    manager.FindPlayerByID(1)->receivingGroups = 1;
    manager.SetDebugLevel(1);
    // A well-formed order is passed on even if the server cannot carry it out in full, with too
    // few or too many IDs or an unknown asset. It is held back if it is malformed, comes in a
    // group that is shut for the sender, or uses IDs that are not his, such as 150 or one of the
    // level's.
    const struct {
        Fields order;
        const char* logged;
        size_t viewsWithIDs;
        bool isPassedOn;
    } cases[] = {
        {MakeInstantiation(asset, 0, MakeIDs(4), 0, 1), "Added RPC", 4, true},
        {MakeInstantiation(asset, 0, MakeIDs(2)), "non-matching number of view id's", 2, true},
        {MakeInstantiation(asset, 0, MakeIDs(5)), "non-matching number of view id's", 4, true},
        {MakeInstantiation(asset, 0, MakeIDs(4), 0, 3), "component index is out of bounds", 0, true},
        {MakeInstantiation({}, 0, MakeIDs(4)), "the asset couldn't be found", 0, true},
        {MakeInstantiation(asset, 0, {ID::Allocated(50), ID::Allocated(150)}), "IDs of another player", 0, false},
        {MakeInstantiation(asset, 0, {kBoard}), "IDs of another player", 0, false},
        {MakeInstantiation(asset, 0, MakeIDs(4), 1), "the group of the network view is disabled", 0, false},
        {MakeInstantiation(asset, NAN, MakeIDs(4)), "malformed", 0, false},
        {withCount(2), "malformed", 0, false},
        {withCount(-1), "malformed", 0, false},
    };
    for (const auto& [order, logged, viewsWithIDs, isPassedOn] : cases) {
        engine.log.Clear();
        caller.CallRPC(kInstantiateRPC, order);
        Run();
        EXPECT_TRUE(engine.log.Contains(logged)) << logged;
        EXPECT_EQ(FindNames().size(), viewsWithIDs) << logged;
        EXPECT_EQ(other.TakeCallNames().size(), isPassedOn) << logged;
        EXPECT_EQ(engine.log.Contains("Added RPC"), isPassedOn) << logged;
        // Frees the IDs, so that the next case counts only its own views.
        if (Transform* clone = GameObject::Find("Ship(Clone)")) DestroyObjectWithChecks(clone->GetGameObject());
    }
}

TEST_F(Calls, AScriptMayDestroyAnythingInAnyCallback) {
    // Every victim has two such scripts, and its view observes the first, which brings in the
    // callbacks for state.
    const auto addVictim = [&](const ID& id) -> GameObject& {
        NetworkView& view = AddView(id, "Victim");
        view.SetObserved(&engine.AddScript("Wrecker", view.GetGameObject()));
        return *engine.AddScript("Wrecker", view.GetGameObject()).GetGameObject();
    };
    const AssetGUID asset = MakePrefab(addVictim({}));
    const auto instantiate = [&] { caller.CallRPC(kInstantiateRPC, MakeInstantiation(asset, 0, {ID::Allocated(60)})); };
    // "Sending" needs nothing to provoke it, because the server sends state while it runs. The
    // last case ends a client's connection, so no case after it can need him.
    const std::pair<std::string, std::function<void()>> cases[] = {
        {"Sending", [] {}},
        {"Receiving", [&] { caller.Send(Fields().Byte(128).View(ID::Allocated(50))); }},
        {"Explode", [&] { caller.CallRPC("Explode", CallTo(ID::Allocated(50), 0)); }},
        {"Awake", instantiate},
        {"OnNetworkInstantiate", instantiate},
        {"OnPlayerConnected", [&] { AddStranger(address).Send(Fields().Byte(131).Int(1)); }},
        {"OnPlayerDisconnected", [&] { other->Stop(100); }},
    };
    for (const auto& [callback, provoke] : cases) {
        for (const int number : {50, 51}) addVictim(ID::Allocated(number));
        GameObject& sign = engine.CreateGameObject("Wreck " + callback);
        provoke();
        Run();
        // There are several scripts that could make the note. Exactly one does, since it destroys
        // the others before their turn, and the server must cope with their loss halfway through
        // its round.
        EXPECT_EQ(std::ranges::count(TakeJournal(), callback), 1) << callback;
        EXPECT_FALSE(GameObject::Find("Victim") || GameObject::Find("Victim(Clone)")) << callback;
        DestroyObjectWithChecks(&sign);
    }
}

TEST_F(Prefabs, MutatedMessagesNeitherCrashNorRunWhatIsNotAnRPC) {
    // The three views differ in what they observe, a body, a transform and an animation, so that
    // the state messages below have something to act on.
    NetworkView& body = AddView(ID::Allocated(70));
    AddComponent<BoxCollider>(*body.GetGameObject());
    body.SetObserved(AddComponent<Rigidbody>(*body.GetGameObject()));
    AddComponent<BoxCollider>(*AddView(ID::Allocated(71)).GetGameObject());
    NetworkView& puppet = AddView(ID::Allocated(72));
    Animation& animation = *AddComponent<Animation>(*puppet.GetGameObject());
    animation.SetClips({&MakeSlide("walk", 0, 1, WrapMode::kPingPong)});
    puppet.SetObserved(&animation);

    // Builds by hand what CallRPC would send, so that the bytes can be changed. The header must
    // give the exact length of the arguments in bits.
    const auto call = [](std::string_view name, const Fields& payload) {
        Fields message;
        const net::RpcHeader header{.timeStamp = 5,
                                    .name = std::string(name),
                                    .argumentBits = static_cast<uint32_t>(payload.stream.GetWriteOffset())};
        header.Write(message.stream);
        return message.Append(payload);
    };
    const Fields models[] = {
        call("Everything", CallTo(kBoard, 6).Append(Everything())),
        call("Number", CallTo(kBoard, 3).Bits("1").Int(2).Int(5)),
        call("Secret", CallTo(kBoard, 2)),
        call("Unlisted", CallTo(kBoard, 2)),
        call(kInstantiateRPC, MakeInstantiation(asset, 1, MakeIDs(4))),
        call(kDestroyRPC, Fields().View(ID::Allocated(16000))),
        call(kRequestViewIDBatchRPC, {}),
        Fields().Stamp().Byte(128).View(ID::Allocated(70)).Changes({1, 2, 3, 0, 0, 0, 1, 1, 2, 3, 1, 2, 3}),
        Fields().Stamp().Append(FullState(ID::Allocated(71), 1)),
        Fields().Append(MoveTo(ID::Allocated(71), 2)),
        Fields().Byte(128).View(ID::Allocated(72)).Bits("1").Changes({1, 0.5f}),
        Fields().Byte(130).Int(1).View(kBoard).Int(1),
        Fields().Byte(129).Int(1).Int(0).Int(3).Int(50).Int(1).Int(2),
        Fields().Byte(135).Address(other.address).Byte(19),
        Fields().Byte(201).Address(caller.address).Address(caller.address),
        Fields().Stamp().Byte(19),
    };

    // A fixed seed, so that a failure comes again in the next run.
    std::mt19937 random(1);
    for (int round = 0; round < 6000; ++round) {
        net::Bytes message = models[round % std::size(models)].ToBytes();
        // Flips up to three bits. The remainder is taken before the shift, so each time it is one
        // bit of one byte.
        for (int flips = random() % 4; flips > 0; --flips) message[random() % message.size()] ^= 1 << random() % 8;
        // One message in four gets a new length, from one byte to four more than it had, filled up
        // with 0xFF. About three in sixteen stay whole, so valid ones are mixed in with the rest.
        if (random() % 4 == 0) message.resize(1 + random() % (message.size() + 4), 0xFF);
        // The transport acts on those itself, and some end the connection.
        if (message[0] >= 27 || message[0] == 11) caller->Send(net::ByteSpan(message), {}, address);
        if (round % 20 == 0) Run(10);
    }
    Run(2000);

    const Lines journal = TakeJournal();
    // Proves that some intact calls came through, without which the checks for forbidden notes
    // would mean little.
    EXPECT_THAT(journal, testing::Contains("1,2,3 4,7"));
    for (const char* forbidden : {"secret", "unlisted"}) EXPECT_EQ(std::ranges::count(journal, forbidden), 0);
    EXPECT_TRUE(manager.IsServer());
    // Both clients are still there, although some messages imitate notices of a lost connection.
    // Nor has a client managed to set the facilitator's address.
    EXPECT_EQ(manager.GetPlayerCount(), 2);
    EXPECT_EQ(manager.GetSettings().facilitator.address.ip, 0u);
    EXPECT_EQ(Call("Number", Fields().Int(1)), Lines{"number 1"});
}

}  // namespace
}  // namespace vexil
