#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/graphics/shader/language/Scanner.h"

namespace vexil::ShaderLang {

/// Thrown once the reason has been reported; the grammar has no error recovery.
struct ParseFailure {};

/// The scanner's tokens with one of look-ahead. Accept takes the next token if it fits; Expect fails if it does not.
class TokenStream {
public:
    TokenStream(std::string_view text, ShaderErrors& errors);

    /// Like Accept, but leaves the token.
    bool IsNext(TokenKind kind);
    bool Accept(TokenKind kind);
    bool Accept(char character);

    Token Expect(TokenKind kind);
    void Expect(char character);
    std::string ExpectText(TokenKind kind) { return std::string(Expect(kind).text); }
    std::string ExpectString() { return ExpectText(TokenKind::kString); }
    float ExpectNumber() { return Expect(TokenKind::kNumber).number; }
    /// A number without its fraction.
    int ExpectInteger();
    template <class Enum>
    Enum ExpectValue(TokenKind kind) {
        return static_cast<Enum>(Expect(kind).value);
    }

    /// Reads "{", then items for as long as `parseItem` finds one, then "}".
    void ExpectBlock(auto parseItem) {
        Expect('{');
        while (parseItem()) continue;
        Expect('}');
    }

    [[noreturn]] void Fail(const std::string& message);

    ShaderErrors& GetErrors() { return m_Errors; }
    /// The line of the token taken last.
    int GetLine() const { return m_Line; }

private:
    void Advance();
    /// Names the next token and all that would have fitted in its place.
    [[noreturn]] void FailAtNext();

    ShaderErrors& m_Errors;
    Scanner m_Scanner;
    Token m_Next;
    int m_Line = 1;

    /// What the next token has been compared with in vain; a character has the kind kCharacter.
    std::vector<std::pair<TokenKind, char>> m_Wanted;
};

}  // namespace vexil::ShaderLang
