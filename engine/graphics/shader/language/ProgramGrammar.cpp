/*
 * Reads the GPU program blocks of a shader text into ParserPrograms, keeping the variants meant
 * for one renderer. ParseProgram takes the type string and a block of subprograms; ParseSubProgram
 * fills a fresh record item by item. ParseParameter files vectors and matrices under the constant
 * buffer declared last, so the order of declarations matters. Unknown program types, repeated
 * programs and bad bindings go to the error list without ending the parse.
 */
#include "engine/graphics/shader/language/Grammar.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {
namespace {

using enum TokenKind;

constexpr int kFullSize = 4;

// A case-sensitive substring search, so "d3d9 d3d11" passes for both Direct3D renderers.
// kOpenGLES1 leaves the switch for the final true and accepts whatever the string says, while
// kFixedFunctionConsole refuses it.
bool IsForRenderer(std::string_view platforms, GfxRenderer renderer) {
    const auto names = [&](std::string_view word) { return platforms.find(word) != std::string_view::npos; };
    switch (renderer) {
        case GfxRenderer::kOpenGL: return names("opengl");
        case GfxRenderer::kD3D9: return names("d3d9");
        case GfxRenderer::kD3D11: return names("d3d11");
        case GfxRenderer::kPS3: return names("ps3");
        case GfxRenderer::kXbox360: return names("xbox360");
        case GfxRenderer::kOpenGLES2: return names("gles");
        case GfxRenderer::kFixedFunctionConsole: return false;
        case GfxRenderer::kOpenGLES1: break;
    }
    return true;
}

ParserSubProgram::Parameter ParseRegister(TokenStream& tokens, int size) {
    // The text gives the index before the name, but the record starts with the name. Braces
    // evaluate from left to right, so the index has to be read first.
    const int index = tokens.ExpectInteger();
    return {tokens.ExpectText(kBracketedName), index, size};
}

bool ParseParameter(TokenStream& tokens, ParserSubProgram& program) {
    auto& parameters = program.constantBuffers.empty() ? program.parameters : program.constantBuffers.back().parameters;
    if (tokens.Accept(kFloat)) {
        parameters.vectors.push_back(ParseRegister(tokens, 1));
    } else if (tokens.Accept(kVector)) {
        parameters.vectors.push_back(ParseRegister(tokens, kFullSize));
    } else if (tokens.Accept(kMatrix)) {
        parameters.matrices.push_back(ParseRegister(tokens, kFullSize));
        // A matrix has four rows unless a number follows its name: index 0, a name and then 3 give
        // a size of 3.
        if (tokens.IsNext(kNumber)) parameters.matrices.back().size = tokens.ExpectInteger();
    } else if (tokens.Accept(kSetTexture)) {
        // Without a number the unit is the count of textures so far: after two textures the third
        // gets unit 2.
        const int unit = tokens.IsNext(kNumber) ? tokens.ExpectInteger() : static_cast<int>(program.textures.size());
        program.textures.push_back(
            {tokens.ExpectText(kBracketedName), unit, tokens.ExpectValue<int>(kTextureDimension)});
    } else if (tokens.Accept(kConstBuffer)) {
        program.constantBuffers.push_back({tokens.ExpectString(), tokens.ExpectInteger(), {}});
    } else if (tokens.Accept(kBindCB)) {
        program.constantBufferBindings.push_back({tokens.ExpectString(), tokens.ExpectInteger()});
    } else {
        return false;
    }
    return true;
}

ShaderKeywords::Mask ParseKeywords(TokenStream& tokens) {
    ShaderKeywords::Mask keywords = 0;
    tokens.Expect('{');
    while (!tokens.Accept('}')) keywords |= ShaderKeywords::GetBit(tokens.ExpectString());
    return keywords;
}

void ParseBind(TokenStream& tokens, ChannelAssigns& channels) {
    const std::string name = tokens.ExpectString();
    const VertexChannel source = GetShaderChannelFromName(name);
    // Read before the channel is checked, so that a bad name is reported with its target and no
    // token of the binding is left over.
    const auto target = tokens.ExpectValue<BindingTarget>(kChannel);
    if (source == kChannelNone) {
        ReportInvalidBinding(tokens, name, target);
    } else {
        channels.Bind(source, target);
    }
}

bool ParseSubProgramItem(TokenStream& tokens, ParserSubProgram& program) {
    if (tokens.IsNext(kString)) {
        program.source = tokens.ExpectString();
    } else if (tokens.Accept(kKeywords)) {
        program.keywords = ParseKeywords(tokens);
    } else if (tokens.Accept(kBind)) {
        ParseBind(tokens, program.channels);
    } else {
        return ParseParameter(tokens, program);
    }
    return true;
}

bool ParseSubProgram(TokenStream& tokens, GfxRenderer renderer, ParserProgram& program) {
    if (!tokens.Accept(kSubProgram)) return false;

    const bool isWanted = !tokens.IsNext(kString) || IsForRenderer(tokens.ExpectString(), renderer);
    ParserSubProgram subProgram;
    // An unwanted variant is parsed like the others, which moves past its block and still reports
    // its faults; its record is then dropped.
    tokens.ExpectBlock([&] { return ParseSubProgramItem(tokens, subProgram); });
    if (isWanted) program.subPrograms.push_back(std::move(subProgram));
    return true;
}

}  // namespace

void ParseProgram(TokenStream& tokens, GfxRenderer renderer, ParserPrograms& programs) {
    const std::string type = tokens.ExpectString();
    ParserProgram program;
    tokens.ExpectBlock([&] { return ParseSubProgram(tokens, renderer, program); });

    // Checked after the block has been read, so that parsing can go on behind a program of unknown
    // type.
    if (type != "vp" && type != "fp") {
        tokens.GetErrors().AddError("Shader program had errors", tokens.GetLine());
        return;
    }
    std::optional<ParserProgram>& slot = type == "vp" ? programs.vertex : programs.fragment;
    if (slot) tokens.GetErrors().AddError("Shader program of type '" + type + "' already exists", tokens.GetLine());
    // A repeated program is reported but still replaces the earlier one. A block without
    // subprograms fills the slot too.
    slot = std::move(program);
}

}  // namespace vexil::ShaderLang
