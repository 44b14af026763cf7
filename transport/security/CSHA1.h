#pragma once

#include <array>

#include "transport/wire/Bytes.h"

namespace vexil::net {

/// SHA-1 (FIPS 180-1) of a message that is given in pieces.
class CSHA1 {
public:
    using Hash = std::array<uint8_t, 20>;

    CSHA1() { Restart(); }

    void Restart();
    void Append(ByteSpan bytes);
    /// Makes the digest and wipes all trace of the message. The next message needs a Restart.
    void Finish();
    const Hash& Digest() const { return m_Digest; }

private:
    static constexpr size_t kBlockBytes = 64;

    void CompressBlock();

    std::array<uint32_t, 5> m_Chain;
    uint64_t m_Length;  ///< In bytes.
    std::array<uint8_t, kBlockBytes> m_Block{};
    Hash m_Digest{};
};

}  // namespace vexil::net
