#include <algorithm>

#include "tools/builder/FieldAssignment.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

using ShaderLang::ParserProperty;

/// A texture is given by its name, or as a map that may also hold its scale and offset.
void AddProperty(Field& sheet, const ParserProperty& property, const SourceNode& value,
                 const ReferenceFinder& findPicture) {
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
        AssignField(value.IsMap() ? slot : slot["m_Texture"], value, findPicture);
    } else {
        add("m_Floats").Set(value.Number());
    }
}

}  // namespace

void ImportMaterials(const ContentFolder& folder, AssetLibrary& assets) {
    const ReferenceFinder find = std::bind_front(&AssetLibrary::Require, &assets);
    const ReferenceFinder findPicture = [&](const SourceNode& name, const std::string& className) {
        const std::vector<Draft*> textures = find(name, className);
        for (Draft* texture : textures) AddMipMaps(*texture, assets);
        return textures;
    };
    for (const auto& [name, source] : folder.LoadDefinitions("materials")) {
        Draft& material = assets.Add(ClassID::kMaterial, name, source.GetPlace());
        AssignField(material["m_Shader"], source["shader"], find);
        const auto& declared = assets.shaders[find(source["shader"], "Shader").front()].properties;
        for (const auto& [key, value] : source.Entries()) {
            if (key == "shader") continue;
            const auto property = std::ranges::find(declared, key, &ParserProperty::name);
            if (property == declared.end()) value.Fail("the shader has no property '" + key + "'");
            AddProperty(material["m_SavedProperties"], *property, value, findPicture);
        }
    }
}

}  // namespace vexil
