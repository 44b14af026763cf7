/*
 * Lays out text in two passes that share `MovePen`. The first measures every line to find the
 * block, which the anchor then places about the origin; the second walks the characters and adds
 * blanks and glyph quads to a `TextGeometry`. Measuring has to come first, because centred and
 * right-aligned lines start at a distance that depends on the widest line. `GetBounds` runs the
 * first pass alone and so gives the same box as `Layout`.
 */
#include "engine/text/TextGenerationParams.h"

namespace vexil {
namespace {

/// The block of all lines; y is its top.
Rectf MeasureBlock(const TextGenerationParams& params) {
    float width = 0;
    int lineCount = 0;
    // Each line starts just after a line feed, so "a\n\nb" counts three lines, the middle one
    // empty. An empty text has none and gives a block of no size.
    for (size_t start = 0; start < params.text.size(); ++lineCount) {
        const TextGenerationParams::Line line = params.MeasureLine(start);
        width = std::max(width, line.width);
        start = line.next;
    }
    const float height = static_cast<float>(lineCount) * params.GetLineHeight();
    const Vector2f anchor = GetAnchorFraction(params.anchor);
    // With an anchor fraction of 0.5 each way, a block 10 wide and 4 high gets x -5 and top 2, and
    // so reaches down to -2.
    return {-width * anchor.x, height * anchor.y, width, height};
}

AABB ToBounds(const Rectf& block, float z) {
    return AABB::FromMinMaxBox({{block.x, block.y - block.height, z}, {block.GetXMax(), block.y, z}});
}

bool IsBlank(char16_t unit) {
    return unit == ' ' || unit == '\t';
}

/// How a pen passes one character. Distances are from the start of its line.
struct PenStep {
    float x;  ///< Where the character stands.
    float next;
    CharacterInfo glyph;  ///< Not for a blank.
};

/// Both measuring and drawing go by this, so that they agree.
PenStep MovePen(const TextGenerationParams& params, size_t index, float x) {
    const char16_t unit = params.text[index];
    const float scale = params.characterSize;
    if (unit == '\t') {
        const float stop = NextTabStop(x, params.tabWidth);
        // A tab only jumps to the stop. Like a space, it takes no pair kerning or letter spacing,
        // and its end is not rounded.
        return {stop, stop, {}};
    }
    if (unit == ' ') return {x, x + scale * params.font.GetCharacterWidth(' ', params.fontOverride), {}};

    // Kerning moves the glyph itself, and pairs are looked up as written, before case conversion.
    // At scale 1, from x 10 with kerning -1 and width 7.4, the glyph stands at 9 and the pen goes
    // on to 16.4, or 16 when snapping.
    if (index > 0) x += scale * params.font.GetPairKerning(params.text[index - 1], unit);
    const CharacterInfo glyph =
        params.font.GetCharacterRenderInfo(ConvertCase(unit, params.convertCase), params.fontOverride);
    const float next = x + scale * (params.letterSpacing + glyph.width);
    return {x, params.SnapsToPixels() ? RoundToPixel(next) : next, glyph};
}

/// Leaves a quad at each character.
class Typesetter {
public:
    Typesetter(const TextGenerationParams& params, const Rectf& block, TextGeometry& geometry)
        : m_Params(params), m_Block(block), m_Geometry(geometry) {
        // Without a clip size the limit stays infinite, and neither test in `Run` cuts anything
        // off.
        if (params.clipSize) m_Limit = Vector2f{block.x, block.y} + *params.clipSize + Vector2f{1, 1};
    }

    void Run() {
        const std::u16string_view text = TextGeometry::Cut(m_Params.text);
        float y = m_Block.y;
        float lineStart = GetLineStart(0);
        float x = 0;
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == '\n') {
                y -= m_Params.GetLineHeight();
                AddBlank({m_Block.x, y});
                if (y < m_Params.GetLineHeight() - m_Limit.y) return;
                lineStart = GetLineStart(i + 1);
                x = 0;
                continue;
            }
            const PenStep step = MovePen(m_Params, i, x);
            const Vector2f pen = {lineStart + step.x, y};
            if (IsBlank(text[i])) {
                AddBlank(pen);
            } else if (pen.x <= m_Limit.x) {
                AddGlyph(pen, step.glyph);
            }
            // The pen moves on even past a glyph that was clipped.
            x = step.next;
        }
    }

private:
    Vector2f Snap(Vector2f point) const {
        return m_Params.SnapsToPixels() ? Vector2f{RoundToPixel(point.x), RoundToPixel(point.y)} : point;
    }

    float GetLineStart(size_t start) const {
        // Any value other than centre or right counts as left, and needs no measuring.
        if (m_Params.alignment != TextAlignment::kCenter && m_Params.alignment != TextAlignment::kRight) {
            return m_Block.x;
        }
        const float slack = m_Block.width - m_Params.MeasureLine(start).width;
        return m_Block.x + (m_Params.alignment == TextAlignment::kCenter ? slack / 2 : slack);
    }

    void AddBlank(Vector2f pen) { m_Geometry.AddBlank(Snap(pen), m_Params.offsetZ); }

    void AddGlyph(Vector2f pen, const CharacterInfo& glyph) {
        const Vector2f topLeft = pen + Vector2f{glyph.vert.x, glyph.vert.y} * m_Params.characterSize;
        // The height of a hanging glyph is negative, so adding it leads down to the bottom edge.
        const Vector2f bottomRight = topLeft + Vector2f{glyph.vert.width, glyph.vert.height} * m_Params.characterSize;
        m_Geometry.AddGlyph(Snap(topLeft), Snap(bottomRight), m_Params.offsetZ, glyph);
    }

    const TextGenerationParams& m_Params;
    Rectf m_Block;
    TextGeometry& m_Geometry;
    Vector2f m_Limit = {kInfinity, kInfinity};
};

}  // namespace

float TextGenerationParams::GetLineHeight() const {
    return lineSpacing * font.GetLineSpacing(fontOverride.size) * characterSize;
}

bool TextGenerationParams::SnapsToPixels() const {
    return pixelSnap && !font.IsGridFont();
}

TextGenerationParams::Line TextGenerationParams::MeasureLine(size_t start) const {
    float width = 0;
    float x = 0;
    size_t i = start;
    for (; i < text.size() && text[i] != '\n'; ++i) {
        x = MovePen(*this, i, x).next;
        // Blanks move the pen but widen the line only once a glyph follows them.
        if (!IsBlank(text[i])) width = x;
    }
    // Steps over the line feed. After the last line this may lie one past the end of the text, so
    // callers compare with `<`.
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
