/*
 * Converts between UTF-8 and UTF-16 by way of single code points. One direction measures a
 * sequence by its lead byte, decodes and checks it, then appends one or two units; the other joins
 * surrogate pairs and writes one to four bytes. Bad UTF-8 fails the whole conversion, whereas a
 * lone surrogate is replaced and the conversion goes on.
 */
#include "base/text/Unicode.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <optional>

namespace vexil {
namespace {

constexpr char32_t kHighSurrogates = 0xD800;
constexpr char32_t kLowSurrogates = 0xDC00;
constexpr char32_t kLastSurrogate = 0xDFFF;
constexpr char32_t kFirstSupplementary = 0x10000;
constexpr char32_t kLastCodePoint = 0x10FFFF;

/// The length in bytes that a lead byte announces.
size_t SequenceLength(char lead) {
    // 0xE2 is 11100010 in binary, so its length is 3. ASCII has no leading ones and is raised to
    // 1. A stray continuation byte also yields 1, which Decode refuses, as it does lengths 5 and
    // 6.
    return std::clamp(std::countl_one(static_cast<uint8_t>(lead)), 1, 6);
}

std::optional<char32_t> Decode(std::string_view sequence) {
    const auto lead = static_cast<uint8_t>(sequence[0]);
    if (lead < 0x80) return lead;
    if (sequence.size() < 2 || sequence.size() > 4) return std::nullopt;

    // The mask keeps the lead byte's payload: for three bytes 0x7F >> 3 is 0x0F. E2 82 AC thus
    // starts at 2, grows to 0x82 and ends as 0x20AC.
    char32_t code = lead & (0x7F >> sequence.size());
    for (const char next : sequence.substr(1)) {
        if ((next & 0xC0) != 0x80) return std::nullopt;
        code = code << 6 | (next & 0x3F);
    }

    // Indexed by sequence length. C0 80 decodes to 0, below the 0x80 that two bytes must reach, so
    // it is refused as overlong.
    constexpr char32_t kSmallestOfLength[] = {0, 0, 0x80, 0x800, kFirstSupplementary};
    const bool isSurrogate = code >= kHighSurrogates && code <= kLastSurrogate;
    if (code < kSmallestOfLength[sequence.size()] || isSurrogate || code > kLastCodePoint) return std::nullopt;
    return code;
}

void Append(char32_t code, std::u16string& out) {
    if (code < kFirstSupplementary) return out.push_back(static_cast<char16_t>(code));
    // Leaves 20 bits, ten for each half: 0x1F600 becomes 0xF600, which splits into 0x3D and 0x200
    // and gives D83D DE00.
    code -= kFirstSupplementary;
    out.push_back(static_cast<char16_t>(kHighSurrogates + (code >> 10)));
    out.push_back(static_cast<char16_t>(kLowSurrogates + (code & 0x3FF)));
}

void AppendUTF8(char32_t code, std::string& out) {
    if (code < 0x80) return out.push_back(static_cast<char>(code));
    const int continuations = code < 0x800 ? 1 : code < kFirstSupplementary ? 2 : 3;
    // As many leading ones as there are bytes.
    out.push_back(static_cast<char>((0xFF00 >> (continuations + 1) & 0xFF) | code >> 6 * continuations));
    // Writes six bits at a time from the top: after the lead byte E2, 0x20AC gives 82 and then AC.
    for (int left = continuations - 1; left >= 0; --left) {
        out.push_back(static_cast<char>(0x80 | (code >> 6 * left & 0x3F)));
    }
}

}  // namespace

bool ConvertUTF8toUTF16(std::string_view text, std::u16string& out) {
    out.clear();
    while (!text.empty()) {
        const size_t length = SequenceLength(text[0]);
        // What was decoded so far is kept, and the result is still true.
        if (length > text.size()) break;
        const std::optional<char32_t> code = Decode(text.substr(0, length));
        if (!code) {
            out.clear();
            return false;
        }
        Append(*code, out);
        text.remove_prefix(length);
    }
    return true;
}

std::string ConvertUTF16toUTF8(std::u16string_view units) {
    const auto isWithin = [](char32_t unit, char32_t first, char32_t end) { return unit >= first && unit < end; };
    std::string out;
    for (size_t i = 0; i < units.size(); ++i) {
        char32_t code = units[i];
        if (isWithin(code, kHighSurrogates, kLastSurrogate + 1)) {
            // At the end of the text 0 stands for the next unit; it is no low surrogate, so no
            // pair forms.
            const char32_t next = i + 1 < units.size() ? units[i + 1] : 0;
            const bool isPair = code < kLowSurrogates && isWithin(next, kLowSurrogates, kLastSurrogate + 1);
            code = isPair ? kFirstSupplementary + ((code - kHighSurrogates) << 10) + (next - kLowSurrogates)
                          : kReplacementCharacter;
            // Skips the low half only when it was used. After a lone surrogate the next unit is
            // examined on its own.
            i += isPair;
        }
        AppendUTF8(code, out);
    }
    return out;
}

}  // namespace vexil
