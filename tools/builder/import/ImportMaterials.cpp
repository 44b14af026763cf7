#include <algorithm>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/language/Parser.h"
#include "tools/builder/FieldAssignment.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {

namespace {

using ShaderLang::ParserProperty;

/// In the game a broken shader would only show as magenta.
ShaderLang::ParserShader ParseShaderOrThrow(const std::string& text, const std::string& file) {
    ShaderLang::ParserShader shader;
    ShaderErrors errors;
    ShaderLang::ParseShader(text, GfxDevice::kRenderer, shader, errors);
    for (const ShaderErrors::Entry& error : errors.GetEntries()) {
        if (error.isWarning) continue;
        const std::string line = error.line == ShaderErrors::kNoLine ? "" : ":" + std::to_string(error.line);
        throw SourceError(file + line + ": " + error.message);
    }
    return shader;
}

/// A texture is given by its name, or as a map that may also hold its scale and offset.
void AddProperty(Field& sheet, const ParserProperty& property, const SourceNode& value, const ReferenceFinder& find) {
    const auto add = [&](const char* kind) -> Field& {
        Field& pair = sheet[kind].Append();
        pair["first"].Set(property.name);
        return pair["second"];
    };
    using enum ParserProperty::Kind;
    if (property.kind == kColor || property.kind == kVector) {
        add("m_Colors").Set(value.Color());
    } else if (property.kind == kTexture) {
        Field& slot = add("m_TexEnvs");
        slot["m_Scale"].Set(std::pair(1.0f, 1.0f));
        AssignField(value.IsMap() ? slot : slot["m_Texture"], value, find);
    } else {
        add("m_Floats").Set(value.Number());
    }
}

}  // namespace

void ImportShaders(const ContentFolder& folder, AssetLibrary& assets) {
    for (const std::string& file : folder.ListFiles("shaders", ".shader")) {
        std::string text;
        if (!ReadStringFromFile(text, file)) throw SourceError(file + ": cannot be read");
        ShaderLang::ParserShader parsed = ParseShaderOrThrow(text, file);

        Draft& shader = assets.Add(ClassID::kShader, GetLastPathNameComponent(file), file);
        assets.AddName(shader, parsed.name, file);
        assets.shaderProperties[&shader] = std::move(parsed.properties);
        shader["m_Script"].Set(text);
    }
}

void ImportMaterials(const ContentFolder& folder, AssetLibrary& assets) {
    const ReferenceFinder find = std::bind_front(&AssetLibrary::Require, &assets);
    for (const auto& [name, source] : folder.LoadDefinitions("materials")) {
        Draft& material = assets.Add(ClassID::kMaterial, name, source.GetPlace());
        AssignField(material["m_Shader"], source["shader"], find);
        const std::vector<ParserProperty>& declared = assets.shaderProperties[find(source["shader"], "Shader").front()];
        for (const auto& [key, value] : source.Entries()) {
            if (key == "shader") continue;
            const auto property = std::ranges::find(declared, key, &ParserProperty::name);
            if (property == declared.end()) value.Fail("the shader has no property '" + key + "'");
            AddProperty(material["m_SavedProperties"], *property, value, find);
        }
    }
}

}  // namespace vexil
