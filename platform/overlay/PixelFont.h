#pragma once

#include <string_view>
#include <vector>

// The overlays' font: fixed-width, printable ASCII, and a box for every other character. It is built in, so that the
// overlays work whatever state the game's data is in. Sizes are in dots.

namespace vexil {

constexpr int kGlyphWidth = 5;
constexpr int kGlyphAdvance = 6;
constexpr int kCapitalHeight = 7;
constexpr int kGlyphHeight = 8;

/// The UTF-8 sequences of a text.
std::vector<std::string_view> SplitCharacters(std::string_view text);

int MeasureText(std::string_view text);

bool IsGlyphDotSet(std::string_view character, int column, int row);

}  // namespace vexil
