/*
 * Draws vector pictures and fonts into pixels and stores both kinds as textures in the same way. A
 * picture of sharpness 1 is stored without mip maps, and its pixels wait in the library until
 * AddMipMaps asks for them. A font is built from the bottom up, since each step refers to an
 * earlier one: first the texture, then the material that shows it, then the font with a record for
 * each glyph.
 */
#include <algorithm>

#include "base/math/Rect.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/image/TextureFormat.h"
#include "tools/art/FontBaker.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

/// The device takes the mip level whose size is nearest to the screen's. Leaning toward the larger one keeps a picture
/// of sharpness 3 crisp at 2 and at 1.
constexpr float kMipBias = -0.25f;

// RGBA32 takes four bytes for a pixel, and another format only the alpha. Two pixels thus add 8
// bytes to a picture and 2 to a font's atlas.
void AppendPixels(const Picture& picture, TextureFormat format, std::vector<uint8_t>& bytes) {
    for (const ColorRGBA32 pixel : picture.pixels) {
        if (format == TextureFormat::kRGBA32) bytes.insert(bytes.end(), {pixel.r, pixel.g, pixel.b});
        bytes.push_back(pixel.a);
    }
}

// Replaces the whole image, so it can run again for a texture that was stored without mip maps.
// The picture is a copy, because the loop overwrites it with its smaller levels.
void StorePixels(Draft& texture, Picture picture, TextureFormat format, bool hasMipMaps) {
    std::vector<uint8_t> bytes;
    AppendPixels(picture, format, bytes);
    // Goes on until a level has a single pixel. A picture of 4 by 4 gives levels of 16, 4 and 1
    // pixels, which is 84 bytes in RGBA32. Halve must bring a long and narrow picture down to one
    // pixel too, or the loop would not end.
    while (hasMipMaps && picture.pixels.size() > 1) {
        picture = Halve(picture);
        AppendPixels(picture, format, bytes);
    }
    texture["m_MipMap"].Set(hasMipMaps);
    // Counts all levels together, and must come before the bytes are moved away.
    texture["m_CompleteImageSize"].Set(bytes.size());
    texture["image data"].Set(std::move(bytes));
}

void StorePicture(Draft& texture, const Picture& picture, TextureFormat format) {
    texture["m_Width"].Set(picture.width);
    texture["m_Height"].Set(picture.height);
    texture["m_TextureFormat"].Set(format);
    texture["m_IsReadable"].Set(false);
    texture["m_ImageCount"].Set(1);
    texture["m_TextureDimension"].Set(TextureDimension::k2D);
    texture["m_TextureSettings.m_MipBias"].Set(kMipBias);
    texture["m_TextureSettings.m_WrapMode"].Set(TextureWrapMode::kClamp);
    StorePixels(texture, picture, format, /*hasMipMaps=*/picture.sharpness > 1);
}

/// The pen stands at the top of the line.
void StoreGlyph(Field& record, const BakedFont::Glyph& glyph, const BakedFont& font) {
    const auto rect = [](auto... measures) { return Rectf{static_cast<float>(measures)...}; };
    // A glyph is measured in units, the atlas in pixels, with as many pixels to a unit as its
    // sharpness. An atlas 512 pixels wide at sharpness 2 is 256 units wide, so a glyph at x = 64
    // starts at 0.25.
    const double atlasWidth = static_cast<double>(font.atlas.width) / font.atlas.sharpness;
    const double atlasHeight = static_cast<double>(font.atlas.height) / font.atlas.sharpness;
    record["index"].Set(uint32_t{glyph.character});
    record["uv"].Set(
        rect(glyph.x / atlasWidth, glyph.y / atlasHeight, glyph.width / atlasWidth, glyph.height / atlasHeight));
    // Up is positive here, so the height is negative and the rectangle hangs down from its top
    // edge. With an ascent of 12, a glyph with its top at 10 and a height of 8 reaches from -2
    // down to -10.
    record["vert"].Set(rect(glyph.left, glyph.top - font.ascent, glyph.width, -glyph.height));
    record["width"].Set(glyph.advance);
}

Draft& AddFontMaterial(AssetLibrary& assets, const std::string& name, const std::string& place, const Draft& texture) {
    Draft& material = assets.Add(ClassID::kMaterial, name, place);
    // The shader goes by its file name here. If the library does not have it yet, at(0) throws.
    material["m_Shader"].Set(assets.Find("Font.shader", "Shader").at(0).draft->GetReference());
    Field& slot = material["m_SavedProperties.m_TexEnvs"].Append();
    slot["first"].Set(std::string("_MainTex"));
    slot["second.m_Texture"].Set(texture.GetReference());
    slot["second.m_Scale"].Set(std::pair(1.0f, 1.0f));
    return material;
}

}  // namespace

void ImportPictures(const ContentFolder& folder, AssetLibrary& assets) {
    for (const std::string& file : folder.ListFiles("pictures", ".svg")) {
        for (auto& [name, picture] : RasterizeSvg(file)) {
            Draft& texture = assets.Add(ClassID::kTexture2D, name, file);
            StorePicture(texture, picture, TextureFormat::kRGBA32);
            // Stored first, as the move empties the picture. The draft's address is the key by
            // which AddMipMaps finds the pixels again.
            if (picture.sharpness == 1) assets.picturesWithoutMipMaps.emplace(&texture, std::move(picture));
        }
    }
}

void AddMipMaps(Draft& texture, AssetLibrary& assets) {
    // Takes the pixels out of the library, so a second call for the same texture finds nothing and
    // changes nothing. They are freed at the end of this block.
    if (const auto node = assets.picturesWithoutMipMaps.extract(&texture)) {
        StorePixels(texture, node.mapped(), TextureFormat::kRGBA32, /*hasMipMaps=*/true);
    }
}

void ImportFonts(const ContentFolder& folder, AssetLibrary& assets) {
    for (const auto& [name, source] : folder.LoadDefinitions("fonts")) {
        source.AllowKeys({"file", "size", "sharpness"});
        const int size = source["size"].Integer();
        const SourceNode file = source["file"];
        // The sharpness may be left out, which means 1, and is rounded to a whole number: 1.6
        // becomes 2.
        const BakedFont baked =
            BakeFont(file.MakeScalar(folder.GetFullPath(file.Text())), size, RoundToInt(source.Number("sharpness", 1)));

        Draft& texture = assets.Add(ClassID::kTexture2D, name, source.GetPlace());
        StorePicture(texture, baked.atlas, TextureFormat::kAlpha8);

        Draft& font = assets.Add(ClassID::kFont, name, source.GetPlace());
        font["m_Texture"].Set(texture.GetReference());
        font["m_DefaultMaterial"].Set(AddFontMaterial(assets, name, source.GetPlace(), texture).GetReference());
        font["m_GridFont"].Set(false);
        font["m_FontSize"].Set(size);
        font["m_Ascent"].Set(baked.ascent);
        font["m_LineSpacing"].Set(baked.lineHeight);
        for (const BakedFont::Glyph& glyph : baked.glyphs) StoreGlyph(font["m_CharacterRects"].Append(), glyph, baked);
    }
}

}  // namespace vexil
