#pragma once

#include <optional>
#include <string_view>

#include "base/math/AABB.h"
#include "engine/text/Font.h"
#include "engine/text/TextGeometry.h"

namespace vexil {

/// Where a line lies within the width of the widest.
enum class TextAlignment : int16_t { kLeft, kCenter, kRight };

/// A text to lay out without wrapping, around its anchor at the origin. y runs upward.
struct TextGenerationParams {
    /// The character size at which a font measured in pixels comes out about as large as a grid font.
    static constexpr float kPixelFontScale = 0.1f;

    const Font& font;
    std::u16string_view text;  ///< Only the first `TextGeometry::kMaxQuads` units are laid out.

    TextAnchor anchor = TextAnchor::kUpperLeft;
    TextAlignment alignment = TextAlignment::kLeft;
    FontCase convertCase = FontCase::kAsWritten;
    FontOverride fontOverride{};
    float offsetZ = 0;
    float characterSize = 1;             ///< Output units for each font unit.
    float letterSpacing = 0;             ///< Font units added after each glyph.
    float lineSpacing = 1;               ///< Times the font's.
    float tabWidth = 0;                  ///< Output units between tab stops, which count from each line's start.
    bool pixelSnap = false;              ///< Rounds to whole output units, unless the font is a grid font.
    std::optional<Vector2f> clipSize{};  ///< Glyphs and lines that start beyond it are left out.

    struct Line {
        float width;  ///< Without trailing blanks.
        size_t next;  ///< Where the next line starts.
    };

    float GetLineHeight() const;
    bool SnapsToPixels() const;
    Line MeasureLine(size_t start) const;
    /// A line feed at the very end adds no line.
    AABB GetBounds() const;
    /// Replaces the contents of `geometry`, and gives the bounds.
    AABB Layout(TextGeometry& geometry) const;
};

}  // namespace vexil
