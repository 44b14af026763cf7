/*
 * Computes SHA-1 piece by piece. Append fills a 64-byte block and compresses it into the chain
 * whenever it is full; Finish pads through the same path, writes out the digest and then clears
 * the working state.
 */
#include "transport/security/CSHA1.h"

#include <algorithm>

namespace vexil::net {
namespace {

constexpr int kSteps = 80;

/// The step's logical function plus its constant.
uint32_t Mix(int step, uint32_t b, uint32_t c, uint32_t d) {
    switch (step / 20) {
        case 0: return ((b & c) | (~b & d)) + 0x5A827999;
        case 1: return (b ^ c ^ d) + 0x6ED9EBA1;
        case 2: return ((b & c) | (b & d) | (c & d)) + 0x8F1BBCDC;
        default: return (b ^ c ^ d) + 0xCA62C1D6;
    }
}

}  // namespace

void CSHA1::Restart() {
    m_Chain = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    m_Length = 0;
}

void CSHA1::Append(ByteSpan bytes) {
    for (const uint8_t byte : bytes) {
        // The length also serves as the write position within the block.
        m_Block[m_Length++ % kBlockBytes] = byte;
        if (m_Length % kBlockBytes == 0) CompressBlock();
    }
}

void CSHA1::Finish() {
    constexpr uint8_t kEndMark = 0x80, kFill = 0;
    // The length must be taken before the padding, which Append counts too. Reversing turns a
    // little-endian host's bytes into the big-endian order SHA-1 asks for.
    auto bitLength = std::bit_cast<std::array<uint8_t, 8>>(m_Length * 8);
    std::ranges::reverse(bitLength);

    Append(BytesOf(kEndMark));
    while (m_Length % kBlockBytes != kBlockBytes - bitLength.size()) Append(BytesOf(kFill));
    // These 8 bytes complete a block and so compress it. A 55-byte message fits in one block; a
    // 60-byte one needs a second.
    Append(bitLength);
    for (size_t i = 0; i < m_Digest.size(); ++i) m_Digest[i] = static_cast<uint8_t>(m_Chain[i / 4] >> (24 - i % 4 * 8));

    m_Block = {};
    m_Chain = {};
    m_Length = 0;
    // This leaves a chain that does not depend on the message, but it is not the starting value
    // either.
    CompressBlock();
}

void CSHA1::CompressBlock() {
    std::array<uint32_t, kSteps> w{};
    for (size_t i = 0; i < kBlockBytes; ++i) w[i / 4] = w[i / 4] << 8 | m_Block[i];
    for (int t = 16; t < kSteps; ++t) w[t] = std::rotl(w[t - 3] ^ w[t - 8] ^ w[t - 14] ^ w[t - 16], 1);

    std::array state = m_Chain;
    for (int t = 0; t < kSteps; ++t) {
        // The names are copies, so `state` can be replaced while they are read.
        const auto [a, b, c, d, e] = state;
        state = {std::rotl(a, 5) + Mix(t, b, c, d) + e + w[t], a, std::rotl(b, 30), c, d};
    }
    for (size_t i = 0; i < m_Chain.size(); ++i) m_Chain[i] += state[i];
}

}  // namespace vexil::net
