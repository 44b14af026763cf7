/*
 * Reads the block structure of a shader text by recursive descent and fills the parser records.
 * Each block takes the surrounding state by value, so its commands reach the blocks inside it but
 * not its neighbours. Programs are the exception: they collect in a member that each pass clears
 * and then takes over. A syntax error is thrown as ParseFailure from any depth and becomes a false
 * result in ParseShader.
 */
#include "engine/graphics/shader/language/Parser.h"

#include <utility>

#include "base/text/Strings.h"
#include "engine/graphics/shader/language/Grammar.h"

namespace vexil::ShaderLang {
namespace {

using enum TokenKind;

/// Categories are the only construct that nests, and each level takes room on the call stack.
constexpr int kMaxCategoryDepth = 500;

/// The block structure of a shader. Every block works on a copy of the state of the block around it.
class Parser {
public:
    Parser(std::string_view text, GfxRenderer renderer, ParserShader& shader, ShaderErrors& errors)
        : m_Tokens(text, errors), m_Renderer(renderer), m_Shader(shader) {}

    void ParseText() {
        m_Tokens.Expect(kShader);
        // Stored at once, so that the name is known even when the rest of the text fails.
        m_Shader.name = m_Tokens.ExpectString();
        m_Tokens.Expect('{');
        if (m_Tokens.Accept(kProperties)) m_Shader.properties = ParseProperties(m_Tokens);
        ParseBody(ParserState(), 0);
        m_Tokens.Expect(kEnd);
    }

private:
    /// The items of a shader or category, up to and with the closing brace.
    void ParseBody(const ParserState& state, int depth) {
        while (!m_Tokens.Accept('}')) {
            if (m_Tokens.Accept(kSubShader)) {
                ParseSubShader(state);
            } else if (m_Tokens.Accept(kCategory)) {
                ParseCategory(state, depth + 1);
            } else if (m_Tokens.Accept(kFallback)) {
                ParseFallback();
            } else {
                // Anything not recognised above ends up here, where the missing Dependency keyword
                // makes the parse fail. That also ends the loop when the text stops before the
                // closing brace.
                ParseDependency();
            }
        }
    }

    void ParseCategory(ParserState state, int depth) {
        // The outermost category has depth 1, so 500 nested levels are accepted and the next one
        // fails before it recurses.
        if (depth > kMaxCategoryDepth) m_Tokens.Fail("memory exhausted");
        m_Tokens.Expect('{');
        ParseStateCommands(state);
        ParseBody(state, depth);
    }

    void ParseFallback() {
        if (m_Tokens.Accept(kOff)) {
            m_Shader.fallbackOff = true;
            return;
        }
        // A later Fallback replaces an earlier one. A number after the comma is required by the
        // syntax but not kept.
        m_Shader.fallback = m_Tokens.ExpectString();
        if (m_Tokens.Accept(',')) m_Tokens.Expect(kNumber);
    }

    void ParseDependency() {
        m_Tokens.Expect(kDependency);
        std::string name = m_Tokens.ExpectString();
        m_Tokens.Expect('=');
        m_Shader.dependencies.push_back({std::move(name), m_Tokens.ExpectString()});
    }

    void ParseSubShader(ParserState state) {
        ParserSubShader subShader;
        subShader.line = m_Tokens.GetLine();
        m_Tokens.Expect('{');
        // The body runs at least once, so a sub-shader without any pass fails in ParsePass.
        do {
            // Commands between passes add to the same state and affect only the passes after them:
            // with Cull Off between two passes, the first keeps the inherited culling.
            ParseStateCommands(state);
            if (m_Tokens.Accept(kUsePass)) {
                subShader.passes.emplace_back(ParserUsePass{m_Tokens.ExpectString(), m_Tokens.GetLine()});
            } else if (m_Tokens.Accept(kGrabPass)) {
                subShader.passes.emplace_back(ParseGrabPass());
            } else {
                subShader.passes.emplace_back(ParsePass(state));
            }
        } while (!m_Tokens.Accept('}'));
        // Taken after the last pass, so tags and LOD written between passes count as well. The
        // passes already hold their own copies of the state.
        subShader.tags = std::move(state.tags);
        subShader.lod = state.lod;
        m_Shader.subShaders.push_back(std::move(subShader));
    }

    ParserPass ParsePass(ParserState state) {
        m_Tokens.Expect(kPass);
        const int line = m_Tokens.GetLine();
        m_Tokens.Expect('{');
        m_Programs = {};  // Unlike other state, programs are not inherited.
        ParseStateCommands(state);
        std::vector<TextureStage> stages;
        while (m_Tokens.Accept(kSetTexture)) stages.push_back(ParseTextureStage(m_Tokens));
        m_Tokens.Expect('}');
        return {std::move(state), std::move(stages), std::exchange(m_Programs, {}), line};
    }

    ParserGrabPass ParseGrabPass() {
        ParserGrabPass pass;
        m_Tokens.Expect('{');
        while (!m_Tokens.Accept('}')) {
            if (m_Tokens.Accept(kTags)) {
                ParseTags(m_Tokens, pass.tags);
            } else {
                m_Tokens.Expect(kName);
                pass.name = ToUpperString(m_Tokens.ExpectString());
            }
        }
        return pass;
    }

    void ParseStateCommands(ParserState& state) {
        // Programs and state commands may alternate in any order. After each command the loop
        // looks for programs again, and it ends when neither follows. Programs read outside a pass
        // are discarded when the next pass starts.
        do {
            while (m_Tokens.Accept(kProgram)) ParseProgram(m_Tokens, m_Renderer, m_Programs);
        } while (ParseStateCommand(m_Tokens, state));
    }

    TokenStream m_Tokens;
    GfxRenderer m_Renderer;
    ParserShader& m_Shader;
    ParserPrograms m_Programs;
};

}  // namespace

bool ParseShader(std::string_view text, GfxRenderer renderer, ParserShader& shader, ShaderErrors& errors) {
    try {
        Parser(text, renderer, shader, errors).ParseText();
        return true;
    } catch (const ParseFailure&) {
        // What was read before the failure stays in the caller's record, and the name is still
        // used from there.
        return false;
    }
}

}  // namespace vexil::ShaderLang
