/*
 * Builds each material from its source and from the properties that its shader declares. A key
 * that the shader does not declare is refused, and a declared property that the source leaves out
 * gets its default. The values are sorted into three lists of name and value: colours with
 * vectors, textures, and numbers for the remaining kinds. The properties come from the library's
 * parsed shaders, so these must be there first.
 */
#include <algorithm>

#include "tools/builder/FieldAssignment.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

using ShaderLang::ParserProperty;

// Appends without looking for an entry of the same name. ImportMaterials adds a property either
// from the source or from its default, not from both.
Field& AddValue(Field& sheet, const char* kind, const std::string& name) {
    Field& pair = sheet[kind].Append();
    pair["first"].Set(name);
    return pair["second"];
}

// The scale of 1 by 1 stays when the source gives only a picture's name, or a map without a scale.
Field& AddTextureSlot(Field& sheet, const std::string& name) {
    Field& slot = AddValue(sheet, "m_TexEnvs", name);
    slot["m_Scale"].Set(std::pair(1.0f, 1.0f));
    return slot;
}

/// What the shader takes for a property that the source leaves out.
void AddDefault(Field& sheet, const ParserProperty& property) {
    using enum ParserProperty::Kind;
    const auto& [r, g, b, a] = property.values;
    if (property.kind == kColor || property.kind == kVector) {
        AddValue(sheet, "m_Colors", property.name).Set(ColorRGBAf(r, g, b, a));
    } else if (property.kind == kTexture) {
        AddTextureSlot(sheet, property.name);
    } else {
        // Of the four values a number uses only the first.
        AddValue(sheet, "m_Floats", property.name).Set(r);
    }
}

/// A texture is given by its name, or as a map that may also hold its scale and offset.
void AddProperty(Field& sheet, const ParserProperty& property, const SourceNode& value,
                 const ReferenceFinder& findPicture) {
    using enum ParserProperty::Kind;
    if (property.kind == kColor || property.kind == kVector) {
        // A colour is read with a limit of 1, a vector without one, as it may hold numbers of any
        // size.
        AddValue(sheet, "m_Colors", property.name).Set(value.Color(property.kind == kColor ? 1 : kInfinity));
    } else if (property.kind == kTexture) {
        Field& slot = AddTextureSlot(sheet, property.name);
        AssignField(value.IsMap() ? slot : slot["m_Texture"], value, findPicture);
    } else {
        AddValue(sheet, "m_Floats", property.name).Set(value.Number());
    }
}

}  // namespace

void ImportMaterials(const ContentFolder& folder, AssetLibrary& assets) {
    const ReferenceFinder find = std::bind_front(&AssetLibrary::Require, &assets);
    // Adds the mip maps while a picture is being looked up, so that both ways of naming one in
    // AddProperty are covered. A picture that several materials share is no trouble, as AddMipMaps
    // does its work only once for each.
    const ReferenceFinder findPicture = [&](const SourceNode& name, const std::string& className) {
        const std::vector<Draft*> textures = find(name, className);
        for (Draft* texture : textures) AddMipMaps(*texture, assets);
        return textures;
    };
    for (const auto& [name, source] : folder.LoadDefinitions("materials")) {
        Draft& material = assets.Add(ClassID::kMaterial, name, source.GetPlace());
        AssignField(material["m_Shader"], source["shader"], find);
        // The draft of the shader is the key to its parsed form, so the name is looked up again to
        // get it.
        const auto& declared = assets.shaders[find(source["shader"], "Shader").front()].properties;
        for (const auto& [key, value] : source.Entries()) {
            if (key == "shader") continue;
            const auto property = std::ranges::find(declared, key, &ParserProperty::name);
            if (property == declared.end()) value.Fail("the shader has no property '" + key + "'");
            AddProperty(material["m_SavedProperties"], *property, value, findPicture);
        }
        // Only a property with a saved value keeps what scripts set, and keeps a picture that they put there loaded.
        for (const ParserProperty& property : declared) {
            if (!source.Find(property.name)) AddDefault(material["m_SavedProperties"], property);
        }
    }
}

}  // namespace vexil
