/*
 * Turns shader text into tokens by cutting pieces off the front of one view, m_Rest. Next picks
 * the scan for the present lexical state, then stamps the token with its line and source range.
 * Reserved words can change that state, so the same letters may read differently after one word
 * than after another. Skipping and token taking share the line count, and giving up empties
 * m_Rest, which ends the scan.
 */
#include "engine/graphics/shader/language/Scanner.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/text/Strings.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {
namespace {

constexpr std::string_view kBlanks = " \t";
constexpr std::string_view kLineBreaks = "\r\n";
constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kColorMaskLetters = "RGBArgba0";
constexpr int kMaxLineDigits = 255;
/// Leaves room to count on from a #LINE directive without overflow.
constexpr int kMaxLine = 100'000'000;

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// '#' counts as a name character, so that "#LINE" and the other directives are measured as one
// identifier.
bool IsNameCharacter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == '#' || IsDigit(c);
}

size_t RunLength(std::string_view text, std::string_view characters) {
    // The search gives npos when the whole text matches; the minimum turns that into the text's
    // length.
    return std::min(text.find_first_not_of(characters), text.size());
}

size_t IdentifierLength(std::string_view text) {
    if (text.empty() || IsDigit(text.front())) return 0;
    return std::ranges::find_if_not(text, IsNameCharacter) - text.begin();
}

// Accepts an optional minus, digits and a fraction with digits on at least one side of the point:
// "-.5" gives 3, "5." gives 2, and "-" or "." gives 0. There is no exponent: "1e5" has a length of
// 1.
size_t NumberLength(std::string_view text) {
    size_t length = text.starts_with('-') ? 1 : 0;
    size_t digits = RunLength(text.substr(length), kDigits);
    length += digits;
    if (text.substr(length).starts_with('.')) {
        const size_t fractionDigits = RunLength(text.substr(length + 1), kDigits);
        digits += fractionDigits;
        length += 1 + fractionDigits;
    }
    return digits > 0 ? length : 0;
}

float ParseNumber(std::string_view text) {
    constexpr double kLargest = std::numeric_limits<float>::max();
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    // Converting a double beyond the range of float is undefined, so it is clamped first: 1
    // followed by 39 zeros becomes the largest float.
    return static_cast<float>(std::clamp(value, -kLargest, kLargest));
}

int ColorMaskBit(char letter) {
    switch (ToUpper(letter)) {
        case 'R': return kColorWriteRed;
        case 'G': return kColorWriteGreen;
        case 'B': return kColorWriteBlue;
        case 'A': return kColorWriteAlpha;
        // '0' ends up here and adds no bit, so a mask of "0" writes no channel.
        default: return 0;
    }
}

}  // namespace

Scanner::Scanner(std::string_view text, ShaderErrors& errors)
    : m_Rest(text.substr(0, text.find('\0'))), m_Errors(errors) {}

Token Scanner::Next() {
    Token token = m_State == LexicalState::kColorMaterial ? ScanColorMaterialMode() : ScanToken();
    token.line = m_Line;
    // An end token gets no source, since m_TokenStart may be null or still point at an earlier
    // token.
    if (token.kind != TokenKind::kEnd) token.source = {m_TokenStart, m_Rest.data()};
    return token;
}

Token Scanner::ScanColorMaterialMode() {
    // Drops characters one by one until a word of this state starts; if none does, the text is
    // used up and the end token results.
    for (; !m_Rest.empty(); Take(1)) {
        m_TokenStart = m_Rest.data();
        if (const Word* word = MatchWord(m_State, m_Rest)) return TakeWord(*word);
    }
    return {};
}

Token Scanner::ScanToken() {
    while (SkipBetweenTokens()) continue;
    if (m_Rest.empty()) return {};

    m_TokenStart = m_Rest.data();
    if (m_Rest.starts_with('"')) {
        const size_t closingQuote = m_Rest.find('"', 1);
        // A quote without a partner falls through and comes out as a single character, as does a
        // '[' that encloses no plain name.
        if (closingQuote != std::string_view::npos) return TakeEnclosed(TokenKind::kString, closingQuote - 1);
    } else if (m_Rest.starts_with('[')) {
        const size_t length = IdentifierLength(m_Rest.substr(1));
        if (length > 0 && m_Rest.substr(1 + length).starts_with(']'))
            return TakeEnclosed(TokenKind::kBracketedName, length);
    }
    return ScanWordOrNumber();
}

Token Scanner::ScanWordOrNumber() {
    const size_t identifierLength = IdentifierLength(m_Rest);
    const size_t numberLength = NumberLength(m_Rest);
    // What a mask or reserved word must at least equal. A word of 3 letters that begins a name of
    // 5 loses, while one of 5 wins the tie. The minimum of 1 keeps an empty mask from matching,
    // which would give a token without moving on.
    const size_t lengthToBeat = std::max({identifierLength, numberLength, size_t{1}});

    if (m_State == LexicalState::kColorMask) {
        const size_t maskLength = RunLength(m_Rest, kColorMaskLetters);
        if (maskLength >= lengthToBeat) return TakeColorMask(maskLength);
    }
    const Word* word = MatchWord(m_State, m_Rest);
    if (word && word->text.size() >= lengthToBeat) return TakeWord(*word);

    if (identifierLength > 0) return {.kind = TokenKind::kIdentifier, .text = Take(identifierLength)};
    if (numberLength > 0) return {.kind = TokenKind::kNumber, .number = ParseNumber(Take(numberLength))};
    return {.kind = TokenKind::kCharacter, .value = Take(1).front()};
}

Token Scanner::TakeWord(const Word& word) {
    Take(word.text.size());
    // A word without a next state leaves the scanner in its present one.
    m_State = word.nextState.value_or(m_State);
    return {word.kind, word.value};
}

Token Scanner::TakeColorMask(size_t length) {
    int mask = 0;
    for (const char letter : Take(length)) mask |= ColorMaskBit(letter);
    // The mask state ends with the mask, so that the following letters are read as words again.
    m_State = LexicalState::kMain;
    return {TokenKind::kColorMaskValue, mask};
}

Token Scanner::TakeEnclosed(TokenKind kind, size_t length) {
    const std::string_view text = Take(length + 2).substr(1, length);
    // Strings may span lines. Next reads m_Line afterwards, so such a token carries the line on
    // which it ends.
    m_Line += static_cast<int>(std::ranges::count(text, '\n'));
    return {.kind = kind, .text = text};
}

bool Scanner::SkipBetweenTokens() {
    if (Skip("//")) {
        // Stops before the line break, which SkipLineBreak then counts. On the last line the
        // search gives npos and Take clamps it.
        Take(m_Rest.find_first_of(kLineBreaks));
        return true;
    }
    if (Skip("/*")) {
        SkipBlockComment();
        return true;
    }
    return !Take(RunLength(m_Rest, kBlanks)).empty() || SkipLineBreak() || SkipDirective();
}

bool Scanner::SkipLineBreak() {
    // The pairs are tried first, so that a carriage return with its line feed counts as one line
    // and not two.
    if (!Skip("\r\n") && !Skip("\n\r") && !Skip("\r") && !Skip("\n")) return false;
    ++m_Line;
    return true;
}

void Scanner::SkipBlockComment() {
    for (int depth = 1; depth > 0;) {
        if (m_Rest.empty()) return Abandon("Block comment not closed (EOF in comment)");
        if (Skip("/*")) {
            ++depth;
        } else if (Skip("*/")) {
            --depth;
        } else if (!SkipLineBreak()) {
            Take(1);
        }
    }
}

bool Scanner::SkipDirective() {
    // The whole identifier is compared, so a longer word that merely begins with "#LINE" remains
    // an ordinary token.
    const std::string_view name = m_Rest.substr(0, IdentifierLength(m_Rest));
    const bool isLine = EqualsIgnoreCase(name, "#LINE");
    const bool isWarning = EqualsIgnoreCase(name, "#warning");
    if (!isLine && !isWarning && !EqualsIgnoreCase(name, "#error")) return false;

    Take(name.size());
    if (isLine) {
        ReadLineDirective();
    } else {
        ReadMessageDirective(isWarning ? "#warning" : "#error", isWarning);
    }
    return true;
}

// The character that ends the number is swallowed, so that the line after "#LINE 40" counts as line 40.
void Scanner::ReadLineDirective() {
    m_Line = 0;
    for (int digits = 0;; ++digits) {
        Take(RunLength(m_Rest, kBlanks));
        const std::string_view next = Take(1);
        if (next.empty() || !IsDigit(next.front()) || digits == kMaxLineDigits) return;
        // Cannot overflow: the old value is at most 100,000,000, so the product plus a digit stays
        // below 1,000,000,010, within a 32-bit int.
        m_Line = std::min(m_Line * 10 + (next.front() - '0'), kMaxLine);
    }
}

void Scanner::ReadMessageDirective(const std::string& directive, bool isWarning) {
    Take(RunLength(m_Rest, kBlanks));
    const size_t length = m_Rest.find_first_of(kLineBreaks);
    // An empty message, or one on a last line without a line break, ends the scan instead of being
    // reported.
    if (length == 0 || length == std::string_view::npos) return Abandon(directive + " not terminated");

    std::string message(Take(length));
    Take(1);
    if (isWarning) {
        m_Errors.AddWarning(std::move(message), m_Line);
    } else {
        m_Errors.AddError(std::move(message), m_Line);
    }
}

std::string_view Scanner::Take(size_t length) {
    // A length beyond the end, npos included, takes what is left; callers pass search results
    // straight in.
    const std::string_view taken = m_Rest.substr(0, length);
    m_Rest.remove_prefix(taken.size());
    return taken;
}

bool Scanner::Skip(std::string_view prefix) {
    if (!m_Rest.starts_with(prefix)) return false;
    Take(prefix.size());
    return true;
}

void Scanner::Abandon(const std::string& message) {
    m_Errors.AddParseError(message, m_Line);
    // With nothing left, the skipping loops stop and later calls of Next give the end token.
    m_Rest = {};
}

}  // namespace vexil::ShaderLang
