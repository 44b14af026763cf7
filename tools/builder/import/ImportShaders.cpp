/*
 * Parses the shader files and adds them to the library, then checks each one against itself and
 * the others. ImportShaders keeps these as two separate loops, because a fallback or a used pass
 * may belong to a shader from a later file. The check goes from the properties through the
 * subshaders to their passes, and on to the fallback. The first fault ends the import with a
 * SourceError that names the file and, where it is known, the line.
 */
#include <algorithm>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/RenderQueue.h"
#include "engine/graphics/shader/language/Parser.h"
#include "engine/graphics/shader/passes/Pass.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

using namespace ShaderLang;

/// Some text editors begin a file with it.
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// A property counts as the engine's if its name is of a built-in kind or is listed here. Such a
// name needs no declaration in the shader.
bool IsSetByEngine(FastPropertyName property) {
    // Globals that are not among the built-in names.
    constexpr std::string_view kOthers[] = {"_GUIClipTexture", "_GrabTexture", "_Reflection"};
    return !property.Is(FastPropertyName::Kind::kUser) ||
           std::ranges::count(kOthers, GetPropertyNameString(property)) > 0;
}

// Throws the first entry that is not a warning, and drops the warnings. An error reads like
// "Water.shader:12: message", or without the number if it belongs to no line.
ParserShader ParseShaderOrThrow(const std::string& text, const std::string& file) {
    ParserShader shader;
    ShaderErrors errors;
    ParseShader(text, GfxDevice::kRenderer, shader, errors);
    for (const ShaderErrors::Entry& error : errors.GetEntries()) {
        if (error.isWarning) continue;
        const std::string line = error.line == ShaderErrors::kNoLine ? "" : ":" + std::to_string(error.line);
        throw SourceError(file + line + ": " + error.message);
    }
    return shader;
}

// Tells whether the colour or the alpha of a stage reads from the source. The mask keeps only the
// bits that name the source, so other bits of an operand make no difference. The middle operand is
// looked at only where there is one.
bool Combines(const TextureStage& stage, uint32_t source) {
    const auto isSource = [source](uint32_t operand) { return (operand & kCombineSourceMask) == source; };
    return std::ranges::any_of(std::array{stage.colorCombiner, stage.alphaCombiner}, [&](CombinerWord word) {
        return isSource(word.GetFirstOperand()) || isSource(word.GetLastOperand()) ||
               (word.HasMiddleOperand() && isSource(word.GetMiddleOperand()));
    });
}

// Passes that grab or borrow have no stages of their own to judge and count as supported. So does
// a pass without stages.
bool HasSupportedCombiners(const ParserSubShader& subShader) {
    const auto isSupported = [](const TextureStage& stage) {
        return stage.colorCombiner.IsSupported() && stage.alphaCombiner.IsSupported();
    };
    return std::ranges::all_of(subShader.passes, [&](const auto& kind) {
        const auto* pass = std::get_if<ParserPass>(&kind);
        return !pass || std::ranges::all_of(pass->stages, isSupported);
    });
}

/// Refuses what the language allows, but what the game would draw in magenta, in a wrong colour or at a wrong time.
class ShaderCheck {
public:
    ShaderCheck(const AssetLibrary& assets, const ParserShader& shader, std::string file)
        : m_Assets(assets), m_Shader(shader), m_File(std::move(file)) {}

    // Needs all shaders in the library, since FindShader looks for others there.
    void Run() const {
        for (const ParserProperty& property : m_Shader.properties) {
            const std::string& texture = property.texture.defaultTexture;
            // Default textures share their names with the engine's properties, so the same test
            // tells whether there is one. An empty name means that the shader asks for none.
            if (texture.empty() || IsSetByEngine(FastPropertyName(texture))) continue;
            throw SourceError(m_File + ": there is no built-in texture '" + texture + "' for " + property.name);
        }
        // A shader may consist of nothing but a fallback.
        if (m_Shader.subShaders.empty() && m_Shader.fallback.empty())
            throw SourceError(m_File + ": there is no SubShader");
        for (const ParserSubShader& subShader : m_Shader.subShaders) {
            CheckTag(subShader.tags, "Queue", ParseRenderQueue, subShader.line);
            for (const auto& pass : subShader.passes) {
                // The kind of the pass picks the overload of CheckPass.
                std::visit([this](const auto& kind) { CheckPass(kind); }, pass);
            }
        }
        // One subshader with supported combiners is enough, and a fallback makes up for having
        // none. The list cannot be empty at front(), as a shader with neither subshader nor
        // fallback was refused above.
        if (m_Shader.fallback.empty() && std::ranges::none_of(m_Shader.subShaders, HasSupportedCombiners)) {
            Fail(m_Shader.subShaders.front().line, "no device can multiply and add in one SetTexture command");
        }
        if (!m_Shader.fallback.empty() && !FindShader(m_Shader.fallback)) {
            throw SourceError(m_File + ": there is no shader '" + m_Shader.fallback + "' to fall back on");
        }
    }

private:
    [[noreturn]] void Fail(int line, const std::string& what) const {
        throw SourceError(m_File + ":" + std::to_string(line) + ": " + what);
    }

    // Goes by the name that the shader's text declares, not by its file. The result points into
    // the library, and is null if there is no such shader.
    const ParserShader* FindShader(std::string_view name) const {
        const auto isNamed = [name](const auto& entry) { return entry.second.name == name; };
        const auto shader = std::ranges::find_if(m_Assets.shaders, isNamed);
        return shader == m_Assets.shaders.end() ? nullptr : &shader->second;
    }

    // A tag that is not set passes. Otherwise `find` gets its value, and has to answer with
    // something that counts as true.
    void CheckTag(const ShaderTagMap& tags, std::string_view key, auto find, int line) const {
        const ShaderTagID value = FindShaderTag(tags, key);
        if (value == ShaderTagID::kNone || find(GetShaderTagName(value))) return;
        Fail(line, "there is no " + std::string(key) + " '" + std::string(GetShaderTagName(value)) + "'");
    }

    // There is nothing to check, but std::visit needs an overload for each kind of pass.
    void CheckPass(const ParserGrabPass&) const {}

    // The last slash parts the shader from the pass, as a shader's name may hold slashes too:
    // "Effects/Glow/BLUR" is the pass BLUR of "Effects/Glow". A reference without a slash has no
    // source and fails at the end.
    void CheckPass(const ParserUsePass& use) const {
        const size_t slash = use.reference.rfind('/');
        const ParserShader* source =
            slash == std::string::npos ? nullptr : FindShader(std::string_view(use.reference).substr(0, slash));
        // Comparing addresses works because m_Shader is itself an entry of the library, where
        // FindShader looks.
        if (source == &m_Shader) Fail(use.line, "a shader cannot use its own passes, as '" + use.reference + "' would");
        // The name keeps its slash, here "/BLUR". Without a source the slash may be npos, and
        // substr would throw, so it starts at 0 then and the name goes unused.
        const auto isNamed = [name = use.reference.substr(source ? slash : 0)](const auto& pass) {
            if (const auto* draw = std::get_if<ParserPass>(&pass)) return "/" + draw->state.name == name;
            if (const auto* grab = std::get_if<ParserGrabPass>(&pass)) return "/" + grab->name == name;
            // A borrowed pass goes by the end of its own reference. Thanks to the slash, "/BLUR"
            // does not match "Other/SOFTBLUR".
            return std::get<ParserUsePass>(pass).reference.ends_with(name);
        };
        // Only the first subshader of the source is searched. A pass that stands in a later one
        // alone is refused.
        if (source && !source->subShaders.empty() && std::ranges::any_of(source->subShaders.front().passes, isNamed)) {
            return;
        }
        Fail(use.line, "there is no pass '" + use.reference + "' to use; the names of passes are in capitals");
    }

    void CheckPass(const ParserPass& pass) const {
        CheckTag(pass.state.tags, "LightMode", FindLightMode, pass.line);
        if (pass.stages.size() > kMaxTextureUnits) {
            Fail(pass.line, Format("a pass has at most %d SetTexture commands", kMaxTextureUnits));
        }
        const FixedFunctionState& state = pass.state.render;
        // These colours and the numbers below are the parts of the fixed state that are checked
        // for properties in place of written values.
        for (const VectorRef* color : {&state.color, &state.material.ambient, &state.material.diffuse,
                                       &state.material.specular, &state.material.emission, &state.fog.color}) {
            CheckValue(*color, pass.line);
        }
        for (const FloatRef* number :
             {&state.alphaReference, &state.material.shininess, &state.fog.start, &state.fog.end, &state.fog.density}) {
            CheckProperty(number->property, kNumbers, pass.line);
        }
        for (const TextureStage& stage : pass.stages) {
            // A texture that no combiner reads has no effect on the result and is not checked.
            if (Combines(stage, kCombineTexture)) {
                CheckProperty(stage.texture, {ParserProperty::Kind::kTexture}, pass.line);
            }
            // No kind of property fits a matrix, so it must be one that the engine sets. A
            // declared property fails here as well, for its type.
            CheckProperty(stage.matrix, {}, pass.line);
            if (stage.constantColor) {
                // A constant colour is checked even if no combiner reads it. The reverse, a
                // combiner that reads a constant which is not given, is an error.
                CheckValue(*stage.constantColor, pass.line);
            } else if (Combines(stage, kCombineConstant)) {
                Fail(pass.line, "a SetTexture command that combines a constant needs a ConstantColor");
            }
        }
    }

    // The value can come from one property as a whole, or each component from a number of its own.
    // Both ways are checked, and parts that name no property pass.
    void CheckValue(const VectorRef& value, int line) const {
        CheckProperty(value.property, {ParserProperty::Kind::kColor, ParserProperty::Kind::kVector}, line);
        for (const FloatRef& component : value.components) CheckProperty(component.property, kNumbers, line);
    }

    using Kinds = std::initializer_list<ParserProperty::Kind>;
    static constexpr Kinds kNumbers = {ParserProperty::Kind::kFloat, ParserProperty::Kind::kRange};

    // Passes a value that names no property, and what the engine sets. Any other name must be
    // declared with one of the fitting kinds: a range will do for a shininess, but not for a whole
    // colour, which takes a colour or a vector.
    void CheckProperty(FastPropertyName property, Kinds fitting, int line) const {
        if (!property.IsValid() || IsSetByEngine(property)) return;
        const std::string name(GetPropertyNameString(property));
        const auto declared = std::ranges::find(m_Shader.properties, name, &ParserProperty::name);
        if (declared == m_Shader.properties.end()) {
            Fail(line, "the pass uses [" + name + "], which is not among the Properties");
        }
        if (std::ranges::count(fitting, declared->kind) == 0) {
            Fail(line, "the pass uses [" + name + "] where a property of another type belongs");
        }
    }

    // The library and the shader are only referred to and must outlive the check. The file's name
    // is its own.
    const AssetLibrary& m_Assets;
    const ParserShader& m_Shader;
    std::string m_File;
};

}  // namespace

void ImportShaders(const ContentFolder& folder, AssetLibrary& assets) {
    // Remembers the file of each shader, which the errors of the second loop name.
    std::vector<std::pair<std::string, const Draft*>> imported;
    for (const std::string& file : folder.ListFiles("shaders", ".shader")) {
        std::string text;
        if (!ReadStringFromFile(text, file)) throw SourceError(file + ": cannot be read");
        // Removed before parsing, and so also missing from the text that is stored below.
        if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
        ParserShader parsed = ParseShaderOrThrow(text, file);

        // The first name is the file's with its extension, such as "Font.shader", by which
        // AddFontMaterial looks for it.
        Draft& shader = assets.Add(ClassID::kShader, GetLastPathNameComponent(file), file);
        // Must come before the next line, which moves the parsed shader and its name into the
        // library.
        assets.AddName(shader, parsed.name, file);
        assets.shaders.emplace(&shader, std::move(parsed));
        shader["m_Script"].Set(text);
        imported.emplace_back(file, &shader);
    }
    // Only now, so that they can refer to each other.
    for (const auto& [file, shader] : imported) ShaderCheck(assets, assets.shaders.at(shader), file).Run();
}

}  // namespace vexil
