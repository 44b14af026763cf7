/*
 * Owns the state that shaders share and answers property lookups for a draw. The kind in a name's
 * ID picks the source: built-in kinds are read by index from the shared values, and user names are
 * sought in the given sheet and then in the global one. Textures take a longer path, since a slot
 * may exist and yet hold nothing of the wanted dimension.
 */
#include "engine/graphics/shader/properties/ShaderGlobals.h"

namespace vexil::ShaderLang {
namespace {

using Kind = FastPropertyName::Kind;

// Optional, so that CleanupShaderLang can destroy it at a chosen moment; a later GetShaderGlobals
// would start again from the defaults.
std::optional<ShaderGlobals> gGlobals;

/// A user property of `sheet`, else of the global sheet.
template <class T>
const T* FindUserProperty(const T* (PropertySheet::*get)(FastPropertyName) const, const PropertySheet* sheet,
                          FastPropertyName name) {
    // Built-in names of a kind the caller did not handle stop here, so asking for a built-in
    // matrix as a float gives 0.
    if (!name.Is(Kind::kUser)) return nullptr;
    const T* value = sheet ? (sheet->*get)(name) : nullptr;
    return value ? value : (GetShaderGlobals().properties.*get)(name);
}

}  // namespace

BuiltinShaderParamValues::BuiltinShaderParamValues() {
    matrices.fill({{}});
    for (const BuiltinVector light :
         std::initializer_list<BuiltinVector>{"glstate_light0_position", "glstate_light1_position",
                                              "glstate_light2_position", "glstate_light3_position"}) {
        SetVector(light, {1, 0, 0, 0});
    }
}

void BuiltinShaderParamValues::AssignTexture(BuiltinTexture name, Texture* texture) {
    // The companion vectors stand in the same order as the textures.
    constexpr BuiltinVector kFirstTexelSize = "white_TexelSize";
    GetTexEnv(name).AssignTexture(texture);
    // A null texture leaves the vector at its last value.
    if (texture) vectors[kFirstTexelSize.index + name.index] = GetTexelSizeVector(*texture);
}

ShaderGlobals& GetShaderGlobals() {
    // The optional still counts as empty while emplace runs, so constructing ShaderGlobals must
    // not call this function.
    return gGlobals ? *gGlobals : gGlobals.emplace();
}

void CleanupShaderLang() {
    gGlobals.reset();
}

float GetFloatProperty(const PropertySheet* sheet, FastPropertyName name) {
    if (name.Is(Kind::kBuiltinVector)) return GetBuiltinParams().vectors[name.GetIndex()].x;
    const float* value = FindUserProperty(&PropertySheet::GetFloat, sheet, name);
    return value ? *value : 0;
}

Vector4f GetVectorProperty(const PropertySheet* sheet, FastPropertyName name) {
    if (name.Is(Kind::kBuiltinVector)) return GetBuiltinParams().vectors[name.GetIndex()];
    const Vector4f* value = FindUserProperty(&PropertySheet::GetVector, sheet, name);
    return value ? *value : Vector4f();
}

const Matrix4x4f& GetMatrixProperty(const PropertySheet* sheet, FastPropertyName name) {
    if (name.Is(Kind::kBuiltinMatrix)) return GetBuiltinParams().matrices[name.GetIndex()];
    const Matrix4x4f* value = FindUserProperty(&PropertySheet::GetMatrix, sheet, name);
    return value ? *value : Matrix4x4f::kIdentity;
}

const TexEnv* FindTexEnv(const PropertySheet* sheet, FastPropertyName name) {
    if (name.Is(Kind::kBuiltinTexture)) return &GetBuiltinParams().textures[name.GetIndex()];
    return FindUserProperty(&PropertySheet::GetTexEnv, sheet, name);
}

const TexEnv* FindGlobalTexEnv(FastPropertyName name) {
    return FindTexEnv(nullptr, name);
}

const TexEnv& GetTextureProperty(const PropertySheet* sheet, FastPropertyName name, TextureDimension dimension) {
    // Static, because a reference to it is returned.
    static const TexEnv kEmptySlot;
    const auto matches = [dimension](const TexEnv* slot) { return slot && slot->Matches(dimension); };

    const TexEnv* global = FindGlobalTexEnv(name);
    // A built-in texture wins over a slot of the same name in the sheet.
    if (name.Is(Kind::kBuiltinTexture) && matches(global)) return *global;

    if (const TexEnv* own = sheet ? sheet->GetTexEnv(name) : nullptr) {
        // A slot cleared with AssignTexture(nullptr) may have its default's texture bound, but its
        // dimension is kNone. It therefore matches kAny, while a request for a particular
        // dimension goes on to the default's own slot.
        if (matches(own)) return *own;
        const TexEnv* standIn = FindGlobalTexEnv(own->GetDefaultTexture());
        if (matches(standIn)) return *standIn;
    }
    return matches(global) ? *global : kEmptySlot;
}

}  // namespace vexil::ShaderLang
