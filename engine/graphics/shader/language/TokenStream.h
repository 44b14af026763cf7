#pragma once

#include <string>

#include "engine/graphics/shader/language/Scanner.h"

namespace vexil::ShaderLang {

/// Thrown once the reason has been reported; the grammar has no error recovery.
struct ParseFailure {};

/// The scanner's tokens with one of look-ahead. Accept takes the next token if it fits; Expect fails if it does not.
class TokenStream {
public:
    TokenStream(std::string_view text, ShaderErrors& errors);

    bool IsNext(TokenKind kind) const { return m_Next.kind == kind; }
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

    [[noreturn]] void Fail(const std::string& message = "syntax error");

    ShaderErrors& GetErrors() { return m_Errors; }
    /// The line of the token taken last.
    int GetLine() const { return m_Line; }

private:
    ShaderErrors& m_Errors;
    Scanner m_Scanner;
    Token m_Next;
    int m_Line = 1;
};

}  // namespace vexil::ShaderLang
