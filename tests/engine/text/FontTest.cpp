/*
 * Checks which part of the texture, which width and which kerning a font gives for a character.
 * Three kinds are covered: grid fonts, which compute a cell from the character code; fonts with
 * stored rectangles; and dynamic fonts, which cannot draw characters here. Tests change the data
 * through GetData and, where characters or case conversion are concerned, call AwakeAfterLoad
 * before they ask again.
 */
#include <gtest/gtest.h>

#include "engine/assets/TransferUtility.h"
#include "engine/graphics/GraphicsClasses.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "tests/support/TestEngine.h"
#include "tests/support/TestFont.h"

namespace vexil {
namespace {

class FontTest : public testing::Test {
protected:
    // The classes are registered by the function that the engine is given, before a test creates
    // its first font.
    TestEngine engine{[] {
        UseGraphicsClasses();
        UseClass<Font>();
    }};
};

TEST_F(FontTest, AGridFontCountsCellsFromTheTopLeft) {
    Font& font = CreateObject<Font>();
    // The grid has 16 by 16 cells. 'A' is 65 = 4 * 16 + 1, so it lies in column 1 of row 4 from
    // the top. Texture coordinates start at the bottom, hence y = 1 - 5 / 16 = 0.6875.
    EXPECT_EQ(font.GetCharacterRenderInfo('A').uv, (Rectf{0.0625f, 0.6875f, 0.0625f, 0.0625f}));

    FontData& data = font.GetData();
    data.asciiStartOffset = 32;
    data.convertCase = FontCase::kUpper;
    data.kerning = 2;
    data.perCharacterKerning = {{'I', 0.25f}, {'I', 9.0f}};
    font.AwakeAfterLoad(AwakeMode::kDefault);
    // 'a' is looked up as 'A', and 65 - 32 = 33 = 2 * 16 + 1 is in row 2: y = 1 - 3 / 16 = 0.8125.
    EXPECT_EQ(font.GetCharacterRenderInfo('a').uv, (Rectf{0.0625f, 0.8125f, 0.0625f, 0.0625f}));
    // The first of two entries for the same character counts: 2 * 0.25 = 0.5. A character without
    // an entry has the full 2.
    EXPECT_EQ(font.GetCharacterWidth('i'), 0.5f);
    EXPECT_EQ(font.GetCharacterWidth('m'), 2);
}

TEST_F(FontTest, AGridFontsPixelScaleFollowsItsTexture) {
    Font& font = CreateObject<Font>();
    EXPECT_EQ(font.GetPixelScale(), 1);
    EXPECT_TRUE(engine.log.Contains("Unable to find texture for font"));

    Texture2D& texture = CreateObject<Texture2D>();
    texture.InitTexture(256, 256, TextureFormat::kAlpha8);
    font.GetData().texture = &texture;
    // A cell is 256 / 16 = 16 pixels wide, and the scale is its inverse.
    EXPECT_EQ(font.GetPixelScale(), 1.0f / 16);

    // Counts of zero are treated as one, so the whole texture is a single cell of 256 pixels and
    // nothing is divided by zero.
    font.GetData().columnCount = font.GetData().rowCount = 0;
    EXPECT_EQ(font.GetPixelScale(), 1.0f / 256);
    EXPECT_EQ(font.GetCharacterRenderInfo(0).uv, (Rectf{0, 0, 1, 1}));
    EXPECT_EQ(font.GetLineSpacing(20), font.GetLineSpacing());
}

TEST_F(FontTest, AStoredFontFindsItsCharactersAndKerning) {
    Font& source = CreateTestFont();
    source.GetData().characterRects.push_back({.index = 0x20AC, .width = 7});
    // The test font has an 'A' of width 10 already; the later entry replaces it.
    source.GetData().characterRects.push_back({.index = 'A', .width = 3});
    source.GetData().kerningValues = {{{0xE9, 'a'}, 1.0f}, {{'A', 'T'}, 2.0f}, {{'A', 'V'}, 3.0f}};
    Font& font = CreateObject<Font>();
    CopySerialized(source, font);

    // The last character directly follows the euro sign in Unicode, so a search must not settle
    // for a neighbour.
    for (const auto& [character, width] : {std::pair{U'€', 7}, {U'A', 3}, {U'B', 10}, {U'#', 0}, {U'₭', 0}}) {
        EXPECT_EQ(font.GetCharacterWidth(character), width) << static_cast<int>(character);
    }
    // The replacement character, which from now on stands in for visible characters that the font
    // does not have. Only the first half of an emoji gets it, so that the emoji shows one sign and
    // not two.
    font.GetData().characterRects.push_back({.index = 0xFFFD, .width = 4});
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    // A letter, both halves of an emoji, an accent, and two that are never seen.
    for (const auto& [character, width] :
         {std::pair{U'Ж', 4}, {0xD83D, 4}, {0xDE00, 0}, {0x301, 0}, {U'\r', 0}, {0x200B, 0}}) {
        EXPECT_EQ(font.GetCharacterWidth(character), width) << static_cast<int>(character);
    }
    EXPECT_EQ(font.GetPairKerning(0xE9, 'a'), 1);
    EXPECT_EQ(font.GetPairKerning('A', 'V'), 3);
    // 'U' lies between the two stored partners of 'A' and must not get the kerning of either.
    EXPECT_EQ(font.GetPairKerning('A', 'U'), 0);
    EXPECT_EQ(font.GetPairKerning(u'с', u'і'), 0) << "Cyrillic, with the low bytes of A and V";
}

TEST_F(FontTest, OnlyTheLettersOfAsciiChangeCase) {
    for (const auto& [from, upper, lower] :
         {std::tuple{U'a', U'A', U'a'}, {U'Z', U'Z', U'z'}, {U'é', U'é', U'é'}, {U'ы', U'ы', U'ы'}}) {
        EXPECT_EQ(ConvertCase(from, FontCase::kUpper), upper);
        EXPECT_EQ(ConvertCase(from, FontCase::kLower), lower);
    }
}

TEST_F(FontTest, AnotherSizeIsReportedAndIgnored) {
    Font& font = CreateTestFont();
    font.GetData().characterRects.push_back({.index = 'A', .width = 3, .madeFor = {.size = 14}});
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    EXPECT_EQ(font.GetCharacterWidth('A', {.size = 12}), 10);
    EXPECT_EQ(engine.log.Text(), "");
    // There is a rectangle for exactly this size, with width 3, but the answer stays 10 and the
    // request is logged. The request for size 12 before it logged nothing.
    EXPECT_EQ(font.GetCharacterWidth('A', {.size = 14}), 10);
    EXPECT_EQ(engine.log.Count(Font::kOverrideMessage), 1);
    EXPECT_EQ(font.GetLineSpacing(24), font.GetLineSpacing());
}

TEST_F(FontTest, ADynamicFontSaysItCannotWorkAndHasNoCharacters) {
    Font& font = CreateTestFont();
    font.GetData().convertCase = FontCase::kDynamic;
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    // The font has been awoken twice: the lack of names is told once, the lack of support each
    // time.
    EXPECT_EQ(engine.log.Count("Font does not contain font names!"), 1);
    EXPECT_EQ(engine.log.Count("Dynamic Font Rendering is not supported on this platform!"), 2);
    // The rectangles that the test font brought along are not used once it is dynamic.
    EXPECT_EQ(font.GetCharacterWidth('A'), 0);
    EXPECT_FALSE(font.PrepareCharacters());
}

TEST_F(FontTest, ADynamicFontBlanksItsTextureUnlessThatWouldBeTooLarge) {
    Texture2D& texture = CreateObject<Texture2D>();
    Font& font = CreateTestFont();
    FontData& data = font.GetData();
    data.convertCase = FontCase::kDynamic;
    data.texture = &texture;
    data.dynamicTextureHeight = 64;
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    EXPECT_TRUE(font.PrepareCharacters());
    // The texture now has 256 by 64 pixels of one byte each, all of them zero.
    EXPECT_EQ(std::ranges::count(texture.GetImageData(), 0), 256 * 64);

    data.dynamicTextureWidth = 4097;
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    EXPECT_TRUE(engine.log.Contains("Failed to generate dynamic font texture"));
    // The height in the data has grown to 4096 in the attempt, while the texture keeps the 64 rows
    // it had.
    EXPECT_EQ(std::pair(data.dynamicTextureHeight, texture.GetDataHeight()), std::pair(4096, 64));
}

TEST_F(FontTest, WithoutATextureOfItsOwnItShowsThatOfItsMaterial) {
    Shader& shader = CreateObject<Shader>();
    // The shader has to declare _MainTex, so that the material has a property to put the texture
    // in.
    shader.SetScriptText(R"(Shader "" { Properties { _MainTex ("", 2D) = "" {} } SubShader { Pass {} } })");
    Material& material = Material::CreateMaterial(shader);
    Texture2D& texture = CreateObject<Texture2D>();
    texture.InitTexture(4, 4, TextureFormat::kAlpha8);
    material.SetTexture(FastPropertyName("_MainTex"), &texture);
    Font& font = CreateTestFont();
    font.GetData().defaultMaterial = &material;
    EXPECT_EQ(font.GetTexture(), &texture);
}

}  // namespace
}  // namespace vexil
