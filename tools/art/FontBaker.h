#pragma once

#include <vector>

#include "tools/art/Picture.h"

namespace vexil {

class SourceNode;

/// A type face drawn at one size into one picture. All measures are in the engine's pixels, each of which is
/// `atlas.sharpness` pixels of the picture wide.
struct BakedFont {
    struct Glyph {
        char32_t character;
        int x, y;           ///< Its lower left corner in the atlas.
        int width, height;  ///< 0 for a blank.
        int left, top;      ///< From the pen on the baseline to its upper left corner; y points up.
        int advance;
    };

    Picture atlas;  ///< White, with the coverage in alpha. Its sides are powers of two.
    std::vector<Glyph> glyphs;
    int ascent = 0;
    int lineHeight = 0;
};

/// Bakes what the type face has of the Latin, Greek and Cyrillic alphabets, the quotation marks, dashes and so on that
/// go with them, and its sign for all others as `kReplacementCharacter`, from the TrueType file that a source names,
/// `size` pixels to the em. Throws a SourceError.
BakedFont BakeFont(const SourceNode& file, int size, int sharpness);

}  // namespace vexil
