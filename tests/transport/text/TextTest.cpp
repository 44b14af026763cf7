/*
 * Checks the text side of the transport: the Huffman code and the string compressor built on it,
 * address patterns, and numbers as text. The compressor is shared and counted, so tests hold a
 * Reference while they use it. One test calls Acquire and Release by hand and expects no instance
 * at its end, so it relies on no reference being held elsewhere.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/TestBytes.h"
#include "transport/text/Itoa.h"
#include "transport/text/SharedString.h"
#include "transport/text/StringCompressor.h"

namespace vexil::net {
namespace {

TEST(StringCompressor, TheBuiltInCodeIsTheOneThatPeersExpect) {
    const StringCompressor::Reference compressor;
    const DS_HuffmanEncodingTree& tree = *compressor->FindTree(0);
    for (const auto& [byte, code] : {std::pair{' ', "111"}, {'e', "000"}, {'t', "1011"}, {'\0', "0101011110001101"}}) {
        EXPECT_EQ(ToText(tree.GetCode(byte)), code);
    }
    for (int byte = 0; byte < 256; ++byte) {
        EXPECT_THAT(tree.GetCode(byte).bits, testing::AllOf(testing::Ge(3u), testing::Le(16u)));
    }

    BitStream stream;
    compressor->EncodeString("e", 0, stream);
    // The count is in bits and includes the filler: 3 for "e" and 5 to fill the byte make 8. The
    // filler is the start of the code for '\0' above. In a prefix code, the start of one code
    // can't hold another whole one, so the reader gets no extra character.
    const std::string eightBits = "0" + ToText(BitSpan(BigEndian(8, 4))), filler = "01010";
    EXPECT_EQ(ToText(stream.Bits()), eightBits + "000" + filler);
}

TEST(StringCompressor, TextsComeBackCutToEitherSidesLimit) {
    struct Case {
        std::string text;
        int sendLimit, readLimit;
        std::string expected;
    };
    const StringCompressor::Reference compressor;
    // A limit counts a terminator too, so 5 lets four characters through. A send limit of 0 cuts
    // nothing.
    for (const Case& c : {Case{"", 9, 9, ""},
                          {"Z\xFF\x01 ~", 0, 99, "Z\xFF\x01 ~"},
                          {"0123456789", 5, 99, "0123"},
                          {"0123456789", 99, 5, "0123"}}) {
        BitStream stream;
        // One bit ahead of the text puts it off the byte boundary.
        stream.WriteOneBit();
        compressor->EncodeString(c.text, c.sendLimit, stream);
        stream.IgnoreBits(1);
        std::string text = "old";
        EXPECT_TRUE(compressor->DecodeString(text, c.readLimit, stream));
        EXPECT_EQ(text, c.expected);
        // A text cut by the reader is still consumed whole, so that a field after it would be read
        // from the right place.
        EXPECT_EQ(stream.GetUnreadBits(), 0u);
    }
}

TEST(StringCompressor, RefusesACountBeyondTheStreamAndAnUnknownLanguage) {
    const StringCompressor::Reference compressor;
    BitStream stream;
    compressor->EncodeString("text", 0, stream, 1);
    EXPECT_EQ(stream.GetWriteOffset(), 0u);

    std::string text;
    // Claims 9 bits, while the single byte after it has 8.
    stream.WriteCompressedUInt32(9);
    stream.WriteUInt8(0);
    EXPECT_FALSE(compressor->DecodeString(text, 99, stream, 1));
    EXPECT_FALSE(compressor->DecodeString(text, 99, stream));
}

TEST(StringCompressor, LivesFromTheFirstReferenceToTheLast) {
    // A release without a reference must not be counted, or the Acquire after it would not create
    // the instance.
    StringCompressor::Release();
    StringCompressor::Acquire();
    const StringCompressor* first = StringCompressor::Instance();
    // This temporary reference comes and goes while the acquired one is held, so the instance
    // outlives it.
    EXPECT_EQ(StringCompressor::Reference().operator->(), first);
    EXPECT_NE(StringCompressor::Instance(), nullptr);
    StringCompressor::Release();
    EXPECT_EQ(StringCompressor::Instance(), nullptr);
}

TEST(HuffmanTree, EveryByteComesBackUnderFlatAndUnderExtremeFrequencies) {
    FrequencyTable steep{};
    // Each frequency is the sum of the two before it: 256, 512, 768, 1280 and so on. Such growth
    // gives a Huffman tree its longest codes. The 34th is 2,362,231,040, which still fits in 32
    // bits.
    for (uint32_t i = 0, a = 256, b = 256; i < 34; ++i, b += std::exchange(a, b)) steep[i] = b;
    // Two of these already add up to more than 32 bits can hold.
    std::fill_n(&steep[200], 20, UINT32_MAX);
    Bytes all;
    for (int byte = 0; byte < 256; ++byte) all.push_back(byte);

    for (const FrequencyTable& frequencies : {FrequencyTable{}, steep}) {
        const DS_HuffmanEncodingTree tree(frequencies);
        BitStream encoded, decoded;
        tree.Encode(all, encoded);
        tree.DecodeToStream(encoded.Bits(), decoded);
        EXPECT_EQ(ToBytes(decoded.Bytes()), all);
        // With no room to store anything, Decode still returns the full count.
        EXPECT_EQ(tree.Decode(encoded, encoded.GetWriteOffset(), {}), 256u);
    }
}

TEST(SharedString, AStarInAPatternStandsForTheRestOfAnAddress) {
    for (const auto& [pattern, address, matches] : {std::tuple{"10.1.*", "10.1.2.3", true},
                                                    {"10.1.2.3", "10.1.2.3", true},
                                                    {"10.1.2.3", "10.1.2.30", false},
                                                    {"10.1.*", "10.12.2.3", false},
                                                    {"10.1.*", "10.1.", false},
                                                    {"*", "0123456789012345", false},
                                                    {"", "", false}}) {
        EXPECT_EQ(SharedString(pattern).MatchesAddress(address), matches) << pattern << " " << address;
    }
    EXPECT_EQ(SharedString::Format("%9000d", 1).View().size(), 8095u);
}

TEST(Itoa, OnlyDecimalNumbersHaveASign) {
    // In base 16, -255 gives the digits of 255. Base 17 gives an empty text. INT32_MIN has no
    // positive counterpart in 32 bits, yet its 32 binary digits must come out right.
    EXPECT_THAT((std::array{Itoa(0, 10), Itoa(-42, 10), Itoa(-255, 16), Itoa(5, 17), Itoa(INT32_MIN, 2)}),
                testing::ElementsAre("0", "-42", "ff", "", "1" + std::string(31, '0')));
}

}  // namespace
}  // namespace vexil::net
