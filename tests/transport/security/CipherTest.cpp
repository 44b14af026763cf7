/*
 * Checks hashing, the block cipher and datagram encryption, mostly against fixed answers. The
 * SHA-1 and block cipher tests drive their classes directly. The datagram tests go through
 * Encipher and Decipher, which build a new cipher for each call, so nothing but the bytes passes
 * from one side to the other.
 */
#include <gmock/gmock.h>

#include <numeric>

#include "tests/transport/support/TestBytes.h"
#include "transport/security/CSHA1.h"
#include "transport/security/DatagramCipher.h"
#include "transport/system/Random.h"

namespace vexil::net {
namespace {

constexpr ConnectionKey kKey = {0x2B, 0x7E, 0x15, 0x16, 0x28, 0xAE, 0xD2, 0xA6,
                                0xAB, 0xF7, 0x15, 0x88, 0x09, 0xCF, 0x4F, 0x3C};

Bytes Counting(size_t length, uint8_t first = 0) {
    Bytes bytes(length);
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

// The generator starts from the same seed in each call, so equal input gives equal output and the
// result can be compared byte for byte.
Bytes Encipher(const ConnectionKey& key, const Bytes& datagram) {
    DatagramCipher cipher;
    cipher.SetKey(key);
    MersenneTwister random(1);
    Vector<uint8_t> enciphered;
    cipher.Encrypt(datagram, enciphered, random);
    return ToBytes(enciphered);
}

// Takes its argument by value because Decrypt is handed a buffer it may change. The plain bytes
// are copied out while that buffer and the cipher still exist.
std::optional<Bytes> Decipher(Bytes enciphered) {
    DatagramCipher cipher;
    cipher.SetKey(kKey);
    const std::optional<ByteSpan> plain = cipher.Decrypt(enciphered);
    return plain ? std::optional(ToBytes(*plain)) : std::nullopt;
}

TEST(Sha1, MatchesKnownDigestsHoweverTheMessageIsCut) {
    CSHA1 sha1;
    // One object serves all the messages, so Restart has to clear what the message before left
    // behind.
    const auto digest = [&sha1](const std::vector<std::string>& pieces) {
        sha1.Restart();
        for (const std::string& piece : pieces) sha1.Append(BytesOf(piece));
        sha1.Finish();
        return ToBytes(sha1.Digest());
    };
    EXPECT_EQ(digest({}), Hex("da39a3ee5e6b4b0d3255bfef95601890afd80709"));
    EXPECT_EQ(digest({"abc"}), Hex("a9993e364706816aba3e25717850c26c9cd0d89d"));
    // These 56 bytes leave no room in a 64-byte block for the padding and the 8-byte length, so
    // Finish has to add a second block.
    EXPECT_EQ(digest({"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq"}),
              Hex("84983e441c3bd26ebaae4aa1f95129e5e54670f1"));
    // 193 bytes in all: 1 + 63 fill a block exactly, the empty piece changes nothing, 64 are a
    // block of their own, and 65 leave one byte over.
    EXPECT_EQ(digest({"a", std::string(63, 'a'), "", std::string(64, 'a'), std::string(65, 'a')}),
              Hex("8a3a12a43de5d50c9b65809e21f11912fd66a237"));
}

TEST(BlockCipher, MatchesKnownAnswersInEveryModeAndKeySize) {
    struct Case {
        CipherMode mode;
        Bytes key, plain, enciphered;
    };
    const Bytes two = Hex("6bc1bee22e409f96e93d7e117393172a ae2d8a571e03ac9c9eb76fac45af8e51"), key = ToBytes(kKey);
    // The first case has a 17th byte, 99, that must come through unchanged, since only whole
    // blocks are enciphered.
    const Case cases[] = {
        {CipherMode::ECB, key, Hex("3243f6a8885a308d313198a2e0370734 99"), Hex("3925841d02dc09fbdc118597196a0b32 99")},
        {CipherMode::CBC, key, two, Hex("7649abac8119b246cee98e9b12e9197d 5086cb9b507219ee95db113a917678b2")},
        {CipherMode::CFB1, key, two, Hex("68b3a264f838f5f8c3101070d1ab4c2e 22e7f950383a0b71ade4fad0095cb188")},
        {CipherMode::ECB, Counting(24, 1), two,
         Hex("9ff65d7b49b780fdbe6b591b58b507f6 2ad747d33f5f63664dff3901ce07cc16")},
        {CipherMode::ECB, Counting(32, 1), two,
         Hex("6f96dd3b4febfcaa1ab73c91532cb109 e4b2add14e83214b0304198b47c542c7")}};
    for (const Case& c : cases) {
        BlockCipher cipher;
        Bytes bytes = c.plain;
        cipher.SetMode(c.mode, Aes::Block{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15});
        cipher.MakeKey(CipherDirection::Encrypt, c.key.size() * 8, c.key);
        // The answer counts the bits enciphered: 17 / 16 * 128 = 128 for the first case and 256
        // for 32 bytes.
        EXPECT_EQ(cipher.Encrypt(bytes), static_cast<int64_t>(bytes.size() / 16 * 128));
        EXPECT_EQ(bytes, c.enciphered);

        cipher.MakeKey(CipherDirection::Decrypt, c.key.size() * 8, c.key);
        // A key made for decryption must not encrypt. The refused call has to leave the bytes
        // alone, or the Decrypt below would not give back the plain text. SetMode is not repeated
        // either, so chaining must begin again from the same vector.
        EXPECT_EQ(cipher.Encrypt(bytes), kBadCipherState);
        cipher.Decrypt(bytes);
        EXPECT_EQ(bytes, c.plain);
    }
    EXPECT_EQ(BlockCipher().MakeKey(CipherDirection::Encrypt, 100, key), kBadKeyMaterial);
}

TEST(DatagramCipher, LaysOutAndChainsAsPeersExpect) {
    EXPECT_EQ(Encipher(kKey, Counting(30)), Hex("367d3b677a87bb6a9c238c0c69a4bd48 b6070b5b14b55576fcccc9b5424a5da8"
                                                "bef1f7d45f9edf406435f90fef9b9c0f"));
    // Six bytes are added before rounding up to whole blocks: 10 + 6 = 16 fits one block, 11 + 6 =
    // 17 takes two.
    EXPECT_EQ(Encipher(kKey, Counting(10)).size(), 16u);
    EXPECT_EQ(Encipher(kKey, Counting(11)).size(), 32u);
    // A key ends at its first zero byte, so the 4 and 5 make no difference.
    EXPECT_EQ(Encipher({1, 2, 0, 4, 5}, Counting(9)), Encipher({1, 2}, Counting(9)));
    // With the six added bytes these lengths run from 6 to 65, which covers the empty datagram and
    // every possible amount of fill, over one to five blocks.
    for (size_t length = 0; length < 60; ++length)
        EXPECT_EQ(Decipher(Encipher(kKey, Counting(length))), Counting(length));
}

TEST(DatagramCipher, RefusesFlippedBitsOddLengthsAndMoreFillThanBytes) {
    const Bytes good = Encipher(kKey, Counting(30));
    // Flips each of the 48 * 8 = 384 bits alone; bit 13, for example, is mask 0x20 in byte 1.
    for (size_t bit = 0; bit < good.size() * 8; ++bit) {
        Bytes bad = good;
        bad[bit / 8] ^= 1 << bit % 8;
        EXPECT_FALSE(Decipher(bad)) << bit;
    }
    EXPECT_FALSE(Decipher({}));
    EXPECT_FALSE(Decipher(good + Bytes(1)));

    // Announces 15 bytes of fill where only 10 follow. The checksum is correct for this body, so
    // the refusal has to come from the count itself.
    const Bytes body = Hex("00 0F") + Bytes(10);
    DatagramChecksum checksum;
    checksum.Add(body);
    Bytes overfilled = LittleEndian(checksum.Get(), 4) + body;
    Aes(kKey).Encrypt(std::span(overfilled).first<16>());
    EXPECT_FALSE(Decipher(overfilled));
}

}  // namespace
}  // namespace vexil::net
