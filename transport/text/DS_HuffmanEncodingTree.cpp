#include "transport/text/DS_HuffmanEncodingTree.h"

#include <queue>

namespace vexil::net {

void DS_HuffmanEncodingTree::Build(const FrequencyTable& frequencies) {
    struct Subtree {
        uint64_t weight;
        Node node;

        /// The lightest is served first, and of equals the newest.
        bool operator<(const Subtree& other) const {
            return weight != other.weight ? weight > other.weight : node < other.node;
        }
    };
    std::priority_queue<Subtree, Vector<Subtree>> waiting;
    const auto takeLightest = [&waiting] {
        const Subtree lightest = waiting.top();
        waiting.pop();
        return lightest;
    };

    for (Node leaf = 0; leaf < kLeafCount; ++leaf) waiting.push({std::max(frequencies[leaf], 1u), leaf});
    m_Branches.clear();
    for (Node branch = kLeafCount; branch <= kRoot; ++branch) {
        const Subtree lesser = takeLightest();
        const Subtree greater = takeLightest();
        m_Branches.push_back({lesser.node, greater.node});
        waiting.push({lesser.weight + greater.weight, branch});
    }
    m_Codes.resize(kLeafCount);
    AssignCodes(kRoot, {});
}

void DS_HuffmanEncodingTree::AssignCodes(Node node, Code code) {
    if (node < kLeafCount) {
        m_Codes[node] = code;
        return;
    }
    const auto [left, right] = m_Branches[node - kLeafCount];
    const size_t at = code.bits++;
    AssignCodes(left, code);
    code.bytes[at / 8] |= 0x80 >> at % 8;
    AssignCodes(right, code);
}

void DS_HuffmanEncodingTree::Release() {
    *this = DS_HuffmanEncodingTree();
}

void DS_HuffmanEncodingTree::Encode(ByteSpan bytes, BitStream& output) const {
    if (!IsBuilt()) return;
    for (const uint8_t byte : bytes) output.WriteBits(GetCode(byte));

    const size_t spare = output.Bytes().size() * 8 - output.GetWriteOffset();
    const auto longer = std::ranges::find_if(m_Codes, [spare](const Code& code) { return code.bits > spare; });
    if (longer != m_Codes.end()) output.WriteBits({longer->bytes.data(), spare});
}

template <class Sink>
void DS_HuffmanEncodingTree::Walk(BitStream& input, size_t bitCount, Sink take) const {
    if (!IsBuilt()) return;
    Node node = kRoot;
    for (size_t left = std::min(bitCount, input.GetUnreadBits()); left > 0; --left) {
        node = m_Branches[node - kLeafCount][input.ReadBit()];
        if (node < kLeafCount) take(static_cast<uint8_t>(std::exchange(node, kRoot)));
    }
}

size_t DS_HuffmanEncodingTree::Decode(BitStream& input, size_t bitCount, std::span<uint8_t> output) const {
    size_t count = 0;
    Walk(input, bitCount, [&](uint8_t byte) {
        if (count < output.size()) output[count] = byte;
        ++count;
    });
    return count;
}

void DS_HuffmanEncodingTree::DecodeToStream(BitSpan input, BitStream& output) const {
    BitStream codes(input);
    Walk(codes, input.bits, [&output](uint8_t byte) { output.WriteUInt8(byte); });
}

}  // namespace vexil::net
