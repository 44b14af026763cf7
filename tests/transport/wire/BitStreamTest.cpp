/*
 * Checks the bit stream from single fields up to its use of memory. Exact wire forms come first,
 * then random runs compared with a plain string of bits, which serves as a simple model of the
 * stream. The rest covers the edges: reads past the end, empty runs, alignment to whole bytes, and
 * when a stream has to leave its built-in buffer or the caller's bytes.
 */
#include "transport/wire/BitStream.h"

#include <gmock/gmock.h>

#include <random>

#include "tests/transport/support/MemoryMeter.h"
#include "tests/transport/support/TestBytes.h"

namespace vexil::net {
namespace {

TEST(BitStream, FieldsHaveTheirWireForms) {
    BitStream stream;
    stream.WriteUInt16(0x1234);
    stream.WriteSystemAddress({SystemAddress::kLoopbackIp, 80});
    stream.WriteFloatBigEndian(1);
    for (const bool bit : {true, false, true}) stream.WriteBit(bit);
    // Begins at the next whole byte, which leaves the three bits before it as A0, and puts its
    // lowest byte first.
    stream.WriteUInt24(0x010203);
    // 05 is 00000101. Its first three bits are 000 and its last three 101; together they make
    // 000101, which fills up to 14. That is byte 17, so the padding adds two.
    stream.WriteBits(Hex("05").data(), 3, /*rightAligned=*/false);
    stream.WriteBits(Hex("05").data(), 3, /*rightAligned=*/true);
    stream.PadToByteLength(19);
    EXPECT_EQ(ToBytes(stream.Bytes()), Hex("1234 80FFFFFE0050 3F800000 A0 030201 14 0000"));
}

TEST(BitStream, CompressedNumbersSaveZerosAtTheLowEnd) {
    // From the low end, each zero byte costs a 1 bit, and a 0 bit announces that the remaining
    // bytes follow whole, high end first. If only the top byte is left, one more bit tells whether
    // its upper half is zero and left out. So 0x05000000 takes 8 bits, but 1 takes 33.
    for (const auto& [value, bits] : {std::pair{0u,
                                                "111"
                                                "1"
                                                "0000"},
                                      {0x05000000,
                                       "111"
                                       "1"
                                       "0101"},
                                      {0x50000000,
                                       "111"
                                       "0"
                                       "01010000"},
                                      {0x00050000,
                                       "11"
                                       "0"
                                       "0000000000000101"},
                                      {1,
                                       "0"
                                       "00000000000000000000000000000001"}}) {
        BitStream stream;
        stream.WriteCompressedUInt32(value);
        EXPECT_EQ(ToText(stream.Bits()), bits);
        uint32_t read = 99;
        EXPECT_TRUE(stream.ReadCompressedUInt32(read));
        EXPECT_EQ(read, value);
    }

    BitStream stream;
    // For signed numbers FF is what gets left out: a 1 for the last byte, a 1 for the upper half
    // of FD, then 1101 for the D.
    stream.WriteCompressedBytes(Hex("FD FF"), /*isUnsigned=*/false);
    EXPECT_EQ(ToText(stream.Bits()), "111101");
    Bytes read(2);
    EXPECT_TRUE(stream.ReadCompressedBytes(read, /*isUnsigned=*/false));
    EXPECT_EQ(read, Hex("FD FF"));
}

TEST(BitStream, RunsOfAnyLengthAtAnyOffsetAgreeWithAStringOfBits) {
    std::mt19937 random(1);
    BitStream stream;
    std::string model;
    for (int i = 0; i < 400; ++i) {
        const uint64_t word = uint64_t{random()} << 32 | random();
        const BitSpan run(BytesOf(word).data(), 1 + random() % 64);
        stream.WriteBits(run);
        model += ToText(run);
    }
    ASSERT_EQ(ToText(stream.Bits()), model);

    BitStream copy;
    // Shifts the copy by one bit, so that whole bytes of the source straddle two bytes of the
    // target. The length of SIZE_MAX is cut to what the source holds.
    copy.WriteOneBit();
    copy.WriteFromStream(stream, SIZE_MAX);
    EXPECT_EQ(ToText(copy.Bits()), "1" + model);

    stream.ResetReadPointer();
    while (stream.GetUnreadBits() > 0) {
        const size_t at = stream.GetReadOffset(), count = std::min<size_t>(1 + random() % 64, stream.GetUnreadBits());
        uint8_t run[8];
        // Bits stay at the high end, where ToText looks for them. At most 64 are asked for, which
        // just fills `run`.
        ASSERT_TRUE(stream.ReadBits(run, count, /*rightAligned=*/false));
        ASSERT_EQ(ToText({run, count}), model.substr(at, count));
    }
}

TEST(BitStream, ReadsFailAtTheEndAndStayWhereTheyWere) {
    BitStream whole;
    whole.WriteNetworkID({{7}, {1, 2}, 3});
    // Stops one bit short of the whole, so each cut lacks at least one bit.
    for (size_t bits = 0; bits < whole.GetWriteOffset(); ++bits) {
        const Payload cut(BitSpan(whole.Bits().data, bits));
        NetworkID id;
        EXPECT_FALSE(BitStream(cut.Bits()).ReadNetworkID(id)) << bits;
    }

    uint8_t bytes[2];
    BitStream stream(BytesOf("x"));
    // Asking for nothing fails just as asking for 9 bits of 8 does, and neither moves the read
    // offset.
    EXPECT_FALSE(stream.ReadBits(bytes, 0));
    EXPECT_FALSE(stream.ReadBits(bytes, 9));
    EXPECT_EQ(stream.GetReadOffset(), 0u);
    // This many bytes, counted in bits, overflows size_t. The offset must stop at the end and not
    // wrap around to bits that were read before.
    stream.IgnoreBytes(SIZE_MAX / 2);
    EXPECT_FALSE(stream.ReadBits(bytes, 1));
}

TEST(BitStream, AlignedBytesBeginAtTheNextWholeByte) {
    const Bytes source = Hex("80 1234 56");
    BitStream stream(source);
    uint8_t bytes[2];
    ASSERT_TRUE(stream.ReadBits(bytes, 1));
    // An empty plain read succeeds, unlike the empty aligned one below.
    EXPECT_TRUE(stream.ReadBytes({}));
    ASSERT_TRUE(stream.ReadAlignedBytes(bytes));
    EXPECT_EQ(ToBytes(bytes), Hex("1234"));
    // Only 56 is left, one byte of the two.
    EXPECT_FALSE(stream.ReadAlignedBytes(bytes));

    // An empty run leaves both ends at the same place.
    BitStream written;
    written.WriteBit(true);
    written.WriteAlignedBytes({});
    EXPECT_TRUE(written.ReadBit());
    // Reports failure, but must still move on as far as the writer did, or unread bits would
    // remain.
    EXPECT_FALSE(written.ReadAlignedBytes({}));
    EXPECT_EQ(written.GetUnreadBits(), 0u);
}

TEST(BitStream, NeedsTheHeapOnlyPast256BytesAndNeverWritesToACallersBytes) {
    const MemoryMeter memory;
    const Bytes original(256, 0xAB);
    {
        BitStream stream(original, /*copy=*/true);
        EXPECT_EQ(memory.peak, 0);
        stream.WriteOneBit();
        // One bit past 256 bytes needs 2049 bits, and the stream makes room for twice that.
        EXPECT_EQ(stream.GetCapacity(), 4098u);
        EXPECT_EQ(ToBytes(BitStream(stream).Bytes()), original + Hex("80"));

        BitStream view{ByteSpan(original)};
        // Keeps only the A of the first byte. Writing 12 behind it gives A1 20, which has to land
        // in memory of the stream's own, as the caller's first byte stays AB.
        view.SetWriteOffset(4);
        view.WriteUInt8(0x12);
        EXPECT_EQ(ToBytes(view.Bytes()), Hex("A1 20"));
        EXPECT_EQ(original[0], 0xAB);
    }
    // Both streams are gone by the end of the block, so what they took must have been given back.
    EXPECT_EQ(memory.bytes, 0);
}

}  // namespace
}  // namespace vexil::net
