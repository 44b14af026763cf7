#pragma once

#include <string_view>

namespace vexil::ShaderLang {

enum class TokenKind {
    kEnd,
    kCharacter,  ///< Any single character that starts nothing else; the value is the character.
    kIdentifier,
    kString,
    kBracketedName,
    kNumber,

    // Words whose value is an enumerator or a mask.
    kComparison,
    kBlendFactor,
    kCullMode,
    kFogMode,
    kColorMaskValue,
    kColorMaterialMode,
    kCombinerSource,
    kTextureDimension,
    kTexGenMode,
    kChannel,

    // Keywords.
    // clang-format off
    kAlphaTest, kAlphaToMask, kAmbient, kBind, kBindCB, kBindChannels, kBlend, kCategory, kColor, kColorMask,
    kColorMaterial, kCombine, kConstantColor, kConstBuffer, kCull, kDensity, kDependency, kDiffuse, kDot3, kDot3RGBA,
    kDouble, kEmission, kFallback, kFloat, kFog, kGrabPass, kKeywords, kLerp, kLighting, kLightmapMode, kLOD, kMaterial,
    kMatrix, kMode, kName, kOff, kOffset, kOn, kOne, kPass, kProgram, kProperties, kQuad, kRange, kSeparateSpecular,
    kSetTexture, kShader, kShininess, kSpecular, kSubProgram, kSubShader, kTags, kTexGen, kUsePass, kVector, kZTest,
    kZWrite,
    // clang-format on
};

struct Token {
    TokenKind kind = TokenKind::kEnd;
    int value = 0;
    float number = 0;
    std::string_view text{};    ///< Without its quotes or brackets; points into the scanned text.
    std::string_view source{};  ///< The same as it is written.
    int line = 0;               ///< The line on which the token ends.
};

}  // namespace vexil::ShaderLang
