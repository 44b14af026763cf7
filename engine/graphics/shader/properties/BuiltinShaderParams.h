/*
 * Lists the built-in shader properties and turns their names into table positions. A position
 * serves as the index of the property's value in BuiltinShaderParamValues and as the low bits of
 * its FastPropertyName ID, so names, values and IDs must agree on one order. Code that names a
 * built-in property goes through BuiltinParam, which finds the position at compile time; names
 * known only at run time are interned by FastPropertyName instead.
 */
#pragma once

#include <array>
#include <optional>
#include <string_view>

// The names of the shader properties whose values the engine keeps up to date itself.

namespace vexil {

// The run from "white_TexelSize" to "_HaloFalloff_TexelSize" must stay unbroken and in the order
// of kBuiltinTextureNames, because AssignTexture adds a texture's position to that of
// "white_TexelSize". For example, "bump" is texture 7, and the entry 7 places after
// "white_TexelSize" is "bump_TexelSize". The two names after the run have no built-in texture.
inline constexpr auto kBuiltinVectorNames = std::to_array<std::string_view>({
    // clang-format off
    "glstate_light0_diffuse", "glstate_light1_diffuse", "glstate_light2_diffuse", "glstate_light3_diffuse",
    "glstate_light0_position", "glstate_light1_position", "glstate_light2_position", "glstate_light3_position",
    "glstate_light0_spotDirection", "glstate_light1_spotDirection", "glstate_light2_spotDirection",
    "glstate_light3_spotDirection", "glstate_light0_attenuation", "glstate_light1_attenuation",
    "glstate_light2_attenuation", "glstate_light3_attenuation", "glstate_lightmodel_ambient",
    "_WorldSpaceLightPos0", "_LightColor0", "_WorldSpaceCameraPos", "_ProjectionParams", "_ScreenParams",
    "_ZBufferParams", "_LightPositionRange", "vexil_Ambient", "vexil_LightmapFade",
    "_ShadowOffsets0", "_ShadowOffsets1", "_ShadowOffsets2", "_ShadowOffsets3", "_LightShadowData",
    "vexil_LightShadowBias", "_LightSplitsNear", "_LightSplitsFar", "vexil_Scale",
    "vexil_SHAr", "vexil_SHAg", "vexil_SHAb", "vexil_SHBr", "vexil_SHBg", "vexil_SHBb", "vexil_SHC",
    "_Time", "_SinTime", "_CosTime", "_PiTime",
    "vexil_4LightPosX0", "vexil_4LightPosY0", "vexil_4LightPosZ0", "vexil_4LightAtten0",
    "vexil_LightColor0", "vexil_LightColor1", "vexil_LightColor2", "vexil_LightColor3", "vexil_LightmapST",
    "vexil_FogStart", "vexil_FogEnd", "vexil_FogDensity", "vexil_FogColor",
    "white_TexelSize", "black_TexelSize", "red_TexelSize", "gray_TexelSize", "grey_TexelSize",
    "grayscaleRamp_TexelSize", "greyscaleRamp_TexelSize", "bump_TexelSize", "lightmap_TexelSize",
    "vexil_Lightmap_TexelSize", "vexil_LightmapInd_TexelSize", "_FlareTexture_TexelSize", "_HaloFalloff_TexelSize",
    "_LightTextureB0_TexelSize", "_GUIClipTexture_TexelSize",
    // clang-format on
});

inline constexpr auto kBuiltinMatrixNames =
    std::to_array<std::string_view>({"_WorldToCamera", "_CameraToWorld", "_World2Shadow", "_World2Shadow1",
                                     "_World2Shadow2", "_World2Shadow3", "vexil_LightmapMatrix", "_Projector",
                                     "_ProjectorDistance", "_ProjectorClip", "_GUIClipTextureMatrix", "_LightMatrix0"});

// A texture added here needs its "_TexelSize" name at the matching place in the run of
// kBuiltinVectorNames.
inline constexpr auto kBuiltinTextureNames = std::to_array<std::string_view>(
    {"white", "black", "red", "gray", "grey", "grayscaleRamp", "greyscaleRamp", "bump", "lightmap", "vexil_Lightmap",
     "vexil_LightmapInd", "_FlareTexture", "_HaloFalloff"});

/// The position of `name` in a table of names.
template <size_t Count>
constexpr std::optional<size_t> FindName(const std::array<std::string_view, Count>& names, std::string_view name) {
    // A linear, case-sensitive search; of two equal names the first would win.
    for (size_t i = 0; i < Count; ++i) {
        if (names[i] == name) return i;
    }
    return std::nullopt;
}

/// A built-in property named in code. The name is looked up by the compiler, so a misspelt one does not compile.
template <const auto& Names>
struct BuiltinParam {
    // For an unknown name, value() would throw, which a consteval constructor may not do, so the
    // compiler rejects the call. The constructor is not explicit, so a string literal can be
    // passed where a BuiltinVector, BuiltinMatrix or BuiltinTexture is expected.
    consteval BuiltinParam(const char* name) : index(FindName(Names, name).value()) {}

    size_t index;
};

using BuiltinVector = BuiltinParam<kBuiltinVectorNames>;
using BuiltinMatrix = BuiltinParam<kBuiltinMatrixNames>;
using BuiltinTexture = BuiltinParam<kBuiltinTextureNames>;

}  // namespace vexil
