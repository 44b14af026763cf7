/*
 * Turns an attribute string into a material slot, a property and the single number within it, then
 * writes curve values there. Parsing happens once, at binding; `Write` checks the slot again for
 * each value, since it is parsed without knowing the renderer.
 */
#include "engine/animation/binding/MaterialBinding.h"

#include <charconv>

#include "engine/graphics/material/Material.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {
namespace {

using Placement = ShaderLang::TexturePlacement;

/// Sets the kind and the component from what follows the property's name. Only its first and last letter count.
bool ParseSuffix(std::string_view suffix, MaterialBinding& binding) {
    const auto select = [&binding](MaterialBinding::Kind kind, size_t component) {
        binding.kind = kind;
        binding.component = static_cast<uint8_t>(component);
        return true;
    };
    using enum MaterialBinding::Kind;
    if (suffix.empty()) return false;
    // For "_MainTex.scale.x" the suffix is "scale.x", so 's' and 'x' select `kScaleX`. Any last
    // letter but 'x' means y.
    const char first = suffix.front();
    const bool isX = suffix.back() == 'x';
    if (first == 'o') return select(kTexturePlacement, isX ? Placement::kOffsetX : Placement::kOffsetY);
    if (first == 's') return select(kTexturePlacement, isX ? Placement::kScaleX : Placement::kScaleY);
    // A lone "r" is the red component, so only a longer suffix is a rotation.
    if (first == 'r' && suffix.size() > 1) return select(kTexturePlacement, Placement::kRotation);
    // The position in either set is the component: "a" and "w" both give 3.
    for (const std::string_view letters : {"rgba", "xyzw"}) {
        if (const size_t index = letters.find(first); index != letters.npos) return select(kColorComponent, index);
    }
    return false;
}

}  // namespace

std::optional<MaterialBinding> MaterialBinding::Parse(std::string_view attribute) {
    MaterialBinding binding;
    if (attribute.starts_with('[')) {
        const size_t dot = attribute.find('.');
        if (dot == attribute.npos) return std::nullopt;
        // In "[1]._Color.a" the number ends at the bracket, and "_Color.a" remains. Without a
        // readable number the slot stays 0.
        std::from_chars(attribute.data() + 1, attribute.data() + dot, binding.slot);
        attribute.remove_prefix(dot + 1);
    }
    const size_t dot = attribute.find('.');
    // Without a dot the kind stays `kFloat`, and `substr` below takes the whole name.
    if (dot != attribute.npos && !ParseSuffix(attribute.substr(dot + 1), binding)) return std::nullopt;
    binding.property.Init(attribute.substr(0, dot));
    if (!binding.property.Is(FastPropertyName::Kind::kUser)) return std::nullopt;
    return binding;
}

void MaterialBinding::Write(Renderer& renderer, float value) const {
    // The parser accepts "[-1].", so negative slots have to be caught here too.
    if (slot < 0 || slot >= renderer.GetMaterialCount()) return;
    Material& material = renderer.GetAndAssignInstantiatedMaterial(slot);
    switch (kind) {
        case Kind::kFloat: return material.SetFloat(property, value);
        case Kind::kColorComponent: return material.SetColorComponent(property, component, value);
        case Kind::kTexturePlacement:
            return material.SetTexturePlacementComponent(property, static_cast<Placement::Component>(component), value);
    }
}

}  // namespace vexil
