/*
 * Turns a character code into a quad, a place in the texture and an advance. `AwakeAfterLoad`
 * builds the lookup tables from the stored `FontData`, so it has to run before any lookup and
 * again after a change to the data. A lookup then goes through `GetCharacterRenderInfo`, which
 * settles the override, remaps the code, and either computes a grid cell or searches the tables.
 * Dynamic fonts lose their characters on awakening and get a blank texture if they have one to
 * fill.
 */
#include "engine/text/Font.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "base/text/Unicode.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/object/DefineTransfer.h"
#include "engine/text/TextMesh.h"
#include "engine/text/TextMeshGenerator2.h"

namespace vexil {
namespace {

constexpr int kMaxDynamicTextureSide = 4096;
constexpr auto kMetaPerCharacterKerning = MetaFlags{0x40000};

PPtr<Font> gDefaultFont;

// Keeps the low byte of each character, as a signed number: 0xE9 becomes -23, and 0x41 and 0x141
// both become 65. The stored list is sorted by this key, so a different key here would break the
// binary search in `GetPairKerning`.
std::pair<int8_t, int8_t> GetKerningKey(FontData::CharacterPair characters) {
    return {static_cast<int8_t>(characters.first), static_cast<int8_t>(characters.second)};
}

/// Whether a character without a picture is missed. An accent that follows its letter is not, nor is the second half of
/// a surrogate pair: the first stands for both.
bool IsVisible(uint32_t character) {
    const auto isWithin = [character](uint32_t first, uint32_t last) {
        return character >= first && character <= last;
    };
    // First halves of surrogate pairs, 0xD800 to 0xDBFF, are not excluded, so a pair that the font
    // lacks shows one replacement character instead of two.
    return character > ' ' && !isWithin(0x7F, 0xA0) && character != 0xAD && !isWithin(0x300, 0x36F) &&
           !isWithin(0x2000, 0x200F) && !isWithin(0x2028, 0x202F) && !isWithin(0xDC00, 0xDFFF) &&
           !isWithin(0xFE00, 0xFE0F) && character != 0xFEFF;
}

}  // namespace

uint32_t ConvertCase(uint32_t character, FontCase conversion) {
    constexpr uint32_t kLastAscii = 0x7F;
    // The check has to precede the cast, which would cut a larger code down to its low byte: 0x141
    // would turn into 'A'.
    if (character > kLastAscii) return character;
    const auto byte = static_cast<char>(character);
    switch (conversion) {
        case FontCase::kUpper: return ToUpper(byte);
        case FontCase::kLower: return ToLower(byte);
        default: return character;
    }
}

template <class TransferFunction>
void CharacterInfo::Transfer(TransferFunction& transfer) {
    transfer.TransferAs(index, "index", "unsigned int");
    transfer.Transfer(uv, "uv");
    transfer.Transfer(vert, "vert");
    transfer.Transfer(width, "width");
}
VEXIL_INSTANTIATE_TRANSFER(CharacterInfo);

template <class TransferFunction>
void Font::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Data.asciiStartOffset, "m_AsciiStartOffset");
    transfer.Transfer(m_Data.columnCount, "m_FontCountX");
    transfer.Transfer(m_Data.rowCount, "m_FontCountY");
    transfer.Transfer(m_Data.kerning, "m_Kerning");
    transfer.Transfer(m_Data.lineSpacing, "m_LineSpacing");
    transfer.Transfer(m_Data.perCharacterKerning, "m_PerCharacterKerning", kMetaPerCharacterKerning);
    // Has to be transferred before the character list, because `IsDynamic` depends on it when a
    // file is read.
    transfer.Transfer(m_Data.convertCase, "m_ConvertCase");
    transfer.Transfer(m_Data.defaultMaterial, "m_DefaultMaterial");

    // A dynamic font's list goes through this throwaway vector: it is written empty, and when read
    // it is consumed and dropped, which keeps the fields after it in place.
    std::vector<CharacterInfo> unused;
    transfer.Transfer(IsDynamic() ? unused : m_Data.characterRects, "m_CharacterRects", kMetaHidden);
    transfer.Transfer(m_Data.texture, "m_Texture", kMetaHidden);
    transfer.TransferAs(m_Data.kerningValues, "m_KerningValues", "map", kMetaHidden);
    transfer.Transfer(m_Data.isGridFont, "m_GridFont", kMetaHidden);
    transfer.Align();
    transfer.Transfer(m_Data.fontFile, "m_FontData", kMetaHidden);

    // The file holds the size as a float but the font keeps an integer, so it passes through a
    // local that is copied back only on reading.
    auto storedSize = static_cast<float>(m_Data.fontSize);
    transfer.Transfer(storedSize, "m_FontSize", kMetaHidden);
    if constexpr (TransferFunction::kIsReading) m_Data.fontSize = SaturatingCast<int32_t>(storedSize);
    transfer.Transfer(m_Data.ascent, "m_Ascent", kMetaHidden);
    transfer.TransferAs(m_Data.defaultStyle, "m_DefaultStyle", "unsigned int", kMetaHidden);
    transfer.Transfer(m_Data.fontNames, "m_FontNames", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(Font)

void Font::CleanupClass() {
    gDefaultFont = nullptr;
    TextMeshGenerator2::ClearCache();
}

// Loads the font on first use, and again if the cached one is no longer loaded. After a failed
// load the next call tries again.
Font* Font::GetDefault() {
    if (!gDefaultFont.GetIfLoaded()) gDefaultFont = GetBuiltinResource<Font>("Arial.ttf");
    return gDefaultFont.GetIfLoaded();
}

// Restores only these six values. The texture, the material and the character lists stay, and so
// do the lookup tables until the next awakening.
void Font::Reset() {
    const FontData defaults;
    m_Data.kerning = defaults.kerning;
    m_Data.lineSpacing = defaults.lineSpacing;
    m_Data.asciiStartOffset = defaults.asciiStartOffset;
    m_Data.columnCount = defaults.columnCount;
    m_Data.rowCount = defaults.rowCount;
    m_Data.convertCase = defaults.convertCase;
}

void Font::AwakeAfterLoad(AwakeMode mode) {
    m_GridAdvances.clear();
    for (const auto& [character, advance] : m_Data.perCharacterKerning) {
        // Keyed by index, as `GetGridCell` looks it up: with a start offset of 32, code 65 is
        // filed under 33. If a code is listed twice, the first advance counts.
        m_GridAdvances.emplace(static_cast<uint32_t>(character) - m_Data.asciiStartOffset, advance);
    }
    if (IsDynamic()) {
        if (m_Data.fontNames.empty()) {
            LogError("Font does not contain font names!", GetInstanceID());
            m_Data.fontNames.push_back("Arial");
        }
        LogError("Dynamic Font Rendering is not supported on this platform!", GetInstanceID());
        // Empties the lookup tables through `CacheCharacterRects`, so both branches leave them
        // matching the data.
        ResetDynamicFontTexture();
    } else {
        CacheCharacterRects();
    }
    // Awakening for another reason than loading may mean changed metrics, so texts already laid
    // out are built anew.
    if (!IsLoadedFromFile(mode)) TextMesh::RebuildAllTextMeshes();
}

void Font::CacheCharacterRects() {
    m_CommonCharacters.fill({});
    m_OtherCharacters.clear();
    uint32_t position = 0;
    for (CharacterInfo& character : m_Data.characterRects) {
        // A character without an index takes its place in the list, so the third gets 2. The
        // number is written back into the data, and later awakenings keep it.
        if (character.index == CharacterInfo::kNoIndex) character.index = position;
        if (character.index < m_CommonCharacters.size() && character.madeFor == FontOverride{}) {
            m_CommonCharacters[character.index] = character;
        } else {
            // The array holds indices below 256 without an override; everything else comes here.
            // Among duplicates the first wins in this map, but the last wins in the array.
            m_OtherCharacters.emplace(std::pair(character.index, character.madeFor), character);
        }
        ++position;
    }
}

bool Font::ResetDynamicFontTexture() {
    m_Data.characterRects.clear();
    CacheCharacterRects();

    int32_t& width = m_Data.dynamicTextureWidth;
    int32_t& height = m_Data.dynamicTextureHeight;
    if (std::max(width, height) > kMaxDynamicTextureSide) {
        LogError(
            "Failed to generate dynamic font texture, because all the needed characters do not fit onto a single "
            "texture. Try using less text or a smaller font size.",
            GetInstanceID());
        // The sides are cut to the limit even though this call fails, so the next one tries with
        // 4096 by 4096.
        width = height = kMaxDynamicTextureSide;
        return false;
    }
    Texture2D* texture = ObjectCast<Texture2D>(m_Data.texture.Dereference());
    if (!texture || !texture->InitTexture(width, height, TextureFormat::kAlpha8)) return false;

    texture->MarkUnreloadable();
    texture->UpdateImageData();
    // Text generated earlier relied on the characters dropped above, so the generator's cache goes
    // with them.
    TextMeshGenerator2::ClearCache();
    return true;
}

bool Font::PrepareCharacters() {
    return !IsDynamic() || m_Data.texture.Dereference() || ResetDynamicFontTexture();
}

Material* Font::GetDefaultMaterial() const {
    return m_Data.defaultMaterial.Dereference();
}

Texture* Font::GetTexture() const {
    static const FastPropertyName kMainTexture("_MainTex");
    if (Texture* own = m_Data.texture.Dereference()) return own;
    const Material* material = GetDefaultMaterial();
    return material ? material->GetTexture(kMainTexture) : nullptr;
}

// Case conversion comes before the subtraction: in an upper-case font that starts at 32, 'a'
// becomes 65 and then 33. A code below the offset wraps to a huge index, which a font with listed
// characters does not find.
uint32_t Font::RemapCharacter(uint32_t character) const {
    return ConvertCase(character, m_Data.convertCase) - m_Data.asciiStartOffset;
}

// Counts cells from the top left, while v runs upward. In a 16 by 16 grid, index 33 is column 1 of
// row 2: left is 0.0625, top is 0.875 and the rectangle starts at v 0.8125. Counts below 1 are
// taken as 1 to avoid dividing by zero.
CharacterInfo Font::GetGridCell(uint32_t index) const {
    const uint32_t columns = std::max(m_Data.columnCount, 1);
    const float width = 1 / static_cast<float>(columns);
    const float height = 1 / static_cast<float>(std::max(m_Data.rowCount, 1));
    const float left = static_cast<int16_t>(index % columns) * width;
    const float top = 1 - static_cast<int16_t>(index / columns) * height;

    const auto advance = m_GridAdvances.find(index);
    return {.index = index,
            .uv = {left, top - height, width, height},
            .vert = {0, 0, 1, -1},
            .width = advance == m_GridAdvances.end() ? 1 : advance->second};
}

// A miss is an entry whose index is `kNoIndex`, both from an unfilled array slot and from the map.
CharacterInfo Font::FindCharacter(uint32_t index, FontOverride wanted) const {
    if (index < m_CommonCharacters.size() && wanted == FontOverride{}) return m_CommonCharacters[index];
    const auto found = m_OtherCharacters.find({index, wanted});
    return found == m_OtherCharacters.end() ? CharacterInfo{} : found->second;
}

CharacterInfo Font::GetCharacterRenderInfo(uint32_t character, FontOverride wanted) const {
    // Asking for the font's own size is no override; 0 lets it match the characters stored without
    // one.
    if (wanted.size == m_Data.fontSize) wanted.size = 0;
    if (wanted != FontOverride{} && !IsGridFont() && !IsDynamic()) {
        if (!std::exchange(m_HasReportedOverride, true)) LogError(kOverrideMessage, GetInstanceID());
        wanted = {};
    }

    const uint32_t index = RemapCharacter(character);
    CharacterInfo info = IsGridFont() ? GetGridCell(index) : FindCharacter(index, wanted);
    // Judged by the original code, not the remapped one. If the replacement is missing too, the
    // result stays empty with no advance.
    if (info.index == CharacterInfo::kNoIndex && IsVisible(character)) {
        info = FindCharacter(uint32_t{kReplacementCharacter} - m_Data.asciiStartOffset, {});
    }
    info.width *= m_Data.kerning;
    return info;
}

float Font::GetCharacterWidth(uint32_t character, FontOverride wanted) const {
    return GetCharacterRenderInfo(character, wanted).width;
}

float Font::GetPairKerning(char16_t previous, char16_t next) const {
    // The keys, by which the list is sorted, leave out half of each character.
    const FontData::CharacterPair characters = {previous, next};
    for (const auto& [pair, offset] :
         std::ranges::equal_range(m_Data.kerningValues, GetKerningKey(characters), {},
                                  [](const auto& value) { return GetKerningKey(value.first); })) {
        if (pair == characters) return offset;
    }
    return 0;
}

// Scales with the size for dynamic fonts: a spacing of 20 at size 16 becomes 40 at size 32.
float Font::GetLineSpacing(int size) const {
    // The characters of the others keep their size, whatever is asked for.
    if (!IsDynamic() || size == 0 || m_Data.fontSize == 0) return m_Data.lineSpacing;
    return static_cast<float>(size) * m_Data.lineSpacing / static_cast<float>(m_Data.fontSize);
}

float Font::GetTabUnitWidth() const {
    // A grid font uses the advance of its tab cell, so an entry for that code in
    // `perCharacterKerning` sets the tab unit.
    return GetCharacterWidth(IsGridFont() ? '\t' : ' ');
}

float Font::GetPixelScale() const {
    if (!IsGridFont()) return 1;

    const Texture* texture = GetTexture();
    if (!texture) {
        LogError("Unable to find texture for font", GetInstanceID());
        return 1;
    }
    // A texture 256 pixels wide with 16 columns has cells of 16 pixels, which gives 0.0625. The
    // lower bound of 1 covers textures narrower than their column count.
    const int cellWidth = texture->GetDataWidth() / std::max(m_Data.columnCount, 1);
    return 1 / static_cast<float>(std::max(cellWidth, 1));
}

}  // namespace vexil
