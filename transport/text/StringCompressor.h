#pragma once

#include <string>

#include "transport/system/SharedInstance.h"
#include "transport/text/DS_HuffmanEncodingTree.h"

namespace vexil::net {

/// Texts as they travel: a compressed count of bits, then that many bits of a language's Huffman code.
/// `maxCharacters` is the size of a C buffer, so it counts a terminator, which is never sent.
class StringCompressor : public SharedInstance<StringCompressor> {
public:
    /// The one language that has a code.
    static constexpr int kEnglish = 0;

    StringCompressor();

    /// A maximum of 0 or less sets no limit. An unknown language writes nothing.
    void EncodeString(std::string_view text, int maxCharacters, BitStream& output, int language = kEnglish) const;
    /// A text that is too long is consumed whole and comes out cut. It also ends at its first zero byte. False without
    /// a maximum.
    bool DecodeString(std::string& text, int maxCharacters, BitStream& input, int language = kEnglish) const;

    /// Null for an unknown language.
    const DS_HuffmanEncodingTree* FindTree(int language) const;

private:
    Map<int, DS_HuffmanEncodingTree> m_Trees;
};

}  // namespace vexil::net
