/*
 * Takes shader text through the stages of the compiler without drawing: the scanner turns it into
 * tokens, the parser turns those into a ParserShader, and ParseAndCreateShader goes on to a
 * finished shader or a list of errors. Faults are gathered in ShaderErrors, and the tests compare
 * them as a line number with a message. One long text with many constructs serves both as parser
 * input and as raw material for random damage. The remaining tests cover render queues, property
 * names, keywords and program parameters, where names become numbers.
 */
#include <gmock/gmock.h>

#include <thread>

#include "base/math/XorshiftRandom.h"
#include "engine/graphics/shader/Shader.h"
#include "engine/graphics/shader/ShaderCompiler.h"
#include "engine/graphics/shader/language/Parser.h"
#include "engine/graphics/shader/language/Scanner.h"
#include "engine/graphics/shader/passes/GpuProgram.h"
#include "tests/base/CapturedLog.h"

namespace vexil::ShaderLang {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using enum TokenKind;

/// Uses every construct of the language once.
constexpr std::string_view kEverything = R"(Shader "All/Of it" {
    Properties {
        _Color ("Tint", Color) = (1, .5, 0)  _Dir ("Dir", Float) = (1, 2, 3, 4)  _Cut ("Cut", Range(-1, 2)) = 0.5
        _Env ("Env", Rect) = "gray" { TexGen SphereMap Matrix [_M] LightmapMode }  _Last ("Last", Cube) = ""
    }
    Category {
        Tags { "Queue" = "Overlay" }  Fog { Mode Linear Color [_Color] Range 1, [_Cut] Density 2 }
        SubShader {
            Tags { Queue = Geometry  Kind = A  Kind = B }  LOD 200.9  Name "base"
            Pass {
                Blend SrcAlpha OneMinusSrcAlpha, One One  Offset -1.5, -2.7  ColorMask RGB  Cull Front
                ZTest Always  ZWrite Off  AlphaTest Greater [_Cut]  Lighting On  ColorMaterial AmbientAndDiffuse
                Material { Diffuse (1, [_Cut], 0) Shininess 0.3 }  BindChannels { Bind "texcoord1", texcoord0 }
                Program "vp" { SubProgram "gles" { Keywords { "SPOT" "POINT" } Bind "vertex" Vertex
                    Vector 1 [_A] ConstBuffer "B" 64 Matrix 2 [_B] 3 BindCB "B" 0 SetTexture [_T] 2D "!!GLES" } }
                SetTexture [_Env] { constantColor [_Color] Matrix [_M] combine texture * constant }
            }
            GrabPass { Name "grab" Tags { A = B } }  UsePass "Other/BASE"  Pass { }
        }
        Dependency "Billboard" = "Other"
    }
    SubShader { Pass { } }  Fallback "Other", 1
})";

struct Lexeme {
    TokenKind kind;
    // For a number token this is ten times the number, cut to an integer, so that -.5 can be
    // written as -5 in the tables.
    int value = 0;
    bool operator==(const Lexeme&) const = default;
};

std::vector<Lexeme> Scan(std::string_view text) {
    ShaderErrors errors;
    Scanner scanner(text, errors);
    std::vector<Lexeme> tokens;
    // The end token stops the loop and isn't stored, so an empty list means that the text held no
    // tokens. Errors of the scanner are dropped here.
    for (Token token = scanner.Next(); token.kind != kEnd; token = scanner.Next()) {
        tokens.push_back({token.kind, token.kind == kNumber ? static_cast<int>(token.number * 10) : token.value});
    }
    return tokens;
}

std::vector<std::string> Messages(const ShaderErrors& errors) {
    std::vector<std::string> messages;
    for (const auto& entry : errors.GetEntries()) messages.push_back(std::to_string(entry.line) + ": " + entry.message);
    return messages;
}

std::string InPass(std::string_view commands) {
    return "Shader \"S\" { SubShader { Pass { " + std::string(commands) + " } } }";
}

TEST(Scanner, TakesTheLongestMatchOfItsState) {
    // What a word means depends on the keyword before it. ZTest turns True into a comparison for
    // one token, after which True is a plain switch again. A minus belongs to its number but a
    // plus does not, comments nest, and "texture alpha" is one source only with a single space.
    // The last case passes its length of 8, because a view made from the bare pointer would end at
    // the null character, which the scanner takes as the end of the text.
    const std::pair<std::string_view, std::vector<Lexeme>> cases[] = {
        {"pASS Passes /* a /* b */ */ // c", {{kPass}, {kIdentifier}}},
        {"-.5 +1. 1e5", {{kNumber, -5}, {kCharacter, '+'}, {kNumber, 10}, {kNumber, 10}, {kIdentifier}}},
        {"2Dx", {{kTextureDimension, 2}, {kIdentifier}}},
        {"[_A] [_B C]", {{kBracketedName}, {kCharacter, '['}, {kIdentifier}, {kIdentifier}, {kCharacter, ']'}}},
        {"ColorMask rgb ColorMask 0", {{kColorMask}, {kColorMaskValue, 14}, {kColorMask}, {kColorMaskValue, 0}}},
        {"ColorMask Off", {{kColorMask}, {kIdentifier}}},
        {"ZTest True ZTest Off True", {{kZTest}, {kComparison, 4}, {kZTest}, {kOff}, {kOn}}},
        {"Fog Off } Off", {{kFog}, {kFogMode, 0}, {kCharacter, '}'}, {kOff}}},
        {"ColorMaterial { x Emission", {{kColorMaterial}, {kColorMaterialMode, 1}}},
        {"One SetTexture One texture alpha texture  alpha",
         {{kBlendFactor, 1}, {kSetTexture}, {kOne}, {kCombinerSource, 5}, {kCombinerSource, 1}, {kIdentifier}}},
        {"Bind Color Color Bind ATTR15", {{kBind}, {kChannel, 2}, {kColor}, {kBind}, {kChannel, 28}}},
        {std::string_view("\" Pass\0\"", 8), {{kCharacter, '"'}, {kPass}}},
    };
    for (const auto& [text, tokens] : cases) EXPECT_THAT(Scan(text), ElementsAreArray(tokens)) << text;
}

TEST(Parser, BuildsCombinerWords) {
    // A stage with one expression uses it for both words, as the lerp and Quad cases show, while a
    // comma gives alpha its own. The highest byte follows the scale: 01 without one, 02 for Double
    // and 04 for Quad.
    const std::tuple<std::string_view, uint32_t, uint32_t> cases[] = {
        {"", 0x01010000, 0x01050004},
        {"combine texture * primary Double, texture", 0x02010103, 0x01050004},
        {"combine previous lerp(texture) constant", 0x01008102, 0x01008102},
        {"combine one - texture * previous + constant Quad", 0x0409A002, 0x0409A002},
        {"combine texture +- primary, texture - one - primary", 0x01010303, 0x0105040F},
    };
    for (const auto& [commands, color, alpha] : cases) {
        ParserShader shader;
        ShaderErrors errors;
        // The lines below index straight into the subshaders and passes, so a failed parse has to
        // end the test here.
        ASSERT_TRUE(ParseShader(InPass("SetTexture [_T] {" + std::string(commands) + "}"), GfxRenderer::kOpenGLES1,
                                shader, errors));
        const TextureStage& stage = std::get<ParserPass>(shader.subShaders[0].passes[0]).stages[0];
        EXPECT_EQ(stage.colorCombiner.GetBits(), color) << commands;
        EXPECT_EQ(stage.alphaCombiner.GetBits(), alpha) << commands;
    }
}

TEST(Parser, ReadsEveryConstructAndInheritsStateDownwardsOnly) {
    ParserShader shader;
    ShaderErrors errors;
    ASSERT_TRUE(ParseShader(kEverything, GfxRenderer::kOpenGLES2, shader, errors))
        << testing::PrintToString(Messages(errors));
    // A colour given with three numbers gets an alpha of 1.
    EXPECT_THAT(shader.properties[0].values, ElementsAre(1, 0.5f, 0, 1));
    // The text declares _Dir as Float, but its four numbers make it a vector.
    EXPECT_EQ(shader.properties[1].kind, ParserProperty::Kind::kVector);
    // The default of a Range comes first, then its two limits.
    EXPECT_THAT(shader.properties[2].values, ElementsAre(0.5f, -1, 2, 0));
    EXPECT_EQ(shader.properties[3].texture.texGen, TexGenMode::kSphereMap);
    EXPECT_EQ(shader.fallback, "Other");
    EXPECT_EQ(shader.dependencies.at(0).name, "Billboard");

    const ParserSubShader& first = shader.subShaders.at(0);
    EXPECT_EQ(FindShaderTag(first.tags, "QUEUE"), GetShaderTagID("overlay")) << "the outer block's tag wins";
    EXPECT_EQ(FindShaderTag(first.tags, "kind"), GetShaderTagID("B")) << "within a block the later pair wins";
    EXPECT_EQ(first.lod, 200);

    const auto& pass = std::get<ParserPass>(first.passes.at(0));
    // Offset -1.5, -2.7 is stored the other way round, and its second number is cut towards zero
    // to the integer -2.
    EXPECT_EQ(pass.state.render.raster, (GfxRasterState{CullMode::kFront, -2, -1.5f}));
    EXPECT_EQ(pass.state.render.blend,
              (GfxBlendState{BlendFactor::kSrcAlpha, BlendFactor::kOneMinusSrcAlpha, BlendFactor::kOne,
                             BlendFactor::kOne, 14, CompareFunction::kGreater}));
    const ParserSubProgram& program = pass.programs.vertex.value().subPrograms.at(0);
    // The keywords form a bit mask by index. SPOT has index 0 and sets the lowest bit, so the bit
    // for 8 belongs to POINT.
    EXPECT_EQ(program.keywords, 0b1001u);
    EXPECT_EQ(program.constantBuffers.at(0).parameters.matrices.at(0).size, 3);

    // GrabPass and UsePass take up places in the list too, which puts the empty pass at index 3.
    // It takes its name from the subshader and its fog from the Category, but nothing from the
    // first pass. The second subshader lies outside the Category and keeps the global fog.
    const auto& sibling = std::get<ParserPass>(first.passes.at(3));
    EXPECT_EQ(sibling.state.name, "BASE");
    EXPECT_EQ(sibling.state.render.fog.mode, FogMode::kLinear);
    EXPECT_EQ(sibling.state.render.blend, GfxBlendState());
    EXPECT_FALSE(sibling.programs.vertex);
    EXPECT_EQ(std::get<ParserPass>(shader.subShaders.at(1).passes[0]).state.render.fog.mode, FogMode::kGlobal);
}

TEST(ShaderCompiler, ReportsFaultsWithTheirLines) {
    // With 20000 open blocks the parser has to give up with an error of its own rather than
    // exhaust the stack.
    std::string deep = "Shader \"S\" {";
    for (int i = 0; i < 20000; ++i) deep += "Category {";
    const std::string none = "-1: No subshaders can run on this graphics card";

    const std::string syntax = "Parse error: syntax error at ";
    const std::pair<std::string, std::vector<std::string>> cases[] = {
        {"Shader \"two\nlines\" {\r\n Properties { } Subshade { } }",
         {"3: " + syntax + "'Subshade', expected '}', SubShader, Category, Fallback, Dependency"}},
        {InPass("#LINE 4 2\n SetTexture [_T] {} Cull Off"), {"42: " + syntax + "'Cull', expected SetTexture, '}'"}},
        {InPass("Tags { \"Queue\" = Transparent }"), {"1: " + syntax + "'Transparent', expected a text in quotes"}},
        {InPass("ZTest Nearer"),
         {"1: " + syntax +
          "'Nearer', expected Off, Never, Less, Equal, LEqual, Greater, NotEqual, GEqual, Always, True"}},
        {InPass("Fog { Density x }"), {"1: " + syntax + "'x', expected a number, a [_Property]"}},
        {InPass("SetTexture [_T] /* \n"),
         {"2: Parse error: Block comment not closed (EOF in comment)",
          "2: " + syntax + "the end of the text, expected '{', SetTexture, '}'"}},
        {InPass("\n#error failed\n"), {"2: failed"}},
        {InPass("") + "#error x", {"1: Parse error: #error not terminated"}},
        {deep, {"1: Parse error: memory exhausted"}},
        {InPass("BindChannels { Bind \"normal\", color\nBind \"what\", ATTR0 }"),
         {"1: Invalid channel binding (1 to 2): 'normal' does not fit there",
          "2: Invalid channel binding (-1 to 13): 'what' is no channel of a mesh"}},
        {InPass("Program \"vp\" {} Program \"vp\" {} Program \"x\" {}"),
         {"1: Shader program had errors", "1: Shader program of type 'vp' already exists"}},
        {InPass("Program \"fp\" { SubProgram { \"0123456789abc\" } }"),
         {none, "-1: Unrecognized program string: 0123456789 ..."}},
        {"Shader \"S\" { Fallback \"S\" }", {none, "0: can't fallback to the same shader name 'S'"}},
        {"Shader \"S\" { SubShader { UsePass \"/BASE\" } Fallback Off }",
         {"-1: UsePass: unable to separate shader/passname part in '/BASE'"}},
    };
    for (const auto& [text, messages] : cases) {
        const CompiledShader compiled = ParseAndCreateShader(text);
        // The text is cut to 80 characters because the nested case would otherwise fill the
        // output.
        EXPECT_FALSE(compiled.shader) << text.substr(0, 80);
        EXPECT_THAT(Messages(compiled.errors), ElementsAreArray(messages));
    }
    // A warning, unlike an error, still leaves a usable shader.
    EXPECT_TRUE(ParseAndCreateShader(InPass("#warning careful\n")).shader);
    EXPECT_THAT(Messages(ParseAndCreateShader(Shader::kDefaultText).errors), testing::IsEmpty());
}

TEST(ShaderCompiler, SurvivesMutatedTexts) {
    const CapturedLog quiet;
    // The fixed seed gives the same 3000 texts on each run, so a text that fails comes up again.
    XorshiftRandom random(1);
    for (int round = 0; round < 3000; ++round) {
        std::string text(kEverything);
        const size_t at = random.Next() % text.size();
        // Up to 11 characters from elsewhere in the text replace up to 11 at a random place, which
        // keeps most of the damage close to real syntax. In one round out of eight a single random
        // byte goes in instead.
        const std::string splice = text.substr(random.Next() % text.size(), random.Next() % 12);
        text.replace(at, random.Next() % 12,
                     round % 8 == 0 ? std::string(1, static_cast<char>(random.Next())) : splice);

        const CompiledShader compiled = ParseAndCreateShader(text);
        // Either outcome is fine, but a failure without a message is not.
        EXPECT_TRUE(compiled.shader || !compiled.errors.GetEntries().empty()) << text;
    }
}

TEST(ShaderErrors, OnlyKeptOnesOutlastAClearing) {
    ShaderErrors errors;
    errors.AddError("broken", 1);
    errors.Add({.line = 2, .message = "dated", .isWarning = true, .isKept = true});
    errors.ClearUnkept();
    // The entry that remains is a warning, so it doesn't count as an error.
    EXPECT_FALSE(errors.HasErrors());
    EXPECT_EQ(errors.GetEntries().size(), 1u);
}

TEST(RenderQueue, IsANameWithAnOffset) {
    EXPECT_EQ(ParseRenderQueue("Transparent+1"), 3001);
    EXPECT_EQ(ParseRenderQueue("transparent-10"), 2990);
    EXPECT_EQ(ParseRenderQueue("AlphaTest"), 2450);
    // The text after a known name must be an offset, so this isn't read as Geometry with something
    // left over.
    EXPECT_EQ(ParseRenderQueue("GeometryX"), std::nullopt);
}

TEST(PropertyNames, BuiltinsHaveFixedIDsAndOthersAreStableAcrossThreads) {
    // The two highest bits differ between these three built-in names. With the top bit set the ID
    // is negative as a signed integer, hence the casts in the next two checks.
    EXPECT_EQ(FastPropertyName("_Time").GetID(), 0x4000002A);
    EXPECT_EQ(static_cast<uint32_t>(FastPropertyName("vexil_World2Shadow2").GetID()), 0x80000004);
    EXPECT_EQ(static_cast<uint32_t>(FastPropertyName("bump").GetID()), 0xC0000007);
    EXPECT_EQ(GetPropertyNameString({}), "<noninit>");

    const auto internMany = [] {
        for (int i = 0; i < 500; ++i) {
            const std::string text = "_Name" + std::to_string(i);
            EXPECT_EQ(GetPropertyNameString(FastPropertyName(text)), text);
        }
    };
    // Both threads intern the same 500 names at once, and a name must give back its own text on
    // either. The jthread joins when it goes out of scope, so the test can't end before the loader
    // does.
    const std::jthread loader(internMany);
    internMany();
}

TEST(ShaderKeywords, ShareTheLastIndexOnceTheRegistryIsFull) {
    EXPECT_EQ(ShaderKeywords::GetIndex("SOFTPARTICLES_ON"), 14);
    // The seventeenth new name, EXTRA16, no longer gets an index of its own. SPOT, which was there
    // before, must keep its index 0.
    for (int i = 0; i < 17; ++i) ShaderKeywords::GetIndex("EXTRA" + std::to_string(i));
    EXPECT_EQ(ShaderKeywords::GetIndex("EXTRA16"), ShaderKeywords::kOverflowIndex);
    EXPECT_EQ(ShaderKeywords::GetIndex("SPOT"), 0);
}

TEST(GpuProgramParameters, LinkScaleOffsetsAndSetStateMatricesAside) {
    GpuProgramParameters parameters;
    // A vector is linked to a texture if it has four components and a texture name before _ST.
    // _Other_ST has three components and _ST has no name in front, so one link remains.
    parameters.AddVectorParam(0, 4, "_MainTex_ST");
    parameters.AddVectorParam(1, 3, "_Other_ST");
    parameters.AddVectorParam(2, 4, "_ST");
    parameters.AddMatrixParam(4, "_Object2World", 3, 4);
    ASSERT_EQ(parameters.scaleOffsetLinks.size(), 1u);
    EXPECT_EQ(parameters.scaleOffsetLinks[0].texture, FastPropertyName("_MainTex"));
    // _Object2World goes to a slot of stateMatrices instead of the general list, and the slot
    // keeps the index 4 it was given.
    EXPECT_TRUE(parameters.matrices.empty());
    EXPECT_EQ(parameters.stateMatrices[2].value().index, 4);
}

}  // namespace
}  // namespace vexil::ShaderLang
