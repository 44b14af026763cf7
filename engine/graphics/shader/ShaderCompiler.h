#pragma once

#include "engine/graphics/shader/IntShader.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {

struct CompiledShader {
    std::string name;  ///< As the text declares it; known even for most texts that fail.
    /// Null when the text has errors or none of its sub-shaders, nor its fallback's, can run on this device.
    std::unique_ptr<IntShader> shader;
    ShaderErrors errors;
};

/// Takes a shader text to its runnable form. Shaders named by Fallback, UsePass and Dependency are found through the
/// ScriptMapper, which may load and compile them in turn.
CompiledShader ParseAndCreateShader(std::string_view text);

}  // namespace vexil::ShaderLang
