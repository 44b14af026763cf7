#pragma once

#include "engine/graphics/shader/language/ParserRecords.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {

/// Parses a shader text into `shader`. On a syntax error it returns false and `shader` holds what was read up to
/// there, usually at least the name. Other faults only add to `errors`.
bool ParseShader(std::string_view text, GfxRenderer renderer, ParserShader& shader, ShaderErrors& errors);

}  // namespace vexil::ShaderLang
