#include "platform/overlay/SystemFont.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <map>
#include <string>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/Unicode.h"

namespace vexil {
namespace {

/// FreeType gives unhinted advances as 16.16 fixed-point numbers. Sixty-fourths of a pixel add up exactly in a float.
float ToAdvance(FT_Fixed advance) {
    return static_cast<float>(advance >> 10) / 64;
}

/// Fonts show a mark or a box for these, which only say where a line may break or how letters join.
bool IsInvisible(char16_t character) {
    return character == 0xAD || (character >= 0x200B && character <= 0x200F) || character == 0x2060 ||
           character == 0xFE0F || character == 0xFEFF;
}

/// Spaces of special widths, which the font lacks.
bool IsSpecialSpace(char16_t character) {
    return (character >= 0x2000 && character <= 0x200A) || character == 0x202F;
}

/// Renders each glyph the first time it is asked for. Without its file, all glyphs are empty.
class GlyphCache {
public:
    GlyphCache() {
        // A game carries a copy; tests and tools use the one that it was copied from.
        const std::string copy = GetAppBundlePath() + "/Data/SystemFont.ttf";
        const std::string path = IsFileCreated(copy) ? copy : VEXIL_SYSTEM_FONT;
        if (FT_Init_FreeType(&m_Library) != 0 || FT_New_Face(m_Library, path.c_str(), 0, &m_Face) != 0) {
            LogError("Could not open the font " + path);
        }
    }
    ~GlyphCache() { FT_Done_FreeType(m_Library); }

    const SystemGlyph& Get(char16_t character, int size) {
        const auto [entry, isNew] = m_Glyphs.try_emplace({character, size});
        if (isNew) entry->second = Render(character, size);
        return entry->second;
    }

private:
    SystemGlyph Render(char16_t character, int size) const {
        if (IsInvisible(character)) return {};
        if (IsSpecialSpace(character)) character = ' ';
        if (!m_Face || FT_Set_Pixel_Sizes(m_Face, 0, size) != 0) return {};
        if (FT_Load_Char(m_Face, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0) return {};

        const FT_GlyphSlotRec& slot = *m_Face->glyph;
        SystemGlyph glyph{.left = slot.bitmap_left,
                          .ascent = slot.bitmap_top,
                          .width = static_cast<int>(slot.bitmap.width),
                          .height = static_cast<int>(slot.bitmap.rows),
                          .advance = ToAdvance(slot.linearHoriAdvance),
                          .coverage = {}};
        for (int y = 0; y < glyph.height; ++y) {
            const uint8_t* row = slot.bitmap.buffer + y * slot.bitmap.pitch;
            glyph.coverage.insert(glyph.coverage.end(), row, row + glyph.width);
        }
        return glyph;
    }

    FT_Library m_Library = nullptr;  ///< Owns the face.
    FT_Face m_Face = nullptr;
    std::map<std::pair<char16_t, int>, SystemGlyph> m_Glyphs;
};

bool IsContinuationByte(char byte) {
    return (byte & 0xC0) == 0x80;
}

}  // namespace

std::vector<std::string_view> SplitCharacters(std::string_view text) {
    std::vector<std::string_view> characters;
    while (!text.empty()) {
        size_t length = 1;
        while (length < text.size() && IsContinuationByte(text[length])) ++length;
        characters.push_back(text.substr(0, length));
        text.remove_prefix(length);
    }
    return characters;
}

const SystemGlyph& GetSystemGlyph(std::string_view character, int size) {
    static GlyphCache cache;
    std::u16string units;
    const bool isOneUnit = ConvertUTF8toUTF16(character, units) && units.size() == 1;
    return cache.Get(isOneUnit ? units.front() : kReplacementCharacter, size);
}

float MeasureText(std::string_view text, int size) {
    float width = 0;
    for (const std::string_view character : SplitCharacters(text)) width += GetSystemGlyph(character, size).advance;
    return width;
}

}  // namespace vexil
