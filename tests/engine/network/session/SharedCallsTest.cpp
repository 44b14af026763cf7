// samples/friends/Shared.cpp, which many games of one's own begin with.

#include "engine/scene/lifetime/Destruction.h"
#include "tests/engine/network/session/NetworkFixture.h"

namespace vexil {

// These are declared by hand, without a header, so a changed parameter list shows up only when the
// tests are linked.
void Call(NetworkView& view, const std::string& name, const BitStream& arguments, RPCMode mode, int player);
GameObject* Create(GameObject& prefab, const Vector3f& place, const Quaternionf& turn);
void Remove(NetworkView& view);
void RemoveAllOf(int player);

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::StartsWith;
using enum RPCTarget;

// Runs the sample functions against the fixture's manager, with Remotes that record what reaches
// them. The board is a view of the level, and its Callee script writes a line to the journal for a
// call that runs here.
class SharedCalls : public NetworkFixture {
protected:
    SharedCalls() { engine.AddScript("Callee", board.GetGameObject()); }

    /// Whether it runs here.
    bool CallNumber(RPCTarget target, int player = 0, bool isBuffered = false) {
        Call(board, "Number", Fields().Int(7).stream, {target, isBuffered}, player);
        Run();
        // Taking the journal empties it, so a call that ran twice, or a leftover of an earlier
        // case, gives false as well.
        return TakeJournal() == Lines{"number 7"};
    }

    // Makes a prefab of two views, a boat and its oar, and creates it `count` times. The result is
    // how many different view IDs of this player the copies got: 3 boats give 6, and an ID that is
    // missing, foreign or handed out twice lowers the number.
    int CreateBoats(int count) {
        GameObject& boat = *AddView({}, "Boat").GetGameObject();
        AddView({}, "Oar", boat.FindComponent<Transform>());
        MakePrefab(boat);
        std::set<NetworkViewID> ids;
        for (; count > 0; --count) {
            const GameObject* made = Create(boat, {1, 0, 0}, Quaternionf::kIdentity);
            for (const NetworkViewID& id : CollectViewIDs(*made->FindComponent<Transform>())) {
                if (id != NetworkViewID() && manager.IsViewIDMine(id)) ids.insert(id);
            }
            Run(20);
        }
        return static_cast<int>(ids.size());
    }
};

TEST_F(SharedCalls, AHostsCallsRunWhereTheyShould) {
    EXPECT_TRUE(CallNumber(kServer)) << "alone";
    Host();
    Remote& first = AddClient();
    Remote& second = AddClient();
    // The host is player 0 and the second client player 2, so a call to one player is tried both
    // at home and abroad. For the other targets the number stays 0.
    const struct {
        RPCTarget target;
        int player;
        bool runsHere, reachesFirst, reachesSecond;
    } cases[] = {
        {kServer, 0, true, false, false},    {kOthers, 0, false, true, true},     {kAll, 0, true, true, true},
        {kOnePlayer, 0, true, false, false}, {kOnePlayer, 2, false, false, true},
    };
    for (const auto& [target, player, runsHere, reachesFirst, reachesSecond] : cases) {
        SCOPED_TRACE(static_cast<int>(target) * 10 + player);
        EXPECT_EQ(CallNumber(target, player), runsHere);
        // The calls have to be looked at before TakeCallNames below clears them.
        for (const Remote::Call& call : second.calls) EXPECT_NE(call.timeStamp, 0);
        EXPECT_EQ(first.TakeCallNames().size(), reachesFirst);
        EXPECT_EQ(second.TakeCallNames().size(), reachesSecond);
    }
    CallNumber(kAll, 0, true);
    // This client joins after the call was made, so it can have it only because the call was
    // buffered. The 6 is the same as in a client's buffered call to all. `at` throws if nothing
    // came.
    EXPECT_EQ(AddClient().calls.at(0).payload, CallTo(kBoard, 6).Int(7).ToBytes());
}

TEST_F(SharedCalls, AClientsCallsLeaveTheRestToTheServer) {
    Remote& server = JoinServer();
    EXPECT_FALSE(CallNumber(kServer, 0, true));
    EXPECT_TRUE(CallNumber(kAll, 0, true));
    EXPECT_FALSE(CallNumber(kOnePlayer, 5, true));
    ASSERT_EQ(server.calls.size(), 3u);
    EXPECT_EQ(server.calls[0].payload, CallTo(kBoard, 0).Int(7).ToBytes()) << "not for whoever joins later";
    EXPECT_EQ(server.calls[1].payload, CallTo(kBoard, 6).Int(7).ToBytes());
    // For one player a set bit and his number, 5, come before the arguments, so that the server
    // knows whom to pass the call on to.
    EXPECT_EQ(server.calls[2].payload, CallTo(kBoard, 3).Bits("1").Int(5).Int(7).ToBytes());
    EXPECT_TRUE(CallNumber(kOnePlayer, 3)) << "himself";
}

TEST_F(SharedCalls, APlayersOwnCallsAreStampedLikeThoseOfOthers) {
    Host();
    GameObject& buzzer = *AddView({}, "Buzzer").GetGameObject();
    engine.AddScript("Timekeeper", &buzzer);
    MakePrefab(buzzer);
    // The text holds the current millisecond, so nothing that moves the clock may come between
    // this and the two lines that are compared with it.
    const std::string now = "at " + std::to_string(net::GetTimeMS()) + " by 0";
    GameObject* made = Create(buzzer, {}, Quaternionf::kIdentity);
    Call(*made->FindComponent<NetworkView>(), "Stamp", {}, {kServer}, 0);
    EXPECT_EQ(TakeJournal(), (Lines{now, now}));
}

TEST_F(SharedCalls, TheObjectsThatAHostCreatesAndRemovesAreTheSameForLateJoiners) {
    Host();
    manager.BeginServerSession();  // The fixture has taken the first IDs of the other one.
    EXPECT_EQ(CreateBoats(1), 2) << "before anybody joins";
    Remote& client = AddClient();
    EXPECT_EQ(CreateBoats(59), 118);
    EXPECT_THAT(client.TakeCallNames(), testing::AllOf(testing::SizeIs(60), Each(kInstantiateRPC)));

    for (int i = 0; i < 59; ++i) {
        Remove(*GameObject::Find("Boat(Clone)")->FindComponent<NetworkView>());
        Run(20);
    }
    EXPECT_THAT(client.TakeCallNames(), testing::AllOf(testing::SizeIs(59), Each(kDestroyRPC)));
    // Of 60 creations 59 have been taken back together with their removal, so a newcomer hears of
    // the one boat that is left, and of no removal.
    EXPECT_EQ(AddClient().TakeCallNames(), Lines{kInstantiateRPC});
}

TEST_F(SharedCalls, AHostRemovesWhatAPlayerWhoHasLeftHadCreated) {
    Host();
    manager.BeginServerSession();  // So the first IDs go to the player, who has joined before the host needed any.
    GameObject& prefab = *AddView({}, "Buoy").GetGameObject();
    MakePrefab(prefab);
    const InstanceID kept = prefab.GetInstanceID();
    Remote& leaver = AddClient();
    Remote& other = AddClient();
    const NetworkViewID hisID = NetworkViewID::Allocated(50), othersID = NetworkViewID::Allocated(150);
    AddView(hisID, "His");
    AddView(othersID, "Other's");
    RemoveAllOf(manager.GetPlayerIDFromAddress(leaver.address));
    Run();
    EXPECT_FALSE(GameObject::Find("His"));
    EXPECT_TRUE(GameObject::Find("Other's"));
    EXPECT_TRUE(GameObject::Find("Board")) << "a part of the level";
    EXPECT_TRUE(Object::FindLoadedObject(kept)) << "a prefab";
    EXPECT_EQ(other.TakeCallNames(), Lines{kDestroyRPC});
}

TEST_F(SharedCalls, AClientNeverRunsOutOfViewIDs) {
    Remote& server = JoinServer();
    int batch = 4;
    server->RegisterRPC(kRequestViewIDBatchRPC, [&](const net::RpcCallContext&) {
        server.CallRPC(kReceiveViewIDBatchRPC, Fields().Int(batch++));
    });
    EXPECT_EQ(CreateBoats(150), 300);

    GameObject& prefab = *AddView({}, "Buoy").GetGameObject();
    MakePrefab(prefab);
    const auto createMany = [&] {
        // No Run comes between these, so no answer can arrive however often more IDs are asked
        // for: the 200 must come from what is at hand.
        for (int i = 0; i < 200; ++i) Create(prefab, {}, Quaternionf::kIdentity);
    };
    EXPECT_ANY_THROW(createMany()) << "without an answer";
    server->Stop(100);
    Run();
    EXPECT_NO_THROW(createMany()) << "alone again";
}

TEST_F(SharedCalls, ScriptsHostJoinAndLeave) {
    MonoBehaviour& guest = engine.AddScript("Guest", board.GetGameObject());
    EXPECT_EQ(CallScript(guest, "Owns"), "True") << "alone";
    EXPECT_EQ(CallScript(guest, "Hosts"), "True") << "alone";

    EXPECT_EQ(CallScript(guest, "Host"), "True");
    // The script has opened a port of its own, so `address`, by which the Remotes find this
    // manager, is set anew before they join.
    address = {SystemAddress::kLoopbackIp, manager.GetOwnPort()};
    std::vector<Remote*> friends;
    for (int i = 0; i < 3; ++i) friends.push_back(&AddClient());
    EXPECT_EQ(CallScript(guest, "Owns"), "True") << "what is a part of the level";
    CallScript(guest, "Greet");
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"0 says hello"});
    for (Remote* other : friends) EXPECT_EQ(other->TakeCallNames(), Lines{"Say"});

    // He turns to another host, who isn't there.
    EXPECT_EQ(CallScript(guest, "Join"), "True");
    // He first loses the session he was hosting, and only after the attempt has timed out, for
    // which ten seconds are allowed, hears that nobody is there.
    Run(10'000);
    EXPECT_THAT(TakeJournal(), ElementsAre(StartsWith("OnDisconnectedFromServer"), StartsWith("OnFailedToConnect")));
    for (Remote* other : friends) EXPECT_FALSE((*other)->IsConnected(address));
    CallScript(guest, "Leave");

    JoinServer();
    EXPECT_EQ(CallScript(guest, "Owns"), "False");
    EXPECT_EQ(CallScript(guest, "Hosts"), "False");
    CallScript(guest, "Leave");
    EXPECT_FALSE(manager.IsClient());
}

}  // namespace
}  // namespace vexil
