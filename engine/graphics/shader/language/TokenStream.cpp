/*
 * Feeds a parser one token at a time, keeping one token of the scanner in hand. Failed comparisons
 * pile up in m_Wanted until a token is taken, so that a syntax error can list everything that was
 * tried at that spot. An error is recorded in ShaderErrors first and then unwinds the parser as an
 * exception.
 */
#include "engine/graphics/shader/language/TokenStream.h"

#include <algorithm>

#include "base/math/Scalar.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {

TokenStream::TokenStream(std::string_view text, ShaderErrors& errors)
    : m_Errors(errors), m_Scanner(text, errors), m_Next(m_Scanner.Next()) {}

bool TokenStream::IsNext(TokenKind kind) {
    if (m_Next.kind == kind) return true;
    m_Wanted.emplace_back(kind, '\0');
    return false;
}

bool TokenStream::Accept(TokenKind kind) {
    if (!IsNext(kind)) return false;
    Advance();
    return true;
}

bool TokenStream::Accept(char character) {
    if (m_Next.kind != TokenKind::kCharacter || m_Next.value != character) {
        m_Wanted.emplace_back(TokenKind::kCharacter, character);
        return false;
    }
    Advance();
    return true;
}

void TokenStream::Advance() {
    m_Wanted.clear();
    // Copied before m_Next is overwritten, so that GetLine gives the line of the token just taken
    // and not that of the look-ahead.
    m_Line = m_Next.line;
    m_Next = m_Scanner.Next();
}

Token TokenStream::Expect(TokenKind kind) {
    // Accept overwrites m_Next, so the token is copied first. FailAtNext throws, so the copy is
    // returned only if the kind fitted.
    const Token token = m_Next;
    if (!Accept(kind)) FailAtNext();
    return token;
}

void TokenStream::Expect(char character) {
    if (!Accept(character)) FailAtNext();
}

int TokenStream::ExpectInteger() {
    return SaturatingCast<int>(ExpectNumber());
}

void TokenStream::FailAtNext() {
    std::vector<std::string> wanted;
    for (const auto& [kind, character] : m_Wanted) {
        std::string description =
            kind == TokenKind::kCharacter ? std::string{'\'', character, '\''} : DescribeTokenKind(kind);
        // IsNext followed by Accept for the same kind records it twice; the message names it once.
        if (std::ranges::find(wanted, description) == wanted.end()) wanted.push_back(std::move(description));
    }
    std::string message = "syntax error at ";
    message += m_Next.kind == TokenKind::kEnd ? "the end of the text" : "'" + std::string(m_Next.source) + "'";
    for (size_t i = 0; i < wanted.size(); ++i) message += (i == 0 ? ", expected " : ", ") + wanted[i];
    Fail(message);
}

void TokenStream::Fail(const std::string& message) {
    m_Errors.AddParseError(message, m_Next.line);
    throw ParseFailure();
}

}  // namespace vexil::ShaderLang
