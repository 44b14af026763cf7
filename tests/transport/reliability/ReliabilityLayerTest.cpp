/*
 * Drives the reliability layer by hand and compares what it sends and delivers, often byte for
 * byte. `End` acts as the layer's host: it records datagrams, errors and placed messages, and
 * feeds the layer datagrams built from hex, so that many tests need no second peer. Where two ends
 * have to talk, `Exchange` in the fixture carries their datagrams through a faulty link. A test
 * moves the time itself, through `Update` or `clock.Run`, which lets timeouts be checked to the
 * millisecond. `SlotSender` plays a sender of another make, which keeps its messages in a ring of
 * slots.
 */
#include "transport/reliability/ReliabilityLayer.h"

#include <gmock/gmock.h>

#include "tests/transport/support/DrivenClock.h"
#include "tests/transport/support/FaultyLink.h"
#include "tests/transport/support/MemoryMeter.h"
#include "transport/system/Random.h"

namespace vexil::net {
namespace {

using enum ReliabilityKind;
using testing::ElementsAre;
using testing::IsEmpty;

/// A layer on its own, with a record of what it sends and reports.
struct End final : ReliabilityHost {
    explicit End(Uint24 firstNumber = 0) : layer(*this, 576, GetTimeUS(), /*clockOffset=*/0, firstNumber) {}

    void Send(const Bytes& message, ReliabilityKind kind, uint8_t channel = 0,
              SendPriority priority = SendPriority::High) {
        layer.Send(Payload(ByteSpan(message)), {priority, kind, channel}, GetTimeUS(), /*sendReceipt=*/0x0A0B0C0D);
    }
    bool Receive(Bytes datagram) { return layer.ProcessIncomingDatagram(datagram, GetTimeUS()); }
    /// In the next data datagram.
    void ReceiveMessages(const Bytes& messages) {
        // The clock is left at zero, and the numbers run on without a gap, so the layer has
        // nothing to report missing between these datagrams.
        Receive(Hex("80") + Bytes(8) + LittleEndian(nextNumber++, 3) + messages);
    }
    /// It echoes the clock of the latest datagram that was sent.
    void ReceiveAck(const Bytes& ranges) { Receive(Hex("C0") + clock + ranges); }
    void ReceiveAck(uint32_t first, uint32_t last) {
        ReceiveAck(Hex("0001 00") + LittleEndian(first, 3) + LittleEndian(last, 3));
    }
    /// What it sends in an update after that much time.
    std::vector<Bytes> Update(TimeMS later = 1, uint32_t bitsPerSecond = 0) {
        // The time moves before the layer runs, so the layer sees `later` milliseconds gone by.
        // Emptying `sent` makes each call return only what went out since the one before.
        NetSleep(later);
        layer.Update(GetTimeUS(), bitsPerSecond);
        return std::exchange(sent, {});
    }
    std::vector<Bytes> Delivered() {
        std::vector<Bytes> messages;
        while (const auto message = layer.PopIncomingMessage()) messages.push_back(ToBytes(message->data));
        return messages;
    }
    ConnectionStatistics Statistics() { return layer.GetStatistics(GetTimeUS()); }

    void SendDatagram(ByteSpan datagram) override {
        sent.push_back(ToBytes(datagram));
        // Data datagrams begin below 0xA0 and hold the sender's clock in bytes 1 to 8. A NAK
        // begins with 0xA0 and an acknowledgement with 0xC0, and neither may overwrite the clock
        // that `ReceiveAck` echoes.
        if (datagram[0] < 0xA0) clock = ToBytes(datagram.subspan(1, 8));
    }
    MersenneTwister& GetRandom() override { return random; }
    void OnPacketError(const char* error, size_t) override { errors.push_back(error); }
    void OnInternalPacket(const InternalPacket& packet, uint32_t, TimeUS, bool isSend) override {
        // A message that is sent again is placed again, so it can stand in both lists more than
        // once.
        if (isSend) placed.push_back(packet), firstBytes.push_back(packet.data.data[0]);
    }
    void OnAck(Uint24, TimeUS) override {}

    ReliabilityLayer layer;
    MersenneTwister random;
    uint32_t nextNumber = 0;
    std::vector<Bytes> sent;
    Bytes clock;
    std::vector<std::string> errors;
    std::vector<InternalPacket> placed;
    Bytes firstBytes;
};

// One-byte messages, as the wire has them.
Bytes Ordered(uint32_t number, uint32_t index, uint8_t channel, uint8_t byte) {
    // The kind is in the top three bits of the first byte. The length follows in bits and
    // big-endian, then the message number and the ordering index, both little-endian.
    return Hex("60 0008") + LittleEndian(number, 3) + LittleEndian(index, 3) + Bytes{channel, byte};
}

Bytes Sequenced(uint8_t index) {
    return Hex("20 0008") + LittleEndian(index, 3) + Bytes{0, index};
}

Bytes Part(uint32_t index, uint32_t count, const Bytes& payload, uint16_t id = 7) {
    // The bit 0x10 marks a part. The kind bits are zero, which means unreliable, so no message
    // number follows. Count, id and index are big-endian, unlike the numbers of messages.
    return Hex("10") + BigEndian(payload.size() * 8, 2) + BigEndian(count, 4) + BigEndian(id, 2) + BigEndian(index, 4) +
           payload;
}

class Reliability : public testing::Test {
protected:
    /// A millisecond of two ends talking through the link.
    void Exchange(End& a, End& b) {
        clock.Run(1);
        // Each end takes in what has arrived before it updates, so an acknowledgement can leave in
        // the same millisecond. The clock has already moved, hence `Update(0)`.
        for (const auto& [end, own, other] : {std::tuple{&a, 1u, 2u}, {&b, 2u, 1u}}) {
            while (const std::optional<Datagram> datagram = link.Take({own, 0})) end->Receive(datagram->bytes);
            for (const Bytes& datagram : end->Update(0)) link.Send({{own, 0}, {other, 0}, datagram});
        }
    }

    void Settle(End& a, End& b) {
        // The limit is ten minutes of simulated time, so a layer that never finishes fails the
        // assertion below instead of looping forever.
        for (int i = 0; i < 600'000 && a.layer.IsOutgoingDataWaiting(); ++i) Exchange(a, b);
        ASSERT_FALSE(a.layer.IsOutgoingDataWaiting());
    }

    // Has to stay above `end`, whose constructor already reads the time.
    DrivenClock clock;
    FaultyLink link;
    End end;
};

TEST_F(Reliability, DatagramsHaveTheirWireForms) {
    End sender(0x0102);
    sender.Send({0xAA}, Unreliable);
    sender.Send({0xBB, 0xBB}, ReliableOrderedWithReceipt, 5);
    sender.Send({0xCC}, static_cast<ReliabilityKind>(9));
    sender.Send({0xDD}, UnreliableSequenced, 40);
    // The first number, 0x0102, appears as 02 01 00 for the datagram, the message and the ordering
    // index alike. A wish for a receipt does not show on the wire. The unknown kind 9 goes out as
    // 40, plain reliable, and channel 40, being out of range, becomes channel 0.
    EXPECT_THAT(sender.Update(), ElementsAre(Hex("84 00000000000F4628 020100  00 0008 AA  60 0010 020100 020100 05 BBBB"
                                                 "40 0008 030100 CC  20 0008 020100 00 DD")));

    for (const uint32_t number : {0, 1, 5, 3})
        end.Receive(Hex("80 0000000011223344") + LittleEndian(number, 3) + Sequenced(1));
    // Number 5 uncovers the gap from 2 to 4. The NAK names it whole, although 3 came in before the
    // update, and 3 is acknowledged too. The acknowledgement echoes the clock of the datagrams
    // received.
    EXPECT_THAT(end.Update(), ElementsAre(Hex("C0 0000000011223344 0003 00 000000 010000 01 030000 01 050000"),
                                          Hex("A0 0001 00 020000 040000")));
}

TEST_F(Reliability, ThousandsOfMessagesCrossABadLinkOnceAndInOrderAlsoAcrossTheWrap) {
    link.faults = {.loss = 0.15, .repetition = 0.1, .delay = 5, .jitter = 20};
    // The second start lies 300 below the highest 24-bit number, so datagram, message and ordering
    // numbers can all pass the wrap within the 8000 messages.
    for (const uint32_t firstNumber : {0u, Uint24::kMax - 300}) {
        End a(firstNumber), b(firstNumber);
        std::array<std::vector<Bytes>, 4> sent, delivered;
        for (uint32_t i = 0; i < 8000; ++i) {
            const auto channel = static_cast<uint8_t>(i % 4);
            // The first byte names the channel, by which the deliveries are sorted again below.
            // Each 101st message, with 1500 bytes of filling, is too long for one datagram and has
            // to be split.
            sent[channel].push_back(Bytes{channel} + LittleEndian(i, 4) + Bytes(i % 101 == 0 ? 1500 : i % 40));
            // Mixed priorities let messages overtake each other on the way out, while each channel
            // must still arrive in its own order.
            a.Send(sent[channel].back(), ReliableOrdered, channel, static_cast<SendPriority>(i % 3));
        }

        uint32_t mostUnacknowledged = 0;
        for (int i = 0; i < 600'000 && a.layer.IsOutgoingDataWaiting(); ++i) {
            Exchange(a, b);
            mostUnacknowledged = std::max(mostUnacknowledged, a.Statistics().messagesInResendBuffer);
        }
        for (const Bytes& message : b.Delivered()) delivered.at(message[0]).push_back(message);
        EXPECT_TRUE(delivered == sent);
        EXPECT_LE(mostUnacknowledged, ResendBuffer::kWindow);
        EXPECT_THAT(a.errors, IsEmpty());
        EXPECT_THAT(b.errors, IsEmpty());
        EXPECT_GT(a.Statistics().packetLossTotal, 0.1f);
        EXPECT_GT(b.Statistics().runningTotal[UserBytesReceivedIgnored], 0u);

        // The next round uses the addresses 1 and 2 again. After 100 ms whatever is still under
        // way is due, as delay and jitter add up to 25, and is taken off the link so that it
        // cannot reach the new ends.
        clock.Run(100);
        while (link.Take({1, 0}) || link.Take({2, 0})) continue;
    }
}

TEST_F(Reliability, AMegabyteTravelsInReliablePartsAndGivesOneReceipt) {
    link.faults = {.loss = 0.02, .jitter = 3};
    End other;
    Bytes large(1 << 20);
    fillBufferMT(large);
    end.Send(large, UnreliableWithReceipt);
    Settle(end, other);

    EXPECT_TRUE(other.Delivered() == std::vector<Bytes>{large});
    // 2052 parts of 511 bytes hold 1,048,572 bytes, so the last 4 need one more part.
    EXPECT_EQ(end.placed[0].GetPayloadBytes(), 511u);
    EXPECT_EQ(end.placed[0].splitPacketCount, 2053u);
    EXPECT_THAT(end.Delivered(), ElementsAre(Hex("78 0D0C0B0A")));

    end.layer.SetEncryptionKey(ConnectionKey{1});
    // Encryption takes 15 bytes of the room. A message of 497 bytes, which would fit unencrypted,
    // is now cut after 496.
    end.Send(Bytes(497), Unreliable);
    end.Update(100);
    EXPECT_TRUE(std::ranges::any_of(end.placed, [](const auto& part) { return part.GetPayloadBytes() == 496; }));
}

TEST_F(Reliability, AReceiptWaitsForAllPartsOfItsMessage) {
    end.Send(Bytes(1500), ReliableOrderedWithReceipt);
    end.Update(5);
    // The 1500 bytes travel in three parts, in the datagrams 0, 1 and 2. With the middle one open,
    // the receipt has to wait.
    for (const uint32_t datagram : {2, 0}) end.ReceiveAck(datagram, datagram);
    EXPECT_THAT(end.Delivered(), IsEmpty());
    EXPECT_EQ(end.Statistics().longestWait, 5000u);
    // Two of the three parts are acknowledged, yet the message still counts in full, until its
    // last part is.
    EXPECT_GT(end.layer.GetOutgoingBytes(), 1500u);
    end.ReceiveAck(1, 1);
    EXPECT_EQ(end.layer.GetOutgoingBytes(), 0u);
    EXPECT_THAT(end.Delivered(), ElementsAre(Hex("78 0D0C0B0A")));
}

TEST_F(Reliability, EachKindDeliversWhatItPromises) {
    struct Case {
        const char* name;
        std::vector<Bytes> messages;
        Bytes delivered;
    };
    // In "once", a message number seen before is dropped even if its ordering index is new, and
    // number 0 still counts as new after number 1. In "unreliable", the same message comes through
    // twice, and the unknown kind E0 is taken as unreliable. The "nonsense" is a length of zero,
    // channel 32, part 2 of 2 where the indexes end at 1, and a length of 16 bits with one byte to
    // follow.
    const Case cases[] = {
        {"in order", {Ordered(0, 0, 0, 10), Ordered(2, 2, 0, 12), Ordered(1, 1, 0, 11)}, {10, 11, 12}},
        {"channels apart", {Ordered(0, 1, 0, 11), Ordered(1, 0, 1, 20)}, {20}},
        {"once", {Ordered(1, 0, 0, 10), Ordered(1, 1, 0, 10), Ordered(0, 1, 0, 11), Ordered(0, 2, 0, 11)}, {10, 11}},
        {"newest only", {Sequenced(5), Sequenced(3), Sequenced(5), Sequenced(6)}, {5, 6}},
        {"unreliable", {Hex("00 0008 09"), Hex("00 0008 09"), Hex("E0 0008 07")}, {9, 9, 7}},
        {"nonsense", {Hex("00 0000 09"), Ordered(0, 0, 32, 1), Part(2, 2, {1}), Hex("00 0010 09")}, {}}};
    for (const Case& c : cases) {
        End receiver;
        Bytes delivered;
        for (const Bytes& message : c.messages) receiver.ReceiveMessages(message);
        for (const Bytes& message : receiver.Delivered()) delivered = delivered + message;
        EXPECT_EQ(delivered, c.delivered) << c.name;
    }
}

TEST_F(Reliability, PartsMakeAMessageOnlyIfTheyFitTogether) {
    const Bytes two = {1, 2}, three = {3, 4, 5};
    // The parts before the last must be equally long, and the last may be shorter but not longer.
    // The second case repeats index 1 and then claims a count of 3; both intruders are ignored,
    // and the message is made of the two parts that agree.
    const std::pair<std::vector<Bytes>, std::vector<Bytes>> cases[] = {
        {{Part(1, 2, two), Part(0, 2, three)}, {three + two}},
        {{Part(1, 2, two), Part(1, 2, three), Part(0, 3, two), Part(0, 2, two)}, {two + two}},
        {{Part(0, 2, two), Part(1, 2, three)}, {}},
        {{Part(0, 3, three), Part(1, 3, two), Part(2, 3, two)}, {}}};
    for (const auto& [parts, expected] : cases) {
        End receiver;
        for (const Bytes& part : parts) receiver.ReceiveMessages(part);
        EXPECT_EQ(receiver.Delivered(), expected);
    }
}

TEST_F(Reliability, ProgressIsReportedEverySoManyParts) {
    end.layer.SetSplitMessageProgressInterval(3);
    for (uint8_t i = 0; i < 10; ++i) end.ReceiveMessages(Part(i, 10, {i}));
    // Reports come after 3, 6 and 9 of the 10 parts, each with the two counts as little-endian
    // numbers. The tenth part completes the message, which is delivered itself.
    EXPECT_THAT(end.Delivered(),
                ElementsAre(Hex("21 03000000 0A000000 01000000 00"), Hex("21 06000000 0A000000 01000000 00"),
                            Hex("21 09000000 0A000000 01000000 00"), Hex("00010203040506070809")));
}

TEST_F(Reliability, AnOvertakenSplitMessageLeavesNoPartsForTheNextWithItsId) {
    const auto part = [](uint8_t sequence, uint32_t index) {
        return Hex("30 0008") + LittleEndian(sequence, 3) + Hex("00 00000002 0007") + BigEndian(index, 4) +
               Bytes{sequence};
    };
    // Message 2 overtakes message 1, whose second part then comes too late. If its first part were
    // kept under id 7, part 1 of message 3 would complete it as {1, 3}.
    for (const Bytes& message : {part(1, 0), Sequenced(2), part(1, 1), part(3, 1), part(3, 0)})
        end.ReceiveMessages(message);
    EXPECT_THAT(end.Delivered(), ElementsAre(Bytes{2}, Bytes{3, 3}));
}

TEST_F(Reliability, AMessageHeldForTheOtherSideIsCountedAtItsTrueCostAndUntilItIsDelivered) {
    const MemoryMeter memory;
    using Step = std::function<void(End&, uint32_t)>;
    const Step part = [](End& e, uint32_t i) { e.ReceiveMessages(Part(0, UINT32_MAX, Bytes(400), uint16_t(i))); };
    const Step tinyPart = [](End& e, uint32_t i) { e.ReceiveMessages(Part(0, UINT32_MAX, {1}, uint16_t(i))); };
    const Step early = [](End& e, uint32_t i) { e.ReceiveMessages(Ordered(i, i, 0, 1)); };
    const Step outgoing = [](End& e, uint32_t) { e.Send({1}, Reliable); };
    // Each step leaves something that cannot be finished: split messages with nearly all their
    // parts missing, ordered ones that wait for index 0, since i starts at 1, and reliable ones
    // that are not acknowledged.
    for (const Step& step : {part, tinyPart, early, outgoing}) {
        // The first one takes the spare blocks of the pool.
        End first, second;
        for (End* holder : {&first, &second}) {
            const ptrdiff_t before = memory.bytes;
            for (uint32_t i = 1; i <= 5000; ++i) step(*holder, i);
            const auto held = static_cast<ptrdiff_t>(holder->layer.GetHeldBytes() + holder->layer.GetOutgoingBytes());
            const ptrdiff_t taken = memory.bytes - before;
            EXPECT_GE(held, taken);
            // The layer must not count less than it takes. The upper bound is asked of the second
            // holder only, since the first may be served from spare blocks and then takes less new
            // memory than it holds.
            EXPECT_TRUE(held < 2 * taken || holder == &first);
        }
    }

    // The second half of each pair comes first, so things are held and then released: 1000
    // messages of two parts and 2000 ordered ones. The held bytes are back at zero even before
    // `Delivered` fetches the 3000 messages.
    for (uint32_t i = 0; i < 2000; i += 2) {
        for (const uint32_t odd : {1, 0})
            end.ReceiveMessages(Part(odd, 2, Bytes(400), i) + Ordered(i + odd, i + odd, 0, 1));
    }
    EXPECT_EQ(end.layer.GetHeldBytes(), 0u);
    EXPECT_EQ(end.Delivered().size(), 3000u);
}

TEST_F(Reliability, FaultyDatagramsAreReportedByName) {
    struct Case {
        Bytes datagram;
        const char* error;
        bool isAccepted;
    };
    const Bytes data = Hex("80") + Bytes(8);
    // Among the faults are a range that runs from 5 down to 4, a count of two ranges with one to
    // follow, a datagram number that skips 50,001, and a message number that would leave more than
    // a million holes. Only the unreadable range lists make the call return false; the other
    // datagrams count as accepted although nothing is delivered.
    const Case cases[] = {
        {Hex("80 00"), "length <= 2 || buffer == 0", true},
        {Hex("00 00 00"), "dhf.isValid==false", true},
        {Hex("C0") + Bytes(8) + Hex("0001 00 050000 040000"), "incomingAcks.Deserialize failed", false},
        {Hex("A0 0002 01 050000"), "incomingNAKs.Deserialize failed", false},
        {data + LittleEndian(50'001, 3) + Sequenced(1), "congestionManager.OnGotPacket failed", true},
        {data + Bytes(3) + Hex("00 00"), "CreateInternalPacketFromBitStream failed", true},
        {data + Bytes(3) + Ordered(1'000'001, 0, 0, 1), "holeCount > 1000000", true}};
    for (const Case& c : cases) {
        End receiver;
        EXPECT_EQ(receiver.Receive(c.datagram), c.isAccepted) << c.error;
        EXPECT_THAT(receiver.errors, ElementsAre(c.error));
        EXPECT_THAT(receiver.Delivered(), IsEmpty());
    }
    end.layer.SetEncryptionKey(ConnectionKey{1});
    EXPECT_FALSE(end.Receive(Bytes(32)));
    EXPECT_THAT(end.errors, ElementsAre("Decryption failed"));
}

TEST_F(Reliability, AMessageIsResentAfterANakOrASecondUntilTheConnectionIsDead) {
    end.Send({1}, Reliable);
    EXPECT_EQ(end.Update().size(), 1u);
    // A full 1000 ms is not yet too long; the resend comes a millisecond later, in datagram 1,
    // which is the one the NAK below names.
    EXPECT_THAT(end.Update(1000), IsEmpty());
    EXPECT_EQ(end.Update().size(), 1u);

    end.Receive(Hex("A0 0001 01 010000"));
    EXPECT_EQ(end.Update().size(), 1u);
    // The message went out three times, twice of them as a resend.
    EXPECT_FLOAT_EQ(end.Statistics().packetLossTotal, 2.0f / 3);

    // From the NAK, the last thing heard, 1 + 4 * 2000 + 1999 = 10,000 ms go by without ending the
    // connection, and one more ends it. The time passes in steps, since a long gap between two
    // updates can be taken for a standstill of the process, as with the 20,000 ms below.
    for (const TimeMS pause : {2000, 2000, 2000, 2000, 1999}) end.Update(pause);
    EXPECT_FALSE(end.layer.IsDeadConnection());
    end.Update();
    EXPECT_TRUE(end.layer.IsDeadConnection());

    // While a process stands still, nobody can be heard.
    End halted;
    halted.Send({1}, Reliable);
    for (const TimeMS pause : {1, 20'000, 1}) halted.Update(pause);
    EXPECT_FALSE(halted.layer.IsDeadConnection() || halted.layer.IsStalled(GetTimeMS()));
}

TEST_F(Reliability, AfterATunnelThatHeldEverythingUpTheLinkIsSoonTriedAgain) {
    for (const TimeMS roundTrip : {20, 5000}) {
        // Each update sends one message in a datagram of its own, so the count of placed messages
        // is also the next datagram's number: 0 in the first round and 20 in the second.
        const auto first = static_cast<uint32_t>(end.firstBytes.size());
        for (int i = 0; i < 20; ++i, end.Update()) end.Send({1}, Reliable);
        end.Update(roundTrip);
        end.ReceiveAck(first, first + 19);
    }
    // Nothing is acknowledged from here on. Even so, the 5 seconds just measured must not keep the
    // layer silent for the next 500 ms, nor for the 3 seconds after that.
    end.Send(Bytes(100'000), Reliable);
    const auto countIn = [&](int milliseconds) {
        size_t datagrams = 0;
        for (; milliseconds > 0; --milliseconds) datagrams += end.Update().size();
        return datagrams;
    };
    EXPECT_GT(countIn(500), 0u);
    EXPECT_GT(countIn(3000), 0u);
}

TEST_F(Reliability, NothingGoesOutFurtherAheadOfAMissingMessageThanTheWindow) {
    for (size_t i = 0; i < 2 * ResendBuffer::kWindow; ++i) end.Send({3}, Reliable);
    for (int i = 0; i < 1000; ++i) {
        for (const Bytes& datagram : end.Update()) {
            // A message that is sent again comes first in its datagram.
            const uint32_t number = datagram[9] | datagram[10] << 8;
            // The header takes 12 bytes, the kind and the length 3 more, so the message number
            // starts at byte 15, lowest byte first. Datagrams that begin with message 0 stay
            // unacknowledged, and the window cannot move on.
            const bool carriesFirstMessage = datagram[15] == 0 && datagram[16] == 0;
            if (!carriesFirstMessage) end.ReceiveAck(number, number);
        }
    }
    const auto newest =
        std::ranges::max(end.placed, {}, [](const auto& packet) { return packet.messageNumber.Value(); });
    // Message 0 is itself part of the window, so the last one allowed out is one below its size.
    EXPECT_EQ(newest.messageNumber.Value(), ResendBuffer::kWindow - 1);
}

TEST_F(Reliability, AReportedMessageGoesOutAtOnceAheadOfAllOthers) {
    for (uint8_t i = 0; i < 5; ++i) {
        end.Send({i}, Reliable);
        end.Update(20);
    }
    // The acknowledgement of the first was lost on the way.
    end.ReceiveAck(Hex("0002 01 010000 00 030000 040000"));
    end.Receive(Hex("A0 0001 01 020000"));
    end.Send({9}, Reliable);
    end.Update();
    // Datagrams 1, 3 and 4 are acknowledged, 2 is reported missing, and nothing is heard of 0.
    // Only 2 is sent again, before the new 9; message 0 is not resent just because later ones
    // arrived, since its second is not over.
    EXPECT_THAT(end.firstBytes, ElementsAre(0, 1, 2, 3, 4, 2, 9));
}

TEST_F(Reliability, ALinkThatOnlyReordersCausesFewResends) {
    link.faults = {.delay = 20, .jitter = 10};
    End other;
    for (int i = 0; i < 5000; ++i) {
        end.Send(Bytes(400, 1), Reliable);
        Exchange(end, other);
    }
    // No loss is set, so what is counted here are needless resends of datagrams that were merely
    // late.
    EXPECT_LT(end.Statistics().packetLossTotal, 0.03f);
}

TEST_F(Reliability, HugeRangesCostNoMoreThanTheHistory) {
    Bytes ranges = BigEndian(200, 2);
    // Each range covers all 24-bit numbers. No time is measured: a layer that walked every number
    // named would need 200 * 200 * 2 times 16.7 million steps, and the test would hardly end.
    for (int i = 0; i < 200; ++i) ranges = ranges + Hex("00 000000 FFFFFF");
    end.Send({1}, Reliable);
    end.Update();
    for (int i = 0; i < 200; ++i) {
        end.Receive(Hex("A0") + ranges);
        end.ReceiveAck(ranges);
    }
    EXPECT_FALSE(end.layer.IsOutgoingDataWaiting());
}

/// Sends one-byte messages as some do: the place of a message is its number modulo 512, and free once acknowledged.
class SlotSender {
public:
    void Receive(const Bytes& datagram) {
        BitStream body{ByteSpan(datagram)};
        DatagramHeader header;
        DS_RangeList ranges;
        ASSERT_TRUE(header.Read(body) && ranges.Deserialize(body));
        for (const auto [first, last] : ranges.GetRanges()) {
            for (uint32_t number = first; number <= last; ++number) {
                // An acknowledgement frees the place and a NAK marks it for resending, whichever
                // message lives there by now. Messages 5 and 517 share a place: a second
                // acknowledgement of the datagram with 5 would free 517, which is then never sent
                // again if it got lost.
                for (const uint32_t message : m_Carried.at(number))
                    (header.isAck ? Place(message).isTaken : Place(message).isWaiting) = !header.isAck;
            }
        }
    }

    std::vector<Bytes> Update() {
        std::vector<Bytes> datagrams;
        for (Slot& slot : m_Slots) {
            if (slot.isTaken && (slot.isWaiting || GetTimeUS() - slot.sendTime > 1'000'000)) Send(slot, datagrams);
        }
        // Stops at the first place still taken, so a new message never pushes out one that waits
        // for its acknowledgement. The assignment yields the slot itself, which `Send` then stamps
        // with the time.
        for (; !Place(m_Next).isTaken; ++m_Next) Send(Place(m_Next) = {.message = m_Next, .isTaken = true}, datagrams);
        return datagrams;
    }

private:
    struct Slot {
        uint32_t message = 0;
        bool isTaken = false;
        bool isWaiting = false;  ///< It was reported missing.
        TimeUS sendTime = 0;
    };

    Slot& Place(uint32_t message) { return m_Slots[message % m_Slots.size()]; }

    void Send(Slot& slot, std::vector<Bytes>& datagrams) {
        // Each update starts a datagram of its own, and testing that first keeps `back()` from
        // being called while `m_Carried` is still empty. Forty messages of 11 bytes and the 12 of
        // the header make 452 bytes.
        if (datagrams.empty() || m_Carried.back().size() == 40) {
            // The number is the size of `m_Carried` before its new entry is added, so a datagram's
            // number is also its index there.
            datagrams.push_back(Hex("80") + BigEndian(GetTimeUS(), 8) + LittleEndian(m_Carried.size(), 3));
            m_Carried.emplace_back();
        }
        datagrams.back() = datagrams.back() + Ordered(slot.message, slot.message, 0, 1);
        m_Carried.back().push_back(slot.message);
        slot.isWaiting = false;
        slot.sendTime = GetTimeUS();
    }

    std::array<Slot, 512> m_Slots;
    uint32_t m_Next = 0;
    std::vector<std::vector<uint32_t>> m_Carried;  ///< The messages of each datagram.
};

TEST_F(Reliability, ASenderThatKnowsMessagesByTheirPlaceLosesNoneToARepeatedAcknowledgement) {
    link.faults = {.loss = 0.01, .delay = 20, .jitter = 10, .keepsOrder = true};
    SlotSender sender;
    size_t delivered = 0;
    for (int i = 0; i < 20'000; ++i) {
        for (const Bytes& datagram : end.Update()) link.Send({{2, 0}, {1, 0}, datagram});
        while (const std::optional<Datagram> datagram = link.Take({1, 0})) sender.Receive(datagram->bytes);
        for (const Bytes& datagram : sender.Update()) link.Send({{1, 0}, {2, 0}, datagram});
        while (const std::optional<Datagram> datagram = link.Take({2, 0})) end.Receive(datagram->bytes);
        delivered += end.Delivered().size();
    }
    // The messages are ordered, so a single one lost for good would hold back everything after it,
    // and the count would stop growing.
    EXPECT_GT(delivered, 60'000u);
}

TEST_F(Reliability, PrioritiesShareABusyLinkByWeight) {
    // Those that were idle meanwhile have saved nothing up.
    for (int i = 0; i < 2000; ++i) end.Send({1}, Unreliable, 0, SendPriority::High);
    while (end.firstBytes.size() < 1000) end.Update();
    end.firstBytes.clear();

    // The messages left from above carry the byte 1 and so count towards that share as well.
    for (int i = 0; i < 1000; ++i) {
        for (const uint8_t priority : {0, 1, 2, 3})
            end.Send({priority}, Unreliable, 0, static_cast<SendPriority>(priority));
    }
    while (end.firstBytes.size() < 910) end.Update();
    // The last update may have placed more than needed. The shares below, 700 + 140 + 50 + 20, add
    // up to exactly 910.
    end.firstBytes.resize(910);
    for (const auto& [priority, share] : {std::pair{0, 700}, {1, 140}, {2, 50}, {3, 20}}) {
        EXPECT_NEAR(std::ranges::count(end.firstBytes, priority), share, 3) << priority;
    }
}

TEST_F(Reliability, TheBandwidthLimitHoldsMessagesBackAndStaleUnreliableOnesAreDropped) {
    end.layer.SetUnreliableTimeout(100);
    end.Send(Bytes(490, 1), Unreliable);
    end.Send(Bytes(490, 1), Unreliable);
    // 8000 bits are 1000 bytes a second, and the two messages use them up.
    EXPECT_EQ(end.Update(1, 8000).size(), 2u);

    end.Send({2}, Unreliable);
    end.Send({3}, Reliable);
    // Exactly one second later both datagrams still count against the limit. A millisecond after
    // that they do not, but by then message 2 has waited longer than its 100 ms and is dropped,
    // while the reliable 3 goes out.
    EXPECT_THAT(end.Update(1000, 8000), IsEmpty());
    EXPECT_TRUE(end.Statistics().isLimitedByBandwidthLimit);
    EXPECT_EQ(end.Statistics().bandwidthLimit, 1000u);
    end.Update(1, 8000);
    EXPECT_THAT(end.firstBytes, ElementsAre(1, 1, 3));
}

TEST(RangeList, MergesNeighboursButNeverAcrossTheWrapAndSpillsIntoFurtherDatagrams) {
    using Range = DS_RangeList::Range;
    DS_RangeList list;
    for (const uint32_t number : {9, 5, 7, 5, 6}) list.Insert(number);
    list.Insert(Uint24::kMax - 1, 4);
    EXPECT_THAT(list.GetRanges(), ElementsAre(Range{0, 1}, Range{5, 7}, Range{9, 9}, Range{0xFFFFFE, 0xFFFFFF}));

    BitStream stream;
    // The result counts 16 bits for the number of ranges and a flat 72 for each range. The room
    // given is enough for two of the four; these leave the list, and the others are kept for a
    // later datagram.
    EXPECT_EQ(list.Serialize(stream, 72 + 81, /*removeWritten=*/true), 16u + 72 + 72);
    EXPECT_EQ(list.GetRanges().size(), 2u);
}

TEST(RangeList, NamesEachNumberOnceHoweverOftenTheSenderDid) {
    using Range = DS_RangeList::Range;
    // The list names 20 to 30 and 3 twice each, and 16 to 24, which overlaps the first. What
    // remains is 3 and 16 to 30, so nobody who walks the ranges meets a number twice.
    const Bytes body = Hex("0005  00 140000 1E0000  01 030000  00 140000 1E0000  00 100000 180000  01 030000");
    BitStream stream{ByteSpan(body)};
    DS_RangeList list;
    ASSERT_TRUE(list.Deserialize(stream));
    EXPECT_THAT(list.GetRanges(), ElementsAre(Range{3, 3}, Range{16, 30}));
}

}  // namespace
}  // namespace vexil::net
