#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/math/Rect.h"
#include "base/math/Vector3.h"

// What the two text layouts, `TextGenerationParams` and `TextMeshGenerator2`, have in common.

namespace vexil {

class Mesh;
struct CharacterInfo;

/// Which point of a block of text lies at its position.
enum class TextAnchor : int16_t {
    kUpperLeft,
    kUpperCenter,
    kUpperRight,
    kMiddleLeft,
    kMiddleCenter,
    kMiddleRight,
    kLowerLeft,
    kLowerCenter,
    kLowerRight,
    kDontCare,  ///< For measuring. Like any value that is no anchor, it lays out as `kUpperLeft`.
};

/// The anchor's place in the block, each from 0 to 1: x from the left, y from the top.
Vector2f GetAnchorFraction(TextAnchor anchor);

/// The first multiple of `tabWidth` beyond `x`. Without a tab width, `x` itself.
float NextTabStop(float x, float tabWidth);

inline float RoundToPixel(float value) {
    return std::floor(value + 0.5f);
}

/// Laid-out text: four vertices for each character, visible or not, and two triangles for each visible one.
struct TextGeometry {
    /// As many as 16-bit indices can reach.
    static constexpr size_t kMaxQuads = 16383;

    /// The first `most` units of a text. The first text that is longer gets a warning.
    static std::u16string_view Cut(std::u16string_view text, size_t most = kMaxQuads);

    std::vector<Vector3f> positions;
    std::vector<Vector2f> uv;
    std::vector<uint16_t> indices;

    /// Keeps the memory.
    void Clear();
    /// The corners are those that show the top left and the bottom right of the glyph.
    void AddGlyph(Vector2f topLeft, Vector2f bottomRight, float z, const CharacterInfo& glyph);
    /// The quad of a space, a tab or a line feed, which has no area.
    void AddBlank(Vector2f position, float z);

    void CopyTo(Mesh& mesh) const;
};

}  // namespace vexil
