#include <cstdlib>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "tools/builder/FieldAssignment.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

bool IsNumber(const std::string& text) {
    char* end = nullptr;
    std::strtod(text.c_str(), &end);
    return !text.empty() && *end == '\0';
}

/// The value shows what a property is: a number, a colour, or a texture by its name or with its scale and offset.
void AddProperty(Field& sheet, const std::string& name, const SourceNode& value, const ReferenceFinder& find) {
    const auto add = [&](const char* kind) -> Field& {
        Field& pair = sheet[kind].Append();
        pair["first"].Set(name);
        return pair["second"];
    };
    if (value.IsList() || (value.IsScalar() && value.Text().starts_with('#'))) {
        add("m_Colors").Set(ReadColor(value));
    } else if (value.IsScalar() && IsNumber(value.Text())) {
        add("m_Floats").Set(value.Number());
    } else {
        Field& slot = add("m_TexEnvs");
        slot["m_Scale"].Set(std::pair(1.0f, 1.0f));
        AssignField(value.IsMap() ? slot : slot["m_Texture"], value, find);
    }
}

}  // namespace

std::string GetDeclaredShaderName(const std::string& text) {
    constexpr std::string_view kOpening = "Shader \"";
    const size_t opening = ("\n" + text).find("\n" + std::string(kOpening));
    if (opening == std::string::npos) return "";
    const size_t start = opening + kOpening.size();
    return text.substr(start, text.find('"', start) - start);
}

void ImportShaders(const ContentFolder& folder, AssetLibrary& assets) {
    for (const std::string& file : folder.ListFiles("shaders", ".shader")) {
        std::string text;
        ReadStringFromFile(text, file);
        const std::string declaredName = GetDeclaredShaderName(text);
        if (declaredName.empty()) throw SourceError(file + ": no line starts with Shader \"Name\"");

        Draft& shader = assets.Add(ClassID::kShader, GetLastPathNameComponent(file), file);
        assets.AddName(shader, declaredName, file);
        shader["m_Script"].Set(text);
    }
}

void ImportMaterials(const ContentFolder& folder, AssetLibrary& assets) {
    const ReferenceFinder find = std::bind_front(&AssetLibrary::Require, &assets);
    for (const auto& [name, source] : folder.LoadDefinitions("materials")) {
        Draft& material = assets.Add(ClassID::kMaterial, name, source.GetFile());
        AssignField(material["m_Shader"], source["shader"], find);
        for (const auto& [key, value] : source.Entries()) {
            if (key == "shader") continue;
            if (!key.starts_with('_')) value.Fail("unknown key '" + key + "'; the names of properties start with _");
            AddProperty(material["m_SavedProperties"], key, value, find);
        }
    }
}

}  // namespace vexil
