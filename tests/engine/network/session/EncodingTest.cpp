/*
 * Pins down the exact bits of view IDs and state deltas, and which player a view number belongs
 * to. The ID tests compare the written bits as text and read them back, also from a stream cut one
 * bit short. The delta tests send samples through DeltaLink, whose two bases last from one Send to
 * the next, so each expected message depends on the steps before it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/network/state/StateSerializer.h"
#include "engine/network/views/ViewIDAllocator.h"
#include "tests/engine/network/support/Fields.h"

namespace vexil {
namespace {

using ID = NetworkViewID;

// The prefix picks the form: 00 leaves 4 bits for the second value and 10 for the number, 100
// leaves 15 and 14, while 01 and 101 leave 14 and 29 for the number alone. So 1023 still fits the
// short form and 1024 does not. The last three cases fit none and write nothing.
TEST(NetworkViewID, TakesTheShortestFormThatHoldsIt) {
    // A field goes low byte first, then its remaining high bits.
    const std::pair<ID, std::string> cases[] = {
        {ID::Scene(0x2A5, 9), "00 1001 10100101 10"},
        {ID::Scene(1023, 15), "00 1111 11111111 11"},
        {ID::Scene(1024), "100 00000000 0000000 00000000 000100"},
        {ID::Scene(1, 0x4110), "100 00010000 1000001 00000001 000000"},
        {ID::Allocated(0x2F01), "01 00000001 101111"},
        {ID::Allocated(16384), "101 00000000 01000000 00000000 00000"},
        {ID::Allocated(0x1F030201), "101 00000001 00000010 00000011 11111"},
        {ID::Allocated(1 << 29), ""},
        {ID::Scene(16384), ""},
        {ID::Scene(1, 40000), ""},
    };
    for (auto [id, bits] : cases) {
        std::erase(bits, ' ');
        EXPECT_EQ(Fields().View(id).ToText(), bits) << id.ToString();
        if (bits.empty()) continue;

        ID read;
        EXPECT_TRUE(read.Read(Fields().Bits(bits).stream));
        EXPECT_EQ(read, id) << id.ToString();
        // A failed read also resets the ID, which held a good value until here.
        EXPECT_FALSE(read.Read(Fields().Bits(bits.substr(0, bits.size() - 1)).stream)) << id.ToString();
        EXPECT_EQ(read, ID());
    }
}

TEST(NetworkViewID, TheReservedFormReadsAsNumberZero) {
    ID id = ID::Allocated(5);
    // Prefix and payload make 64 bits; the payload does not show in the result, yet must be there
    // in full.
    EXPECT_TRUE(id.Read(Fields().Bits("110" + std::string(61, '1')).stream));
    EXPECT_EQ(id, ID::Scene(0));
    EXPECT_FALSE(id.Read(Fields().Bits("110" + std::string(60, '1')).stream));
}

TEST(ViewIDAllocator, TheBatchTellsTheOwner) {
    ViewIDAllocator server;
    for (const int player : {0, 4}) server.AllocateBatch(player);
    ViewIDAllocator client;
    client.Reset(50, 100, 0, 4);
    // Batch 1 is numbers 50 to 99. For a batch it was not given the client answers 0, the server
    // -1.
    client.AddBatch(1);

    const struct {
        ID id;
        int onServer, onClient;
    } cases[] = {{ID::Scene(60), 0, 0},     {ID::Allocated(49), 0, 0},   {ID::Allocated(50), 4, 4},
                 {ID::Allocated(99), 4, 4}, {ID::Allocated(100), -1, 0}, {ID::Allocated(~0u), -1, 0}};
    for (const auto& [id, onServer, onClient] : cases) {
        EXPECT_EQ(server.FindOwner(id), onServer) << id.ToString();
        EXPECT_EQ(client.FindOwner(id), onClient) << id.ToString();
    }
}

TEST(ViewIDAllocator, NobodyIsGivenTheNumberThatMeansNoID) {
    ViewIDAllocator client;
    for (const int batch : {0, 2}) client.AddBatch(batch);
    const auto& ranges = client.GetFreeRanges();
    ASSERT_EQ(ranges.size(), 2u);
    // Batch 0 loses its number 0; batch 2 starts at 2 * 50 and stays whole.
    EXPECT_EQ(std::pair(ranges[0].first, ranges[0].count), std::pair(1u, 49u));
    EXPECT_EQ(std::pair(ranges[1].first, ranges[1].count), std::pair(100u, 50u));
}

struct Sample {
    void Serialize(StateSerializer& serializer) {
        serializer.SerializeBool(flag);
        serializer.SerializeChar(letter);
        serializer.SerializeInt(number);
        serializer.SerializeViewID(view);
        serializer.SerializeFloat(ratio, 0.00001f);
    }

    bool operator==(const Sample&) const = default;

    bool flag = false;
    uint8_t letter = 0;
    int32_t number = 0;
    ID view;
    float ratio = 0;
};

/// The two ends of a stream of deltas.
struct DeltaLink {
    /// The bits that it took; none if the writer saw no change.
    std::string Send(Sample sample) {
        BitStream message;
        std::vector<uint8_t> written, read;
        StateSerializer writer(message, &written, sentBase, StateSerializer::kWriting);
        sample.Serialize(writer);
        if (!writer.HasChanged()) return "";

        StateSerializer reader(message, &read, receivedBase, StateSerializer::kReading);
        // Filled beforehand, so that a field which the reader failed to set would show.
        received = {true, 99, 99, ID::Scene(99), 99};
        received.Serialize(reader);
        EXPECT_TRUE(reader.IsOk());
        EXPECT_EQ(read, written);
        sentBase = written;
        receivedBase = read;
        return net::ToText(message.Bits());
    }

    std::vector<uint8_t> sentBase, receivedBase;
    Sample received;
};

TEST(StateSerializer, ADeltaHoldsOnlyWhatChanged) {
    DeltaLink link;
    EXPECT_EQ(link.Send({}), "");

    // A bool goes as its bare value; the other fields have a change bit, followed by the value if
    // that is 1.
    const std::pair<Sample, Fields> steps[] = {
        {{.flag = true}, Fields().Bits("10000")},
        {{true, 'a', -2}, Fields().Bits("11").Byte('a').Bits("1").Int(-2).Bits("00")},
        {{true, 'a', -2, ID::Scene(3, 1), 0.5f}, Fields().Bits("1001").View(ID::Scene(3, 1)).Changes({0.5f})},
        {{false, 'a', 0, ID::Scene(3, 1), 0.5f}, Fields().Bits("001").Int(0).Bits("00")},
    };
    for (const auto& [sample, bits] : steps) {
        EXPECT_EQ(link.Send(sample), bits.ToText());
        EXPECT_EQ(link.received, sample);
        EXPECT_EQ(link.Send(sample), "");
    }
}

TEST(StateSerializer, DriftIsSentOnceItHasAddedUp) {
    DeltaLink link;
    // The number changes each time, so each step is sent and makes a new base.
    for (int step = 1; step <= 7; ++step) {
        link.Send({.number = step, .ratio = step * 0.000004f});
        // 0.000008 is within the tolerance of 0.00001 and 0.000012 is not, so steps 3 and 6 send
        // the ratio. A new base must keep the last ratio sent, not the current one, or the drift
        // would never add up.
        EXPECT_EQ(link.received.ratio, step / 3 * 3 * 0.000004f) << step;
    }

    link.Send({.ratio = NAN});
    // NaN differs even from itself, so it is sent again.
    EXPECT_NE(link.Send({.ratio = NAN}), "");
}

}  // namespace
}  // namespace vexil
