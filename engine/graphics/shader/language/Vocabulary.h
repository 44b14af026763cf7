#pragma once

#include <optional>
#include <string>

#include "engine/graphics/shader/language/Token.h"

namespace vexil::ShaderLang {

/// What a word means depends on the words before it: "One" is a blend factor in a pass but starts "one minus" in a
/// combiner.
enum class LexicalState { kMain, kComparison, kColorMask, kFog, kColorMaterial, kTexture, kTexGen, kBind };

/// A reserved word of one lexical state.
struct Word {
    std::string_view text;
    TokenKind kind;
    int value = 0;
    std::optional<LexicalState> nextState{};  ///< Absent: the state stays.
};

/// The longest word of `state` with which `text` starts, in any letter case; null when there is none.
const Word* MatchWord(LexicalState state, std::string_view text);

/// What a writer has to put where a token of that kind is expected.
std::string DescribeTokenKind(TokenKind kind);

}  // namespace vexil::ShaderLang
