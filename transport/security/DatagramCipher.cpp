/*
 * Packs a datagram behind a checksum and random fill, then enciphers the blocks in place, each
 * after the first mixed with one already enciphered. Decrypt undoes the blocks in the opposite
 * order, then checks the sum before it gives out the datagram. Both block ciphers stay in their
 * default ECB mode, since the chaining is done here.
 */
#include "transport/security/DatagramCipher.h"

#include <algorithm>

#include "transport/system/Random.h"

namespace vexil::net {
namespace {

constexpr size_t kChecksumBytes = 4;
constexpr size_t kFillCountAt = 5;
constexpr size_t kPrefixBytes = 6;
constexpr uint8_t kFillCountMask = 0x0F;

Aes::BlockSpan BlockAt(std::span<uint8_t> bytes, size_t index) {
    return bytes.subspan(index * Aes::kBlockBytes).first<Aes::kBlockBytes>();
}

uint32_t ChecksumOf(ByteSpan bytes) {
    DatagramChecksum checksum;
    checksum.Add(bytes.subspan(kChecksumBytes));
    return checksum.Get();
}

}  // namespace

void DatagramChecksum::Add(uint8_t byte) {
    constexpr uint32_t kMultiplier = 52845, kIncrement = 22719;
    // The scrambler depends on the bytes before, so order counts, and even a leading zero byte
    // adds 55665 >> 8 = 217.
    const uint32_t scrambled = byte ^ (m_Scrambler >> 8);
    m_Scrambler = static_cast<uint16_t>(kMultiplier * (scrambled + m_Scrambler) + kIncrement);
    m_Sum += scrambled;
}

void DatagramChecksum::Add(ByteSpan bytes) {
    for (const uint8_t byte : bytes) Add(byte);
}

void DatagramCipher::SetKey(const ConnectionKey& key) {
    // Neither call can fail, as 16 * 8 = 128 bits is an accepted length and the material is not
    // empty.
    m_Encryptor.MakeKey(CipherDirection::Encrypt, key.size() * 8, key);
    m_Decryptor.MakeKey(CipherDirection::Decrypt, key.size() * 8, key);
    m_IsKeySet = true;
}

void DatagramCipher::Encrypt(ByteSpan datagram, Vector<uint8_t>& enciphered, MersenneTwister& random) const {
    // Rounds up to whole blocks: 20 bytes need (6 + 20 + 15) / 16 = 2, so the datagram starts at
    // 32 - 20 = 12, after 6 bytes of fill.
    const size_t blockCount = (kPrefixBytes + datagram.size() + Aes::kBlockBytes - 1) / Aes::kBlockBytes;
    enciphered.resize(blockCount * Aes::kBlockBytes);
    const size_t start = enciphered.size() - datagram.size();

    for (size_t at = kChecksumBytes; at < start; ++at) enciphered[at] = static_cast<uint8_t>(random.Next());
    // The fill is at most 15 bytes, so its count fits in the low nibble.
    enciphered[kFillCountAt] = static_cast<uint8_t>(enciphered[kFillCountAt] << 4 | (start - kPrefixBytes));
    std::ranges::copy(datagram, enciphered.begin() + start);
    // The sum covers everything behind it, so it has to come last before enciphering.
    std::ranges::copy(BytesOf(ChecksumOf(enciphered)), enciphered.begin());

    m_Encryptor.Encrypt(BlockAt(enciphered, 0));
    for (size_t i = blockCount - 1; i > 0; --i) {
        // The last block wraps round to block 0, which is why that one is enciphered first.
        Aes::Xor(BlockAt(enciphered, i), BlockAt(enciphered, (i + 1) % blockCount));
        m_Encryptor.Encrypt(BlockAt(enciphered, i));
    }
}

std::optional<ByteSpan> DatagramCipher::Decrypt(std::span<uint8_t> enciphered) const {
    if (enciphered.empty() || enciphered.size() % Aes::kBlockBytes != 0) return std::nullopt;

    const size_t blockCount = enciphered.size() / Aes::kBlockBytes;
    for (size_t i = 1; i < blockCount; ++i) {
        m_Decryptor.Decrypt(BlockAt(enciphered, i));
        // Going upwards, the next block is still enciphered, as the XOR requires. Block 0 serves
        // the last block and must therefore be deciphered after the loop.
        Aes::Xor(BlockAt(enciphered, i), BlockAt(enciphered, (i + 1) % blockCount));
    }
    m_Decryptor.Decrypt(BlockAt(enciphered, 0));

    const size_t start = kPrefixBytes + (enciphered[kFillCountAt] & kFillCountMask);
    const bool isIntact = std::ranges::equal(BytesOf(ChecksumOf(enciphered)), enciphered.first(kChecksumBytes));
    // A single block has 16 bytes, yet the count can put the start as far as 6 + 15 = 21, so this
    // must be checked before the subspan.
    if (!isIntact || start > enciphered.size()) return std::nullopt;
    return enciphered.subspan(start);
}

}  // namespace vexil::net
