/*
 * Keeps a shader's text and its compiled form in step. Reading an object only marks the text,
 * which is compiled when the shader awakes or when another shader first asks for the parsed form,
 * whichever comes first. Materials must release their properties before the compiled form is
 * replaced or destroyed. The queries by pass and tag all go through GetParsedShader, which puts a
 * shared error shader in the place of one that has no compiled form.
 */
#include "engine/graphics/shader/Shader.h"

#include "base/Log.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/shader/ShaderCompiler.h"
#include "engine/graphics/shader/passes/GrabPass.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

PPtr<Shader> gDefaultShader;

const ShaderLang::IntShader& GetErrorShader() {
    // Compiled once, on first use, and then shared by all broken shaders. The default text must
    // yield a shader, because the result is dereferenced below.
    static const ShaderLang::CompiledShader compiled = [] {
        ShaderLang::CompiledShader result = ShaderLang::ParseAndCreateShader(Shader::kDefaultText);
        if (!result.errors.GetEntries().empty()) LogError("Default Shader has errors! Something is wrong.");
        return result;
    }();
    return *compiled.shader;
}

}  // namespace

Shader::~Shader() {
    ReleaseUsers();
    // A persistent shader stays listed, so that its name can still lead to it after it is
    // unloaded. The mapper may already be gone at this point.
    if (!IsPersistent() && GetScriptMapper()) GetScriptMapper()->RemoveShader(*this);
}

template <class Pass>
void Shader::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    if constexpr (Pass::kIsReading) m_NeedsParsing = true;
    if constexpr (Pass::kIsRemapping) {
        // Never stored: it only lets the asset collection see the fallback and the other shaders this one needs.
        std::vector<PPtr<Shader>> references;
        if (m_Parsed) {
            for (const InstanceID id : m_Parsed->GetReferencedShaders()) references.emplace_back(id);
        }
        transfer.Transfer(references, "usedScriptsPPtrHack", kMetaHidden);
    }
}
VEXIL_DEFINE_TRANSFER(Shader)

void Shader::CleanupClass() {
    gDefaultShader = nullptr;
    ShaderLang::ReleaseGrabTexture();
    ShaderLang::CleanupShaderLang();
}

Shader& Shader::GetDefault() {
    if (Shader* shader = gDefaultShader.GetIfLoaded()) return *shader;
    Shader& shader = CreateObject<Shader>();
    shader.SetHideFlags(kHideFlagsEngineOwned);
    gDefaultShader = &shader;
    return shader;
}

void Shader::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // After a load from file the mark may already be clear, because another shader needed this one
    // and GetParsedShader compiled it; it is then not compiled twice.
    if (m_NeedsParsing || !IsLoadedFromFile(mode)) Parse();
}

bool Shader::SetScriptText(std::string_view text) {
    SetScriptText(text, true);
    Parse();
    return IsSupported();
}

void Shader::Parse() {
    // Cleared first, so that shaders that fall back on each other do not compile each other for ever.
    m_NeedsParsing = false;
    // Has to come before m_Parsed is replaced, so that no material keeps properties made for the
    // old form.
    ReleaseUsers();

    ShaderLang::CompiledShader compiled = ShaderLang::ParseAndCreateShader(m_Script);
    m_ShaderName = std::move(compiled.name);
    m_Parsed = std::move(compiled.shader);
    if (!m_Parsed) PrintConsole("Unsupported: %s\n", m_ShaderName.c_str());
}

// Each ReleaseProperties call must take its material out of m_Users, or the loop would not end.
void Shader::ReleaseUsers() {
    while (!m_Users.empty()) m_Users.front().ReleaseProperties();
}

// If A falls back on B and B on A, B asks for A while A is still compiling. A's mark is already
// clear, so B gets A's previous form, or the error shader if there is none.
const ShaderLang::IntShader& Shader::GetParsedShader() {
    if (m_NeedsParsing) Parse();
    return m_Parsed ? *m_Parsed : GetErrorShader();
}

const ChannelAssigns* Shader::ApplyPass(int subShaderIndex, int passIndex, const ShaderLang::PropertySheet* sheet) {
    const auto& subShaders = GetParsedShader().GetSubShaders();
    if (subShaderIndex < 0 || subShaderIndex >= std::ssize(subShaders)) return nullptr;
    const auto passes = subShaders[subShaderIndex].GetPasses();
    if (passIndex < 0 || passIndex >= std::ssize(passes)) return nullptr;
    return passes[passIndex]->ApplyPass(sheet);
}

std::optional<int> Shader::GetSubShaderWithTagValue(ShaderTagID key, ShaderTagID value) {
    const auto& subShaders = GetParsedShader().GetSubShaders();
    for (int index = 0; index < std::ssize(subShaders); ++index) {
        // GetTag gives kNone for a missing tag, so without the first test a search for kNone would
        // match sub-shaders that lack the key.
        if (value != ShaderTagID::kNone && subShaders[index].GetTag(key) == value) return index;
    }
    return std::nullopt;
}

// The pass belongs to the compiled form, so the pointer should not be kept across a new Parse.
const ShaderLang::Pass* Shader::FindPass(ShaderLang::LightMode mode) {
    for (const ShaderLang::SubShader& subShader : GetParsedShader().GetSubShaders()) {
        for (const auto& pass : subShader.GetPasses()) {
            if (pass->GetLightMode() == mode) return pass.get();
        }
    }
    return nullptr;
}

}  // namespace vexil
