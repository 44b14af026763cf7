#include "engine/graphics/shader/language/TokenStream.h"

#include "base/math/Scalar.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {

TokenStream::TokenStream(std::string_view text, ShaderErrors& errors)
    : m_Errors(errors), m_Scanner(text, errors), m_Next(m_Scanner.Next()) {}

bool TokenStream::Accept(TokenKind kind) {
    if (!IsNext(kind)) return false;
    m_Line = m_Next.line;
    m_Next = m_Scanner.Next();
    return true;
}

bool TokenStream::Accept(char character) {
    return m_Next.value == character && Accept(TokenKind::kCharacter);
}

Token TokenStream::Expect(TokenKind kind) {
    const Token token = m_Next;
    if (!Accept(kind)) Fail();
    return token;
}

void TokenStream::Expect(char character) {
    if (!Accept(character)) Fail();
}

int TokenStream::ExpectInteger() {
    return SaturatingCast<int>(ExpectNumber());
}

void TokenStream::Fail(const std::string& message) {
    m_Errors.AddParseError(message, m_Next.line);
    throw ParseFailure();
}

}  // namespace vexil::ShaderLang
