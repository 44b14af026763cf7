#pragma once

#include <string>

#include "engine/graphics/shader/language/Vocabulary.h"

namespace vexil {
class ShaderErrors;
}

namespace vexil::ShaderLang {

/// Splits shader text into tokens. The longest match wins, and a reserved word wins over an identifier of the same
/// length. Comments and the directives #LINE, #warning and #error are handled here and yield no token.
class Scanner {
public:
    /// `text` must outlive the scanner and its tokens; a zero byte ends it.
    Scanner(std::string_view text, ShaderErrors& errors);

    /// Gives kEnd for ever once the text is used up or a comment or directive was left open.
    Token Next();

private:
    Token ScanToken();
    Token ScanColorMaterialMode();
    Token ScanWordOrNumber();
    Token TakeWord(const Word& word);
    Token TakeColorMask(size_t length);
    Token TakeEnclosed(TokenKind kind, size_t length);

    /// Skips one run of blanks, line break, comment or directive; false at the start of a token.
    bool SkipBetweenTokens();
    bool SkipLineBreak();
    void SkipBlockComment();
    bool SkipDirective();
    void ReadLineDirective();
    void ReadMessageDirective(const std::string& directive, bool isWarning);

    std::string_view Take(size_t length);
    bool Skip(std::string_view prefix);
    void Abandon(const std::string& message);

    std::string_view m_Rest;             ///< What is left to scan.
    const char* m_TokenStart = nullptr;  ///< Of the present token.
    ShaderErrors& m_Errors;
    LexicalState m_State = LexicalState::kMain;
    int m_Line = 1;
};

}  // namespace vexil::ShaderLang
