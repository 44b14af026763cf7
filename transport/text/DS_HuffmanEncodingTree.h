#pragma once

#include <array>

#include "transport/system/Containers.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// How often each byte value occurs.
using FrequencyTable = std::array<uint32_t, 256>;

/// A prefix code for bytes. Both ends of a connection build it on their own from the same frequencies, so the way ties
/// are broken is part of the protocol.
class DS_HuffmanEncodingTree {
public:
    DS_HuffmanEncodingTree() = default;
    explicit DS_HuffmanEncodingTree(const FrequencyTable& frequencies) { Build(frequencies); }

    void Build(const FrequencyTable& frequencies);
    void Release();
    bool IsBuilt() const { return !m_Branches.empty(); }

    BitSpan GetCode(uint8_t byte) const { return {m_Codes[byte].bytes.data(), m_Codes[byte].bits}; }

    /// Appends the codes, then fills the output's last byte with the start of a longer code, which decodes to nothing.
    void Encode(ByteSpan bytes, BitStream& output) const;
    /// Consumes `bitCount` bits and counts the bytes in them, of which as many are stored as fit.
    size_t Decode(BitStream& input, size_t bitCount, std::span<uint8_t> output) const;
    void DecodeToStream(BitSpan input, BitStream& output) const;

private:
    /// The leaves are the byte values; branch i is node kLeafCount + i, and the last branch is the root.
    using Node = uint16_t;
    static constexpr Node kLeafCount = 256;
    static constexpr Node kRoot = 2 * kLeafCount - 2;

    /// Weights that sum to less than 2^40 make no path longer than 58 steps.
    struct Code {
        std::array<uint8_t, 8> bytes{};
        uint8_t bits = 0;
    };

    void AssignCodes(Node node, Code code);
    template <class Sink>
    void Walk(BitStream& input, size_t bitCount, Sink take) const;

    Vector<std::array<Node, 2>> m_Branches;  ///< Where a 0 bit and a 1 bit lead.
    Vector<Code> m_Codes;
};

}  // namespace vexil::net
