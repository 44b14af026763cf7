/*
 * Reads the property block of a shader into a list of ParserProperty in text order. ParseProperty
 * takes name, description, type and default in turn. ParseType sets the kind, and ParseDefault
 * relies on it to choose what to read, so the type must come first. Both write to the same values
 * array: the limits of a range go in before its value.
 */
#include "engine/graphics/shader/language/Grammar.h"

namespace vexil::ShaderLang {
namespace {

using enum TokenKind;
using PropertyKind = ParserProperty::Kind;

/// What follows the opening parenthesis of three or four plain numbers.
std::array<float, 4> ParseVectorComponents(TokenStream& tokens) {
    // The fourth component is optional and stays 1: "(1, 0.5, 0)" gives 1, 0.5, 0, 1.
    std::array<float, 4> values = {0, 0, 0, 1};
    for (int i = 0; i < 3; ++i) {
        if (i > 0) tokens.Expect(',');
        values[i] = tokens.ExpectNumber();
    }
    if (tokens.Accept(',')) values[3] = tokens.ExpectNumber();
    tokens.Expect(')');
    return values;
}

bool ParseTextureOption(TokenStream& tokens, ParserTexEnv& texture) {
    if (tokens.Accept(kTexGen)) {
        texture.texGen = tokens.ExpectValue<TexGenMode>(kTexGenMode);
    } else if (tokens.Accept(kMatrix)) {
        texture.matrix = tokens.ExpectText(kBracketedName);
    } else {
        // These two are accepted so that the block goes on, but leave the record as it is; the
        // dimension stays the one given by the type.
        return tokens.Accept(kLightmapMode) || tokens.Accept(kTextureDimension);
    }
    return true;
}

void ParseType(TokenStream& tokens, ParserProperty& property) {
    if (tokens.Accept(kColor)) {
        property.kind = PropertyKind::kColor;
    } else if (tokens.Accept(kVector)) {
        property.kind = PropertyKind::kVector;
    } else if (tokens.Accept(kFloat)) {
        property.kind = PropertyKind::kFloat;
    } else if (tokens.Accept(kRange)) {
        property.kind = PropertyKind::kRange;
        tokens.Expect('(');
        // Slot 0 is left for the default, which ParseDefault reads later.
        property.values[1] = tokens.ExpectNumber();
        tokens.Expect(',');
        property.values[2] = tokens.ExpectNumber();
        tokens.Expect(')');
    } else {
        property.kind = PropertyKind::kTexture;
        property.texture.dimension = tokens.ExpectValue<TextureDimension>(kTextureDimension);
    }
}

void ParseDefault(TokenStream& tokens, ParserProperty& property) {
    // A Float that is given a vector becomes a vector.
    if (property.kind == PropertyKind::kFloat && !tokens.IsNext(kNumber)) property.kind = PropertyKind::kVector;

    // Switches on the kind as just adjusted, so a Float turned vector takes the parenthesised
    // form.
    switch (property.kind) {
        case PropertyKind::kColor:
        case PropertyKind::kVector:
            tokens.Expect('(');
            property.values = ParseVectorComponents(tokens);
            break;
        case PropertyKind::kFloat:
        // Writes slot 0 alone, which keeps the limits of a range: limits 0 and 10 with default 3
        // end as 3, 0, 10, 0.
        case PropertyKind::kRange: property.values[0] = tokens.ExpectNumber(); break;
        case PropertyKind::kTexture:
            property.texture.defaultTexture = tokens.ExpectString();
            // The option block may be missing; the options then keep the defaults of ParserTexEnv.
            if (tokens.Accept('{')) {
                while (ParseTextureOption(tokens, property.texture)) continue;
                tokens.Expect('}');
            }
            break;
    }
}

/// name ("description", type) = default
ParserProperty ParseProperty(TokenStream& tokens) {
    ParserProperty property;
    property.name = tokens.ExpectText(kIdentifier);
    tokens.Expect('(');
    property.description = tokens.ExpectString();
    tokens.Expect(',');
    ParseType(tokens, property);
    tokens.Expect(')');
    tokens.Expect('=');
    ParseDefault(tokens, property);
    return property;
}

}  // namespace

std::vector<ParserProperty> ParseProperties(TokenStream& tokens) {
    std::vector<ParserProperty> properties;
    // Empty braces give an empty list. Properties of the same name are both kept, as no names are
    // compared here.
    tokens.Expect('{');
    while (!tokens.Accept('}')) properties.push_back(ParseProperty(tokens));
    return properties;
}

}  // namespace vexil::ShaderLang
