#include <algorithm>
#include <bit>

#include "base/math/Rect.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/image/TextureFormat.h"
#include "tools/art/FontBaker.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

/// Half the size. Colours are weighted by alpha, so that what is transparent does not darken the edges.
Picture Halve(const Picture& source) {
    Picture half{std::max(source.width / 2, 1), std::max(source.height / 2, 1), {}};
    for (int y = 0; y < half.height; ++y) {
        for (int x = 0; x < half.width; ++x) {
            int red = 0, green = 0, blue = 0, alpha = 0, weights = 0;
            for (const auto& [dx, dy] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) {
                const ColorRGBA32 pixel =
                    source.At(std::min(2 * x + dx, source.width - 1), std::min(2 * y + dy, source.height - 1));
                const int weight = pixel.a + 1;
                red += pixel.r * weight;
                green += pixel.g * weight;
                blue += pixel.b * weight;
                alpha += pixel.a;
                weights += weight;
            }
            half.pixels.push_back(
                {uint8_t(red / weights), uint8_t(green / weights), uint8_t(blue / weights), uint8_t(alpha / 4)});
        }
    }
    return half;
}

void AppendPixels(const Picture& picture, TextureFormat format, std::vector<uint8_t>& bytes) {
    for (const ColorRGBA32 pixel : picture.pixels) {
        if (format == TextureFormat::kRGBA32) bytes.insert(bytes.end(), {pixel.r, pixel.g, pixel.b});
        bytes.push_back(pixel.a);
    }
}

void StorePicture(Draft& texture, Picture picture, TextureFormat format, bool hasMipMaps) {
    texture["m_Width"].Set(picture.width);
    texture["m_Height"].Set(picture.height);
    texture["m_TextureFormat"].Set(format);
    texture["m_MipMap"].Set(hasMipMaps);
    texture["m_IsReadable"].Set(false);
    texture["m_ImageCount"].Set(1);
    texture["m_TextureDimension"].Set(TextureDimension::k2D);
    texture["m_TextureSettings.m_WrapMode"].Set(TextureWrapMode::kClamp);

    std::vector<uint8_t> bytes;
    AppendPixels(picture, format, bytes);
    while (hasMipMaps && picture.pixels.size() > 1) {
        picture = Halve(picture);
        AppendPixels(picture, format, bytes);
    }
    texture["m_CompleteImageSize"].Set(bytes.size());
    texture["image data"].Set(std::move(bytes));
}

void AddTexture(AssetLibrary& assets, const std::string& name, const std::string& file, Picture picture,
                const std::vector<std::string>& mipMapped) {
    const bool hasMipMaps =
        std::ranges::any_of(mipMapped, [&](auto& pattern) { return MatchesPattern(name, pattern); });
    if (hasMipMaps && !std::has_single_bit(picture.pixels.size())) {
        throw SourceError(file + ": the sides of '" + name + "' must be powers of two for mip maps");
    }
    StorePicture(assets.Add(ClassID::kTexture2D, name, file), std::move(picture), TextureFormat::kRGBA32, hasMipMaps);
}

/// The pen stands at the top of the line.
void StoreGlyph(Field& record, const BakedFont::Glyph& glyph, const BakedFont& font) {
    const auto rect = [](auto... measures) { return Rectf{static_cast<float>(measures)...}; };
    const double atlasWidth = font.atlas.width;
    const double atlasHeight = font.atlas.height;
    record["index"].Set(uint32_t{glyph.character});
    record["uv"].Set(
        rect(glyph.x / atlasWidth, glyph.y / atlasHeight, glyph.width / atlasWidth, glyph.height / atlasHeight));
    record["vert"].Set(rect(glyph.left, glyph.top - font.ascent, glyph.width, -glyph.height));
    record["width"].Set(glyph.advance);
}

Draft& AddFontMaterial(AssetLibrary& assets, const std::string& name, const std::string& place, const Draft& texture) {
    Draft& material = assets.Add(ClassID::kMaterial, name, place);
    material["m_Shader"].Set(assets.Find("Font.shader", "Shader").at(0).draft->GetReference());
    Field& slot = material["m_SavedProperties.m_TexEnvs"].Append();
    slot["first"].Set(std::string("_MainTex"));
    slot["second.m_Texture"].Set(texture.GetReference());
    slot["second.m_Scale"].Set(std::pair(1.0f, 1.0f));
    return material;
}

}  // namespace

void ImportPictures(const ContentFolder& folder, const std::vector<std::string>& mipMapped, AssetLibrary& assets) {
    for (const std::string& file : folder.ListFiles("pictures", ".svg")) {
        for (const std::string& symbol : ListSvgSymbols(file)) {
            AddTexture(assets, symbol, file, RasterizeSvg(file, symbol), mipMapped);
        }
    }
}

void ImportFonts(const ContentFolder& folder, AssetLibrary& assets) {
    for (const auto& [name, source] : folder.LoadDefinitions("fonts")) {
        source.AllowKeys({"file", "size"});
        const int size = source["size"].Integer();
        const BakedFont baked = BakeFont(source["file"], size);

        Draft& texture = assets.Add(ClassID::kTexture2D, name, source.GetPlace());
        StorePicture(texture, baked.atlas, TextureFormat::kAlpha8, /*hasMipMaps=*/false);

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
