/*
 * Pins down the wire forms of cells, tables and database requests, bit by bit. Expected streams
 * are strings of zeros and ones, joined from whole bytes and compressed texts, because fields need
 * not begin at a byte boundary. Cells are written and read back one at a time. Whole tables go out
 * through the test's own writer and back in through the library's reader, while malformed ones are
 * spelled out as bits and packed into bytes. Requests are checked as a second peer receives them
 * over the simulated network.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/TableWriter.h"
#include "tests/transport/support/TestNetwork.h"
#include "transport/table/LightweightDatabaseClient.h"
#include "transport/table/TableSerializer.h"

namespace vexil::net {
namespace {

using Type = DS_Table::ColumnType;
using testing::ElementsAre;
using testing::Key;

std::string Bits(const char* hex) {
    return ToText(BitSpan(Hex(hex)));
}

/// The texts "e" and "t", compressed.
const std::string kE = "0" + Bits("00000008") + "00001010", kT = "0" + Bits("00000008") + "10110101";

// The reverse of ToText. Bits left over in the last byte stay zero, so "101" becomes A0.
Bytes FromBits(const std::string& bits) {
    Bytes bytes(BitsToBytes(bits.size()));
    for (size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= (bits[i] - '0') << (7 - i % 8);
    return bytes;
}

Bytes Written(const DS_Table& table) {
    BitStream stream;
    WriteTable(stream, table);
    return ToBytes(stream.Bytes());
}

TEST(Table, CellsHaveTheirWireForms) {
    DS_Table::Cell empty, number, text, binary, nothing, pointer;
    number.SetNumber(1);
    text.SetString("e");
    binary.SetBinary(Hex("AABB"));
    nothing.SetBinary({});
    pointer.SetPtr(0x01020304);
    // The first bit tells whether the cell is empty. A binary cell goes on with a length of 32
    // bits, and seven zeros bring those 33 bits up to 40, so that its contents begin on a whole
    // byte. The padding is there even when the length is 0. Type 9 takes the same form as binary.
    for (const auto& [cell, type, bits] : {std::tuple{empty, Type::Number, std::string("1")},
                                           {number, Type::Number, "0" + Bits("3FF0000000000000")},
                                           {text, Type::String, "0" + kE},
                                           {binary, Type{9}, "0" + Bits("00000002") + "0000000" + Bits("AABB")},
                                           {nothing, Type::Binary, "0" + Bits("00000000") + "0000000"},
                                           {pointer, Type::Pointer, "0" + Bits("01020304")}}) {
        BitStream stream;
        TableSerializer::SerializeCell(stream, cell, type);
        EXPECT_EQ(ToText(stream.Bits()), bits);

        // Starts with a text in it, so a read that left old contents behind would be noticed.
        DS_Table::Cell read = text;
        EXPECT_TRUE(TableSerializer::DeserializeCell(stream, read, type));
        EXPECT_EQ(std::tuple(read.IsEmpty(), read.GetNumber(), ToBytes(read.GetBinary()), read.GetPtr()),
                  std::tuple(cell.IsEmpty(), cell.GetNumber(), ToBytes(cell.GetBinary()), cell.GetPtr()));
    }
    EXPECT_EQ(binary.GetString(), "\xAA\xBB");
}

TEST(Table, RowsComeInTheOrderOfTheirIdsAndNoCutTableIsTakenForWhole) {
    DS_Table table;
    table.AddColumn("name", Type::String);
    for (const uint32_t id : {5, 1, 3}) table.AddRow(id)->cells[0].SetString(std::to_string(id));
    // An id that is taken and a column without a name are refused, and neither leaves a trace: the
    // next column still gets index 1.
    EXPECT_EQ(table.AddRow(3), nullptr);
    EXPECT_EQ(table.AddColumn("", Type::Number), -1);
    EXPECT_EQ(table.AddColumn("data", Type::Binary), 1);
    // A binary cell comes last so that the final byte holds data and not padding. Only then can
    // the loop below expect every shorter length to fail.
    table.AddRow(9)->cells[1].SetBinary(Hex("010203"));

    const Bytes bytes = Written(table);
    DS_Table read;
    ASSERT_TRUE(TableSerializer::DeserializeTable(bytes, read));
    EXPECT_THAT(read.GetRows(), ElementsAre(Key(1), Key(3), Key(5), Key(9)));
    EXPECT_EQ(read.GetRows().at(3).cells.at(0).GetString(), "3");
    EXPECT_EQ(Written(read), bytes);

    for (size_t length = 0; length < bytes.size(); ++length) {
        EXPECT_FALSE(TableSerializer::DeserializeTable(Bytes(bytes.begin(), bytes.begin() + length), read)) << length;
    }
    // The last cut falls inside row 9. The rows before it stay, the unfinished one does not, and
    // the row 9 of the earlier full read is gone too.
    EXPECT_THAT(read.GetRows(), ElementsAre(Key(1), Key(3), Key(5)));
}

TEST(Table, RepliesThatBreakTheRulesOrAskForTooMuchAreRefused) {
    const std::string oneColumn = Bits("00000001") + kE + Bits("00");
    // 4096 columns and 4096 rows without cells take about 58 KB, but a table with room for each
    // pair would need 4096 * 4096 = 16,777,216 cells.
    std::string manyCells = Bits("00001000");
    for (int i = 0; i < 0x1000; ++i) manyCells += kE + Bits("00");
    manyCells += Bits("00001000");
    for (int id = 0; id < 0x1000; ++id) manyCells += ToText(BitSpan(BigEndian(id, 4) + Bytes(4)));

    // In turn: an empty table, a row with one empty cell, a cell for column 1 where there is only
    // column 0, the id 7 twice, 0x2711 = 10001 columns, and the table from above.
    for (const auto& [bits, isGood] : {std::pair{Bits("00000000 00000000"), true},
                                       {oneColumn + Bits("00000001 00000007 00000001 00000000") + "1", true},
                                       {oneColumn + Bits("00000001 00000007 00000001 00000001") + "1", false},
                                       {oneColumn + Bits("00000002 00000007 00000000 00000007 00000000"), false},
                                       {Bits("00002711"), false},
                                       {manyCells, false}}) {
        DS_Table table;
        EXPECT_EQ(TableSerializer::DeserializeTable(FromBits(bits), table), isGood) << bits.size();
    }
}

TEST(DatabaseClient, RequestsHaveTheirWireForms) {
    TestNetwork network;
    TestPeer &server = network.AddPeer(), &peer = network.AddPeer();
    ASSERT_TRUE(network.Connect(peer, server));
    LightweightDatabaseClient client;
    peer->AddPlugin(&client);

    DS_Table::Cell value;
    value.SetPtr(5);
    const RemoteTable open{"e", "", server.Address()}, locked{"e", "t", server.Address()};
    // An empty password becomes a 0 bit; "t" becomes a 1 bit with the text after it. The three
    // counts that end a query are those of columns, filters and rows, here all zero.
    client.QueryTable({2, 0, 0}, open);
    // The filter with 6 goes out without its value, while the one with 1 carries it in the form of
    // a cell.
    client.QueryTable({2, 0, 0}, locked, std::array{std::string("t")},
                      std::array{TableFilter{"t", Type::Pointer, 6, value}, TableFilter{"t", Type::Pointer, 1, value}},
                      std::array{9u});
    client.UpdateRow({2, 0, 0}, open, 1, 9, std::array{CellUpdate{"t", Type::Pointer, value}});
    client.RemoveRow(locked, 9);
    // An update without cells and a removal without a table name send nothing, so the six calls
    // give four requests.
    client.UpdateRow({2, 0, 0}, open, 1, 9, {});
    client.RemoveRow({"", "", server.Address()}, 9);
    network.clock.Run(5);

    std::vector<std::string> requests;
    for (const PacketPtr& packet : server.received) requests.push_back(ToText(packet->data.Bits()));
    const std::string five = "0" + Bits("00000005");
    EXPECT_THAT(requests, ElementsAre(Bits("4B 020000") + kE + "0" + Bits("000000"),
                                      Bits("4B 020000") + kE + "1" + kT + Bits("01") + kT + Bits("02") + kT +
                                          Bits("0306") + kT + Bits("0301") + five + Bits("01 00000009"),
                                      Bits("4C 020000") + kE + "0" + Bits("01") + "1" + Bits("00000009 01") + kT +
                                          Bits("03") + five,
                                      Bits("4D") + kE + "1" + kT + Bits("00000009")));
}

}  // namespace
}  // namespace vexil::net
