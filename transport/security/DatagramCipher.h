#pragma once

#include "transport/security/BlockCipher.h"
#include "transport/system/Containers.h"

namespace vexil::net {

class MersenneTwister;

using ConnectionKey = std::array<uint8_t, 16>;

/// A running sum that catches accidents. It has no key, so it authenticates nothing.
class DatagramChecksum {
public:
    void Add(uint8_t byte);
    void Add(ByteSpan bytes);
    uint32_t Get() const { return m_Sum; }

private:
    uint16_t m_Scrambler = 55665;
    uint32_t m_Sum = 0;
};

/// Enciphers whole datagrams of a secure connection. Before AES-128 they are laid out as
///
///     checksum (4) | random (1) | random nibble, fill count (1) | random fill | datagram
///
/// with as much fill as makes whole blocks. The first block is chained into the last, and on from there backwards.
class DatagramCipher {
public:
    /// The key counts only up to its first zero byte.
    void SetKey(const ConnectionKey& key);
    void ClearKey() { *this = DatagramCipher(); }
    bool IsKeySet() const { return m_IsKeySet; }

    void Encrypt(ByteSpan datagram, Vector<uint8_t>& enciphered, MersenneTwister& random) const;
    /// Deciphers in place and answers the part that is the datagram. A failure leaves the bytes garbled.
    std::optional<ByteSpan> Decrypt(std::span<uint8_t> enciphered) const;

private:
    BlockCipher m_Encryptor;
    BlockCipher m_Decryptor;
    bool m_IsKeySet = false;
};

}  // namespace vexil::net
