/*
 * Sends texts as Huffman codes behind a compressed count of their bits. The constructor builds the
 * English tree from the fixed frequency table, and both directions look their tree up by language.
 * Decoding trusts the count only as far as the stream has bits left, and sizes its buffer before
 * it hands it to the tree.
 */
#include "transport/text/StringCompressor.h"

namespace vexil::net {
namespace {

/// Counted from English text, sixteen byte values to a row. Peers derive their codes from these very numbers.
// clang-format off
constexpr FrequencyTable kEnglishFrequencies = {
        0,     0,     0,     0,     0,     0,     0,     0,     0,     0,   722,     0,     0,     2,     0,     0,
        0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,     0,
    11084,    58,    63,     1,     0,    31,     0,   317,    64,    64,    44,     0,   695,    62,   980,   266,
       69,    67,    56,     7,    73,     3,    14,     2,    69,     1,   167,     9,     1,     2,    25,    94,
        0,   195,   139,    34,    96,    48,   103,    56,   125,   653,    21,     5,    23,    64,    85,    44,
       34,     7,    92,    76,   147,    12,    14,    57,    15,    39,    15,     1,     1,     1,     2,     3,
        0,  3611,   845,  1077,  1884,  5870,   841,  1057,  2501,  3212,   164,   531,  2019,  1330,  3056,  4037,
      848,    47,  2586,  2919,  4771,  1707,   535,  1106,   152,  1243,   100,     0,     2,     0,    10,     0,
};
// clang-format on

}  // namespace

StringCompressor::StringCompressor() {
    m_Trees[kEnglish].Build(kEnglishFrequencies);
}

const DS_HuffmanEncodingTree* StringCompressor::FindTree(int language) const {
    const auto found = m_Trees.find(language);
    return found != m_Trees.end() ? &found->second : nullptr;
}

void StringCompressor::EncodeString(std::string_view text, int maxCharacters, BitStream& output, int language) const {
    const DS_HuffmanEncodingTree* tree = FindTree(language);
    if (!tree) return;

    // The codes go to a stream of their own first, because their length in bits must precede them
    // in the output.
    BitStream codes;
    // One character is given up for the terminator: a maximum of 10 sends at most 9, and a maximum
    // of 1 sends an empty text.
    tree->Encode(BytesOf(maxCharacters > 0 ? text.substr(0, maxCharacters - 1) : text), codes);
    output.WriteCompressedUInt32(static_cast<uint32_t>(codes.GetWriteOffset()));
    output.WriteBits(codes.Bits());
}

bool StringCompressor::DecodeString(std::string& text, int maxCharacters, BitStream& input, int language) const {
    const DS_HuffmanEncodingTree* tree = FindTree(language);
    if (!tree || maxCharacters <= 0) return false;

    // From here on, a failed read leaves the text empty.
    text.clear();
    uint32_t bitCount;
    if (!input.ReadCompressedUInt32(bitCount) || bitCount > input.GetUnreadBits()) return false;

    // No code is shorter than a bit, so the sender cannot make us set aside more than it sent.
    text.resize(std::min<size_t>(maxCharacters - 1, bitCount));
    tree->Decode(input, bitCount, {reinterpret_cast<uint8_t*>(text.data()), text.size()});
    // The buffer has a character for each bit, though codes may be longer. Characters that were
    // not decoded are still zero from the resize, so the first zero ends the text.
    text.resize(std::strlen(text.c_str()));
    return true;
}

}  // namespace vexil::net
