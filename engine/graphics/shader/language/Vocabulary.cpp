/*
 * Holds the reserved words of the shader language in constant tables and finds the one with which
 * a text starts. MatchWord picks the tables for the lexical state it is given and returns a
 * pointer into them; the entry carries the token's kind, its value and the state to change to.
 * Nothing here remembers the state, so the caller has to carry it from one call to the next.
 * DescribeTokenKind reads the same tables the other way, from a kind to its spellings, which makes
 * the order of the entries matter for error messages.
 */
#include "engine/graphics/shader/language/Vocabulary.h"

#include <span>

#include "base/text/Strings.h"
#include "engine/graphics/device/ChannelAssigns.h"
#include "engine/graphics/device/CombinerWord.h"
#include "engine/graphics/device/GfxTypes.h"

namespace vexil::ShaderLang {
namespace {

using enum TokenKind;
using State = LexicalState;

// Stores an enumerator or a mask as the plain int that a token carries; TokenStream::ExpectValue
// casts it back, so the enum used here and the one asked for there must agree for each kind.
constexpr Word Value(std::string_view text, TokenKind kind, auto value, std::optional<State> nextState = {}) {
    return {text, kind, static_cast<int>(value), nextState};
}

// For words whose kind says everything: the value stays 0 and only the state changes.
constexpr Word Switch(std::string_view text, TokenKind kind, State nextState) {
    return {text, kind, 0, nextState};
}

// Goes back to the main state after a single channel, so the names in kBindWords hold for just one
// target after each "Bind".
constexpr Word Channel(std::string_view text, int target) {
    return Value(text, kChannel, target, State::kMain);
}

// In the fog and texture states the brace has to be a word, because it is what leads back to the
// main state. Its kind and value are those of an ordinary character, so TokenStream::Accept('}')
// takes it like any other brace.
constexpr Word kClosingBrace = Value("}", kCharacter, '}', State::kMain);

// Many entries are the beginning of others, such as "On", "One" and "OneMinusSrcAlpha"; the
// longest match keeps them apart, so their order does not affect matching. It does affect
// messages: "On" and "Off" stand before their synonyms "True" and "False", so DescribeTokenKind
// names the former.
constexpr Word kMainWords[] = {
    {"Shader", kShader},
    {"Properties", kProperties},
    {"Float", kFloat},
    {"Range", kRange},
    {"Vector", kVector},
    {"SubShader", kSubShader},
    {"Category", kCategory},
    {"Fallback", kFallback},
    {"Dependency", kDependency},
    {"Tags", kTags},
    {"LOD", kLOD},
    {"Name", kName},
    {"Pass", kPass},
    {"GrabPass", kGrabPass},
    {"UsePass", kUsePass},
    {"Program", kProgram},
    {"SubProgram", kSubProgram},
    {"Keywords", kKeywords},
    {"ConstBuffer", kConstBuffer},
    {"BindCB", kBindCB},
    {"BindChannels", kBindChannels},
    {"Material", kMaterial},
    {"Ambient", kAmbient},
    {"Diffuse", kDiffuse},
    {"Specular", kSpecular},
    {"Emission", kEmission},
    {"Shininess", kShininess},
    {"Lighting", kLighting},
    {"SeparateSpecular", kSeparateSpecular},
    {"Color", kColor},
    {"Matrix", kMatrix},
    {"Blend", kBlend},
    {"Cull", kCull},
    {"ZWrite", kZWrite},
    {"AlphaToMask", kAlphaToMask},
    {"Offset", kOffset},
    {"On", kOn},
    {"Off", kOff},
    {"True", kOn},
    {"False", kOff},
    Value("Front", kCullMode, CullMode::kFront),
    Value("Back", kCullMode, CullMode::kBack),
    Value("Zero", kBlendFactor, BlendFactor::kZero),
    Value("One", kBlendFactor, BlendFactor::kOne),
    Value("DstColor", kBlendFactor, BlendFactor::kDstColor),
    Value("SrcColor", kBlendFactor, BlendFactor::kSrcColor),
    Value("OneMinusDstColor", kBlendFactor, BlendFactor::kOneMinusDstColor),
    Value("SrcAlpha", kBlendFactor, BlendFactor::kSrcAlpha),
    Value("OneMinusSrcColor", kBlendFactor, BlendFactor::kOneMinusSrcColor),
    Value("DstAlpha", kBlendFactor, BlendFactor::kDstAlpha),
    Value("OneMinusDstAlpha", kBlendFactor, BlendFactor::kOneMinusDstAlpha),
    Value("SrcAlphaSaturate", kBlendFactor, BlendFactor::kSrcAlphaSaturate),
    Value("OneMinusSrcAlpha", kBlendFactor, BlendFactor::kOneMinusSrcAlpha),
    Value("ConstantColor", kBlendFactor, BlendFactor::kConstantColor),
    Value("OneMinusConstantColor", kBlendFactor, BlendFactor::kOneMinusConstantColor),
    Value("ConstantAlpha", kBlendFactor, BlendFactor::kConstantAlpha),
    Value("OneMinusConstantAlpha", kBlendFactor, BlendFactor::kOneMinusConstantAlpha),
    Switch("ZTest", kZTest, State::kComparison),
    Switch("AlphaTest", kAlphaTest, State::kComparison),
    Switch("Fog", kFog, State::kFog),
    Switch("ColorMask", kColorMask, State::kColorMask),
    Switch("ColorMaterial", kColorMaterial, State::kColorMaterial),
    Switch("Bind", kBind, State::kBind),
};

/// The words that lead into the texture state.
constexpr Word kTextureOpeners[] = {
    Switch("SetTexture", kSetTexture, State::kTexture),
    Value("2D", kTextureDimension, TextureDimension::k2D, State::kTexture),
    Value("Rect", kTextureDimension, TextureDimension::k2D, State::kTexture),
    Value("3D", kTextureDimension, TextureDimension::k3D, State::kTexture),
    Value("Cube", kTextureDimension, TextureDimension::kCube, State::kTexture),
    Value("Any", kTextureDimension, TextureDimension::kAny, State::kTexture),
};

// "One" is a keyword here and not a blend factor, and "Bind" does not change the state as it does
// in kMainWords. A source with "alpha" is a single word that includes one space: for "texture
// alpha" the longer entry beats "texture" and adds the kCombineAlpha bit to the value.
constexpr Word kTextureWords[] = {
    {"Bind", kBind},
    {"ConstantColor", kConstantColor},
    {"Combine", kCombine},
    {"One", kOne},
    {"Quad", kQuad},
    {"Double", kDouble},
    {"Lerp", kLerp},
    {"Dot3", kDot3},
    {"LightmapMode", kLightmapMode},
    {"Matrix", kMatrix},
    {"Dot3rgba", kDot3RGBA},
    {"previous", kCombinerSource, kCombinePrevious},
    {"previous alpha", kCombinerSource, kCombinePrevious | kCombineAlpha},
    {"texture", kCombinerSource, kCombineTexture},
    {"texture alpha", kCombinerSource, kCombineTexture | kCombineAlpha},
    {"constant", kCombinerSource, kCombineConstant},
    {"constant alpha", kCombinerSource, kCombineConstant | kCombineAlpha},
    {"primary", kCombinerSource, kCombinePrimary},
    {"primary alpha", kCombinerSource, kCombinePrimary | kCombineAlpha},
    Switch("TexGen", kTexGen, State::kTexGen),
    kClosingBrace,
};

// Each entry leads back to the main state, since one word completes the setting. "True" is another
// spelling of "LEqual", while "False" and "Off" give the keyword kOff instead of a comparison, so
// a parser has to accept both kinds.
constexpr Word kComparisonWords[] = {
    Value("Never", kComparison, CompareFunction::kNever, State::kMain),
    Value("Less", kComparison, CompareFunction::kLess, State::kMain),
    Value("Equal", kComparison, CompareFunction::kEqual, State::kMain),
    Value("LEqual", kComparison, CompareFunction::kLEqual, State::kMain),
    Value("Greater", kComparison, CompareFunction::kGreater, State::kMain),
    Value("NotEqual", kComparison, CompareFunction::kNotEqual, State::kMain),
    Value("GEqual", kComparison, CompareFunction::kGEqual, State::kMain),
    Value("Always", kComparison, CompareFunction::kAlways, State::kMain),
    Value("True", kComparison, CompareFunction::kLEqual, State::kMain),
    Switch("False", kOff, State::kMain),
    Switch("Off", kOff, State::kMain),
};

// "Off" is a fog mode here, not the keyword kOff. Apart from the closing brace no entry changes
// the state, so several settings can follow each other in one block.
constexpr Word kFogWords[] = {
    {"Color", kColor},
    {"Mode", kMode},
    {"Density", kDensity},
    {"Range", kRange},
    Value("Off", kFogMode, FogMode::kOff),
    Value("Linear", kFogMode, FogMode::kLinear),
    Value("Exp", kFogMode, FogMode::kExp),
    Value("Exp2", kFogMode, FogMode::kExp2),
    Value("Global", kFogMode, FogMode::kGlobal),
    kClosingBrace,
};

constexpr Word kColorMaterialWords[] = {
    Value("Emission", kColorMaterialMode, ColorMaterialMode::kEmission, State::kMain),
    Value("AmbientAndDiffuse", kColorMaterialMode, ColorMaterialMode::kAmbientAndDiffuse, State::kMain),
};

// These return to the texture state and not to the main one, because "TexGen" is a word of
// kTextureWords and the rest of that block still has to be read with them.
constexpr Word kTexGenWords[] = {
    Value("SphereMap", kTexGenMode, TexGenMode::kSphereMap, State::kTexture),
    Value("ObjectLinear", kTexGenMode, TexGenMode::kObjectLinear, State::kTexture),
    Value("EyeLinear", kTexGenMode, TexGenMode::kEyeLinear, State::kTexture),
    Value("CubeReflect", kTexGenMode, TexGenMode::kCubeReflect, State::kTexture),
    Value("CubeNormal", kTexGenMode, TexGenMode::kCubeNormal, State::kTexture),
};

// "TexCoord" alone stands for all units at once and is expanded later by DrawPass, while
// "TexCoord0" to "TexCoord7" each name one unit. "Color" and "Color0" are the same target. The
// attribute targets have to be consecutive, as they are computed from kTargetAttribute0.
constexpr Word kBindWords[] = {
    Channel("Vertex", kTargetVertex),          Channel("Color", kTargetColor),
    Channel("Color0", kTargetColor),           Channel("Normal", kTargetNormal),
    Channel("TexCoord", kTargetAllTexCoords),  Channel("TexCoord0", TexCoordTarget(0)),
    Channel("TexCoord1", TexCoordTarget(1)),   Channel("TexCoord2", TexCoordTarget(2)),
    Channel("TexCoord3", TexCoordTarget(3)),   Channel("TexCoord4", TexCoordTarget(4)),
    Channel("TexCoord5", TexCoordTarget(5)),   Channel("TexCoord6", TexCoordTarget(6)),
    Channel("TexCoord7", TexCoordTarget(7)),   Channel("ATTR0", kTargetAttribute0),
    Channel("ATTR1", kTargetAttribute0 + 1),   Channel("ATTR2", kTargetAttribute0 + 2),
    Channel("ATTR3", kTargetAttribute0 + 3),   Channel("ATTR4", kTargetAttribute0 + 4),
    Channel("ATTR5", kTargetAttribute0 + 5),   Channel("ATTR6", kTargetAttribute0 + 6),
    Channel("ATTR7", kTargetAttribute0 + 7),   Channel("ATTR8", kTargetAttribute0 + 8),
    Channel("ATTR9", kTargetAttribute0 + 9),   Channel("ATTR10", kTargetAttribute0 + 10),
    Channel("ATTR11", kTargetAttribute0 + 11), Channel("ATTR12", kTargetAttribute0 + 12),
    Channel("ATTR13", kTargetAttribute0 + 13), Channel("ATTR14", kTargetAttribute0 + 14),
    Channel("ATTR15", kTargetAttribute0 + 15),
};

/// Of two words of equal length, the one in `first` wins.
const Word* MatchLongest(std::string_view text, std::span<const Word> first, std::span<const Word> second = {}) {
    const Word* longest = nullptr;
    for (const auto words : {first, second}) {
        for (const Word& word : words) {
            // The strict comparison keeps the earlier of two equally long words. In the bind state
            // "Color" is in both tables, and the channel from kBindWords must win over the keyword
            // from kMainWords.
            const bool isLonger = !longest || word.text.size() > longest->text.size();
            // Only the beginning of the text is compared, and what follows the word is not looked
            // at: "Passage" matches "Pass". A text shorter than the word is cut at its end by
            // substr and so cannot equal it.
            if (isLonger && EqualsIgnoreCase(text.substr(0, word.text.size()), word.text)) longest = &word;
        }
    }
    return longest;
}

}  // namespace

// The texture state also knows the words that open it, and the states after "TexGen" and "Bind"
// fall back on the main words. The comparison, fog and colour material states have no fallback, so
// a main word that their own table lacks gives null there.
const Word* MatchWord(LexicalState state, std::string_view text) {
    switch (state) {
        case State::kMain: return MatchLongest(text, kMainWords, kTextureOpeners);
        case State::kComparison: return MatchLongest(text, kComparisonWords);
        case State::kFog: return MatchLongest(text, kFogWords);
        case State::kColorMaterial: return MatchLongest(text, kColorMaterialWords);
        case State::kTexture: return MatchLongest(text, kTextureWords, kTextureOpeners);
        case State::kTexGen: return MatchLongest(text, kTexGenWords, kMainWords);
        case State::kBind: return MatchLongest(text, kBindWords, kMainWords);
        case State::kColorMask: break;  // A mask is spelt letter by letter.
    }
    return nullptr;
}

// The kinds in the switch have no fixed spelling or, like channels, too many to list. For the rest
// the words themselves are the description, and a kind that no table contains gives an empty
// string.
std::string DescribeTokenKind(TokenKind kind) {
    switch (kind) {
        case kEnd: return "the end of the text";
        case kIdentifier: return "a name";
        case kString: return "a text in quotes";
        case kBracketedName: return "a [_Property]";
        case kNumber: return "a number";
        case kColorMaskValue: return "a mask such as RGB";
        case kChannel: return "a channel such as texcoord0";
        default: break;
    }
    // A keyword has one name that matters; of the other kinds each word has a meaning of its own.
    const bool isKeyword = kind >= kAlphaTest;
    // Collects kCullMode as "Front, Back", but kOn as just "On", because a keyword stops at its
    // first word. This relies on TokenKind listing all keywords from kAlphaTest onwards; a value
    // kind placed after it would lose all but one of its words. kBindWords is left out since
    // channels were answered above.
    std::string words;
    for (const std::span<const Word> table :
         std::initializer_list<std::span<const Word>>{kMainWords, kTextureOpeners, kTextureWords, kComparisonWords,
                                                      kFogWords, kColorMaterialWords, kTexGenWords}) {
        for (const Word& word : table) {
            if (word.kind != kind || (isKeyword && !words.empty())) continue;
            words += (words.empty() ? "" : ", ") + std::string(word.text);
        }
    }
    return words;
}

}  // namespace vexil::ShaderLang
