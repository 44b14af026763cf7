#pragma once

#include <optional>

#include "transport/security/Aes.h"

namespace vexil::net {

enum class CipherDirection { Encrypt = 0, Decrypt = 1 };
enum class CipherMode { ECB = 1, CBC = 2, CFB1 = 3 };

/// The block cipher's failures. They are negative, since success may be a count.
enum CipherResult : int {
    kCipherOk = 1,
    kBadKeyDirection = -1,
    kBadKeyMaterial = -2,
    kBadCipherMode = -4,
    kBadCipherState = -5,
};

/// AES over runs of blocks, in one direction and one of the standard modes.
class BlockCipher {
public:
    /// A key of 128, 192 or 256 bits. The material is taken as a C string: from its first zero byte on, all is zero.
    CipherResult MakeKey(CipherDirection direction, size_t keyBits, ByteSpan material);
    /// Without an initialisation vector, a random one is drawn.
    CipherResult SetMode(CipherMode mode, std::optional<Aes::Block> initializationVector = std::nullopt);

    /// These work in place on the whole blocks of `bytes`, and answer the number of bits done or kBadCipherState.
    int64_t Encrypt(std::span<uint8_t> bytes) const;
    int64_t Decrypt(std::span<uint8_t> bytes) const;

private:
    int64_t Run(CipherDirection direction, std::span<uint8_t> bytes) const;
    void RunBlock(CipherDirection direction, Aes::BlockSpan block, Aes::Block& feedback) const;
    void FeedBackBitByBit(CipherDirection direction, Aes::BlockSpan block, Aes::Block& feedback) const;

    std::optional<Aes> m_Key;
    CipherDirection m_Direction = CipherDirection::Encrypt;
    CipherMode m_Mode = CipherMode::ECB;
    Aes::Block m_InitializationVector{};
};

}  // namespace vexil::net
