/*
 * Finds shaders by name in a serialized table that goes from shader reference to name. A lookup
 * tries the name as given, then translates it once through a fixed list of older names and tries
 * again. Because the table is keyed by shader, several entries may carry one name, and the scan
 * decides which of them wins.
 */
#include "engine/graphics/shader/ScriptMapper.h"

#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

struct Renaming {
    std::string_view oldName;
    std::string_view newName;
};

// Names match exactly, and the leading space is part of the old name: " Glossy" becomes
// "Specular", but "Glossy" without the space is not listed.
constexpr Renaming kLegacyNames[] = {
    {" VertexLit", "VertexLit"},
    {" Diffuse", "Diffuse"},
    {" Glossy", "Specular"},
    {" Bumped", "Bumped Diffuse"},
    {" BumpedSpecular", "Bumped Specular"},
    {"ParallaxBump/Diffuse", "Parallax Diffuse"},
    {"ParallaxBump/Specular", "Parallax Specular"},
    {"Alpha/VertexLit", "Transparent/VertexLit"},
    {"Alpha/Diffuse", "Transparent/Diffuse"},
    {"Alpha/Glossy", "Transparent/Specular"},
    {"Alpha/Bumped", "Transparent/Bumped Diffuse"},
    {"Alpha/BumpedSpecular", "Transparent/Bumped Specular"},
    {"ParallaxBump/AlphaDiffuse", "Transparent/Parallax Diffuse"},
    {"ParallaxBump/AlphaSpecular", "Transparent/Parallax Specular"},
    {"Reflective/Glossy", "Reflective/Specular"},
    {"Reflective/Bumped", "Reflective/Bumped Diffuse"},
    {"Reflective/BumpedSpecular", "Reflective/Bumped Specular"},
    {"ParallaxBump/ReflectDiffuse", "Reflective/Parallax Diffuse"},
    {"ParallaxBump/ReflectSpecular", "Reflective/Parallax Specular"},
    {"Lightmapped/Glossy", "Legacy Shaders/Lightmapped/Specular"},
    {"Lightmapped/Bumped", "Legacy Shaders/Lightmapped/Bumped Diffuse"},
    {"Lightmapped/BumpedSpecular", "Legacy Shaders/Lightmapped/Bumped Specular"},
    {"Lightmapped/VertexLit", "Legacy Shaders/Lightmapped/VertexLit"},
    {"Lightmapped/Diffuse", "Legacy Shaders/Lightmapped/Diffuse"},
    {"Lightmapped/Specular", "Legacy Shaders/Lightmapped/Specular"},
    {"Lightmapped/Bumped Diffuse", "Legacy Shaders/Lightmapped/Bumped Diffuse"},
    {"Lightmapped/Bumped Specular", "Legacy Shaders/Lightmapped/Bumped Specular"},
    {"Diffuse Fast", "Legacy Shaders/Diffuse Fast"},
    {"Self-Illumin/Glossy", "Self-Illumin/Specular"},
    {"Self-Illumin/Bumped", "Self-Illumin/Bumped Diffuse"},
    {"Self-Illumin/BumpedSpecular", "Self-Illumin/Bumped Specular"},
    {"ParallaxBump/IlluminDiffuse", "Self-Illumin/Parallax Diffuse"},
    {"ParallaxBump/IlluminSpecular", "Self-Illumin/Parallax Specular"},
    {" DiffuseDetail", "Diffuse Detail"},
    {" Diffuse (fast)", "Legacy Shaders/Diffuse Fast"},
    {" Decal", "Decal"},
};

// The whole mask is compared, so a shader with only some of these flag bits does not count.
bool IsEngineOwned(const Shader& shader) {
    return (shader.GetHideFlags() & kHideFlagsEngineOwned) == kHideFlagsEngineOwned;
}

}  // namespace

template <class Pass>
void ScriptMapper::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Shaders, "m_Shaders");
}
VEXIL_DEFINE_TRANSFER(ScriptMapper)

Shader* ScriptMapper::FindShader(std::string_view name) const {
    if (Shader* shader = FindShaderNamed(name)) return shader;
    // Reached only when no shader could be had under the name itself, so a listed shader that
    // bears an old name comes first. The new name is not translated again, so each row must lead
    // straight to the final name.
    for (const auto& [oldName, newName] : kLegacyNames) {
        if (oldName == name) return FindShaderNamed(newName);
    }
    return nullptr;
}

Shader* ScriptMapper::FindShaderNamed(std::string_view name) const {
    Shader* choice = nullptr;
    for (const auto& [reference, shaderName] : m_Shaders.m_ObjectToName) {
        // Only entries with the right name are dereferenced, since that may load a shader. One
        // that gives null is passed over and cannot hide another of the same name.
        Shader* shader = shaderName == name ? reference.Dereference() : nullptr;
        // The first match is taken whatever it is; later ones replace it only if they are not
        // engine-owned. Of two engine-owned matches the first stays, of two others the last wins.
        if (shader && (!choice || !IsEngineOwned(*shader))) choice = shader;
    }
    return choice;
}

}  // namespace vexil
