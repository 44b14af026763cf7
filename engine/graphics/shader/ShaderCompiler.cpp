/*
 * Turns shader text into the form that passes are run from. The text is parsed into records, and
 * the builder makes the shader's own sub-shaders from them, appends those of the fallback and
 * looks up the dependencies. Only then are all sub-shaders tested against the property defaults,
 * and those the device can run are kept in order. Every other shader named on the way goes through
 * Reference, which records its ID and may compile it inside this call.
 */
#include "engine/graphics/shader/ShaderCompiler.h"

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/shader/language/Parser.h"
#include "engine/graphics/shader/passes/DrawPass.h"
#include "engine/graphics/shader/passes/GrabPass.h"

namespace vexil::ShaderLang {
namespace {

// An absent name becomes a default-constructed property name instead of one registered for an
// empty text.
FastPropertyName OptionalName(const std::string& text) {
    return text.empty() ? FastPropertyName() : FastPropertyName(text);
}

PropertySheet BuildDefaults(const std::vector<ParserProperty>& properties) {
    PropertySheet sheet;
    for (const auto& [text, description, kind, values, texture] : properties) {
        const FastPropertyName name(text);
        switch (kind) {
            case ParserProperty::Kind::kColor:
            case ParserProperty::Kind::kVector:
                sheet.SetVector(name, {values[0], values[1], values[2], values[3]});
                break;
            case ParserProperty::Kind::kFloat:
            // A range is stored as a plain float; only its first value reaches the sheet.
            case ParserProperty::Kind::kRange: sheet.SetFloat(name, values[0]); break;
            case ParserProperty::Kind::kTexture:
                sheet.DeclareTexture(name, {texture.dimension, OptionalName(texture.defaultTexture),
                                            OptionalName(texture.matrix), texture.texGen});
                break;
        }
    }
    return sheet;
}

class ShaderBuilder {
public:
    ShaderBuilder(const ParserShader& parsed, ShaderErrors& errors) : m_Parsed(parsed), m_Errors(errors) {}

    std::unique_ptr<IntShader> Build() {
        for (const ParserSubShader& subShader : m_Parsed.subShaders) AddSubShader(subShader);
        ResolveFallback();
        LinkDependencies();

        PropertySheet defaults = BuildDefaults(m_Parsed.properties);
        std::vector<SubShader> supported;
        // Own sub-shaders stand before those of the fallback and so keep precedence. With two of
        // its own, of which only the second can run, and one usable from the fallback, the result
        // holds the second and then the fallback's.
        for (SubShader& subShader : m_SubShaders) {
            if (subShader.DropUnsupportedPasses(defaults)) supported.push_back(std::move(subShader));
        }
        if (supported.empty()) {
            // With the fallback switched off, having nothing to run is accepted without a warning.
            if (!m_Parsed.fallbackOff) m_Errors.AddWarning("No subshaders can run on this graphics card");
            return nullptr;
        }
        return std::make_unique<IntShader>(std::move(supported), std::move(defaults), std::move(m_References));
    }

private:
    void AddSubShader(const ParserSubShader& parsed) {
        SubShader subShader(parsed.tags, parsed.lod);
        for (const auto& pass : parsed.passes) {
            if (const auto* draw = std::get_if<ParserPass>(&pass)) {
                subShader.AddPass(std::make_shared<DrawPass>(*draw, m_Errors));
            } else if (const auto* grab = std::get_if<ParserGrabPass>(&pass)) {
                subShader.AddPass(std::make_shared<GrabPass>(grab->name, grab->tags));
            } else if (!UsePass(std::get<ParserUsePass>(pass).reference, subShader)) {
                // One UsePass that cannot be resolved discards the whole sub-shader, with the
                // passes already added to it. The other sub-shaders are still built.
                return;
            }
        }
        m_SubShaders.push_back(std::move(subShader));
    }

    bool UsePass(const std::string& reference, SubShader& subShader) {
        // Shader names contain slashes themselves, so the last one separates the pass:
        // "Reflective/Specular/BASE" is pass "BASE" of "Reflective/Specular". A slash at the very
        // start would leave no shader name.
        const size_t slash = reference.rfind('/');
        if (slash == std::string::npos || slash == 0) {
            m_Errors.AddError("UsePass: unable to separate shader/passname part in '" + reference + "'");
            return false;
        }
        const IntShader* other = Reference(reference.substr(0, slash));
        // Only the first sub-shader is searched, which is the first that this device can run. It
        // exists, because Build does not create a shader without sub-shaders.
        return other && subShader.CopyPassesNamed(other->GetSubShaders().front(), reference.substr(slash + 1));
    }

    void ResolveFallback() {
        const std::string& name = m_Parsed.fallback;
        if (name.empty()) return;
        // Looking itself up would reach a shader that is still being compiled, so the shader goes
        // on without a fallback.
        if (name == m_Parsed.name) {
            m_Errors.AddWarning("can't fallback to the same shader name '" + name + "'", 0);
        } else if (const IntShader* fallback = Reference(name)) {
            // The fallback's list already ends with that of its own fallback, so a chain from A to
            // B to C comes out flat. The copies share their passes, but dropping passes from a
            // copy leaves the fallback's list as it was.
            m_SubShaders.insert(m_SubShaders.end(), fallback->GetSubShaders().begin(), fallback->GetSubShaders().end());
        } else {
            PrintConsole("Shader '%s': fallback shader '%s' not found\n", m_Parsed.name.c_str(), name.c_str());
        }
    }

    void LinkDependencies() {
        for (const auto& [name, shaderName] : m_Parsed.dependencies) {
            // The lookup is made for its side effect of recording the reference. A missing
            // dependency is only reported and does not stop the build.
            if (Reference(shaderName)) continue;
            PrintConsole("Shader '%s': dependency '%s' shader '%s' not found\n", m_Parsed.name.c_str(), name.c_str(),
                         shaderName.c_str());
        }
    }

    /// Finds another shader and notes that it must stay loaded.
    const IntShader* Reference(const std::string& name) {
        Shader* shader = FindShader(name);
        if (!shader) return nullptr;
        // The same ID may be recorded more than once, for example when two UsePass commands name
        // one shader.
        m_References.push_back(shader->GetInstanceID());
        return &shader->GetParsedShader();
    }

    const ParserShader& m_Parsed;
    ShaderErrors& m_Errors;
    std::vector<SubShader> m_SubShaders;
    std::vector<InstanceID> m_References;
};

}  // namespace

CompiledShader ParseAndCreateShader(std::string_view text) {
    CompiledShader result;
    ParserShader parsed;
    // Both tests are needed: ParseShader returns true when parsing ran to the end, even if errors
    // were recorded on the way.
    if (ParseShader(text, GfxDevice::kRenderer, parsed, result.errors) && !result.errors.HasErrors()) {
        result.shader = ShaderBuilder(parsed, result.errors).Build();
    }
    // Moved only now, because the builder refers to the parsed records and uses the name in its
    // messages.
    result.name = std::move(parsed.name);
    return result;
}

}  // namespace vexil::ShaderLang
