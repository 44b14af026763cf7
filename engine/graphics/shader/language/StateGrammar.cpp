/*
 * Reads the render state commands of a shader text: fixed-function state, tags, channel bindings
 * and texture stages. ParseStateCommand takes one command and passes what it does not know to the
 * shading and then the output commands; false means that none of them matched. Commands write
 * straight into the given state, so what they do not name keeps its inherited value and a later
 * command overrides an earlier one. Values that may come from a property are stored as references,
 * either a literal or a bracketed name.
 */
#include "base/text/Strings.h"
#include "engine/graphics/shader/language/Grammar.h"
#include "engine/graphics/shader/language/ShaderErrors.h"

namespace vexil::ShaderLang {
namespace {

using enum TokenKind;

FloatRef ParseFloatValue(TokenStream& tokens) {
    if (tokens.IsNext(kNumber)) return {.value = tokens.ExpectNumber()};
    return {.property = ParsePropertyName(tokens)};
}

bool ParseSwitch(TokenStream& tokens) {
    if (tokens.Accept(kOn)) return true;
    tokens.Expect(kOff);
    return false;
}

CompareFunction ParseComparison(TokenStream& tokens) {
    // "Off" is a token kind of its own, not a comparison value, so it has to be tested apart.
    return tokens.Accept(kOff) ? CompareFunction::kDisabled : tokens.ExpectValue<CompareFunction>(kComparison);
}

void ParseBlend(TokenStream& tokens, GfxBlendState& blend) {
    if (tokens.Accept(kOff)) {
        // One and zero keep the new colour and drop the old one, which is what no blending amounts
        // to.
        blend.source = blend.sourceAlpha = BlendFactor::kOne;
        blend.destination = blend.destinationAlpha = BlendFactor::kZero;
        return;
    }
    // The first pair serves colour and alpha alike; a second pair after a comma replaces the alpha
    // factors alone.
    blend.source = blend.sourceAlpha = tokens.ExpectValue<BlendFactor>(kBlendFactor);
    blend.destination = blend.destinationAlpha = tokens.ExpectValue<BlendFactor>(kBlendFactor);
    if (tokens.Accept(',')) {
        blend.sourceAlpha = tokens.ExpectValue<BlendFactor>(kBlendFactor);
        blend.destinationAlpha = tokens.ExpectValue<BlendFactor>(kBlendFactor);
    }
}

bool ParseMaterialCommand(TokenStream& tokens, FixedFunctionState::Material& material) {
    if (tokens.Accept(kAmbient)) {
        material.ambient = ParseColorValue(tokens);
    } else if (tokens.Accept(kDiffuse)) {
        material.diffuse = ParseColorValue(tokens);
    } else if (tokens.Accept(kSpecular)) {
        material.specular = ParseColorValue(tokens);
    } else if (tokens.Accept(kEmission)) {
        material.emission = ParseColorValue(tokens);
    } else if (tokens.Accept(kShininess)) {
        material.shininess = ParseFloatValue(tokens);
    } else {
        return false;
    }
    return true;
}

bool ParseFogCommand(TokenStream& tokens, FixedFunctionState::Fog& fog) {
    if (tokens.Accept(kColor)) {
        fog.color = ParseColorValue(tokens);
    } else if (tokens.Accept(kMode)) {
        fog.mode = tokens.ExpectValue<FogMode>(kFogMode);
    } else if (tokens.Accept(kDensity)) {
        fog.density = ParseFloatValue(tokens);
    } else if (tokens.Accept(kRange)) {
        // Both ends of the fog are needed, with a comma between them, and either may be a number
        // or a property.
        fog.start = ParseFloatValue(tokens);
        tokens.Expect(',');
        fog.end = ParseFloatValue(tokens);
    } else {
        return false;
    }
    return true;
}

/// The commands that decide a vertex's colour.
bool ParseShadingCommand(TokenStream& tokens, FixedFunctionState& state) {
    if (tokens.Accept(kColor)) {
        state.color = ParseColorValue(tokens);
    } else if (tokens.Accept(kLighting)) {
        state.lighting = ParseSwitch(tokens);
    } else if (tokens.Accept(kSeparateSpecular)) {
        state.separateSpecular = ParseSwitch(tokens);
    } else if (tokens.Accept(kColorMaterial)) {
        state.colorMaterial = tokens.ExpectValue<ColorMaterialMode>(kColorMaterialMode);
    } else if (tokens.Accept(kMaterial)) {
        tokens.ExpectBlock([&] { return ParseMaterialCommand(tokens, state.material); });
    } else if (tokens.Accept(kFog)) {
        tokens.ExpectBlock([&] { return ParseFogCommand(tokens, state.fog); });
    } else {
        return false;
    }
    return true;
}

/// The commands that decide whether and how a fragment reaches the frame buffer.
bool ParseOutputCommand(TokenStream& tokens, FixedFunctionState& state) {
    if (tokens.Accept(kCull)) {
        state.raster.cull = tokens.Accept(kOff) ? CullMode::kOff : tokens.ExpectValue<CullMode>(kCullMode);
    } else if (tokens.Accept(kOffset)) {
        // The slope factor may have a fraction, while the depth bias after the comma has to be an
        // integer.
        state.raster.slopeScaledDepthBias = tokens.ExpectNumber();
        tokens.Expect(',');
        state.raster.depthBias = tokens.ExpectInteger();
    } else if (tokens.Accept(kZWrite)) {
        state.depth.write = ParseSwitch(tokens);
    } else if (tokens.Accept(kZTest)) {
        state.depth.test = ParseComparison(tokens);
    } else if (tokens.Accept(kAlphaTest)) {
        state.blend.alphaTest = ParseComparison(tokens);
        // A disabled test has no reference value behind it. Reading one would take the next
        // command for a value, so the inherited reference is left alone.
        if (state.blend.alphaTest != CompareFunction::kDisabled) state.alphaReference = ParseFloatValue(tokens);
    } else if (tokens.Accept(kAlphaToMask)) {
        state.blend.alphaToMask = ParseSwitch(tokens);
    } else if (tokens.Accept(kBlend)) {
        ParseBlend(tokens, state.blend);
    } else if (tokens.Accept(kColorMask)) {
        // The scanner has already merged the letters into one set of bits, so the mask arrives as
        // a single token.
        state.blend.colorMask = tokens.ExpectValue<uint32_t>(kColorMaskValue);
    } else {
        return false;
    }
    return true;
}

// Relies on the order of the targets: numbered attributes come last, texture coordinates before
// them, the rest first. The ranges are tested from the top down, so the second comparison sees no
// attributes. An unknown channel must be refused first, or it would pass as an attribute.
bool IsValidBinding(VertexChannel source, BindingTarget target) {
    if (source == kChannelNone) return false;
    if (target >= kTargetAttribute0) return true;
    if (target >= kTargetAllTexCoords) return source >= kChannelTexCoord0;
    return IsDefaultChannelBinding(source, target);
}

void ParseBindChannels(TokenStream& tokens, ChannelAssigns& channels) {
    tokens.Expect('{');
    // The body runs before the closing brace is looked for, so the block needs at least one
    // binding; empty braces are a syntax error.
    do {
        tokens.Expect(kBind);
        const std::string name = tokens.ExpectString();
        const VertexChannel source = GetShaderChannelFromName(name);
        tokens.Expect(',');
        const auto target = tokens.ExpectValue<BindingTarget>(kChannel);
        if (IsValidBinding(source, target)) {
            channels.Bind(source, target);
        } else {
            // A bad pair is reported and left out, and the following bindings are still read.
            ReportInvalidBinding(tokens, name, target);
        }
    } while (!tokens.Accept('}'));
}

uint32_t ParseOperand(TokenStream& tokens) {
    // "one - source" becomes the source with the kCombineOneMinus flag set, so an operand still
    // fits in one number.
    if (!tokens.Accept(kOne)) return tokens.ExpectValue<uint32_t>(kCombinerSource);
    tokens.Expect('-');
    return tokens.ExpectValue<uint32_t>(kCombinerSource) | kCombineOneMinus;
}

/// Reads "+", "+-" or "-" and gives the matching one of three operations.
std::optional<CombinerOperation> ParseSumOperator(TokenStream& tokens, CombinerOperation add,
                                                  CombinerOperation addSigned, CombinerOperation subtract) {
    // The plus is taken first and a minus right behind it selects the signed form. When neither
    // sign follows, no token is used up and the caller can try other operators.
    if (tokens.Accept('+')) return tokens.Accept('-') ? addSigned : add;
    if (tokens.Accept('-')) return subtract;
    return std::nullopt;
}

uint32_t ParseScale(TokenStream& tokens) {
    if (tokens.Accept(kDouble)) return 2;
    // The suffix is optional; without it the scale is 1.
    return tokens.Accept(kQuad) ? 4 : 1;
}

CombinerWord ParseCombiner(TokenStream& tokens) {
    using Operation = CombinerOperation;
    const uint32_t first = ParseOperand(tokens);
    // The last operand is an argument, so it is read before this body runs and looks for the scale
    // behind it. That matches the order in the text.
    const auto finish = [&](Operation operation, uint32_t last, uint32_t middle = 0) {
        return CombinerWord(operation, first, last, ParseScale(tokens), middle);
    };

    if (tokens.Accept('*')) {
        const uint32_t factor = ParseOperand(tokens);
        const auto sum = ParseSumOperator(tokens, Operation::kMultiplyAdd, Operation::kMultiplyAddSigned,
                                          Operation::kMultiplySubtract);
        // For "a * b + c double" this gives kMultiplyAdd with a first, c last, b in the middle and
        // a scale of 2. A plain "a * b" becomes kModulate with b last and 0 in the middle.
        return sum ? finish(*sum, ParseOperand(tokens), factor) : finish(Operation::kModulate, factor);
    }
    if (const auto sum = ParseSumOperator(tokens, Operation::kAdd, Operation::kAddSigned, Operation::kSubtract)) {
        return finish(*sum, ParseOperand(tokens));
    }
    if (tokens.Accept(kDot3)) return finish(Operation::kDot3, ParseOperand(tokens));
    if (tokens.Accept(kDot3RGBA)) return finish(Operation::kDot3RGBA, ParseOperand(tokens));
    if (tokens.Accept(kLerp)) {
        tokens.Expect('(');
        // The weight goes into the middle slot. It is read as a bare source, so the "one -" form
        // is not accepted between these parentheses.
        const auto weight = tokens.ExpectValue<uint32_t>(kCombinerSource);
        tokens.Expect(')');
        return finish(Operation::kLerp, ParseOperand(tokens), weight);
    }
    // A lone operand is passed on as it is, though a scale may still follow it.
    return finish(Operation::kReplace, 0);
}

bool ParseStageCommand(TokenStream& tokens, TextureStage& stage) {
    if (tokens.Accept(kConstantColor)) {
        stage.constantColor = ParseColorValue(tokens);
    } else if (tokens.Accept(kCombine)) {
        stage.colorCombiner = ParseCombiner(tokens);
        // Without a comma the alpha combiner is a copy of the colour combiner, which must
        // therefore be set first.
        stage.alphaCombiner = tokens.Accept(',') ? ParseCombiner(tokens).OfAlphas() : stage.colorCombiner;
    } else if (tokens.Accept(kMatrix)) {
        stage.matrix = ParsePropertyName(tokens);
    } else {
        return false;
    }
    return true;
}

}  // namespace

FastPropertyName ParsePropertyName(TokenStream& tokens) {
    return FastPropertyName(tokens.Expect(kBracketedName).text);
}

VectorRef ParseColorValue(TokenStream& tokens) {
    // Without a parenthesis the whole colour has to be one bracketed property name.
    if (!tokens.Accept('(')) return {.property = ParsePropertyName(tokens)};

    // Alpha stays 1 if left out. Components are read singly, so literals and properties can be
    // mixed: "(1, [x], 0)" takes green from x and has an alpha of 1.
    VectorRef color = VectorRef::Literal(0, 0, 0, 1);
    for (int i = 0; i < 3; ++i) {
        if (i > 0) tokens.Expect(',');
        color.components[i] = ParseFloatValue(tokens);
    }
    if (tokens.Accept(',')) color.components[3] = ParseFloatValue(tokens);
    tokens.Expect(')');
    return color;
}

void ReportInvalidBinding(TokenStream& tokens, std::string_view sourceName, BindingTarget target) {
    // Looked up again from the name, to print the number and to tell an unknown channel from one
    // that does not suit the target.
    const VertexChannel source = GetShaderChannelFromName(sourceName);
    std::string message = Format("Invalid channel binding (%d to %d): '", source, target);
    message += sourceName;
    message += source == kChannelNone ? "' is no channel of a mesh" : "' does not fit there";
    tokens.GetErrors().AddError(message, tokens.GetLine());
}

void ParseTags(TokenStream& tokens, ShaderTagMap& tags) {
    ShaderTagMap block;
    tokens.Expect('{');
    while (!tokens.Accept('}')) {
        // The form of the key also decides that of the value: a quoted key needs a quoted value
        // and a bare key a bare one.
        const TokenKind form = tokens.IsNext(kString) ? kString : kIdentifier;
        const ShaderTagID key = GetShaderTagID(tokens.Expect(form).text);
        tokens.Expect('=');
        block[key] = GetShaderTagID(tokens.Expect(form).text);
    }
    // Merging adds the keys that are missing from `tags`, so a tag that is already there keeps its
    // value. Within one block the last of two equal keys wins, since the loop assigns.
    tags.merge(block);
}

bool ParseStateCommand(TokenStream& tokens, ParserState& state) {
    if (tokens.Accept(kLOD)) {
        state.lod = tokens.ExpectInteger();
    } else if (tokens.Accept(kName)) {
        // Stored in upper case, as ParserState requires, so that names differing only in case
        // become equal.
        state.name = ToUpperString(tokens.ExpectString());
    } else if (tokens.Accept(kTags)) {
        ParseTags(tokens, state.tags);
    } else if (tokens.Accept(kBindChannels)) {
        ParseBindChannels(tokens, state.channels);
    } else {
        return ParseShadingCommand(tokens, state.render) || ParseOutputCommand(tokens, state.render);
    }
    return true;
}

TextureStage ParseTextureStage(TokenStream& tokens) {
    TextureStage stage;
    stage.texture = ParsePropertyName(tokens);
    // The block is optional. Its loop stops at the first token that begins no stage command, which
    // then has to be the closing brace.
    if (tokens.Accept('{')) {
        while (ParseStageCommand(tokens, stage)) continue;
        tokens.Expect('}');
    }
    return stage;
}

}  // namespace vexil::ShaderLang
