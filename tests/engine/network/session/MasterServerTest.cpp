/*
 * Drives the master server interface against a directory double on a test network, and checks what
 * is sent, what is logged and which events reach the scripts. A registration uses the connection
 * of the game session itself, a query a peer of its own, so the two can fail or end apart. Packets
 * are handled as Run advances clock and frames. Registrations and queries both end up in requests,
 * in order of arrival, and TakeJournal empties the event list, so a check covers what came since
 * the last one.
 */
#include "engine/network/servers/MasterServerInterface.h"
#include "tests/engine/network/session/NetworkFixture.h"
#include "tests/engine/network/support/ServerDoubles.h"

namespace vexil {
namespace {

using Table = net::DS_Table;

class MasterServer : public NetworkFixture {
protected:
    // The packet handler keeps a pointer to the server member, so a Directory must stay where it
    // was built.
    struct Directory {
        explicit Directory(Remote& remote) : remote(remote) {
            remote.peer.onPacket = std::bind_front(&MasterServerDouble::OnPacket, &server);
        }

        Remote& remote;
        MasterServerDouble server{*remote.operator->()};
    };

    MasterServer() {
        master.GetSettings().server.address = first.remote.address;
        master.GetSettings().listAddresses = [](LocalAddressList& list) {
            list = {AddressText{"10.0.0.1"}, AddressText{"192.168.100.200"}};
            return 2;
        };
    }

    void Register(const std::string& comment = "all welcome") {
        master.RegisterHost("Duel", "Arena", comment);
        Run();
    }

    void Query(const std::string& gameType = "Duel") {
        master.QueryHostList(gameType);
        Run();
    }

    MasterServerInterface& master = *FindMasterServerInterface();
    Directory first{AddRemote()};
    std::vector<MasterServerDouble::Request>& requests = first.server.requests;
};

TEST_F(MasterServer, ARegisteredHostIsFoundByAQuery) {
    Host();
    manager.GetSettings().playerLimit = 7;
    manager.SetIncomingPassword("pw");
    Register();
    EXPECT_EQ(TakeJournal(), Lines{"OnMasterServerEvent 3"});

    ASSERT_EQ(requests.size(), 1u);
    EXPECT_THAT(requests[0].version, testing::ElementsAre(2, 0, 0));
    EXPECT_EQ(requests[0].updateMode, 1);
    Lines columns;
    for (const net::CellUpdate& cell : requests[0].cells) {
        columns.push_back(cell.columnName + " " + std::to_string(static_cast<int>(cell.columnType)));
    }
    EXPECT_EQ(columns, (Lines{"NAT 0", "Game name 1", "Connected players 0", "Player limit 0", "Password protected 0",
                              "IP address 2", "Port 0", "Comment 1"}));
    EXPECT_EQ(requests[0].cells[5].value.GetBinary().size(), 32u);

    Query();
    EXPECT_EQ(TakeJournal(), Lines{"OnMasterServerEvent 4"});
    // The host counts as a player: no client has joined, yet 1 is connected, and the limit of 7
    // becomes 8.
    const HostData expected{0,
                            "Duel",
                            "Arena",
                            1,
                            8,
                            {"10.0.0.1", "192.168.100.200"},
                            address.port,
                            true,
                            "all welcome",
                            manager.GetPeer().GetGUIDFromAddress().ToString()};
    EXPECT_EQ(master.GetHostList(), std::vector{expected});
}

TEST_F(MasterServer, TheRowIsSentAgainOnlyWhenItHasChanged) {
    Host();
    Register();
    // Comes too soon after the first call and is dropped: its comment is not sent even 15 seconds
    // later.
    Register("too soon");
    Run(15'000);
    EXPECT_EQ(requests.size(), 1u);

    // A query for another game does not disturb the registration.
    Query("Race");
    EXPECT_TRUE(engine.log.Contains("Unkown game type"));
    // A rate of 0 stops updates: the new player makes the row differ, but the second request is
    // the query for Race.
    master.GetSettings().updateRate = 0;
    AddClient();
    EXPECT_EQ(requests.size(), 2u);

    master.GetSettings().updateRate = 10;
    Run(1000);
    master.GetSettings().dedicatedServer = true;
    // The rate is in seconds. The row with the client went out during Run(1000), so 8.5 seconds
    // more stay below 10. The dedicated host, which no longer counts as a player, is sent only in
    // the 3 seconds after that.
    Run(8500);
    EXPECT_EQ(requests.size(), 3u);
    Run(3000);
    manager.CloseSession(100, true);

    ASSERT_EQ(requests.size(), 5u);
    EXPECT_EQ(requests[2].cells.at(2).value.GetNumber(), 2);
    EXPECT_EQ(requests[3].cells.at(2).value.GetNumber(), 1);
    // Two updates and the removal at the end of the session, all for the row made by the first
    // registration.
    for (const auto& request : std::span(requests).subspan(2)) {
        EXPECT_EQ(request.table, "Duel");
        EXPECT_EQ(request.rowID, MasterServerDouble::kFirstRowID);
    }
    EXPECT_TRUE(first.server.tables["Duel"].GetRows().empty());
}

TEST_F(MasterServer, AHostIsListedOnceAlsoAfterItHasChangedItsNameOrStartedAnew) {
    const auto names = [&](const char* gameType) {
        Query(gameType);
        Lines found;
        for (const HostData& host : master.GetHostList()) found.push_back(host.gameName);
        return found;
    };
    Host();
    Register();
    // Long enough for the next registration not to be dropped as too soon.
    Run(2000);
    master.RegisterHost("Duel", "Pit", "");
    Run(2000);
    EXPECT_EQ(names("Duel"), Lines{"Pit"});
    EXPECT_EQ(names("Nobody's"), Lines{});
    // A new type moves the host to another table, so its row in the old one has to go.
    master.RegisterHost("Race", "Track", "");
    Run();
    EXPECT_EQ(names("Duel"), Lines{});

    manager.CloseSession(100, true);
    EXPECT_EQ(names("Race"), Lines{});
    Host();
    Register();
    EXPECT_EQ(names("Duel"), Lines{"Arena"});
}

TEST_F(MasterServer, AnUnchangedRowIsLookedAtOnlyOnceASecond) {
    // Static, because the callback has no captures. A look at the row asks for the addresses, so
    // counting those calls counts the looks.
    static int listings;
    master.GetSettings().listAddresses = [](LocalAddressList& list) { return ++listings, ListLoopbackAddress(list); };
    Host();
    Register();
    Run(12'000);
    listings = 0;
    Run(3000);
    EXPECT_EQ(listings, 3);
}

TEST_F(MasterServer, ARegistrationNeedsATypeANameAndAServer) {
    master.RegisterHost("", "Arena", "");
    master.RegisterHost("Duel", "", "");
    Register();
    // No session runs, so the third registration fails too; the query without a type reports
    // nothing and starts no peer.
    Query("");
    EXPECT_EQ(TakeJournal(), (Lines{"OnMasterServerEvent 0", "OnMasterServerEvent 1", "OnMasterServerEvent 2"}));
    EXPECT_FALSE(master.IsQueryPeerRunning());
}

TEST_F(MasterServer, AFailedAttemptDoesNotBlockTheNext) {
    Host();
    const auto tryBoth = [&](int milliseconds) {
        master.RegisterHost("Duel", "Arena", "");
        master.QueryHostList("Duel");
        Run(milliseconds);
        return TakeJournal();
    };

    master.GetSettings().server = MasterServerSettings().server;
    EXPECT_EQ(tryBoth(200), (Lines{"OnFailedToConnectToMasterServer -5", "OnFailedToConnectToMasterServer -3"}));
    EXPECT_TRUE(engine.log.Contains("Cannot resolve master server address"));

    master.GetSettings().server.address = first.remote.address;
    network.link.faults.loss = 1;
    EXPECT_EQ(tryBoth(8000), Lines(2, "OnFailedToConnectToMasterServer 15"));

    network.link.faults.loss = 0;
    first.remote->BanAddress("127.*");
    EXPECT_EQ(tryBoth(200), (Lines{"OnFailedToConnect 22", "OnFailedToConnectToMasterServer 22"}));

    // Both at once: each waits for its own connection.
    first.remote->ClearBans();
    EXPECT_THAT(tryBoth(200), testing::Each(testing::StartsWith("OnMasterServerEvent")));
    // The failed rounds left nothing queued: one registration and one query arrive.
    EXPECT_EQ(requests.size(), 2u);
}

TEST_F(MasterServer, AHostRegistersAgainWhenItsConnectionEnds) {
    Host();
    Register();
    first.remote->CloseConnection(address, true);
    Run(2000);
    // One for the registration and one for its repeat, as the journal was not taken in between.
    EXPECT_EQ(TakeJournal(), Lines(2, "OnMasterServerEvent 3"));

    master.UnregisterHost();
    // Lets the removal go out before the connection is closed.
    Run();
    first.remote->CloseConnection(address, true);
    Run(2000);
    EXPECT_EQ(TakeJournal(), Lines{});
    EXPECT_FALSE(first.remote->IsConnected(address));
}

TEST_F(MasterServer, RegistrationsAndQueriesFollowItWhenItMoves) {
    Directory second(AddRemote());
    const SystemAddress facilitator = AddRemote().address;
    first.server.movedTo = {second.remote.address, facilitator};
    Host();
    Register();
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnMasterServerEvent 3"});
    EXPECT_EQ(second.server.requests.size(), 1u);
    EXPECT_EQ(manager.ResolveFacilitatorAddress(false), facilitator);
    EXPECT_FALSE(engine.log.Contains("not in the connected player list"));

    // Following the move changed the address, so it is set back to make the query meet the
    // redirect too.
    master.GetSettings().server.address = first.remote.address;
    Query();
    Run();
    EXPECT_EQ(TakeJournal(), Lines{"OnMasterServerEvent 4"});
    EXPECT_EQ(master.GetAddress(), second.remote.address);
}

TEST_F(MasterServer, OnlyItIsListenedTo) {
    Host();
    Register();
    Remote& client = AddClient();
    // Directs its messages at the host's session, over the connection that the registration
    // opened.
    first.remote.partner = address;
    const Fields notice = Fields().Byte(202).Int(5).Raw(net::BytesOf("Hello, world"));
    for (const Fields& forged :
         {Fields().Byte(201).Address(client.address).Address(client.address), Fields().Byte(200).Int(1), notice,
          Fields().Byte(78), Fields().Byte(79), Fields().Byte(80)}) {
        client.Send(forged);
    }
    // The length in the notice counts: 5 cuts the text to Hello. The others have a length beyond
    // the data, a negative length, one address instead of two, or a Short for an Int, and must
    // have no effect.
    for (const Fields& message : {notice, Fields().Byte(202).Int(99).Byte('x'), Fields().Byte(202).Int(-1),
                                  Fields().Byte(201).Address(client.address), Fields().Byte(200).Short(1)}) {
        first.remote.Send(message);
    }
    Run();

    EXPECT_EQ(engine.log.Count("Unhandled message"), 6);
    EXPECT_EQ(engine.log.Count("Message from master server: "), 1);
    EXPECT_TRUE(engine.log.Contains("Message from master server: Hello\n"));
    EXPECT_EQ(master.GetAddress(), first.remote.address);
    EXPECT_EQ(TakeJournal(), Lines{});
}

TEST_F(MasterServer, OneThatNeverStopsTalkingDoesNotHoldUpTheFrame) {
    Query();
    first.remote.partner = first.remote->GetAddressFromIndex(0);
    static int notices;
    static std::function<void()> talk;
    notices = 0;
    // Each logged notice sends another and takes 40 ms, so a packet is waiting whenever
    // ProcessNetwork looks. It goes on at 80 ms and has to stop at 120, after the third.
    talk = [&] {
        first.remote.Send(Fields().Byte(202).Int(2).Raw(net::BytesOf("Hi")));
        network.clock.Run(40);
    };
    talk();
    SetLogCallback([](const std::string&, const std::string&, LogType) { ++notices, talk(); }, false);
    master.ProcessNetwork();
    // The callback has to go before the test ends, as talk refers to the fixture.
    SetLogCallback(nullptr, false);
    EXPECT_EQ(notices, 3);
}

TEST_F(MasterServer, AHostListIsReadWithSuspicion) {
    Host();
    Register();
    const Table registered = first.server.tables["Duel"];
    // Lists the registered host again with one column and its cell replaced. The columns all get
    // the same name, so they can be told apart only by position. The table has four columns ahead
    // of those in the request: the IP address, cell 5 there, is column 9 here.
    const auto queryWith = [&](size_t column, Table::ColumnType type, std::optional<std::string> bytes) {
        Table& table = first.server.tables["Duel"] = {};
        for (size_t i = 0; i < registered.GetColumns().size(); ++i) {
            table.AddColumn("any", i == column ? type : registered.GetColumns()[i].type);
        }
        Table::Row& row = *table.AddRow(1) = registered.GetRows().begin()->second;
        bytes ? row.cells[column].SetBinary(net::BytesOf(*bytes)) : row.cells[column].Clear();
        engine.log.Clear();
        Query();
        return master.GetHostList();
    };

    using enum Table::ColumnType;
    const std::string entry = std::string("10.0.0.9").append(8, '\0');
    // An empty entry ends the list, so the third address is not read. The next case fills all 16
    // bytes, leaving no zero to end the text, and shows that equal addresses are kept.
    EXPECT_EQ(queryWith(9, Binary, entry + std::string(16, '\0') + entry).at(0).ip, Lines{"10.0.0.9"});
    EXPECT_EQ(queryWith(9, Binary, std::string(32, '1')).at(0).ip, Lines(2, std::string(16, '1')));
    // 17 bytes are no multiple of 16: the addresses are given up, but the host stays listed.
    EXPECT_EQ(queryWith(9, Binary, entry + "1").at(0).ip, Lines{});
    EXPECT_TRUE(engine.log.Contains("Malformed data inside IP information packet. Size was 17"));
    EXPECT_EQ(queryWith(11, String, std::nullopt).at(0).comment, "");

    const std::tuple<size_t, Table::ColumnType, std::optional<std::string>> malformed[] = {
        {5, Binary, "name"}, {5, String, {}}, {9, Binary, {}}, {10, Number, {}}, {11, Number, "1"}, {12, String, {}}};
    // A wrong type or an empty cell drops the whole row. The comment in column 11 may be empty, as
    // above, but not of another type.
    for (const auto& [column, type, bytes] : malformed) {
        EXPECT_THAT(queryWith(column, type, bytes), testing::IsEmpty()) << column;
        EXPECT_TRUE(engine.log.Contains("Received malformed data in the host list")) << column;
    }
}

TEST_F(MasterServer, TheQueryPeerStopsTwentySecondsAfterTheLastQuery) {
    Query();
    Run(19'000);
    EXPECT_TRUE(master.IsQueryPeerRunning());
    Run(2500);
    EXPECT_FALSE(master.IsQueryPeerRunning());

    Query();
    first.remote->Stop(100);
    Run();
    EXPECT_EQ(requests.size(), 2u);
    EXPECT_EQ(TakeJournal(), Lines{"OnDisconnectedFromMasterServer 19"});

    // A query that the end of a session cuts short does not keep the next one waiting.
    first.remote->Start(8, {.port = first.remote.address.port, .host = "127.0.0.1"});
    master.QueryHostList("Duel");
    // No Run in between, so the query never arrives and only the later one is counted.
    manager.CloseSession(0, true);
    Query();
    EXPECT_EQ(requests.size(), 3u);
}

}  // namespace
}  // namespace vexil
