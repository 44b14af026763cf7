/*
 * Builds shaders from short texts, puts materials on them, draws a quad with pass 0 and compares
 * the centre pixel with an expected colour. The colours serve as labels: competing subshaders,
 * fallbacks and property values get different ones, so the pixel tells which was used. Where a
 * picture can't tell, the tests read the parsed shader, the shader lookup or the engine's log.
 * Several tests depend on the order of their steps, since they change a material or shader and
 * then draw it again.
 */
#include "engine/assets/TransferUtility.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/texture/Cubemap.h"
#include "tests/support/GraphicsFixture.h"

namespace vexil {
namespace {

using ShaderLang::kPathForward;
using ShaderLang::kPathLightmapped;
using ShaderLang::kPathVertexLit;

class Materials : public GraphicsFixture {
protected:
    ColorRGBA32 Draw(Material& material) {
        DrawQuad(*material.SetPass(0));
        return CentrePixel();
    }
    Shader& CreateShaderWithBody(const std::string& body, const std::string& name = "Mine") {
        return CreateShader("Shader \"" + name + "\" {" + body + "}");
    }
    // The stage multiplies a white texture by _Color, so a draw shows _Color itself until another
    // texture is set. _Aolor is as long as _Color and differs in one letter, which lets the write
    // and read test turn it into a second _Color by changing one byte.
    Material& CreateTinted() {
        return CreateMaterial(
            "SetTexture [_MainTex] { ConstantColor [_Color] combine texture * constant }",
            "_Color (\"\", Color) = (1, 1, 1) _Aolor (\"\", Color) = (0, 0, 0) _MainTex (\"\", 2D) = \"white\" {}");
    }

    const FastPropertyName color{"_Color"}, mainTex{"_MainTex"};
};

TEST_F(Materials, TheFirstRunnableSubShaderDrawsElseTheFallbackElseMagenta) {
    // Blue in the table below means that the fallback's pass 0 was drawn, green that UsePass took
    // the pass named base.
    CreateShaderWithBody("SubShader { Pass { Color (0, 0, 1) } Pass { Name \"base\" Color (0, 1, 0) } }", "Other/Path");
    // The extra text lands before the closing brace of the red pass. Text that begins with a
    // closing brace therefore ends that pass and opens a second one, as in the two LightMode
    // cases, where a program in the second pass doesn't stop the red one from being drawn.
    const auto red = [](const std::string& extra) {
        return "SubShader { Pass { Color (1, 0, 0) " + extra + " } } Fallback \"Other/Path\"";
    };
    const std::string program = "Program \"vp\" { SubProgram { \"!!GLES\" } }";
    std::string nineStages;
    for (int i = 0; i < 9; ++i) nineStages += "SetTexture [white] {}";

    // UsePass finds the pass as BASE but not as base, so the subshader with the lower-case name is
    // passed over for the red one after it. The fallback named %s%n must reach the log unchanged,
    // not be taken as a format.
    const std::pair<std::string, ColorRGBA32> cases[] = {
        {red(""), kRed},
        {red(program), kBlue},
        {red("Blend One One, One Zero"), kBlue},
        {red("Blend ConstantColor One"), kBlue},
        {red("SetTexture [white] { combine texture * primary + constant }"), kBlue},
        {red(nineStages), kBlue},
        {"Properties { _Sky (\"\", Cube) = \"\" }" + red("SetTexture [_Sky] {}"), kBlue},
        {red("} Pass { Tags { LightMode = ShadowCaster }" + program), kRed},
        {red("} Pass { Tags { LightMode = VertexLMRGBM }" + program), kRed},
        {"SubShader { UsePass \"Other/Path/BASE\" }", kGreen},
        {"SubShader { UsePass \"Other/Path/base\" }" + red(""), kRed},
        {"SubShader { Pass { " + program + " } } Fallback \"%s%n\"", kMagenta},
        {"SubShader { Pass { Colour } }", kMagenta},
    };
    for (const auto& [body, expected] : cases)
        EXPECT_EQ(Draw(Material::CreateMaterial(CreateShaderWithBody(body))), expected) << body;
    EXPECT_EQ(engine.log.Count("Unsupported: Mine\n"), 2);
    EXPECT_TRUE(engine.log.Contains("Shader 'Mine': fallback shader '%s%n' not found\n"));
    EXPECT_EQ(Draw(CreateObject<Material>()), kMagenta);
}

TEST_F(Materials, ShadersThatAreReadButNotAwakeCompileOnDemandEvenInACycle) {
    // Writing a shader and reading it back into itself leaves it loaded but not awake. AddShader
    // registers it by hand, so that the other shader's fallback name can find it.
    const auto read = [&](const std::string& name, const std::string& body) -> Shader& {
        Shader& shader = CreateObject<Shader>();
        shader.SetScriptText("Shader \"" + name + "\" {" + body + "}", true);
        std::vector<uint8_t> bytes;
        WriteObjectToVector(shader, bytes);
        ReadObjectFromVector(shader, bytes);
        GetScriptMapper()->AddShader(&shader, name);
        return shader;
    };
    Shader& first = read("A", "Fallback \"B\"");
    read("B", "SubShader { Pass { Color (0, 1, 0) } } Fallback \"A\"");
    // A has no subshader of its own and needs the one of B, which has not been woken and names A
    // as its fallback in turn. The search must end with B's green.
    first.AwakeAfterLoad(AwakeMode::kLoadedOnThread);
    EXPECT_EQ(Draw(Material::CreateMaterial(first)), kGreen);
}

TEST_F(Materials, EachPathTakesTheFirstSubShaderThatServesIt) {
    const std::string vertex = "SubShader { LOD 300 Pass { Lighting On } }";
    const std::string plain = "SubShader { Tags { Kind = Plain } Pass { } }";
    const std::string lightmapped = "SubShader { Pass { Tags { LightMode = vertexlm } } }";

    ShaderLang::IntShader shader = CreateShaderWithBody(vertex + plain + lightmapped).GetParsedShader();
    EXPECT_EQ(shader.GetSubShaderIndex(kPathVertexLit), 0);
    EXPECT_EQ(shader.GetSubShaderIndex(kPathLightmapped), 2);
    // While subshader 0 with its LOD of 300 is in play, the forward path gets no index. Once the
    // limit of 200 rules it out, the path gets subshader 1.
    EXPECT_EQ(shader.GetSubShaderIndex(kPathForward), std::nullopt);
    shader.SetMaximumLOD(200);
    EXPECT_EQ(shader.GetSubShaderIndex(kPathVertexLit), 1);
    EXPECT_EQ(shader.GetSubShaderIndex(kPathForward), 1);
    EXPECT_EQ(shader.GetTag(GetShaderTagID("Kind"), true), ShaderTagID::kNone);
    EXPECT_EQ(shader.GetTag(GetShaderTagID("Kind"), false), GetShaderTagID("Plain"));

    Shader& odd =
        CreateShaderWithBody("SubShader { Tags { Queue = GeometryX } Pass { Tags { LightMode = Deferred } } }");
    EXPECT_EQ(odd.GetParsedShader().GetRenderQueue(), 2000);
    EXPECT_TRUE(engine.log.Contains("Undefined Queue: 'GeometryX'"));
    EXPECT_TRUE(engine.log.Contains("Invalid lightMode: Deferred"));
}

TEST_F(Materials, AShaderTellsWhatItOffersToShadowsAndProjectors) {
    Shader& shader = CreateShaderWithBody(R"(SubShader { Tags { "IgnoreProjector" = "True" } Pass { } }
                                             SubShader { Pass { Name "Cast" Tags { LightMode = shadowCaster } } })");
    // The search goes on past the first subshader, which has no caster, and the case of the
    // LightMode value doesn't matter.
    const ShaderLang::Pass* caster = shader.FindPass(ShaderLang::LightMode::kShadowCaster);
    ASSERT_NE(caster, nullptr);
    EXPECT_EQ(caster->GetName(), "CAST");
    EXPECT_EQ(shader.FindPass(ShaderLang::LightMode::kShadowCollector), nullptr);
    EXPECT_TRUE(shader.GetParsedShader().IgnoresProjector());
}

TEST_F(Materials, ShadersAreFoundByNameOrFormerName) {
    const auto create = [&] { return &CreateShaderWithBody("SubShader { Pass {} }", "Specular"); };
    Shader* before = create();
    Shader* own = create();
    before->SetHideFlags(kHideFlagsEngineOwned);
    create()->SetHideFlags(kHideFlagsEngineOwned);
    // Three shaders share the name Specular. The one that the engine doesn't own is found,
    // although an engine-owned one was created before it and another after it.
    EXPECT_EQ(FindShader(" Glossy"), own);
    EXPECT_EQ(FindShader("Glossy"), nullptr);
}

TEST_F(Materials, SurviveWriteAndReadAndKeepTheFirstOfARepeatedName) {
    Material& source = CreateTinted();
    // Blue with its red component raised to 1 is (1, 0, 1). The offset moves the centre from u =
    // 0.5 to 0.25, onto the yellow texel, and yellow times that colour is red.
    source.SetColor(color, {0, 0, 1, 1});
    source.SetColorComponent(color, 0, 1);
    source.SetTexture(mainTex, &CreateTexture(2, 1, {{255, 255, 0, 255}, {0, 255, 255, 255}}));
    source.SetTexturePlacementComponent(mainTex, ShaderLang::TexturePlacement::kOffsetX, -0.25f);
    source.SetColor(FastPropertyName("_Undeclared"), ColorRGBAf::kWhite);

    std::vector<uint8_t> bytes;
    // The bytes now hold both names, and changing the letter after the underscore makes _Aolor a
    // repeated _Color with a black value. Equal lengths keep the rest of the layout intact.
    WriteObjectToVector(source, bytes);
    *(std::ranges::search(bytes, std::string_view("_Aolor")).begin() + 1) = 'C';
    Material& copy = CreateObject<Material>();
    ReadObjectFromVector(copy, bytes);
    copy.AwakeAfterLoad(AwakeMode::kLoaded);
    EXPECT_EQ(Draw(copy), kRed);
    EXPECT_FALSE(copy.HasProperty(FastPropertyName("_Undeclared")));

    Texture* picture = copy.GetTexture(mainTex);
    copy.SetTexture(mainTex, nullptr);
    copy.ReleaseProperties();
    copy.SetTexture(mainTex, picture);
    EXPECT_EQ(Draw(copy), kRed) << "a slot that is empty at first keeps its placement";
}

TEST_F(Materials, APrivateCopyIsMadeOncePerOwnerAndLeavesItsSourceAlone) {
    Material& shared = CreateTinted();
    shared.SetColor(color, {0, 0, 1, 1});
    shared.ReleaseProperties();  // As in one that has not been drawn yet.
    const Object& owner = engine.CreateGameObject();
    Material& own = Material::GetInstantiatedMaterial(&shared, &owner);
    EXPECT_EQ(own.GetName(), "Test (Instance)");
    EXPECT_EQ(&Material::GetInstantiatedMaterial(&own, &owner), &own);
    EXPECT_NE(&Material::GetInstantiatedMaterial(&own, &engine.CreateGameObject()), &own);

    // Thousands of copies of the owner can be drawn together, as they have one material until the owner's changes.
    Material& frozen = own.GetForCopiesOf(owner);
    EXPECT_EQ(&own.GetForCopiesOf(owner), &frozen);
    EXPECT_EQ(&shared.GetForCopiesOf(owner), &shared);

    // Blue plus full red is magenta, so here that colour is the owner's change and not a missing
    // shader. The frozen material was taken before the change and has to stay blue.
    own.SetColorComponent(color, 0, 1);
    EXPECT_EQ(Draw(own), kMagenta);
    EXPECT_EQ(Draw(shared), kBlue);
    EXPECT_EQ(Draw(frozen), kBlue);
    EXPECT_EQ(Draw(own.GetForCopiesOf(owner)), kMagenta);
}

TEST_F(Materials, FollowTheirShaderWhenItChangesOrGoes) {
    Material& material = CreateTinted();
    material.SetColor(color, {0, 1, 0, 1});
    // The new text declares red as the default of _Color, but the green set on the material must
    // win over it.
    material.GetShader().SetScriptText(
        "Shader \"New\" { Properties { _Color (\"\", Color) = (1, 0, 0) } SubShader { Tags { Queue = Transparent } "
        "Pass { Color [_Color] } } }");
    EXPECT_EQ(Draw(material), kGreen);
    EXPECT_EQ(material.GetRenderQueue(), 3000);

    Object::DeleteObject(&material.GetShader());
    EXPECT_EQ(Draw(material), kMagenta);
    EXPECT_EQ(FindShader("Test"), nullptr);
}

TEST_F(Materials, ATextureOfTheWrongDimensionIsReported) {
    CreateTinted().SetTexture(mainTex, &CreateObject<Cubemap>());
    EXPECT_TRUE(engine.log.Contains(
        "Error assigning cubemap texture to 2D texture property '_MainTex': Dimensions must match"));
}

}  // namespace
}  // namespace vexil
