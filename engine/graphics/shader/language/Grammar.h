#pragma once

#include "engine/graphics/shader/language/ParserRecords.h"
#include "engine/graphics/shader/language/TokenStream.h"

// The constructs that a shader's blocks are made of. A function that returns whether it found its construct takes no
// token when it did not; all of them throw ParseFailure in the middle of one.

namespace vexil::ShaderLang {

/// The block after the keyword Properties.
std::vector<ParserProperty> ParseProperties(TokenStream& tokens);

/// Any command that changes the inherited state: Blend, Cull, Material, Tags and so on.
bool ParseStateCommand(TokenStream& tokens, ParserState& state);
/// The block after the keyword Tags. Keys that `tags` already holds keep their values.
void ParseTags(TokenStream& tokens, ShaderTagMap& tags);
/// What follows the keyword SetTexture in a pass.
TextureStage ParseTextureStage(TokenStream& tokens);

/// What follows the keyword Program. Sub-programs for other renderers are read and dropped.
void ParseProgram(TokenStream& tokens, GfxRenderer renderer, ParserPrograms& programs);

/// "[_Property]", or three or four float values in parentheses.
VectorRef ParseColorValue(TokenStream& tokens);
FastPropertyName ParsePropertyName(TokenStream& tokens);
void ReportInvalidBinding(TokenStream& tokens, std::string_view sourceName, BindingTarget target);

}  // namespace vexil::ShaderLang
