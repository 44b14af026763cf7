#pragma once

#include <string_view>

#include "engine/text/Font.h"
#include "engine/text/TextGeometry.h"

namespace vexil {

struct WrapSettings {
    TextAnchor anchor = TextAnchor::kUpperLeft;  ///< Its column aligns the lines.
    float wrapWidth = 0;                         ///< Pixels; words wrap only if it is above 0.
    float tabSize = 0;                           ///< Pixels between tab stops.
    FontOverride fontOverride{};

    bool operator==(const WrapSettings&) const = default;
};

/// Text laid out in whole pixels, with word wrapping. y runs downward from 0; lines start at x = 0, are centred on it
/// or end at it.
struct WrappedText {
    /// The end of the text takes a quad too.
    static constexpr size_t kMaxLength = TextGeometry::kMaxQuads - 1;

    TextGeometry geometry;
    std::vector<Vector2f> cursorPositions;  ///< Before each character, and after the last.
    Rectf extent;
    float lineHeight = 0;
};

/// Lays out the first `WrappedText::kMaxLength` units. A word too long for a line is broken.
WrappedText WrapText(std::u16string_view text, const Font& font, const WrapSettings& settings);

}  // namespace vexil
