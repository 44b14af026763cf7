#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// The font in which overlays write. It is a plain file and no asset, so it works whatever state the engine is in.
// Texts are UTF-8, and a size is the height of the em in pixels. Main thread only.

namespace vexil {

/// The picture of one character. Lengths are in pixels.
struct SystemGlyph {
    int left = 0;    ///< From the pen to the first column.
    int ascent = 0;  ///< From the baseline up to the first row.
    int width = 0;
    int height = 0;
    float advance = 0;              ///< Not a whole number, so that a line has the same shape at every size.
    std::vector<uint8_t> coverage;  ///< Rows from the top.
};

/// The UTF-8 sequences of a text.
std::vector<std::string_view> SplitCharacters(std::string_view text);

/// A box for a character that the font lacks. Valid for the life of the process.
const SystemGlyph& GetSystemGlyph(std::string_view character, int size);

float MeasureText(std::string_view text, int size);

}  // namespace vexil
