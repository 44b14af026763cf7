#pragma once

#include "transport/text/DS_HuffmanEncodingTree.h"

namespace vexil::net {

/// One direction of a peer's optional Huffman coding. Without a code, messages pass as they are.
class CompressionLayer {
public:
    void Create(const FrequencyTable& frequencies) { m_Tree.Build(frequencies); }
    void Delete() { m_Tree.Release(); }

    Payload Encode(Payload message) {
        if (!m_Tree.IsBuilt()) return message;
        BitStream encoded;
        m_Tree.Encode(message, encoded);
        return Count(message, encoded);
    }

    Payload Decode(Payload message) {
        if (!m_Tree.IsBuilt()) return message;
        BitStream decoded;
        m_Tree.DecodeToStream(message.Bits(), decoded);
        return Count(message, decoded);
    }

    float GetRatio() const {
        return m_BytesIn == 0 ? 0 : static_cast<float>(m_BytesOut) / static_cast<float>(m_BytesIn);
    }
    void ResetCounts() { m_BytesIn = m_BytesOut = 0; }

private:
    Payload Count(const Payload& input, const BitStream& output) {
        m_BytesIn += input.size();
        m_BytesOut += output.Bytes().size();
        return output.CopyOut();
    }

    DS_HuffmanEncodingTree m_Tree;
    uint64_t m_BytesIn = 0;
    uint64_t m_BytesOut = 0;
};

}  // namespace vexil::net
