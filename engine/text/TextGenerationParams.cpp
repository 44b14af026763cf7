#include "engine/text/TextGenerationParams.h"

namespace vexil {
namespace {

/// The block of all lines; y is its top.
Rectf MeasureBlock(const TextGenerationParams& params) {
    float width = 0;
    int lineCount = 0;
    for (size_t start = 0; start < params.text.size(); ++lineCount) {
        const TextGenerationParams::Line line = params.MeasureLine(start);
        width = std::max(width, line.width);
        start = line.next;
    }
    const float height = static_cast<float>(lineCount) * params.GetLineHeight();
    const Vector2f anchor = GetAnchorFraction(params.anchor);
    return {-width * anchor.x, height * anchor.y, width, height};
}

AABB ToBounds(const Rectf& block, float z) {
    return AABB::FromMinMaxBox({{block.x, block.y - block.height, z}, {block.GetXMax(), block.y, z}});
}

/// Moves a pen through the text and leaves a quad at each character.
class Typesetter {
public:
    Typesetter(const TextGenerationParams& params, const Rectf& block, TextGeometry& geometry)
        : m_Params(params), m_Block(block), m_Geometry(geometry), m_Pen{block.x, block.y} {
        if (params.clipSize) m_Limit = m_Pen + *params.clipSize + Vector2f{1, 1};
    }

    void Run() {
        const std::u16string_view text = m_Params.text.substr(0, TextGeometry::kMaxQuads);
        for (size_t i = 0; i < text.size(); ++i) {
            if (i == 0 || text[i - 1] == '\n') AlignLine(i);

            const uint32_t character = ConvertCase(text[i], m_Params.convertCase);
            if (character == ' ') {
                AddBlank();
                m_Pen.x += m_Params.characterSize * m_Params.font.GetCharacterWidth(' ', m_Params.fontOverride);
            } else if (character == '\t') {
                m_Pen.x = m_Block.x + NextTabStop(m_Pen.x - m_Block.x, m_Params.tabWidth);
                AddBlank();
            } else if (character == '\n') {
                m_Pen = {m_Block.x, m_Pen.y - m_Params.GetLineHeight()};
                AddBlank();
                if (m_Pen.y < m_Params.GetLineHeight() - m_Limit.y) return;
            } else {
                if (i > 0) m_Pen.x += m_Params.characterSize * m_Params.font.GetPairKerning(text[i - 1], text[i]);
                if (m_Pen.x <= m_Limit.x) AddGlyph(character);
            }
        }
    }

private:
    float Snap(float value) const {
        return m_Params.pixelSnap && !m_Params.font.IsGridFont() ? RoundToPixel(value) : value;
    }

    Vector2f Snap(Vector2f point) const { return {Snap(point.x), Snap(point.y)}; }

    void AlignLine(size_t start) {
        if (m_Params.alignment != TextAlignment::kCenter && m_Params.alignment != TextAlignment::kRight) return;
        const float slack = m_Block.width - m_Params.MeasureLine(start).width;
        m_Pen.x += m_Params.alignment == TextAlignment::kCenter ? slack / 2 : slack;
    }

    void AddBlank() { m_Geometry.AddBlank(Snap(m_Pen), m_Params.offsetZ); }

    void AddGlyph(uint32_t character) {
        const CharacterInfo glyph = m_Params.font.GetCharacterRenderInfo(character, m_Params.fontOverride);
        const float scale = m_Params.characterSize;
        const Vector2f topLeft = m_Pen + Vector2f{glyph.vert.x, glyph.vert.y} * scale;
        const Vector2f bottomRight = topLeft + Vector2f{glyph.vert.width, glyph.vert.height} * scale;
        m_Geometry.AddGlyph(Snap(topLeft), Snap(bottomRight), m_Params.offsetZ, glyph);
        m_Pen.x = Snap(m_Pen.x + scale * (m_Params.letterSpacing + glyph.width));
    }

    const TextGenerationParams& m_Params;
    Rectf m_Block;
    TextGeometry& m_Geometry;
    Vector2f m_Pen;
    Vector2f m_Limit = {kInfinity, kInfinity};
};

}  // namespace

float TextGenerationParams::GetLineHeight() const {
    return lineSpacing * font.GetLineSpacing(fontOverride.size) * characterSize;
}

TextGenerationParams::Line TextGenerationParams::MeasureLine(size_t start) const {
    float width = 0;
    float blanks = 0;  // They count only once a glyph follows.
    size_t i = start;
    for (; i < text.size() && text[i] != '\n'; ++i) {
        if (text[i] == '\t') {
            if (tabWidth > 0) blanks += NextTabStop(width + blanks, tabWidth);
        } else if (text[i] == ' ') {
            blanks += font.GetCharacterWidth(' ', fontOverride);
        } else {
            width += (font.GetCharacterWidth(text[i], fontOverride) + blanks) * characterSize;
            blanks = 0;
        }
    }
    return {width, i + 1};
}

AABB TextGenerationParams::GetBounds() const {
    return ToBounds(MeasureBlock(*this), offsetZ);
}

AABB TextGenerationParams::Layout(TextGeometry& geometry) const {
    const Rectf block = MeasureBlock(*this);
    geometry.Clear();
    Typesetter(*this, block, geometry).Run();
    return ToBounds(block, offsetZ);
}

}  // namespace vexil
