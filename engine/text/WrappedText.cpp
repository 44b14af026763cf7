#include "engine/text/WrappedText.h"

namespace vexil {
namespace {

/// Sets characters along a line that starts at x = 0. A finished line is then moved into its alignment, and a word that
/// does not fit onto the next line.
class WordWrapper {
public:
    WordWrapper(const Font& font, const WrapSettings& settings) : m_Font(font), m_Settings(settings) {
        m_Text.lineHeight = RoundToPixel(font.GetLineSpacing(settings.fontOverride.size));
    }

    WrappedText Run(std::u16string_view text) && {
        for (size_t i = 0; i <= text.size(); ++i) {
            m_Text.cursorPositions.push_back(m_Pen);
            if (i == text.size() || text[i] == '\n') {
                AddLineEnd();
            } else if (text[i] == ' ') {
                AddSpace();
            } else if (text[i] == '\t') {
                AddTab();
            } else {
                if (i > 0) Advance(m_Font.GetPairKerning(text[i - 1], text[i]));
                AddGlyph(text[i]);
            }
        }
        const float left = -RoundToPixel(m_BlockWidth * GetAnchorFraction(m_Settings.anchor).x);
        m_Text.extent = {left, 0, RoundToPixel(m_BlockWidth), m_Pen.y};
        return std::move(m_Text);
    }

private:
    /// The characters so far, the current one included.
    size_t GetCount() const { return m_Text.cursorPositions.size(); }
    bool IsBeyondWrapWidth(float x) const { return m_Settings.wrapWidth > 0 && x > m_Settings.wrapWidth; }

    void AddLineEnd() {
        m_Text.geometry.AddBlank(m_Pen, 0);
        FinishLine(m_LineWidth, GetCount());
        m_Pen.x = m_LineWidth = 0;
        StartWord();
    }

    void AddSpace() {
        m_Text.geometry.AddBlank(m_Pen, 0);
        if (m_PendingSpace == 0) m_PreviousWordEndX = m_Pen.x;
        const float width = m_Font.GetCharacterWidth(' ', m_Settings.fontOverride);
        m_Pen.x += width;
        m_PendingSpace += width;
        StartWord();
    }

    void AddTab() {
        if (m_PendingSpace == 0) m_PreviousWordEndX = m_Pen.x;
        float stop = NextTabStop(m_Pen.x, m_Settings.tabSize);
        if (IsBeyondWrapWidth(stop)) {
            m_Text.geometry.AddBlank(m_Pen, 0);
            FinishLine(m_LineWidth, GetCount());
            stop = m_Settings.tabSize;
        } else {
            m_Text.geometry.AddBlank({stop, m_Pen.y}, 0);
        }
        m_Pen.x = m_LineWidth = stop;
        m_PendingSpace = 0;
        StartWord();
    }

    void AddGlyph(char16_t character) {
        const CharacterInfo glyph = m_Font.GetCharacterRenderInfo(character, m_Settings.fontOverride);
        const Vector2f topLeft = m_Pen + Vector2f{RoundToPixel(glyph.vert.x), -RoundToPixel(glyph.vert.y)};
        const Vector2f size = {RoundToPixel(glyph.vert.width), -RoundToPixel(glyph.vert.height)};
        m_Text.geometry.AddGlyph(topLeft, topLeft + size, 0, glyph);

        const float advance = RoundToPixel(glyph.width);
        // A long word may be too wide for the next line as well, and breaks there.
        while (m_Pen.x > 0 && IsBeyondWrapWidth(m_Pen.x + advance)) WrapWord();
        Advance(advance);
        m_LineWidth += m_PendingSpace;
        m_PendingSpace = 0;
    }

    void Advance(float distance) {
        m_Pen.x += distance;
        m_LineWidth += distance;
        m_WordWidth += distance;
    }

    /// The next character begins a word.
    void StartWord() {
        m_WordStart = GetCount();
        m_WordStartX = m_Pen.x;
        m_WordWidth = 0;
    }

    /// Takes the current word to a new line or, if it fills its line alone, only its last glyph.
    void WrapWord() {
        if (m_WordStart == m_LineStart) {
            m_WordStart = GetCount() - 1;
            m_WordWidth = 0;
            m_PreviousWordEndX = m_WordStartX = m_Pen.x;
        }
        FinishLine(m_PreviousWordEndX, m_WordStart);
        OffsetCharacters({-m_WordStartX, m_Text.lineHeight}, m_WordStart, GetCount());
        m_Pen.x -= m_WordStartX;
        m_WordStartX = 0;
        m_LineWidth = m_WordWidth;
    }

    /// Aligns the characters before `end` as a line of that width, and moves the pen down.
    void FinishLine(float width, size_t end) {
        const float anchor = GetAnchorFraction(m_Settings.anchor).x;
        const bool isCentred = anchor == 0.5f;
        OffsetCharacters({isCentred ? RoundToPixel(-width / 2) : -width * anchor, 0}, m_LineStart, end);

        m_BlockWidth = std::max(m_BlockWidth, width);
        m_Pen.y += m_Text.lineHeight;
        m_LineStart = end;
        m_PendingSpace = 0;
    }

    void OffsetCharacters(Vector2f offset, size_t first, size_t end) {
        for (size_t i = first; i < end; ++i) m_Text.cursorPositions[i] += offset;
        for (size_t i = 4 * first; i < 4 * end; ++i) m_Text.geometry.positions[i] += {offset.x, offset.y, 0};
    }

    const Font& m_Font;
    const WrapSettings& m_Settings;
    WrappedText m_Text;

    Vector2f m_Pen;
    float m_BlockWidth = 0;
    size_t m_LineStart = 0;
    float m_LineWidth = 0;     ///< Up to the last glyph or tab.
    float m_PendingSpace = 0;  ///< The spaces since then.
    size_t m_WordStart = 0;
    float m_WordStartX = 0;
    float m_WordWidth = 0;
    float m_PreviousWordEndX = 0;
};

}  // namespace

WrappedText WrapText(std::u16string_view text, const Font& font, const WrapSettings& settings) {
    return WordWrapper(font, settings).Run(TextGeometry::Cut(text, WrappedText::kMaxLength));
}

}  // namespace vexil
