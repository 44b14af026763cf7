#include "tools/art/FontBaker.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H

#include <algorithm>
#include <bit>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text/Unicode.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

constexpr int64_t kLargestEm = 400;  ///< In texels. The atlas of a larger one is wider than devices take.
constexpr int kGap = 1;              ///< Keeps filtering from reading a neighbouring glyph.
constexpr ColorRGBA32 kClear{255, 255, 255, 0};

/// From the first character to the last.
struct Alphabet {
    char32_t first, last;
};
/// Latin but for the soft hyphen, which is not to be seen; Greek; Cyrillic.
constexpr Alphabet kAlphabets[] = {{' ', '~'}, {U'\u00A0', U'¬'}, {U'®', U'ž'}, {U'Ά', U'ώ'}, {U'Ѐ', U'џ'}};

/// What texts in these alphabets need beside them.
constexpr std::u32string_view kTypography = U"ȘșȚțҐґ–—‘’‚“”„•…‹›€№™";

/// A font of the system. Sources name it where Debian has it; other distributions have other folders for it.
std::string FindInstalledFont(const std::string& file) {
    const std::filesystem::path fonts = "/usr/share/fonts";
    if (!file.starts_with(fonts.string()) || std::filesystem::exists(file)) return file;
    const std::filesystem::path name = std::filesystem::path(file).filename();
    constexpr auto kReadable = std::filesystem::directory_options::skip_permission_denied;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(fonts, kReadable, ignored)) {
        if (entry.path().filename() == name) return entry.path();
    }
    return file;
}

/// A file of several weights opens with the one that it begins with, which may be as thin as a hair.
FT_Error ChooseRegularWeight(FT_Library library, FT_Face face) {
    constexpr FT_Fixed kRegularWeight = 400 << 16;
    FT_MM_Var* variations = nullptr;
    if (FT_Get_MM_Var(face, &variations)) return FT_Err_Ok;  // It has one only.
    std::vector<FT_Fixed> places;
    for (const FT_Var_Axis& axis : std::span(variations->axis, variations->num_axis)) {
        const bool isWeight = axis.tag == FT_MAKE_TAG('w', 'g', 'h', 't');
        places.push_back(isWeight ? std::clamp(kRegularWeight, axis.minimum, axis.maximum) : axis.def);
    }
    FT_Done_MM_Var(library, variations);
    return FT_Set_Var_Design_Coordinates(face, static_cast<FT_UInt>(places.size()), places.data());
}

int ToPixels(FT_Pos sixtyFourths, int sharpness) {
    return RoundToInt(static_cast<float>(sixtyFourths) / 64 / sharpness);
}

/// The whole pixels that enclose a rendered glyph, since text is laid out on those.
BakedFont::Glyph Enclose(char32_t character, const FT_GlyphSlotRec& slot, int sharpness) {
    const auto roundDown = [=](int texels) { return FloorToInt(static_cast<float>(texels) / sharpness); };
    const auto roundUp = [=](int texels) { return -roundDown(-texels); };
    const int left = roundDown(slot.bitmap_left);
    const int top = roundUp(slot.bitmap_top);
    return {.character = character,
            .width = roundUp(slot.bitmap_left + static_cast<int>(slot.bitmap.width)) - left,
            .height = top - roundDown(slot.bitmap_top - static_cast<int>(slot.bitmap.rows)),
            .left = left,
            .top = top,
            .advance = ToPixels(slot.advance.x, sharpness)};
}

/// From 0 to 255. Fonts may bring some sizes as drawings of one bit for each texel.
uint8_t ReadCoverage(const FT_Bitmap& bitmap, int row, int column) {
    const uint8_t* texels = bitmap.buffer + row * bitmap.pitch;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_MONO) return texels[column];
    return (texels[column / 8] << column % 8 & 0x80) != 0 ? 255 : 0;
}

/// Fills an atlas row by row, and makes it taller as needed.
class ShelfPacker {
public:
    explicit ShelfPacker(Picture& atlas) : m_Atlas(atlas) {}

    void Place(const FT_GlyphSlotRec& slot, BakedFont::Glyph& glyph) {
        const int sharpness = m_Atlas.sharpness;
        if ((m_X + glyph.width + kGap) * sharpness > m_Atlas.width) {
            m_X = kGap;
            m_Y = m_NextShelf;
        }
        glyph.x = m_X;
        glyph.y = m_Y;
        m_X += glyph.width + kGap;
        m_NextShelf = std::max(m_NextShelf, m_Y + glyph.height + kGap);

        m_Atlas.height = static_cast<int>(std::bit_ceil(static_cast<unsigned>(m_NextShelf * sharpness)));
        m_Atlas.pixels.resize(static_cast<size_t>(m_Atlas.width) * m_Atlas.height, kClear);

        const FT_Bitmap& bitmap = slot.bitmap;
        const int left = (glyph.x - glyph.left) * sharpness + slot.bitmap_left;
        const int top = (glyph.y + glyph.height - glyph.top) * sharpness + slot.bitmap_top;
        for (int row = 0; row < static_cast<int>(bitmap.rows); ++row) {
            for (int column = 0; column < static_cast<int>(bitmap.width); ++column) {
                m_Atlas.At(left + column, top - 1 - row).a = ReadCoverage(bitmap, row, column);
            }
        }
    }

private:
    Picture& m_Atlas;
    int m_X = kGap;
    int m_Y = kGap;
    int m_NextShelf = kGap;
};

}  // namespace

BakedFont BakeFont(const SourceNode& file, int size, int sharpness) {
    FT_Library library = nullptr;
    FT_Init_FreeType(&library);
    const std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> owner(library, &FT_Done_FreeType);

    FT_Face face = nullptr;
    if (size <= 0 || sharpness <= 0 || int64_t{size} * sharpness > kLargestEm ||
        FT_New_Face(library, FindInstalledFont(file.Text()).c_str(), 0, &face) || ChooseRegularWeight(library, face) ||
        FT_Set_Pixel_Sizes(face, 0, size * sharpness)) {
        file.Fail("'" + file.Text() + "' cannot be loaded as a font of size " + std::to_string(size));
    }

    BakedFont font{.ascent = ToPixels(face->size->metrics.ascender, sharpness),
                   .lineHeight = ToPixels(face->size->metrics.height, sharpness)};
    constexpr unsigned kEmsPerRow = 16;
    font.atlas.width = static_cast<int>(std::bit_ceil(kEmsPerRow * size * sharpness));
    font.atlas.sharpness = sharpness;
    ShelfPacker packer(font.atlas);

    const auto bake = [&](char32_t character, FT_UInt glyphIndex) {
        if (FT_Load_Glyph(face, glyphIndex, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT)) return;
        BakedFont::Glyph glyph = Enclose(character, *face->glyph, sharpness);
        packer.Place(*face->glyph, glyph);
        font.glyphs.push_back(glyph);
    };
    const auto bakeIfThere = [&](char32_t character) {
        if (const FT_UInt glyphIndex = FT_Get_Char_Index(face, character)) bake(character, glyphIndex);
    };
    for (const auto [first, last] : kAlphabets) {
        for (char32_t character = first; character <= last; ++character) bakeIfThere(character);
    }
    for (const char32_t character : kTypography) bakeIfThere(character);
    bake(kReplacementCharacter, 0);
    return font;
}

}  // namespace vexil
