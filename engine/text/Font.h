#pragma once

#include <array>
#include <map>

#include "base/math/Rect.h"
#include "engine/object/NamedObject.h"
#include "engine/object/PPtr.h"

namespace vexil {

class Material;
class Texture;

/// A size and style other than a font's own, which 0 stands for. No font on this platform can honour one.
struct FontOverride {
    int32_t size = 0;
    int32_t style = 0;

    auto operator<=>(const FontOverride&) const = default;
};

/// One character of a font.
struct CharacterInfo {
    static constexpr uint32_t kNoIndex = ~0u;

    uint32_t index = kNoIndex;  ///< The character's code minus the font's start offset.
    Rectf uv{};
    Rectf vert{};     ///< From the pen, in font units. y runs upward, so one that hangs has a negative height.
    float width = 0;  ///< How far the pen moves on.

    // Not stored.
    FontOverride madeFor{};
    bool flipped = false;  ///< Its picture lies on its side in the texture, mirrored about the rising diagonal.

    static const char* GetTypeString() { return "CharacterInfo"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

enum class FontCase : int32_t {
    kDynamic = -2,  ///< Marks a font to be rendered at run time, which this platform cannot do: it has no characters.
    kAsWritten = 0,
    kUpper = 1,
    kLower = 2,
};

/// Changes only ASCII letters.
uint32_t ConvertCase(uint32_t character, FontCase conversion);

/// The stored description of a font.
struct FontData {
    using CharacterPair = std::pair<uint16_t, uint16_t>;

    int32_t asciiStartOffset = 0;  ///< Subtracted from each character's code.
    FontCase convertCase = FontCase::kAsWritten;
    float kerning = 1;  ///< Multiplies every advance.
    float lineSpacing = 0.1f;
    int32_t fontSize = 0;
    PPtr<Material> defaultMaterial;
    PPtr<Texture> texture;
    /// Extra advance between two characters, sorted by their low bytes taken as signed.
    std::vector<std::pair<CharacterPair, float>> kerningValues;

    /// A grid font's texture is divided into equal cells, each one font unit square.
    bool isGridFont = true;
    int32_t columnCount = 16;
    int32_t rowCount = 16;
    std::vector<std::pair<int32_t, float>> perCharacterKerning;  ///< The advance of a code, where it is not 1.

    /// Any other font lists its characters.
    std::vector<CharacterInfo> characterRects;

    // For dynamic fonts; only stored.
    std::vector<char> fontFile;
    std::vector<std::string> fontNames;
    float ascent = 0;
    uint32_t defaultStyle = 0;

    // The size that a dynamic font gives its texture; not stored.
    int32_t dynamicTextureWidth = 256;
    int32_t dynamicTextureHeight = 256;
};

/// A bitmap font: where each character lies in a texture, and how it moves the pen. For a character that it
/// lacks it shows U+FFFD, if it has that.
class Font final : public NamedObject {
    VEXIL_CLASS(Font, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr const char* kOverrideMessage =
        "Font size and style overrides are only supported for dynamic fonts.";

    static void CleanupClass();
    /// The built-in font; null if the built-in resources lack it.
    static Font* GetDefault();

    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    /// Changes take effect with the next `AwakeAfterLoad`.
    FontData& GetData() { return m_Data; }
    bool IsGridFont() const { return m_Data.isGridFont; }
    bool IsDynamic() const { return m_Data.convertCase == FontCase::kDynamic; }
    Material* GetDefaultMaterial() const;
    /// The picture of the characters: the font's own, or else that of its material.
    Texture* GetTexture() const;

    /// Whether a text can be drawn. Only a dynamic font without a texture says no.
    bool PrepareCharacters();

    /// The quad, the place in the texture and the whole advance of a character.
    CharacterInfo GetCharacterRenderInfo(uint32_t character, FontOverride wanted = {}) const;
    float GetCharacterWidth(uint32_t character, FontOverride wanted = {}) const;
    /// Added to the advance between two characters.
    float GetPairKerning(char16_t previous, char16_t next) const;
    float GetLineSpacing(int size = 0) const;
    /// The width in which tab sizes are counted.
    float GetTabUnitWidth() const;
    /// Font units for each pixel, at the font's natural size.
    float GetPixelScale() const;

private:
    uint32_t RemapCharacter(uint32_t character) const;
    CharacterInfo GetGridCell(uint32_t index) const;
    CharacterInfo FindCharacter(uint32_t index, FontOverride wanted) const;
    void CacheCharacterRects();
    /// Drops all characters and blanks the texture. False if there is none, or it cannot have the size.
    bool ResetDynamicFontTexture();

    FontData m_Data;

    // By character index; built on awakening.
    std::array<CharacterInfo, 256> m_CommonCharacters;
    std::map<std::pair<uint32_t, FontOverride>, CharacterInfo> m_OtherCharacters;
    std::map<uint32_t, float> m_GridAdvances;

    mutable bool m_HasReportedOverride = false;  ///< Once is enough: texts are laid out in every frame.
};

}  // namespace vexil
