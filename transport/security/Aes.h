#pragma once

#include <array>

#include "transport/wire/Bytes.h"

namespace vexil::net {

/// The AES block cipher (FIPS-197) under one key.
class Aes {
public:
    static constexpr size_t kBlockBytes = 16;
    using Block = std::array<uint8_t, kBlockBytes>;
    using BlockSpan = std::span<uint8_t, kBlockBytes>;

    /// `key` has 16, 24 or 32 bytes.
    explicit Aes(ByteSpan key);

    void Encrypt(BlockSpan block) const;
    void Decrypt(BlockSpan block) const;

    static void Xor(BlockSpan block, std::span<const uint8_t, kBlockBytes> other) {
        for (size_t i = 0; i < kBlockBytes; ++i) block[i] ^= other[i];
    }

private:
    static constexpr size_t kMaxRounds = 14;

    size_t m_Rounds;
    std::array<Block, kMaxRounds + 1> m_RoundKeys{};
};

}  // namespace vexil::net
