#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "engine/graphics/device/ChannelAssigns.h"
#include "engine/graphics/shader/ShaderKeywords.h"
#include "engine/graphics/shader/ShaderTags.h"
#include "engine/graphics/shader/passes/FixedFunctionState.h"
#include "engine/graphics/shader/passes/TextureStage.h"

// A shader text as parsed: plain data that refers to no device and to no other shader.

namespace vexil::ShaderLang {

/// The default of a texture property.
struct ParserTexEnv {
    std::string defaultTexture;  ///< A built-in texture such as "white", or a global property.
    std::string matrix;
    TextureDimension dimension = TextureDimension::kAny;
    TexGenMode texGen = TexGenMode::kNone;
};

struct ParserProperty {
    enum class Kind { kColor, kVector, kFloat, kRange, kTexture };

    std::string name;
    std::string description;
    Kind kind = Kind::kFloat;
    std::array<float, 4> values{};  ///< For a range: value, minimum, maximum.
    ParserTexEnv texture;
};

/// What nested blocks inherit from the block around them.
struct ParserState {
    std::string name;  ///< In upper case.
    FixedFunctionState render;
    ChannelAssigns channels;
    ShaderTagMap tags;
    int lod = 0;
};

/// One variant of a GPU program, with the parameters it declares.
struct ParserSubProgram {
    struct Parameter {
        std::string name;
        int index;  ///< Register or texture unit.
        int size;   ///< Components of a vector, rows of a matrix, or a TextureDimension.
    };
    struct Parameters {
        std::vector<Parameter> vectors;
        std::vector<Parameter> matrices;
    };
    struct ConstantBuffer {
        std::string name;
        int size;
        Parameters parameters;
    };

    std::string source;
    ChannelAssigns channels;
    ShaderKeywords::Mask keywords = 0;
    Parameters parameters;  ///< Those declared before the first constant buffer.
    std::vector<Parameter> textures;
    std::vector<ConstantBuffer> constantBuffers;
    std::vector<std::pair<std::string, int>> constantBufferBindings;
};

struct ParserProgram {
    std::vector<ParserSubProgram> subPrograms;
};

struct ParserPrograms {
    std::optional<ParserProgram> vertex;
    std::optional<ParserProgram> fragment;
};

struct ParserPass {
    ParserState state;
    std::vector<TextureStage> stages;
    ParserPrograms programs;
    int line = 0;
};

struct ParserUsePass {
    std::string reference;  ///< A shader name, a slash and a pass name.
    int line = 0;
};

struct ParserGrabPass {
    std::string name;  ///< In upper case.
    ShaderTagMap tags;
};

struct ParserSubShader {
    std::vector<std::variant<ParserPass, ParserUsePass, ParserGrabPass>> passes;
    ShaderTagMap tags;
    int lod = 0;
    int line = 0;
};

/// Another shader that this one needs, under the name by which the engine asks for it.
struct ShaderDependency {
    std::string name;
    std::string shaderName;
};

struct ParserShader {
    std::string name;
    std::vector<ParserProperty> properties;
    std::vector<ParserSubShader> subShaders;  ///< In text order, categories flattened.
    std::string fallback;
    bool fallbackOff = false;
    std::vector<ShaderDependency> dependencies;
};

}  // namespace vexil::ShaderLang
